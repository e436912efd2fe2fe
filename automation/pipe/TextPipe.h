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

    // All that can be read; empty when nothing came in time.
    std::string Read (int milliseconds);
    // Writes all of the text at once, or nothing. False when the other side has no room, or nobody reads there.
    bool Write (const std::string& text);
    bool HasReader() const;

    // A reply doesn't say which client it is for, so "Kestrovan_out" serves one client at a time, such as a shell. A client that
    // can makes a file of its own for its reply. True: the instance that serves allows that.
    bool MayWaitApart() const;
    // Makes that file, and gives the request as it has to be sent then.
    std::string WaitApart (const std::string& request);
    // For the instance that serves: takes the first such request out of what was read, and opens the client's file.
    bool Accept (std::string& data, std::string& request);
    int GetClient() const { return client; } // the process that has sent it
    // Removes replies that nobody has read: the next client must not take one for its own.
    void DropUnread();

private:
    static int OpenOutput();
    void WaitForText (int milliseconds) const;

    int input = -1;
    int output = -1;
    bool serves = false;
    std::string ownPath; // the client's own reply file
    int client = 0;
};
