/*
 * Runs the url function of expressions against a small local server that gives a prepared answer.
 * A download ends either as the text of the result or in a file below the profile folder, and its
 * number is the count of bytes, with 0 for a failure. The fixture is also the callback: it keeps
 * the last text and turns a reported error into a test failure, so a failed download must come
 * back as a plain 0.
 */
#include "core/Permission.h"
#include "expr/Evaluator.h"
#include "expr/tests/Recorder.h"
#include "testsupport/HttpServer.h"
#include "testsupport/TempFolder.h"

#include <filesystem>

using namespace Kestrovan::ExpressionUtils;

namespace
{
struct Url : testing::Test, Callback
{
    Url() { services.profileFolder = folder.path(); }

    double Run (const HttpServer& server, const std::string& file = {})
    {
        // Starts at -1, which differs from both a failure and a byte count, so a result that was
        // not written shows.
        double result = -1.0;
        const std::string text = "url('" + server.Address() + (file.empty() ? "')" : "', '" + file + "')");
        EXPECT_TRUE (evaluator.Evaluate (text, result, this));
        return result;
    }

    void OnResult (const std::string&, const std::string& textResult, double) override { text = textResult; }
    void OnError (const std::string&, const std::string& message) override { ADD_FAILURE() << message; }

    TempFolder folder;
    Recorder services;
    Evaluator evaluator{&services};
    std::string text;
};
}

TEST_F (Url, GivesATextOrAFile)
{
    const HttpServer server ("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhello");
    EXPECT_EQ (Run (server), 5.0);
    EXPECT_EQ (text, "hello");
    EXPECT_EQ (Run (server, "new.txt"), 5.0);
    // With a file name the content goes to the file and the text result stays empty.
    EXPECT_EQ (text, "");
    EXPECT_EQ (TempFolder::read (folder.file ("new.txt")), "hello");
}

TEST_F (Url, AFailedDownloadLeavesTheOldFile)
{
    const auto file = folder.write ("old.txt", "old");
    EXPECT_EQ (Run (HttpServer ("HTTP/1.1 404 Not Found\r\nContent-Length: 4\r\n\r\ngone"), "old.txt"), 0.0);
    // The header promises 50 bytes and 4 arrive, so a download cut short must count as failed.
    EXPECT_EQ (Run (HttpServer ("HTTP/1.1 200 OK\r\nContent-Length: 50\r\n\r\nhalf"), "old.txt"), 0.0);
    EXPECT_EQ (TempFolder::read (file), "old");
    // One entry, the old file: no half-written file may stay beside it.
    EXPECT_EQ (std::distance (std::filesystem::directory_iterator (folder.path()), {}), 1);
}

TEST_F (Url, ARelativeNameStaysInTheProfileFolder)
{
    const HttpServer server ("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhello");
    TempFolder outside;
    // A link inside the folder that leads out of it: the path looks harmless as text, so it has to
    // be resolved to be refused.
    std::filesystem::create_directory_symlink (outside.path(), folder.file ("link"));
    std::filesystem::create_directory (folder.file ("sub"));

    EXPECT_EQ (Run (server, "../escaped.txt"), 0.0);
    EXPECT_EQ (Run (server, "link/escaped.txt"), 0.0);
    // The name of an existing folder cannot be written as a file.
    EXPECT_EQ (Run (server, "sub"), 0.0);
    EXPECT_EQ (Run (server, "sub/inside.txt"), 5.0);
    // An absolute name may lead outside; the limit holds for relative ones.
    EXPECT_EQ (Run (server, outside.file ("absolute.txt")), 5.0);
    EXPECT_FALSE (std::filesystem::exists (outside.file ("escaped.txt")));
}

TEST_F (Url, AStopEndsTheWait)
{
    const HttpServer silent ("");
    services.onSlice = [this]
    {
        // The stop comes within a scope that ends with the slice, and the wait around it must
        // still notice. Returning true means that the slice itself does not end the wait.
        const Permission::Scope newForEachPress;
        if (services.slices == 5)
            Permission::Stop();
        return true;
    };
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ (Run (silent), 0.0);
    EXPECT_LT (std::chrono::steady_clock::now() - start, std::chrono::seconds (10));
}
