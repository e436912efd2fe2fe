#pragma once

#include "core/StringList.h"
#include "interpreter/read/LineList.h"

#include <functional>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

namespace Interpreter
{

// The folders that subroutine files are searched in, in order; those that begin with '.' lie below the base folder.
class SubsPathCls : public Kestrovan::WStringList
{
public:
    void Clear() override;
    std::wstring GetFolder (const std::wstring& folder) const;

    std::wstring baseFolder;
};

// The subroutines of an interpreter or of a call frame, under the lower case of their names. What a text defines and what
// comes from files or is built in stand side by side: neither takes the other's name.
class SubsCls
{
public:
    // From MainSub on there are lines to run.
    enum Kind
    {
        BadFile = -1, // the file can't be read as a program
        NoProgram,    // no program exists for this M code
        EmptyFile,    // the file has no text
        MainSub,      // O<name> sub in the main program
        LocalSub,     // O<name> sub met while a called program runs
        MainNumber,   // O-number alone in the main program
        OwnProgram    // a file, or a program made from text
    };

    // How a record was called last.
    enum CallKind
    {
        NotCalled,
        CalledByCall,
        CalledByExec,
        CalledByNumber, // M98, G65
        CalledByMCode,
        CalledForShapes, // G6.2
        CalledByCycle    // generated cycle program
    };

    class Data
    {
    public:
        Data (int recordKind, const std::string& recordName, LineListCls* text, int firstLine)
            : kind (recordKind), name (recordName), program (text), startLine (firstLine)
        {
        }
        virtual ~Data() = default;

        int kind;
        int callKind = NotCalled;
        int code = -1; // the M code, or the G code times ten that runs again after the return
        std::string name;
        LineListCls* program; // null: the main program's text
        std::unique_ptr<LineListCls> ownProgram;
        int startLine;
        bool builtIn = false; // doesn't call the main program's definitions
        bool fromFile = false;
        bool temporary = false;         // removed when its call returns
        bool resetProgramState = false; // at the return a '%' opens the program again
        bool afterProgramEnd = false;
        bool syncOnCall = false;    // the machine stops before the call
        bool restoresModes = false; // as if it began with M73
        std::string error;          // why a bad file is one
        int motionMode = -1;        // set at the return when 0 or more
        std::vector<double> values; // arguments of a pending call: #1, #2 ...
        std::unordered_map<std::string, double> namedArguments;
    };

    // Null when the name is taken.
    Data* Add (const std::string& name, int kind, LineListCls* program, int startLine);
    Data* AddOwn (const std::string& name, std::unique_ptr<LineListCls> program);

    Data* Find (const std::string& name, int kind) const;
    // A file or a program made from text, also one that is empty or can't be read.
    Data* FindLoaded (const std::string& name) const;
    void Remove (const Data* record);
    void Clear();
    void RemoveTemporary();
    // Before each run: the programs of M codes are looked for anew. What the program calls by name or number stays as it was when
    // the program was loaded, so that the machine makes what was drawn.
    void RemoveForNextRun();
    // Copies of the files that another table has read.
    void CopyFilesFrom (const SubsCls& other);
    int MoveFrom (SubsCls* other);

    using Table = std::unordered_map<std::string, std::unique_ptr<Data>>;
    const Table& GetDefinitions() const { return definitions; }
    int GetCount() const { return (int) (definitions.size() + loaded.size()); }

    // Looks into the first folder, then into the search folders.
    bool FindFile (const std::wstring& fileName, const std::wstring& firstFolder, std::wstring& path) const;
    // The file is read once; null when there is none.
    Data* FindOrLoadFile (const std::string& name, const std::wstring& extension, const std::wstring& firstFolder = {});
    // "o1234 part one.gcode" is a file of number 1234.
    bool FindNumberedFile (int number, const std::wstring& extension, std::wstring& path) const;
    Data* FindOrLoadNumberedFile (int number, const std::wstring& extension);

    SubsPathCls paths;

    // Runs `read`, which looks for files and reads them, on a thread that may wait for a slow disk. False: the run has ended
    // meanwhile. Without a FileReader the caller's thread reads.
    using FileReader = std::function<bool (const std::function<void()>& read)>;
    FileReader fileReader;

private:
    Data* Load (const std::string& name, const std::wstring& path);
    Data* LoadByReader (const std::string& name, std::function<void (SubsCls&)> load);
    template <class Condition>
    void RemoveIf (Condition condition);
    static bool IsDefinition (int kind) { return kind == MainSub || kind == LocalSub || kind == MainNumber; }

    Table definitions, loaded;
};

} // namespace Interpreter
