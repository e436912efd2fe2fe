#include "expr/Functions.h"
#include "expr/Wait.h"

#include "core/ReplaceFile.h"
#include "core/TextConvert.h"
#include "core/ThreadHandler.h"

#include <filesystem>

namespace Kestrovan
{
namespace ExpressionUtils
{

namespace
{
constexpr size_t maxTextSize = 64 * 1024 * 1024;
constexpr int timeoutMs = 30000;
constexpr int maxRedirects = 5;

/** One of the downloads that run, given up ones too. The end of the process waits for them: it takes the toolkit's locks away. */
class Running
{
public:
    Running()
    {
        const std::lock_guard<std::mutex> guard (All().lock);
        ++All().count;
    }

    ~Running()
    {
        const std::lock_guard<std::mutex> guard (All().lock);
        --All().count;
        All().ended.notify_all();
    }

private:
    struct Downloads
    {
        ~Downloads()
        {
            std::unique_lock<std::mutex> guard (lock);
            ended.wait (guard, [this] { return count == 0; });
        }

        std::mutex lock;
        std::condition_variable ended;
        int count = 0;
    };

    static Downloads& All()
    {
        static Downloads all;
        return all;
    }
};

/** One download on a thread of its own, so that its caller can stop waiting. Both threads own it. */
class Download
{
public:
    Download (const std::string& address, const std::string& fileName) : url (juceStringFromStdString (address))
    {
        if (! url.isLocalFile())
        {
            web = std::make_unique<juce::WebInputStream> (url, false);
            web->withConnectionTimeout (timeoutMs).withNumRedirectsToFollow (maxRedirects);
            running.emplace(); // after the first use of the toolkit's locks, so the wait comes before their end
        }
        if (! fileName.empty())
            file = std::make_unique<FileReplacement> (fileName);
    }

    void Run()
    {
        if (web != nullptr)
        {
            if (web->connect (nullptr) && ! web->isError())
                complete = Read (*web);
        }
        else if (auto local = url.getLocalFile().createInputStream())
        {
            complete = Read (*local);
        }
    }

    void Cancel()
    {
        if (web != nullptr)
            web->cancel();
    }

    /** Whether the answer is what was asked for, not an error page or half a file. */
    bool IsGood() const { return complete && (web == nullptr || web->getStatusCode() / 100 == 2); }

    juce::WaitableEvent done{true};
    std::string text;
    std::unique_ptr<FileReplacement> file;

private:
    bool Read (juce::InputStream& stream)
    {
        std::vector<char> buffer (16384);
        const juce::int64 expected = stream.getTotalLength();
        juce::int64 size = 0;
        while (size != expected)
        {
            const int count = stream.read (buffer.data(), static_cast<int> (buffer.size()));
            if (count <= 0)
                break;
            size += count;
            if (file != nullptr)
                file->Write ({buffer.data(), static_cast<size_t> (count)});
            else
                text.append (buffer.data(), static_cast<size_t> (count));
            if (text.size() > maxTextSize)
            {
                text.clear();
                return false;
            }
        }
        return expected >= 0 ? size == expected : stream.isExhausted();
    }

    std::optional<Running> running; // goes last
    juce::URL url;
    std::unique_ptr<juce::WebInputStream> web;
    bool complete = false;
};

/** A relative name stays inside the profile folder, also through links; an absolute path is the user's own choice. */
bool IsAllowedTarget (const FunctionCall& call, const juce::File& target)
{
    if (juce::File::isAbsolutePath (juceStringFromStdString (call.Text (1))))
        return true;
    std::error_code error;
    const auto folder =
        std::filesystem::weakly_canonical (call.services.GetProfileFile ("").getFullPathName().toStdString(), error);
    const auto file = std::filesystem::weakly_canonical (target.getFullPathName().toStdString(), error);
    return ! error && ! folder.empty() &&
           std::mismatch (folder.begin(), folder.end(), file.begin(), file.end()).first == folder.end();
}
}

double FnUrl (FunctionCall& call)
{
    juce::File target;
    if (call.Count() == 2)
    {
        target = call.services.GetProfileFile (call.Text (1));
        if (target == juce::File() || target.isDirectory() || ! IsAllowedTarget (call, target))
            return 0.0;
    }

    const auto download = std::make_shared<Download> (call.Text (0), target.getFullPathName().toStdString());
    std::thread (
        [download]
        {
            RunWorker (nullptr, nullptr,
                       [&]
                       {
                           download->Run();
                           return 0;
                       });
            download->done.signal();
        })
        .detach();

    Wait wait (call.services);
    while (! download->done.wait (10))
    {
        if (wait.IsOver())
        {
            download->Cancel();
            return 0.0;
        }
    }

    if (call.Count() == 2)
    {
        // Here and not on the other thread, which may still hold the download: an unfinished file is gone when the call returns.
        const auto file = std::move (download->file);
        return download->IsGood() && file->Commit() ? static_cast<double> (target.getSize()) : 0.0;
    }

    call.textResult = std::move (download->text);
    return static_cast<double> (call.textResult.size());
}

} // namespace ExpressionUtils
} // namespace Kestrovan
