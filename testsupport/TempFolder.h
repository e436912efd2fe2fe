#pragma once

#include <string>

// A folder of its own under the system's temporary folder, removed with the object.
class TempFolder
{
public:
    TempFolder();
    ~TempFolder();
    TempFolder (const TempFolder&) = delete;
    TempFolder& operator= (const TempFolder&) = delete;

    const std::string& path() const { return folder; }
    std::string file (const std::string& name) const { return folder + "/" + name; }

    // Writes a file below the folder and gives its full path.
    std::string write (const std::string& name, const std::string& content) const;
    static std::string read (const std::string& fullPath);

private:
    std::string folder;
};
