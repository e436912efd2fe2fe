#pragma once

#include <limits>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

namespace Interpreter
{

/**
    The dialog that a program describes with its comments. The interpreter's thread writes it, the engine's thread
    reads it; item and title pointers hold until the next Reset.
*/
class DlgDataCls
{
public:
    enum ItemKind
    {
        NumberField,
        Label,
        Checkbox,
        Image
    };

    static constexpr int notGiven = -32768;

    struct Item
    {
        std::string label;
        std::string paramName;
        double defaultValue = 0.0;
        bool setUnits = false;
        double value = std::numeric_limits<double>::quiet_NaN();
        bool store = false;
        int decimals = 3;
        double minimum = -100000.0;
        double maximum = 100000.0;
        int x = notGiven;
        int y = notGiven;
        int w = notGiven;
        int h = notGiven;
        int colour = 0;
        int kind = NumberField;
        std::wstring programFile;
    };

    /** Removes the items and sizes; the title stays. */
    void Reset();
    void SetTitle (const std::string& text);
    const std::string* GetTitle();
    Item* AddItem (const std::string& label);
    int GetItemCount();
    Item* GetItem (int n);

    int options = 0;
    int width = 0;
    int height = 0;
    int buttonWidth = 70;
    int buttonHeight = 26;

private:
    std::mutex mutex;
    std::vector<std::unique_ptr<Item>> items;
    std::string title;
};

} // namespace Interpreter
