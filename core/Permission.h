#pragma once

/**
    The right to set the machine in motion. Who asks for motion takes one at that moment, and it is looked at when the motion
    begins, however much later: a stop that has come in between makes it void, and so does a pause for what has not begun by then.
    Any thread may use these.
*/
class Permission
{
public:
    /** Somebody asks now. */
    Permission();
    /** The one that this thread works under, else a new one. */
    static Permission Current();

    /** No stop has come since. */
    bool IsValid() const;
    /** Nor a pause. */
    bool MayMove() const;

    // Every stop, emergency stop and pause says so here, whatever the machine is doing. What the thread that says it does next is
    // meant to follow it: the permission it works under stays as it was.
    static void Stop();
    static void Pause();

    /** A part of this thread's work was done under a copy of its permission, on whatever thread. */
    static void TakeBack (const Permission& copy);

    /** While one lives, its thread works under the permission. */
    class Scope
    {
    public:
        explicit Scope (Permission& permission) : Scope (&permission) {}
        /** Under none: who asks meanwhile takes a new one. */
        Scope() : Scope (nullptr) {}
        ~Scope();
        Scope (const Scope&) = delete;
        Scope& operator= (const Scope&) = delete;

    private:
        explicit Scope (Permission* permission);
        Permission* previous;
    };

private:
    int stops;
    int pauses;
};
