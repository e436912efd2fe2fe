#include "app/commands/UserDefined.h"

#include "app/core/Globals.h"
#include "core/TextConvert.h"
#include "interpreter/read/LineList.h"

namespace
{
enum class Step
{
    goOn,
    end
};

struct Header
{
    UserDefinedItemStruct& item;
    bool hasName = false, hasDescription = false, hasExec = false;

    // "(name,Surface Probe,7)"
    Step ReadGCode (const juce::String& line)
    {
        if (line.startsWith (";") || line.startsWith ("%"))
            return Step::goOn;
        if (! line.startsWith ("("))
            return Step::end;

        const auto rest = line.substring (5).trimStart().trimCharactersAtStart (",").trim().trimCharactersAtEnd (")").trimEnd();
        if (line.startsWithIgnoreCase ("(name"))
        {
            item.name = rest.upToFirstOccurrenceOf (",", false, false).trim();
            const auto number = rest.fromFirstOccurrenceOf (",", false, false).trimStart();
            if (number.trimCharactersAtStart ("+-").substring (0, 1).containsAnyOf ("0123456789"))
                item.number = number.trimCharactersAtStart ("+").getIntValue();
            hasName = true;
        }
        else if (line.startsWithIgnoreCase ("(desc"))
        {
            item.description = rest;
            hasDescription = true;
        }
        return hasName && hasDescription ? Step::end : Step::goOn;
    }

    // "# name = Align"
    Step ReadPython (const juce::String& line)
    {
        if (! line.startsWith ("#"))
            return Step::end;
        const auto text = line.trimCharactersAtStart ("#").trimStart();
        if (! text.contains ("="))
            return Step::goOn;
        const auto value = text.fromFirstOccurrenceOf ("=", false, false).trim();
        const auto key = text.upToFirstOccurrenceOf ("=", false, false).substring (0, 4).toLowerCase();
        if (key == "name")
        {
            item.name = value;
            hasName = true;
        }
        else if (key == "desc")
        {
            item.description = value;
            hasDescription = true;
        }
        else if (key == "exec")
        {
            item.exec = value;
            hasExec = true;
        }
        return hasName && hasDescription && hasExec ? Step::end : Step::goOn;
    }
};
}

bool readUserFileHeader (const juce::File& file, bool& hasName, UserDefinedItemStruct& item)
{
    hasName = false;
    Interpreter::LineListCls lines;
    if (! file.existsAsFile() || lines.LoadFile (toWide (file.getFullPathName())) < 1)
        return false;

    const bool python = file.hasFileExtension (".py");
    Header header{item};
    for (int i = 0; i < lines.GetLineCount(); ++i)
    {
        const auto line = juceStringFromStdString (lines.GetLine (i)).trimStart();
        if (line.isEmpty() || (i == 0 && line.startsWith ("#!")))
            continue;
        if ((python ? header.ReadPython (line) : header.ReadGCode (line)) == Step::end)
            break;
    }
    hasName = header.hasName;
    if (! hasName || item.name.isEmpty())
        item.name = file.getFileNameWithoutExtension().trimCharactersAtStart ("0123456789_");
    return true;
}

int UserDefinedCls::ScanFolder (const juce::File& folder)
{
    items.clear();
    auto files = folder.findChildFiles (juce::File::findFiles | juce::File::ignoreHiddenFiles, false);
    std::sort (files.begin(), files.end(),
               [] (const juce::File& a, const juce::File& b) { return a.getFullPathName().compare (b.getFullPathName()) < 0; });
    for (const auto& file : files)
    {
        auto item = std::make_unique<UserDefinedItemStruct>();
        item->file = file;
        bool hasName = false;
        if (items.size() < commandIds && readUserFileHeader (file, hasName, *item))
            items.push_back (std::move (item));
    }
    return GetCount();
}

int UserDefinedCodeCls::Scan()
{
    return ScanFolder (Globals().GetProfileFolder().getChildFile ("UserCmd"));
}

int UserDefinedGenCls::Scan()
{
    return ScanFolder (Globals().GetProfileFolder().getChildFile ("UserGen"));
}
