#pragma once

#include <limits>
#include <memory>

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
    /** The one that this thread works under, else a new one. What lasts longer than its work takes this. */
    static Permission Current();
    /** The same for a part of this thread's work, which TakeBack ends. */
    static Permission OfPart();
    /** For one thing that a script asks for by itself, on any of its threads. Each stop that comes out of that leaves the script
        its own, and every other one takes it. */
    static Permission OfPart (const std::shared_ptr<Permission>& script);
    /** This thread belongs to the script, and asks for it wherever it works under nothing else: also when the script calls the
        program's own library. Null: it belongs to none. */
    static void SetScript (std::shared_ptr<Permission> script);
    /** One that never held. */
    static Permission None();
    /** Somebody waits for the answer only so long from now on: nothing may begin behind his back. He may have asked earlier, in
        seconds of the clock. */
    static Permission For (double seconds, double asked = std::numeric_limits<double>::infinity());
    /** Somebody has pressed for it. A key that repeats, or a button that goes up, went down earlier: at `begun`. What he looked
       at may have been covered until `shown`. */
    static Permission ForPress (double made, double begun, double shown = -std::numeric_limits<double>::infinity());
    /** For what goes on as long as it likes when it has begun in time. */
    Permission Begun() const;
    /** What was asked for is carried out now, or what has waited since then. */
    void Arrive (double since = std::numeric_limits<double>::infinity());
    /** The number of the program that has asked. */
    void SetClient (int number) { client = number; }
    int GetClient() const { return client; }
    static constexpr int noClient = -1;
    /** When somebody asked, in seconds of the clock; now, where nobody has told. */
    double GetMoment() const;
    /** While one is set, who asks on this thread outside of any `Scope` asks with it. */
    static void SetPress (Permission* press);

    /** There has been no stop since. */
    bool Holds() const { return ! IsStopped(); }
    /** No stop has come since. */
    bool IsValid() const;
    /** One has, and not only for those who go on by themselves. */
    bool IsStopped() const;
    /** Nor a pause, and who asked still waits. */
    bool MayMove() const;
    /** A jog also has to begin at once: who asks for it looks at the machine, and lets go when it doesn't move. */
    bool MayJog() const { return ! late && MayMove(); }
    /** Who asks for the opposite of what there is may have meant "off", when he had to wait. With a value, switches may wait. */
    bool MayToggleOn() const { return ! late && ! IsStopped(); }

    /** Seconds for which somebody waits for what he has asked for. */
    static constexpr double patience = 10.0;
    /** Seconds until somebody has seen what is new. What he presses earlier was meant for what was there before. */
    static constexpr double reaction = 0.5;
    /** Who presses must have seen that the machine rests, as it does since then, and no window was in his way; programs, clients
       and scripts decide alone, as long as they are heard at once. `mover` is the press that had set it in motion. */
    bool MaySendOn (double rest, double mover) const;
    /** Infinity when nobody has pressed for it. */
    double GetPress() const { return pressed; }
    /** It has moved the machine, or stopped it. */
    bool HasActed() const { return acted; }
    /** The machine has obeyed this thread, which goes on by itself from here. */
    static void Act();

    // Every stop, emergency stop and pause says so here, whatever the machine is doing. What the thread that says it does next is
    // meant to follow it: the permission it works under stays as it was.
    static void Stop();
    static void Pause();

    /** Somebody has pressed a stop key while the machine stood, where a menu or an editor takes it: who is at work by himself, as
       a script that makes one part after the other, starts nothing more until somebody acts. */
    static void StopGoingOn();
    /** Somebody has closed a question of what is at work under this one. False: by a stop key, or right behind one. */
    bool GoOn();

    /** This thread releases an emergency stop, and goes on where that is what ends it. */
    static void Release();
    /** The controller tells that it is free: whatever was asked for by then never begins. Where somebody else's emergency stop
       was in force behind a release, that holds for who has released it, too. */
    static void EndEStop (bool releasedHere = true);

    /** How many pieces of this thread's work wait, while it does something for others. */
    static int CountWaiting();
    /** What this thread works under has lapsed: what was asked for can't begin at once, and must not begin later. */
    static void Lapse() { TakeBack (None()); }

    /** A part of this thread's work was done under a copy of its permission, on whatever thread. */
    static void TakeBack (const Permission& copy);

    /** This thread has waited for a script, and goes on behind the stops of that. Later ones are the script's alone. */
    static void Leave (Permission& script);

    /** Somebody has answered: he wants all that has waited for it to go on, also behind a stop. */
    static void Renew (const Permission& answer);

    /** While one lives, its thread waits for somebody's answer, and doesn't go on by itself. When he leaves a question by a stop
        key, he has not said "go on": the thread starts nothing more until somebody acts. */
    class Question
    {
    public:
        Question();
        ~Question();
        Question (const Question&) = delete;
        Question& operator= (const Question&) = delete;

    private:
        const int before;
    };

    /** For what another thread carries out when it can: as if who asks waited for it only so long. */
    Permission ForLater (double seconds) const;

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
        const bool waits;
    };

private:
    void Take (const Permission& other);

    int stops;
    int pauses;
    int ends;                                               // of emergency stops; who releases one has counted it already
    int halts;                                              // of those who go on by themselves
    int questions = 0;                                      // that are open
    double asked = std::numeric_limits<double>::infinity(); // s
    double pressed = std::numeric_limits<double>::infinity();
    double shown = -std::numeric_limits<double>::infinity();
    double end = std::numeric_limits<double>::infinity();
    bool late = false;
    bool acted = false;
    bool goesOn = false;
    int client = noClient;
    std::shared_ptr<Permission> whole; // of the script that this is a part of
};
