#pragma once

#include "core/Live.h"

#include <limits>
#include <memory>

/**
    The right to set the machine in motion: the number of stops at the moment of a request. Every request for motion takes one when
    it is made, and the code that begins the motion checks it, however much later: after a stop nothing begins that was asked for
    before. Any thread may use these.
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
        Called by every stop, by an emergency stop and its release, and by a pause that finds nothing to hold. The calling thread's
        own permission still holds: what it does next is meant to follow the stop.
    */
    static void Stop();

    /** While one lives, its thread works under a permission. */
    class Scope
    {
    public:
        explicit Scope (const Permission& permission);
        /** Shared by all threads that work for the same script or client: its own stops end the right of none of them. */
        explicit Scope (std::shared_ptr<Permission> shared);
        /** Under none: what this thread does for others, as the loop of a message box does, asks anew each time. */
        Scope();
        ~Scope();
        Scope (const Scope&) = delete;
        Scope& operator= (const Scope&) = delete;

    private:
        std::shared_ptr<Permission> previous;
    };

    /** This thread's, for another one that works for it. */
    static std::shared_ptr<Permission> Share();

    // ---- Going: these only keep their last callers running ----
    static Permission None();
    static Permission For (double, double = 0.0) { return {}; }
    static Permission ForPress (double, double, double = 0.0) { return {}; }
    Permission Begun() const { return *this; }
    void Arrive (double = 0.0) {}
    void SetClient (int) {}
    int GetClient() const { return noClient; }
    static constexpr int noClient = -1;
    double GetMoment() const;
    static void SetPress (Permission*) {}
    bool IsValid() const { return Holds(); }
    bool IsStopped() const { return ! Holds(); }
    bool MayMove() const { return Holds(); }
    bool MayJog() const { return Holds(); }
    bool MayToggleOn() const { return Holds(); }
    static constexpr double patience = 10.0;
    static constexpr double reaction = 0.5;
    double GetPress() const { return std::numeric_limits<double>::infinity(); }
    static void StopGoingOn() {}
    static int CountWaiting() { return 0; }
    static void TakeBack (const Permission&) {}
    Permission ForLater (double) const { return *this; }
    static Permission OfPart() { return Current(); }
    static Permission OfPart (const std::shared_ptr<Permission>& script) { return *script; }
    static void SetScript (const std::shared_ptr<Permission>&) {}
    static void Act() {}
    static void Lapse() {}
    static void Leave (Permission&) {}
    static void Renew (const Permission&) {}
    bool HasActed() const { return false; }
    struct Question
    {
        Question() {}
        ~Question() {}
    };

private:
    Live<int> stops;
};
