#include "core/NumberText.h"
#include "core/StringUtils.h"
#include "core/TextConvert.h"
#include "interpreter/state/ModalState.h"
#include "interpreter/state/StateServices.h"
#include "interpreter/state/SystemParameters.h"
#include "interpreter/state/TextFile.h"

// What the state keeps in the profile folder.

namespace Interpreter
{

using Guard = std::lock_guard<StateLock>;

void ModalStateCls::Log (const std::string& text) const
{
    if (services != nullptr)
        services->Log (text);
}

bool ModalStateCls::ReportSave (bool saved, const char* what, const std::string& error) const
{
    if (! saved && services != nullptr)
        services->TellOperator (std::string (what) + " could not be saved: " + error);
    return saved;
}

namespace
{

/** What to log about a table that was read; empty when all went well. */
std::string describeLoad (const std::wstring& path, bool bound, const std::string& skippedLines)
{
    const std::string file = wideToUtf8 (path);
    if (! bound)
        return "|!" + file + " can't be read, and is not going to be saved over";
    return skippedLines.empty() ? std::string() : "|!" + file + ": these lines were not understood:\n" + skippedLines;
}

} // namespace

void ModalStateCls::LoadTables (const std::wstring& profileFolder)
{
    SaveChangedTables();

    const std::wstring coordSysPath = profileFolder + L"/CoordinateSystem.txt", toolPath = profileFolder + L"/ToolTable.txt";
    std::string messages[2];
    bool first = false;
    {
        const Guard guard (lock);
        first = profileFolder != loadedFolder;
        Reset (first, first && ! loadedFolder.empty(), true); // nothing of another profile stays
        loadedFolder = profileFolder;
        ClearNumbers();

        std::string skipped;
        coordSysTable.Clear();
        coordSysTable.Load (coordSysPath, &skipped);
        messages[0] = describeLoad (coordSysPath, coordSysTable.HasFileName(), skipped);

        skipped.clear();
        toolTable.Clear();
        toolTable.Load (toolPath, &skipped);
        messages[1] = describeLoad (toolPath, toolTable.HasFileName(), skipped);
    }
    for (const std::string& message : messages)
        if (! message.empty())
            Log (message);

    RegisterSystemParameters();
    if (first)
        ReadParameterFile (profileFolder + L"/Parameters.txt");
    UpdateFromMachine();
}

bool ModalStateCls::SaveTables()
{
    const bool coordSystems = SaveCoordSysTable(), tools = SaveToolTable(), parameters = WriteParameterFile();
    return coordSystems && tools && parameters;
}

bool ModalStateCls::SaveChangedTables()
{
    const bool tools = ! toolTableChanged || SaveToolTable();
    const bool coordSystems = ! coordSysTableChanged || SaveCoordSysTable();
    return tools && coordSystems;
}

/**
    Saves a copy, so that nobody waits for the disk to read the state. One save at a time: the last one holds the latest
    data.
*/
template <typename Table>
bool ModalStateCls::SaveTable (const Table& table, bool& changedMark, const char* what)
{
    const StateLock::Released released (lock);
    const std::lock_guard<std::mutex> saving (saveMutex);
    Table copy;
    {
        const Guard guard (lock);
        copy.CopyFrom (table);
        copy.SetFileName (table.GetFileName());
        changedMark = false;
    }
    std::string error;
    const bool saved = copy.Save (&error);
    if (! saved)
    {
        const Guard guard (lock);
        changedMark = true;
    }
    return ReportSave (saved, what, error);
}

bool ModalStateCls::SaveToolTable()
{
    return SaveTable (toolTable, toolTableChanged, "The tool table");
}

bool ModalStateCls::SaveCoordSysTable()
{
    return SaveTable (coordSysTable, coordSysTableChanged, "The coordinate systems");
}

// ---- The parameter file: the selected coordinate system, offsets, homes, then the user's own names ----

namespace
{

constexpr int workOffsetNumber = 120, home1Number = 188, home2Number = 197, coordSysNumber = 163;

bool hasLineOfItsOwn (int number)
{
    return number == coordSysNumber || (number >= workOffsetNumber && number < workOffsetNumber + axisCount) ||
           (number >= home1Number && number < home2Number + axisCount);
}

void addAxes (std::string& content, int firstNumber, const POSITION& values)
{
    for (int axis = 0; axis < axisCount; ++axis)
        if (std::isfinite (values.values[axis]))
            content += std::string (findSystemParameter (firstNumber + axis)->name) + " " +
                       TextFile::numberText (values.values[axis]) + "\n";
    content += "\n";
}

} // namespace

int ModalStateCls::ReadParameterFile (const std::wstring& path)
{
    bool missing = false;
    FILE* file = TextFile::openForReading (path, missing);
    {
        const Guard guard (lock);
        parameterFileName = file != nullptr || missing ? path : std::wstring();
    }
    if (file == nullptr)
    {
        if (! missing)
            Log (describeLoad (path, false, {}));
        return -1;
    }

    std::string line;
    while (TextFile::readLine (file, line))
    {
        if (line.empty() || line[0] == ';')
            continue;
        std::replace (line.begin(), line.end(), '\t', ' ');
        std::vector<std::string> words;
        splitString (line, ' ', words, true);
        if (words.empty() || words[0][0] != '_')
            continue;
        double value = notSet;
        if (words.size() < 2 || ! tryParseDouble (words[1].c_str(), &value))
            value = notSet;
        namedValues.SetValue (words[0], true, true, -1, true, value, Kestrovan::NameValueCls::UnitNone, true);
    }
    const bool complete = ferror (file) == 0;
    fclose (file);
    if (complete)
        return 0;

    Log (describeLoad (path, false, {}));
    const Guard guard (lock);
    parameterFileName.clear(); // what was not read must not be saved over
    return -1;
}

bool ModalStateCls::WriteParameterFile()
{
    const StateLock::Released released (lock);
    const std::lock_guard<std::mutex> saving (saveMutex);
    std::string content;
    std::wstring path;
    {
        const Guard guard (lock);
        path = parameterFileName;
        if (coordSys >= 1 && coordSys <= 999)
            content = "_coordsys " + std::to_string (coordSys) + "\n";
        content += "\n";
        addAxes (content, workOffsetNumber, workOffset);
        addAxes (content, home1Number, home1);
        addAxes (content, home2Number, home2);
    }
    if (path.empty())
        return true;

    std::vector<std::string> own;
    const Kestrovan::NameValueCls::Entry* entry = nullptr;
    std::string name;
    for (auto cursor = namedValues.First(); namedValues.Next (cursor, entry, name);)
        if (entry->persistent && ! hasLineOfItsOwn (entry->bindingIndex))
        {
            const double value = namedValues.GetKeyValue (name, true, true, -1);
            own.push_back (name + " " + (std::isfinite (value) ? TextFile::numberText (value) : std::string()) + "\n");
        }
    std::sort (own.begin(), own.end());
    for (const std::string& line : own)
        content += line;

    std::string error;
    return ReportSave (TextFile::save (path, content, &error), "Work offsets and parameters", error);
}

} // namespace Interpreter
