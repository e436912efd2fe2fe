#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <type_traits>

// Work that only the message thread may do, asked for by other threads.
namespace MessageThread
{
// Set when the application begins to shut down: from then on nobody waits for the message thread any more.
void SetLeaving (bool leaving);
bool IsLeaving();

// While one of these lives, MustGiveUp() also holds on its thread when `stop` gives true. `stop` may be called on any thread, and
// after the end of this object.
class GiveUpWhen
{
public:
    explicit GiveUpWhen (std::function<bool()> stop);
    ~GiveUpWhen();
    GiveUpWhen (const GiveUpWhen&) = delete;
    GiveUpWhen& operator= (const GiveUpWhen&) = delete;

private:
    std::function<bool()> previous;
};

// The calling thread must wait for nothing any more, and start nothing: the application is leaving, the thread is to exit, or its
// GiveUpWhen says so.
bool MustGiveUp();

// Runs the function on the message thread (at once when called there) and waits for its end.
// False when the wait was given up: the calling thread must, `stop` says so, or there is no message loop. A function that has not
// begun by then never runs. One that has begun goes on alone, so it must own everything it uses: capture by value or shared
// pointer, never the caller's stack. It works under the caller's Permission.
bool Run (std::function<void()> function, const std::function<bool()>& stop = {});

// The same with a result; empty when the wait was given up.
template <typename Function, typename Result = std::invoke_result_t<Function>>
std::optional<Result> Ask (Function function, const std::function<bool()>& stop = {})
{
    auto result = std::make_shared<std::optional<Result>>();
    if (! Run ([result, function]() mutable { *result = function(); }, stop))
        return {};
    return std::move (*result);
}
}
