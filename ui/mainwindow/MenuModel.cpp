/*
 * Builds each menu at the moment it is opened, from a short layout string and the command table.
 * getMenuForIndex refreshes the commands of that menu, writes current values into their texts,
 * lets MenuBuilder parse the layout, and finally breaks a menu that is too tall into columns.
 * Items carry only command ids, so texts must be in the command table before an item is added. A
 * chosen item comes back through menuItemSelected to ExecuteCommand, which runs it and may echo it
 * into the MDI history.
 */
#include "ui/mainwindow/MenuModel.h"

#include "app/commands/CommandIds.h"
#include "app/commands/Commands.h"
#include "app/commands/UserDefined.h"
#include "app/core/Globals.h"
#include "core/TextConvert.h"
#include "interpreter/run/Program.h"
#include "motion/engine/MachineState.h"
#include "ui/commands/CommandMenu.h"
#include "ui/widgets/Panels.h"

namespace
{
// "-" is a separator, "id[...]" a sub-menu, "a..b" a range. Lists that come from elsewhere have names.
struct Menu
{
    const char* title;
    CommandID first, last; // commands to refresh
    // Read by MenuBuilder from left to right. Keep to digits, ranges, spaces, dashes, brackets and
    // the list names that addList knows, as the parser moves on only over these.
    const char* layout;
};

// clang-format off
const Menu menus[] = {
    {"File", 3, 261,
     "3 4 8[recent] - 109..116 118 - 119[generators] - 220..222 - 223 - 224 - 225 226 - 227[languages] - 261"},
    {"View", 264, 301, "264..267 - 268..271 - 272 273 - 274[275..289] - 290[291..294] 295[296..299 - 300] - 301"},
    {"Program", 304, 346,
     "304 - 305 - 306[307..310 - 311 312 - 313 314 - 315..317 - 318] 319[320..322] 323[324..326 - 327 328 - 329[330 331]] "
     "- 332..337 - 338 339 - 340 - 341..343 - 344 346"},
    {"Machine", 349, 982,
     "349 - 350..352 - 357[358 - 359..361 - 362] 363[364 365[366 - 367..369] 370[371 - 372..374] - 375 376[377 - 378..380] - 383..385] "
     "- 394 395 396[397 398] 399[outputs] 386[387 - 388 389 - 390] - 436[437 - 438[change] 539[select] - 640 - 641 642] "
     "- 643[644 645 647[648..658] - 659 660 - 661 662 - 663 664 - 665] 666[667 668 670[671..681] 682[683..686] - 687 688 - 689] "
     "690[691 692 694[695..705] - 706 - 707[708 709 711[712..722]] - 723 724 - 725] "
     "726[727 - 728[729..737] - 738 739 741[742..752] - 753 - 754[755 756 758[759..769]] - 770] "
     "771[772 - 773 774 776[777..787] - 788 - 789] - 790 791[792 795 - 796 797] "
     "802[803 - 804..806 - 807 808 - 809 810 - 811 812 - 813 814 - 815 - 816] 817[818 - 819..823 - 824 - 825 826] "
     "- 836[commands] - 972[973 974 - 975 - 976[977 979]]"},
    {"Help", 985, 992, "985 986 - updates - 991 - 992"}};

// Caps the recent files, the user's files and the tools, so that their ids, counted up from a
// first one, stay within a bounded range.
constexpr int maxEntries = 100; // ids of each list that grows
constexpr int maxLanguages = 32;

CommandsCls& commands() { return *Globals().commands; }

// The text goes into the table first, because addCommandItem is given just the id.
void addNamed (CommandID id, const juce::String& text, juce::PopupMenu& menu)
{
    commands().SetCommandText (id, text);
    addCommandItem (id, menu);
}
// clang-format on

void addUserFiles (const UserDefinedCls& list, CommandID first, juce::PopupMenu& menu)
{
    // Adds items by id alone; their texts come from NameUserFiles. A separator precedes indexes
    // 10, 20 and so on, which makes groups of ten.
    for (int i = 0; i < std::min (maxEntries, list.GetCount()); ++i)
    {
        if (i > 0 && i % 10 == 0)
            menu.addSeparator();
        addCommandItem (first + i, menu);
    }
}

// The tools by tens. Both menus show the same rows.
void addTools (CommandID first, juce::PopupMenu& menu)
{
    auto& state = Globals().program->state;
    // Held for the whole loop, since the place and the tool pointer refer into the table while the
    // interpreter may want to change it.
    const std::lock_guard<Interpreter::StateLock> guard (state.lock);
    // Rows count the tools shown, not their numbers. With tools 3, 7, 12 and 25 the rows are 1 to
    // 4, and separators come before 12 (ten 0 to 1) and 25 (1 to 2).
    int row = 0, ten = 0;
    auto place = state.toolTable.First();
    for (ToolTableEntry* tool; row < maxEntries && state.toolTable.Next (place, tool);)
    {
        // Skipped before the row is counted, so entries with negative numbers leave no gap in the
        // ids.
        if (tool->number < 0)
            continue;
        if (tool->number / 10 != ten)
            menu.addSeparator();
        ten = tool->number / 10;
        ++row;
        // The command id holds just the row, so the tool's number has to be recorded beside it:
        // tool 12 in row 3 is offered as first + 3.
        commands().SetToolMenuEntry (row, tool->number);
        // The diameter is converted from millimetres for display, with three decimals for inches
        // and two otherwise: 6.35 mm reads 0.250 or 6.35.
        auto text = Translate ("Tool") + ": " + juce::String (tool->number) + ", " + Translate ("Dia") + ": " +
                    juce::String (mmToDisplayUnits (tool->diameter), showsInches() ? 3 : 2);
        if (! tool->name.empty())
            text += ", " + juceStringFromStdString (tool->name);
        addNamed (first + row, text, menu);
    }
}

// Fills in one named list of a layout. The result tells whether the name is known, not whether
// anything was added: an empty list still returns true.
bool addList (const juce::String& name, juce::PopupMenu& menu)
{
    auto& globals = Globals();
    if (name == "recent")
        for (int i = 0; i < std::min (maxEntries, globals.recentFiles.size()); ++i)
            addNamed (Command::firstRecentFile + i, globals.recentFiles[i], menu);
    else if (name == "generators")
        addUserFiles (*commands().userGenerators, Command::firstGenerator, menu);
    else if (name == "commands")
        addUserFiles (*commands().userCommands, Command::firstUserCommand, menu);
    else if (name == "languages")
        for (int i = 0; i < std::min (maxLanguages, globals.language.GetLanguageCount()); ++i)
            addNamed (Command::firstLanguage + i, globals.language.GetLanguage (i)->name, menu);
    else if (name == "outputs")
        for (int i = 0; i < std::min (32, globals.machineState->GetOutputCount()); ++i)
            addCommandItem (Command::firstOutput + i, menu);
    else if (name == "change")
    {
        // Drops the rows of the last opening, which might outnumber today's tools. The select list
        // below writes the same rows again and needs no clearing of its own.
        commands().ClearToolMenuMap();
        addTools (Command::changeTool, menu);
    }
    else if (name == "select")
        addTools (Command::selectTool, menu);
    else if (name == "updates")
    {
        // With the setting off the name still counts as known, and the menu just lacks the item.
        if (Settings().checkForUpdates != 0)
            addCommandItem (Command::checkForUpdates, menu);
    }
    else
        return false;
    return true;
}

// Entries that show a value.
void nameValues()
{
    const auto& s = Settings();
    // Overrides are factors, so 0.75 is shown as 75.0%.
    const auto percent = [] (double factor) { return Translate ("Current") + ": " + juce::String (factor * 100.0, 1) + "%"; };
    commands().SetCommandText (Command::traverseFactor, percent (s.speedTraverseOverride));
    commands().SetCommandText (Command::feedFactor, percent (s.speedFeedOverride));
    commands().SetCommandText (Command::spindleFactor, percent (s.speedSpindleOverride));

    auto& program = *Globals().program;
    int tool, system;
    {
        // Copies both values in a scope of its own, so this lock is released before the texts are
        // set and before pointsLock is taken; the two locks are never held together here.
        const std::lock_guard<Interpreter::StateLock> guard (program.state.lock);
        tool = program.state.currentTool;
        system = program.state.coordSys;
    }
    // A negative number stands for no tool and is shown as dashes.
    commands().SetCommandText (Command::currentTool,
                               Translate ("Current Tool") + ": " + (tool < 0 ? juce::String ("---") : juce::String (tool)));
    commands().SetCommandText (Command::currentSystem, Translate ("Current Coordinate System") + ": " + juce::String (system));
    const std::lock_guard<std::mutex> guard (program.pointsLock);
    commands().SetCommandText (Command::pointCount, Translate ("Count") + ": " + juce::String (program.points.GetCount()));
}

// A recursive parser with a single cursor. For "274[275..289]" AddCommands reads 274, steps over
// the bracket and calls Build, which adds 275 to 289 and stops at the closing bracket; AddCommands
// then steps over that and hangs the result under the name of command 274.
class MenuBuilder
{
public:
    explicit MenuBuilder (const char* layout) : c (layout) {}

