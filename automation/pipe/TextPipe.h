#pragma once

#include <string>

// The files "Kestrovan_in" and "Kestrovan_out" in the folder for temporary files, which carry requests and replies.
class TextPipe
{
public:
    static constexpr size_t longestText = 1024;

    TextPipe() = default;
    ~TextPipe() { Close(); }
    TextPipe (const TextPipe&) = delete;
    TextPipe& operator= (const TextPipe&) = delete;

    bool Serve (bool apart = true); // makes the files; false when another instance serves them or they can't be made
    bool Connect();                 // false when no instance serves them
    void Close();
    bool IsOpen() const { return input >= 0 && output >= 0; }

    // All that waits there; empty when nothing came in time.
    std::string Read (int milliseconds);
    // All of the text or nothing, at once. False when the other side has no room, or nobody reads there.
    bool Write (const std::string& text);
    bool HasReader() const;

    // Replies name nobody, so "Kestrovan_out" is for one client at a time, such as a shell. Who can, waits in a file of his own.
    bool MayWaitApart() const;
    // Gives the request as it has to be sent then.
    std::string WaitApart (const std::string& request);
    // For who serves: takes the first such request out of what was read, and opens that file.
    bool Accept (std::string& data, std::string& request);
    int GetClient() const { return client; } // the process that has sent it
    // The next client must not take an old reply for its own.
    void DropUnread();

private:
    static int OpenOutput();
    void WaitForText (int milliseconds) const;

    int input = -1;
    int output = -1;
    bool serves = false;
    std::string ownPath; // of who waits apart
    int client = 0;
};
