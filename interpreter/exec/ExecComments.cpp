/*
 * Carries out comments that are commands. One table ties each word to the way it is matched and to
 * either a comment kind or a method. ExecComments goes through the line's comments in order: an
 * entry with a method acts at once in the interpreter, while the others become records in the
 * command queue and take effect when the machine gets there. Comments that fit no entry are passed
 * over without an error.
 */
#include "core/NumberText.h"
#include "core/StringUtils.h"
#include "expr/Evaluator.h"
#include "interpreter/exec/LineExec.h"

namespace Interpreter
{

/** Comments whose text begins with one of these words are commands; the first that fits counts. */
struct LineExecCls::CommentCommand
{
    enum Form
    {
        Text,  // all after the word is its argument
        Exact, // the whole comment is the word
        Prefix // whatever follows
    };

    const char* word;
    Form form;
    int kind; // CommentKind, done when the machine comes to this place; 0: the interpreter acts itself
    const char* help;
    // When this is set it runs at once and kind plays no part; when it is null the comment is
    // queued under its kind.
    int (LineExecCls::*run) (const std::string& argument) = nullptr;

    bool Fits (const std::string& comment) const
    {
        const size_t length = std::strlen (word);
        // Case doesn't matter: PRINT,hello fits the word print, with its comma. Exact also
        // compares the length, so status with more text behind it does not fit the entry that
        // empties the status bar.
        return compareNoCaseN (comment, word, length) == 0 && (form != Exact || comment.size() == length);
    }
};

// The order counts. The entry point with the form Prefix fits whatever begins with these letters,
// so it would swallow pointpos or pointsclear if it stood above them. A new word that begins with
// point has to go before it. The table is built at the first call and shared from then on.
const std::vector<LineExecCls::CommentCommand>& LineExecCls::GetCommentCommands()
{
    using namespace MotionCmd;
    using Command = CommentCommand;
    // clang-format off
    static const std::vector<Command> commands = {
        {"clear", Command::Exact, CommentClearLog, "empties the log"},
        {"print,", Command::Text, CommentPrint, "a line in the log"},
        {"status,", Command::Text, CommentStatus, "text of the status bar"},
        {"status", Command::Exact, CommentStatus, "empties the status bar"},
        {"msg,", Command::Text, CommentMessage, "shows a message and waits for its OK"},
        {"msgdlg,", Command::Text, CommentMessage, "the same"},
        {"clipboard,", Command::Text, CommentClipboard, "puts a text on the clipboard"},
        {"mdi,", Command::Text, CommentToMdiLine, "puts a text into the MDI line"},
        {"log,", Command::Text, CommentLogLine, "a line in the log file"},
        {"logcreate,", Command::Text, CommentLogCreate, "begins a log file of that name"},
        {"logopen,", Command::Text, CommentLogOpen, "goes on with a log file"},
        {"logclose", Command::Exact, CommentLogClose, "closes it"},
        {"paramsclear", Command::Exact, CommentClearParameters, "deletes the parameters that programs have made"},
        {"pointsclear", Command::Exact, CommentClearPoints, "empties the list of points"},
        {"pointssave,", Command::Text, CommentSavePoints, "saves it as a file"},
        {"pointsload,", Command::Text, CommentLoadPoints, "loads it"},
        {"pointsshapes", Command::Exact, CommentAddShapes, "adds the points of the shapes (G06)"},
        {"point,", Command::Text, CommentAddPoint, "adds a point such as X1 Y2, in the program's units"},
        {"pointpos", Command::Exact, CommentAddPosition, "adds the position of the machine"},
        {"point", Command::Prefix, CommentAddProbed, "adds the last probed position"},
        {"py,", Command::Text, CommentPython, "runs Python"},
        {"pythr,", Command::Text, CommentPythonThread, "runs Python beside the program"},
        {"name,", Command::Text, 0, "name of the program", &LineExecCls::SetProgramName},
        {"desc,", Command::Text, 0, "its description", &LineExecCls::SetProgramDescription},
        {"dlgname,", Command::Text, 0, "begins a dialog with that title", &LineExecCls::BeginDialog},
        {"dlgname", Command::Exact, 0, "begins a dialog", &LineExecCls::BeginDialog},
        {"dlg,", Command::Text, 0, "a field of the dialog", &LineExecCls::AddDialogItem},
        {"dlgshow", Command::Exact, 0, "shows the dialog; its values become parameters", &LineExecCls::ShowDialog},
        {"array,", Command::Text, 0, "base, values: their count and the values become parameters from #base on", &LineExecCls::StoreArray},
        {"arrchr,", Command::Text, 0, "base, text: the same with its characters", &LineExecCls::StoreCharacters},
        {"crc16,", Command::Text, 0, "base: adds the CRC-16 to such a list", &LineExecCls::AppendCrc16},
        {"crc32,", Command::Text, 0, "has no effect", &LineExecCls::IgnoreComment},
        {"txt,", Command::Text, CommentNamedText, "keeps a text under a name: name, comma, text"},
        {"sw_reset", Command::Exact, CommentStopwatchStart, "has no effect that can be seen"},
        {"sw_print", Command::Exact, CommentStopwatchPrint, "has no effect that can be seen"},
        {"block_begin", Command::Exact, 0, "no pause from here on", &LineExecCls::BeginBlock},
        {"block_end", Command::Exact, 0, "up to here", &LineExecCls::EndBlock},
        {"usb,", Command::Text, CommentToDevice, "sends a command to a pendant or USB device: device, comma, command"},
        {"expr,", Command::Text, CommentExpression, "runs an expression"},
        {"color=", Command::Prefix, 0, "colour of the tool path from here on, such as 0xFF0000", &LineExecCls::SetToolpathColour},
        {"color", Command::Exact, 0, "the usual colour again", &LineExecCls::SetToolpathColour},
    };
    // clang-format on
    return commands;
}

// The help comes from the same table that ExecComments searches, so a new entry shows up here by
// itself.
std::vector<std::pair<std::string, std::string>> LineExecCls::GetCommentHelp()
{
    std::vector<std::pair<std::string, std::string>> help;
    for (const auto& command : GetCommentCommands())
        help.emplace_back (command.word, command.help);
    return help;
}

int LineExecCls::ExecComments()
{
    const auto& commands = GetCommentCommands();
    for (size_t i = 0; i < bracketComments.GetCount(); ++i)
    {
        const std::string& comment = bracketComments.GetRef (i);
        const auto command =
            std::find_if (std::begin (commands), std::end (commands), [&] (const CommentCommand& c) { return c.Fits (comment); });
        // An ordinary remark of the programmer, which is no error.
        if (command == std::end (commands))
            continue;

        // What follows the word, unchanged: color=0xFF0000 hands over 0xFF0000. Blanks are kept,
        // so a method that minds them has to trim.
        const std::string argument = command->form == CommentCommand::Exact ? "" : comment.substr (std::strlen (command->word));
        // A queued Prefix command loses what follows its word: point 5 is queued with an empty
        // text.
        if (command->run == nullptr)
            QueueComment (command->kind, command->form == CommentCommand::Text ? argument : "");
        else if ((this->*command->run) (argument) != 0)
            return 1;
    }
    // Reached once each comment is done. A method that fails ends the loop early, and the comments
    // after it on the line don't run.
    return 0;
}

void LineExecCls::QueueComment (int kind, const std::string& argument)
{
    // Without a consumer nobody would carry out the record, so nothing is queued and no
    // synchronisation is asked for.
    if (commandConsumer == nullptr)
        return;
    if (kind == MotionCmd::CommentMessage)
        TouchTool();
    // Only the text of an expression is parsed; other kinds never get that far because the first
    // condition fails.
    const bool mayWait = kind == MotionCmd::CommentExpression && Kestrovan::ExpressionUtils::ParsedText (argument).MayWait();
    if (mayWait || kind == MotionCmd::CommentAddPosition || kind == MotionCmd::CommentPython ||
        kind == MotionCmd::CommentPythonThread)
        Cmd_Synchronize (false); // these may read the machine's position, so it has to arrive first
    CmdQueueCls::Record record = MakeRecord (MotionCmd::Comment);
    record->comment.commentKind = kind;
    record->comment.inches = modalState->units == UnitsInches;
    // std::string::copy writes no terminating zero, so the bytes behind the text have to be zero
    // already. Longer texts are cut, which leaves room for that zero.
    argument.copy (record->comment.text, MotionCmd::CommentData::maxText - 1);
    // Set for expressions that may wait and for text that goes to the MDI line, but not for the
    // other kinds that synchronise above.
    record->needsStop = mayWait || kind == MotionCmd::CommentToMdiLine;
    cmdQueue.Push (std::move (record));
}

// Gives a known word without effect its place in the table, and so in the help too.
int LineExecCls::IgnoreComment (const std::string&)
{
    return 0;
}

int LineExecCls::SetProgramName (const std::string& argument)
{
    // The name also becomes the title of a dialog that gives none of its own.
    modalState->programName = dialogTitleDefault = argument;
    return 0;
}

int LineExecCls::SetProgramDescription (const std::string& argument)
{
    modalState->programDescription = argument;
    return 0;
}

/** Lines of a block don't pause; a pause on its last line does. */
int LineExecCls::BeginBlock (const std::string&)
{
    if (commandConsumer != nullptr)
        modalState->inBlock = true;
    return 0;
}

int LineExecCls::EndBlock (const std::string&)
{
    // An end without a beginning changes nothing, and so does a second end.
    if (commandConsumer != nullptr && modalState->inBlock)
    {
        ++cmdsSincePause;
        modalState->inBlock = false;
    }
    return 0;
}

// Works for both entries: color= passes its value, and color alone passes an empty text, which is
// no number and leads to 0.
int LineExecCls::SetToolpathColour (const std::string& argument)
{
    if (positionConsumer == nullptr)
        return 0;
    int colour = 0;
    const bool given = stringToIntHex (trimCopy (argument), &colour);
    // The top byte is set for a given colour, so black becomes 0xFF000000 and stays apart from 0,
    // which stands for the usual colour.
    toolpathColour = given ? (int) ((unsigned) colour | 0xff000000u) : 0;
    return 0;
}

} // namespace Interpreter