    juce::PopupMenu Build()
    {
        juce::PopupMenu menu;
        // The closing bracket is left in place for AddCommands to skip; at the top level the loop
        // ends with the string.
        while (*c != 0 && *c != ']')
            AddNext (menu);
        return menu;
    }

private:
    void AddNext (juce::PopupMenu& menu)
    {
        if (*c == ' ')
            ++c;
        else if (*c == '-')
        {
            ++c;
            // A dash at the head of a menu adds nothing, for instance when the list ahead of it
            // came out empty.
            if (menu.getNumItems() > 0)
                menu.addSeparator();
        }
        else if (juce::CharacterFunctions::isDigit (*c))
            AddCommands (menu);
        else
        {
            juce::String name;
            while (juce::CharacterFunctions::isLetter (*c))
                name += *c++;
            const bool known = addList (name, menu);
            jassert (known);
            // jassert vanishes in release builds, which would leave the variable unused.
            juce::ignoreUnused (known);
        }
    }

    int ReadId()
    {
        // Builds the number digit by digit: "275" gives 2, 27, 275. The cursor ends on the first
        // character that is no digit.
        int id = 0;
        while (juce::CharacterFunctions::isDigit (*c))
            id = id * 10 + (*c++ - '0');
        return id;
    }

    void AddCommands (juce::PopupMenu& menu)
    {
        const int first = ReadId();
        int last = first;
        // A single id is treated as a range of one. The first dot is enough to recognise a range,
        // and both are skipped; the last id is included.
        if (*c == '.')
        {
            c += 2;
            last = ReadId();
        }
        if (*c != '[')
        {
            for (int id = first; id <= last; ++id)
                addCommandItem (id, menu);
            return;
        }

        ++c;
        // Build goes on from the shared cursor, so it must run even if the command below turns out
        // to be unknown; otherwise the entries would land in the outer menu.
        auto entries = Build();
        ++c;
        // Only the spindle's own entry does something when it is clicked.
        if (const auto* item = commands().GetCommand (first))
            menu.addSubMenu (item->displayName, entries, item->enabled, nullptr, item->checked,
                             first == Command::spindle ? first : 0);
    }

