#pragma once

#include <string>

// The files "Kestrovan_in" and "Kestrovan_out" in the folder for temporary files, which carry requests and replies.
class TextPipe
{
public:
    static constexpr size_t longestText = 1024;
    // In a line of its own in front of a request whose sender had to wait for his turn: since when, in seconds of the clock that
    // all processes share. He holds the lock of the requests until he has his reply.
    static constexpr const char* moment = "<asked> ";

    TextPipe() = default;
    ~TextPipe() { Close(); }
    TextPipe (const TextPipe&) = delete;
    TextPipe& operator= (const TextPipe&) = delete;

    bool Serve();   // makes the files; false when another instance serves them or they can't be made
    bool Connect(); // false when no instance serves them
    void Close();
    bool IsOpen() const { return input >= 0 && output >= 0; }

    // What one read gives, at most the longest text; empty when nothing came in time.
    std::string Read (int milliseconds);
    // All of the text or nothing, at once. False when the other side has no room, or nobody reads there.
    bool Write (const std::string& text);
    void PutBack (const std::string& reply) const; // for whom it was
    bool HasReader() const;
    bool HasText (int milliseconds) const; // waits for it
    // Between the clients of all processes: who asks, and who may take a reply. A lock falls with its holder.
    bool LockRequests (int milliseconds) const { return Lock (output, milliseconds); }
    void UnlockRequests() const { Unlock (output); }
    static constexpr int unknownHolder = -1;
    int GetTurnHolder() const; // for who serves: the process that asks, 0 when there is none
    // Who asks for what is answered at once passes the one who has the turn, and keeps this lock until he has his reply: the
    // server holds all others back.
    bool LockReplies (int milliseconds) const { return Lock (serves ? output : input, milliseconds); }
    void UnlockReplies() const { Unlock (serves ? output : input); }
    // The next client must not take an old reply for its own.
    void DropUnread();

private:
    static int OpenOutput();
    static bool Lock (int file, int milliseconds);
    static void Unlock (int file);

    int input = -1;
    int output = -1;
    bool serves = false;
};
