#pragma once

#include "core/Live.h"

#include <memory>

/**
    The right to set the machine in motion: the number of stops at the moment of a request. Every request for motion takes one
    when it is made, and the code that begins the motion checks it, however much later: after a stop nothing begins that was asked
    for before. Any thread may use these.
*/
class Permission
{
public:
    /** A request is made now. */
    Permission();
    /** The one that this thread works under, else a new one. */
    static Permission Current();
    /** There has been no stop since the request. */
    bool Holds() const;
    /**
        Called by every stop, by an emergency stop and its release, and by a pause that finds nothing to hold. The calling
        thread's own permission still holds: what it does next is meant to follow the stop.
    */
    static void Stop();

    /** While one lives, its thread works under a permission. */
    class Scope
    {
    public:
        explicit Scope (const Permission& permission);
        /** Shared by all threads that work for the same script or client. A stop by one of them leaves it valid for all. */
        explicit Scope (std::shared_ptr<Permission> shared);
        /**
            Under none: each request takes a new permission. For code that handles other requests meanwhile, such as the loop of a
            message box.
        */
        Scope();
        ~Scope();
        Scope (const Scope&) = delete;
        Scope& operator= (const Scope&) = delete;

    private:
        std::shared_ptr<Permission> previous;
    };

    /** This thread's permission, for another thread that works for it. */
    static std::shared_ptr<Permission> Share();

private:
    Live<int> stops;
};