    const char* c;
};

// Columns, when the menu fits neither below nor above the menu bar: it would cover its own title, and the click that opens it
// would close it again.
void fitBesideMenuBar (juce::PopupMenu& menu)
{
    auto* ui = Globals().userInterface.load();
    const auto* form = ui != nullptr ? ui->GetForm() : nullptr;
    if (form == nullptr)
        return;
    constexpr int separator = 10, margin = 40;
    const int item = Settings().uiMenuSize;
    const auto screen = form->getParentMonitorArea();
    // Takes the larger of the space below the menu bar and the space above it. Ten items are the
    // least it reckons with, so a window in an awkward place doesn't produce a crowd of tiny
    // columns.
    const int room =
        std::max ({screen.getBottom() - form->getScreenY(), form->getScreenY() - item - screen.getY(), 10 * item}) - margin;

    const auto heightOf = [item] (const juce::PopupMenu::Item& entry) { return entry.isSeparator ? separator : item; };
    int total = 0, column = 0;
    for (juce::PopupMenu::MenuItemIterator i (menu); i.next();)
        total += heightOf (i.getItem());
    // Rounds the number of columns up, then shares the height evenly. A total of 1400 with room
    // for 600 gives 3 columns of 466; with items 24 high, a break falls after the 20th, at 480.
    const int wanted = total / ((total + room - 1) / room);
    // A menu that fits leaves the loop at once and gets no breaks.
    for (juce::PopupMenu::MenuItemIterator i (menu); total > room && i.next();)
    {
        column += heightOf (i.getItem());
        if (column < wanted)
            continue;
        i.getItem().shouldBreakAfter = true;
        column = 0;
    }
}
}

