/*
 * Serves one connection after another on a thread of its own, at a free local port. Each caller's
 * request is read once, up to 4096 bytes, and its content ignored.
 */
#pragma once

#include <csignal>
#include <gtest/gtest.h>
#include <juce_core/juce_core.h>
#include <thread>

// Gives every caller the same answer, then hangs up; without an answer it lets them wait.
class HttpServer
{
public:
    explicit HttpServer (std::string text) : answer (std::move (text))
    {
        std::signal (SIGPIPE, SIG_IGN); // not everybody listens to the end
        EXPECT_TRUE (listener.createListener (0, "127.0.0.1"));
        thread = std::thread (
            [this]
            {
                while (std::unique_ptr<juce::StreamingSocket> client{listener.waitForNextConnection()})
                {
                    char request[4096];
                    client->read (request, sizeof request, false);
                    // Kept in the list, the connection stays open until the server is destroyed;
                    // otherwise the client closes at the end of the round.
                    if (answer.empty())
                        waiting.push_back (std::move (client));
                    else
                        client->write (answer.data(), static_cast<int> (answer.size()));
                }
            });
    }

    ~HttpServer()
    {
        // The port is asked for before closing, as a closed socket has none. The connection
        // attempt is to wake a thread still waiting for callers, so that join can return.
        const int port = listener.getBoundPort();
        listener.close();
        juce::StreamingSocket().connect ("127.0.0.1", port, 100);
        thread.join();
    }

    std::string Address() const { return "http://127.0.0.1:" + std::to_string (listener.getBoundPort()) + "/a"; }

private:
    std::string answer;
    juce::StreamingSocket listener;
    std::vector<std::unique_ptr<juce::StreamingSocket>> waiting;
    std::thread thread;
};
