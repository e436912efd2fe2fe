#include "core/NumberText.h"
#include "core/StringUtils.h"
#include "interpreter/exec/Interpreter.h"

namespace Interpreter
{

/** Comments whose text begins with one of these words are commands; the first that fits counts. */
struct LineParseCls::CommentCommand
{
    enum Form
    {
        Text,  // all behind the word is its argument
        Exact, // the whole comment is the word
        Prefix // whatever follows
    };

    const char* word;
    Form form;
    int kind; // what the machine does when it comes to this place; 0: the interpreter acts itself
    int (LineParseCls::*run) (const std::string& argument) = nullptr;

    bool Fits (const std::string& comment) const
    {
        const size_t length = std::strlen (word);
        return compareNoCaseN (comment, word, length) == 0 && (form != Exact || comment.size() == length);
    }
};

int LineParseCls::ExecComments()
{
    using Command = CommentCommand;
    static const Command commands[] = {
        {"clear", Command::Exact, 1},
        {"print,", Command::Text, 2},
        {"status,", Command::Text, 3},
        {"status", Command::Exact, 3},
        {"msg,", Command::Text, 4},
        {"msgdlg,", Command::Text, 4},
        {"clipboard,", Command::Text, 5},
        {"mdi,", Command::Text, 6},
        {"log,", Command::Text, 8},
        {"logcreate,", Command::Text, 9},
        {"logopen,", Command::Text, 10},
        {"logclose", Command::Exact, 11},
        {"paramsclear", Command::Exact, 12},
        {"pointsclear", Command::Exact, 16},
        {"pointssave,", Command::Text, 17},
        {"pointsload,", Command::Text, 18},
        {"pointsshapes", Command::Exact, 19},
        {"point,", Command::Text, 13},
        {"pointpos", Command::Exact, 14},
        {"point", Command::Prefix, 15},
        {"py,", Command::Text, 20},
        {"pythr,", Command::Text, 21},
        {"name,", Command::Text, 0, &LineParseCls::SetProgramName},
        {"desc,", Command::Text, 0, &LineParseCls::SetProgramDescription},
        {"dlgname,", Command::Text, 0, &LineParseCls::BeginDialog},
        {"dlgname", Command::Exact, 0, &LineParseCls::BeginDialog},
        {"dlg,", Command::Text, 0, &LineParseCls::AddDialogItem},
        {"dlgshow", Command::Exact, 0, &LineParseCls::ShowDialog},
        {"array,", Command::Text, 0, &LineParseCls::StoreArray},
        {"arrchr,", Command::Text, 0, &LineParseCls::StoreCharacters},
        {"crc16,", Command::Text, 0, &LineParseCls::AppendCrc16},
        {"crc32,", Command::Text, 0, &LineParseCls::IgnoreComment},
        {"txt,", Command::Text, 7},
        {"sw_reset", Command::Exact, 23},
        {"sw_print", Command::Exact, 24},
        {"block_begin", Command::Exact, 0, &LineParseCls::BeginBlock},
        {"block_end", Command::Exact, 0, &LineParseCls::EndBlock},
        {"usb,", Command::Text, 25},
        {"expr,", Command::Text, 26},
        {"color=", Command::Prefix, 0, &LineParseCls::SetToolpathColour},
        {"color", Command::Exact, 0, &LineParseCls::SetToolpathColour},
    };

    for (size_t i = 0; i < bracketComments.GetCount(); ++i)
    {
        const std::string& comment = bracketComments.GetRef (i);
        const auto command =
            std::find_if (std::begin (commands), std::end (commands), [&] (const Command& c) { return c.Fits (comment); });
        if (command == std::end (commands))
            continue;

        const std::string argument = command->form == Command::Exact ? "" : comment.substr (std::strlen (command->word));
        if (command->run == nullptr)
            QueueComment (command->kind, command->form == Command::Text ? argument : "");
        else if ((this->*command->run) (argument) != 0)
            return 1;
    }
    return 0;
}

void LineParseCls::QueueComment (int kind, const std::string& argument)
{
    if (commandConsumer == nullptr)
        return;
    CmdQueueCls::Record record = cmdQueue.Make (MotionCmd::Comment, mainLine);
    record->comment.commentKind = kind;
    argument.copy (record->comment.text, MotionCmd::CommentData::maxText - 1);
    cmdQueue.Push (std::move (record));
}

int LineParseCls::IgnoreComment (const std::string&)
{
    return 0;
}

int LineParseCls::SetProgramName (const std::string& argument)
{
    modalState->programName = dialogTitleDefault = argument;
    return 0;
}

int LineParseCls::SetProgramDescription (const std::string& argument)
{
    modalState->programDescription = programDescriptionCopy = argument;
    return 0;
}

/** Lines of a block don't pause; a pause on its last line does. */
int LineParseCls::BeginBlock (const std::string&)
{
    if (commandConsumer != nullptr)
        modalState->inBlock = true;
    return 0;
}

int LineParseCls::EndBlock (const std::string&)
{
    if (commandConsumer != nullptr && modalState->inBlock)
    {
        ++cmdsSincePause;
        modalState->inBlock = false;
    }
    return 0;
}

int LineParseCls::SetToolpathColour (const std::string& argument)
{
    if (positionConsumer == nullptr)
        return 0;
    int colour = 0;
    const bool given = stringToIntHex (trimCopy (argument), &colour);
    toolpathColour = given ? (int) ((unsigned) colour | 0xff000000u) : 0;
    return 0;
}

} // namespace Interpreter