// Must run again whenever the user's lists change, as opening a menu doesn't renew these texts.
void MenuModel::NameUserFiles()
{
    const auto name = [] (const UserDefinedCls& list, CommandID first)
    {
        for (int i = 0; i < list.GetCount(); ++i)
            commands().SetCommandText (first + i, list.GetItem (i)->name);
    };
    name (*commands().userGenerators, Command::firstGenerator);
    name (*commands().userCommands, Command::firstUserCommand);
}

juce::StringArray MenuModel::getMenuBarNames()
{
    juce::StringArray names;
    // The position in the table is the index that JUCE later passes to getMenuForIndex, so both
    // follow the same order.
    for (const auto& menu : menus)
        names.add (Translate (menu.title));
    return names;
}

juce::PopupMenu MenuModel::getMenuForIndex (int index, const juce::String&)
{
    // While the program is locked the titles stay, but each opens an empty menu.
    if (Globals().IsLocked() || index < 0 || index >= int (std::size (menus)))
        return {};
    const auto& menu = menus[index];
    // Refreshing comes before building because the builder copies the enabled and checked states
    // of sub-menu commands.
    commands().RefreshCommands (menu.first, menu.last);
    nameValues();
    auto result = MenuBuilder (menu.layout).Build();
    fitBesideMenuBar (result);
    return result;
}

void MenuModel::menuItemSelected (int id, int)
{
    ExecuteCommand (id);
}

bool MenuModel::ExecuteCommand (CommandID id)
{
    // Zero means that the command didn't run, and then nothing is echoed.
    if (commands().ExecutePressed (id) == 0)
        return false;

    const bool ownLine = id >= Command::mdiMenu && id <= Command::clearMDIHistory,
               jog = id >= Command::jogMenu && id <= Command::lastJog;
    // Loaded once into a local, so the pointer tested is the one used.
    auto* ui = Globals().userInterface.load();
    if (Settings().uiGCodeMDIHistory != 0 && ! ownLine && ! jog && ui != nullptr)
    {
        // The text of a recent file's command is the file's name, so the echo uses the name and id
        // of openLastFile for the whole range.
        const auto* echoed =
            commands().GetCommand (id >= Command::recentFiles && id <= Command::lastRecentFile ? Command::openLastFile : id);
        if (echoed != nullptr)
            ui->AddToMDIHistory ("//" + echoed->displayName, echoed->id);
    }
    return true;
}
