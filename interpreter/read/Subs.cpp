/*
 * Holds the subroutines that a program can call, and finds and reads their files. Add puts a
 * record into one of two tables, chosen by its kind, under the lower case of its name.
 * FindOrLoadFile and FindOrLoadNumberedFile first look for a known record, then search the folders
 * and read the file with Load, or hand both steps to the FileReader through LoadByReader. Load
 * records an empty or unreadable file too, so it is not read again while that record stays.
 * Removal by condition works on the loaded table alone; definitions go with Clear or MoveFrom.
 */
#include "interpreter/read/Subs.h"

#include "core/Files.h"
#include "core/StringUtils.h"
#include "core/TextConvert.h"
#include "interpreter/read/Characters.h"

#include <algorithm>
#include <filesystem>

namespace Interpreter
{

namespace
{

// A folder may bear the name of a program.
bool IsReadableFile (const std::wstring& path)
{
    std::error_code error;
    return std::filesystem::is_regular_file (std::filesystem::path (wideToUtf8 (path)), error) && fileExists (path);
}

// True for something that exists but is no folder, such as a pipe. After IsReadableFile has
// failed, this marks a file that is there but can't be read.
bool IsNoFolder (const std::wstring& path)
{
    std::error_code error;
    const auto status = std::filesystem::status (std::filesystem::path (wideToUtf8 (path)), error);
    return std::filesystem::exists (status) && ! std::filesystem::is_directory (status);
}

} // namespace

void SubsPathCls::Clear()
{
    Kestrovan::WStringList::Clear();
    baseFolder.clear();
}

std::wstring SubsPathCls::GetFolder (const std::wstring& folder) const
{
    if (folder.empty() || folder[0] != L'.')
        return folder;
    // The leading dot is dropped: with the base folder /nc, "./subs" and ".subs" both give
    // /nc/subs.
    return baseFolder + (folder.size() > 1 && folder[1] == L'/' ? L"" : L"/") + folder.substr (1);
}

SubsCls::Data* SubsCls::Add (const std::string& name, int kind, LineListCls* program, int startLine)
{
    auto [entry, isNew] = (IsDefinition (kind) ? definitions : loaded).try_emplace (toLowerCopy (name));
    if (! isNew)
        return nullptr;
    entry->second = std::make_unique<Data> (kind, name, program, startLine);
    return entry->second.get();
}

SubsCls::Data* SubsCls::AddOwn (const std::string& name, std::unique_ptr<LineListCls> program)
{
    // The record gets the plain pointer before ownership moves to it. If the name is taken, the
    // program is deleted on return.
    auto* record = Add (name, OwnProgram, program.get(), 0);
    if (record != nullptr)
        record->ownProgram = std::move (program);
    return record;
}

SubsCls::Data* SubsCls::FindLoaded (const std::string& name) const
{
    auto entry = loaded.find (toLowerCopy (name));
    return entry != loaded.end() ? entry->second.get() : nullptr;
}

SubsCls::Data* SubsCls::Find (const std::string& name, int kind) const
{
    const auto& table = IsDefinition (kind) ? definitions : loaded;
    auto entry = table.find (toLowerCopy (name));
    return entry != table.end() && entry->second->kind == kind ? entry->second.get() : nullptr;
}

void SubsCls::Clear()
{
    definitions.clear();
    loaded.clear();
}

void SubsCls::Remove (const Data* record)
{
    // Records are compared by address. The match is deleted, so pointers to it must not be used
    // afterwards.
    RemoveIf ([record] (const Data& other) { return &other == record; });
}

void SubsCls::RemoveTemporary()
{
    RemoveIf ([] (const Data& record) { return record.temporary; });
}

// "M6" and "m123" match; "M" and "M6a" don't.
static bool isMCode (const std::string& name)
{
    return name.size() > 1 && (name[0] == 'm' || name[0] == 'M') && name.find_first_not_of ("0123456789", 1) == std::string::npos;
}

void SubsCls::RemoveForNextRun()
{
    // The record that LoadByReader leaves when the disk didn't answer isn't marked fromFile, so it
    // goes as well.
    RemoveIf ([] (const Data& record) { return ! record.fromFile || isMCode (record.name); });
}

void SubsCls::CopyFilesFrom (const SubsCls& other)
{
    for (const auto& [key, record] : other.loaded)
    {
        // A name that this table already has keeps its record, so Add below finds the name free.
        if (! record->fromFile || FindLoaded (key) != nullptr)
            continue;
        std::unique_ptr<LineListCls> lines;
        if (record->program != nullptr)
        {
            lines = std::make_unique<LineListCls>();
            lines->CopyFrom (record->program);
            lines->SetName (record->program->GetName()); // without one it would pass for a built-in program
        }
        auto* copy = Add (record->name, record->kind, lines.get(), record->startLine);
        copy->ownProgram = std::move (lines);
        copy->error = record->error;
        copy->fromFile = true;
    }
}

template <class Condition>
void SubsCls::RemoveIf (Condition condition)
{
    for (auto entry = loaded.begin(); entry != loaded.end();)
        entry = condition (*entry->second) ? loaded.erase (entry) : std::next (entry);
}

int SubsCls::MoveFrom (SubsCls* other)
{
    // Without this check Clear would empty the very tables that are to be kept. After the swap the
    // other object has empty tables; paths and fileReader stay where they are.
    if (other != this)
    {
        Clear();
        if (other != nullptr)
        {
            definitions.swap (other->definitions);
            loaded.swap (other->loaded);
        }
    }
    return GetCount();
}

bool SubsCls::FindFile (const std::wstring& fileName, const std::wstring& firstFolder, std::wstring& path) const
{
    std::wstring unreadable;
    // Leaves the tried name in `path` even when it returns false. The first entry that exists but
    // can't be read is only remembered, so a readable file in a later folder wins.
    auto isIn = [&] (const std::wstring& folder)
    {
        path = paths.GetFolder (folder) + L"/" + fileName;
        if (folder.empty() || IsReadableFile (path))
            return ! folder.empty();
        if (unreadable.empty() && IsNoFolder (path))
            unreadable = path;
        return false;
    };
    if (isIn (firstFolder))
        return true;
    for (size_t i = 0; i < paths.GetCount(); i++)
        if (isIn (paths.GetRef (i)))
            return true;
    path = unreadable; // the caller must learn that the file can't be read, not that there is none
    return ! path.empty();
}

SubsCls::Data* SubsCls::FindOrLoadFile (const std::string& name, const std::wstring& extension, const std::wstring& firstFolder)
{
    if (auto* known = FindLoaded (name))
        return known;
    // The new table that LoadByReader passes in has no FileReader, so the same call reads directly
    // there instead of coming back here.
    if (fileReader)
        return LoadByReader (name, [=] (SubsCls& files) { files.FindOrLoadFile (name, extension, firstFolder); });
    std::wstring path;
    return FindFile (utf8ToWide (name) + extension, firstFolder, path) ? Load (name, path) : nullptr;
}

// The first name in order when several files have the number.
bool SubsCls::FindNumberedFile (int number, const std::wstring& extension, std::wstring& path) const
{
    const std::wstring prefix = L"o" + std::to_wstring (number);
    for (size_t i = 0; i < paths.GetCount(); i++)
    {
        if (paths.GetRef (i).empty())
            continue;
        Kestrovan::WStringList files;
        const std::wstring folder = paths.GetFolder (paths.GetRef (i)) + L"/";
        listFilesW (files, folder, false, extension, prefix);
        std::vector<std::wstring> names;
        // For number 12, "o12.ngc" and "o12 part.ngc" stay, while "o123.ngc" belongs to another
        // number.
        for (size_t n = 0; n < files.GetCount(); n++)
            if (const auto& name = files.GetRef (n);
                name.size() == prefix.size() || name[prefix.size()] < L'0' || name[prefix.size()] > L'9')
                names.push_back (name);
        std::sort (names.begin(), names.end());
        // The exact name sorts after those with a blank in it.
        std::stable_partition (names.begin(), names.end(), [&] (const auto& name) { return name == prefix + extension; });
        // The order of the folders counts before that of the names, and an unreadable candidate is
        // passed over.
        for (const auto& name : names)
            if (IsReadableFile (path = folder + name))
                return true;
    }
    path.clear();
    return false;
}

SubsCls::Data* SubsCls::FindOrLoadNumberedFile (int number, const std::wstring& extension)
{
    // A call by the name "O12" and one by the number 12 share this key and thus one record.
    const std::string key = "o" + std::to_string (number);
    if (auto* known = FindLoaded (key))
        return known;
    if (fileReader)
        return LoadByReader (key, [=] (SubsCls& files) { files.FindOrLoadNumberedFile (number, extension); });
    std::wstring path;
    return FindNumberedFile (number, extension, path) ? Load (key, path) : nullptr;
}

// The file is read into a table of its own, because the reader may go on alone after the run has ended.
SubsCls::Data* SubsCls::LoadByReader (const std::string& name, std::function<void (SubsCls&)> load)
{
    const auto files = std::make_shared<SubsCls>();
    files->paths = paths;
    if (fileReader ([=] { load (*files); }))
    {
        // Merging moves the records without copying them; a name that is already here keeps its
        // record.
        loaded.merge (files->loaded);
        return FindLoaded (name);
    }
    auto* record = Add (name, BadFile, nullptr, 0);
    record->error = "The disk did not answer";
    // Once RemoveTemporary has dropped the record, the next call looks for the file again.
    record->temporary = true;
    return record;
}

SubsCls::Data* SubsCls::Load (const std::string& name, const std::wstring& path)
{
    auto lines = std::make_unique<LineListCls>();
    const int size = IsReadableFile (path) ? lines->LoadFile (path) : -1; // reading a pipe would wait for a writer
    // Taken now, because AddOwn may take the list away.
    const auto error = lines->GetLoadError();
    // A size of 0 or 1 counts as empty, a negative one as unreadable. The name must still be free:
    // Add returns null for a taken one, and the record is used at once.
    auto* record = size > 1 ? AddOwn (name, std::move (lines)) : Add (name, size < 0 ? BadFile : EmptyFile, nullptr, 0);
    record->fromFile = true;
    if (size < 0)
        record->error = error;
    return record;
}

} // namespace Interpreter
