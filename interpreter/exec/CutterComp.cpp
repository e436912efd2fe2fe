#include "interpreter/exec/CutterComp.h"

namespace Interpreter
{

bool CutterCompCls::StartCompensation (Point, int, double)
{
    return false;
}

void CutterCompCls::Accept (Record record)
{
    output.push_back (std::move (record));
}

int CutterCompCls::FinishCompensation()
{
    return OutputCount();
}

void CutterCompCls::ResetCompensation()
{
    pending.clear();
    output.clear();
    active = false;
}

CutterCompCls::Record CutterCompCls::PopOutput()
{
    if (output.empty())
        return nullptr;
    Record record = std::move (output.front());
    output.pop_front();
    return record;
}

} // namespace Interpreter
