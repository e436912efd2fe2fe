#pragma once

#include <juce_core/juce_core.h>
#include <memory>
#include <vector>

// A file that the operator has put into the profile to extend the menus.
struct UserDefinedItemStruct
{
    juce::String name, description;
    juce::String exec; // handed to a script when it runs
    int number = 0;
    juce::File file;
};

// False for a file without a line. Without a name in its header the file's own name serves.
bool readUserFileHeader (const juce::File& file, bool& hasName, UserDefinedItemStruct& item);

class UserDefinedCls
{
public:
    virtual ~UserDefinedCls() = default;
    virtual int Scan() = 0;

    int GetCount() const { return int (items.size()); }
    const UserDefinedItemStruct* GetItem (int index) const
    {
        return index >= 0 && index < GetCount() ? items[size_t (index)].get() : nullptr;
    }
    void Clear() { items.clear(); }

protected:
    int ScanFolder (const juce::File& folder);

private:
    static constexpr size_t commandIds = 100; // what the menus can reach
    std::vector<std::unique_ptr<UserDefinedItemStruct>> items;
};

// Machine/User Commands
class UserDefinedCodeCls : public UserDefinedCls
{
public:
    int Scan() override;
};

// File/Generate
class UserDefinedGenCls : public UserDefinedCls
{
public:
    int Scan() override;
};
