#pragma once

#include "core/Live.h"
#include "machine/MotionCmd.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

/**
    Ring of records between interpreter and planner. The planner reads them in order and may look at them again until the
    controller has executed them; then they are released.

        release ... read ... write
           held      unread      free

    It owns copies of the records. Only the engine's thread works with it; other threads may ask for its counts.
*/
class MotionCmdQueue
{
public:
    MotionCmdQueue() = default;
    ~MotionCmdQueue() { Free(); }
    MotionCmdQueue (const MotionCmdQueue&) = delete;
    MotionCmdQueue& operator= (const MotionCmdQueue&) = delete;

    /** 32 to 2^20 places; fewer when the memory does not suffice. */
    void Allocate (int newSize);
    /** Destroys the records and the ring. */
    void Free();

    int GetSize() const { return size; }
    int GetWriteIndex() const { return write; }
    int GetReadIndex() const { return read; }
    int GetReleaseIndex() const { return release; }

    int GetUsedCount() const { return Distance (release, write); }
    int GetUnreadCount() const { return Distance (read, write); }
    /** One place always stays empty. */
    int GetFreeCount() const { return size > 0 ? size - 1 - GetUsedCount() : 0; }
    int WrapIndex (int i) const { return (i + size) % size; }
    /**
        Waits until so many places are free; not for the engine's thread. False when the ring is too small, after ten minutes, or
        when the thread must end. Only tests call it.
    */
    bool WaitForFree (int count) const;

    /** Stores a copy, its id the place in the ring. False, and a warning, when the ring has caught up with held records. */
    bool Push (const MotionCmd::Data& record);
    /** Null when nothing is unread. */
    MotionCmd::Data* ReadNext();
    MotionCmd::Data* PeekNext() const { return GetItem (read); }
    /** Null outside the ring and for a free place. */
    MotionCmd::Data* GetItem (int i) const;
    /** To read records again, or to skip some. */
    void SetReadIndex (int i) { read = i; }

    /** Frees the held records before the limit, but none that is unread. */
    void ReleaseUpTo (int limit);
    void ReleaseNext() { ReleaseUpTo (size > 0 ? WrapIndex (release + 1) : 0); }
    /** Lets an empty ring go on after place i, if it has that many places. */
    void GoOnAfter (int i);
    /** Destroys every record that the planner has not read yet. */
    void DiscardUnread();

    /** Called when a record was lost, and when a wait takes long. */
    std::function<void (const std::string&)> onWarning;

private:
    int Distance (int from, int to) const { return size > 0 ? (size + to - from) % size : 0; }

    std::vector<std::unique_ptr<MotionCmd::Data>> items;
    Live<int> size;
    Live<int> write;
    Live<int> read;
    Live<int> release;
};
