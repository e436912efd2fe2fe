#pragma once

#include "core/NamedValues.h"
#include "core/StringList.h"
#include "interpreter/read/LineWords.h"
#include "interpreter/read/Subs.h"
#include "interpreter/state/ModalState.h"

#include <deque>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

namespace Interpreter
{

class LineListCls;

/** The call frames of a run, the main program outermost. */
class ContextCls
{
public:
    /**
        What a frame keeps of a line whose M code runs as a program of its own (tool change, spindle start):
        the line's modes are set, then the program runs, then the rest of the line.
    */
    struct KeptLine
    {
        LineWordsStruct words;
        Kestrovan::StringList bracketComments;
        int stopKind = -1;
        int lineIndex = -1;
        int mainLine = -1;
        int itemCount = 0;
        double feedInverseTime = ModalStateCls::notSet; // holds for one line only
    };

    class Data
    {
    public:
        virtual ~Data() = default;

        std::string name;                    // empty for the main program
        SubsCls::Data* subroutine = nullptr; // null for the main program
        LineListCls* lines = nullptr;        // null: the run's main program
        int currentLine = 0;
        bool calledByM98 = false;
        bool started = false; // a line of its text other than blanks was read
        std::deque<SubsCls::Data*> pendingCalls;
        std::unique_ptr<KeptLine> keptLine;
        Kestrovan::NameValueCls locals;
        std::shared_ptr<const ModalValues> savedState; // null: nothing saved in this frame
        bool autoRestore = false;
        SubsCls localSubs;
        std::unordered_map<int, int> jumpCache; // N label -> line
    };

    Data* Push (const std::string& name, SubsCls::Data* subroutine, LineListCls* lines, int startLine);
    void Pop();
    void Clear();

    int GetCount() const { return (int) frames.size(); }
    /** Frame n from the outermost (0); null outside. */
    Data* GetItem (int n) const;
    Data* GetFirst() const;
    Data* GetCurrent() const;
    /** The innermost frame of exactly this name. */
    Data* FindFrame (const std::string& name) const;
    /**
        Whether the innermost frame would see another number than 0 on other controls, where a subprogram shares #31 and above
        with its caller, and after M98 also #1 to #30.
    */
    bool IsSetByCaller (int number) const;
    /** Moves the innermost frame on by one line and returns it. */
    Data* NextLine();

private:
    std::vector<std::unique_ptr<Data>> frames;
};

} // namespace Interpreter
