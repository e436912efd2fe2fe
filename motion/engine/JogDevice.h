#pragma once

#include "core/Axis.h"
#include "core/Permission.h"

#include <array>
#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

class EngineServices;
class MachineStateCls;

/** What a jog needs of the engine. */
class JogStarter
{
public:
    virtual bool IsReadyForCommand() = 0;
    /** The axes move while GetVelocities gives them a velocity. */
    virtual bool StartJogMove() = 0;
    virtual bool StartJogToTarget (const double* directions, double speed, double step) = 0;

protected:
    ~JogStarter() = default;
};

/**
    While one lives, it asks for the jogs of this thread's expressions, and only it can let go of them: with zeros, or by silence.
    What has begun goes on when its sender is gone: anybody may end it.
*/
class JogSender
{
public:
    enum Kind
    {
        Asks,         // when he wants something: his zeros end every jog
        TellsPlace,   // of a stick, again and again: zeros are its rest, and end only what it has held
        TellsChanges, // the same, but it is silent while it is held still
        EndsAll       // of a pedal that is let go: silent as well, and its zeros end every jog
    };

    /** isNew: it may be the next process of a tool that starts one for each request, and goes on where the last new one was. */
    explicit JogSender (std::string name, Kind kind = Asks, bool isNew = false);
    ~JogSender();
    JogSender (const JogSender&) = delete;
    JogSender& operator= (const JogSender&) = delete;

    static const JogSender* Current(); // null: somebody who presses, or one of the others

    const std::string name;
    const Kind kind;
    const bool isNew;

private:
    const JogSender* const previous;
};

/**
    Collects the jog requests of all sources, lets one of them drive the machine and keeps its velocities fresh. A source
    that falls silent stops the axes. Nobody's jog waits: a source that asks behind a stop, or while a program, a window or
    another source has the machine, has to be let go before it can move the axes.
*/
class JogDeviceCls
{
public:
    enum Source
    {
        SourceNone = 0,
        SourceInputs = 1,     // jog inputs of the controller
        SourceHandwheel = 2,  // handwheel input of the controller
        SourcePendant = 3,    // USB pendant
        SourceExpression = 4, // expression functions
        SourceExternal = 5,   // automation interface
        SourceKeys = 6,       // jog keys of the main window
        SourceButtons = 7     // jog buttons of the jog panel
    };

    JogDeviceCls (EngineServices& services, MachineStateCls& machine);

    void SetEngine (JogStarter* starter) { engine = starter; }
    void Initialise() {}

    /** commandId 1001 to 1052, inputSpec the jog input of the command's shortcut. */
    void AddBinding (int commandId, int inputSpec);
    void ClearBindings();

    // Nine velocity factors, signed. step: one step instead of a motion that lasts.

    /** Jog keys and jog buttons. They call Touch all the time while they are held and Reset when they are released. */
    bool SetJog (const double* velocities, bool step, int source);
    void Reset (bool clearStep);
    /** Where it isn't renewed, the jog ends by its time-out. */
    void Touch (bool renewed = true);
    /** Seconds. A window or device held up for longer doesn't hear of a release: its jog ends, and needs another press. */
    static constexpr double longestHoldUp = 0.4;
    /** All of them 0, or a second without any request: who has asked lets go. */
    void SetExpressionJog (bool step, const double* velocities, double speed, double rounding);
    void SetExternalJog (bool step, const double* velocities);
    /** The device has told all about its stick, which is held as it was. */
    void KeepExpressionJog (const std::string& device);
    /** A device's statements have run since then. Without asking for a jog, it has let go, unless nobody knows. True when they
        have. */
    bool EndReport (const std::string& device, double since, bool isUnknown = false);
    /** The device holds nothing behind the step that it has asked for, which is made all the same. */
    void EndStep (const std::string& device);
    /** The device is gone, or new, and nobody knows where its stick stands: it has to be seen at rest first. */
    void EndExpressionJog (const std::string& device);
    /** What it asks for now has to be let go first. */
    void RefuseExpressionJog (const std::string& device);
    /** Of expressions and other programs, or only of those whose names begin so: who still asks has to let go first. */
    void EndRequests (const std::string& names = {});
    /** The engine says all the time that the process runs. */
    void Beat();
    /** Nobody could be heard since then: that was no silence. */
    void ForgetSilence (double since);

    bool IsJogging();
    bool IsJoggingKeys (bool& step);
    int GetMode();

    // ---- For the engine and the planner, on the engine's thread ----

    /** A stop, a program or a dialog ends every jog. What is asked for until EndInterruption, or until the next Process, never
        begins. */
    void Interrupt();
    /** Nobody could be heard for longer than `longestHoldUp`: inputs and wheels that read as pressed now have to be let go first,
        but for those that move the axes. */
    void RefusePressed();
    /** Before others see that the machine rests: who asks behind that may begin. */
    void EndInterruption();
    /** Starts a jog that a source asks for; true when one started. */
    bool Process();
    /** After every cycle while IsActive: takes the source's new values, or stops when it has fallen silent. */
    void CheckTimeout();
    bool IsActive();
    /**
        The jog in work, velocities, speed and rounding from the same moment. A blocked axis gets 0 until its velocity was 0.
        Speed and rounding stay those of this call until the next one.
    */
    void GetVelocities (double* velocities, bool* blocked);
    double GetSpeed() const { return plannerSpeed; }
    double GetRound() const { return plannerRound; }

private:
    struct Request
    {
        double velocity[9] = {};
        std::array<std::optional<Permission>, 9> held; // each axis, as far as is known; since it was pushed
        bool isStick = false;
        bool step = false;
        bool valid = false;                                     // not taken yet
        Permission permission;                                  // since it was let go
        double time = 0.0;                                      // when it was made
        double waits = 0.0;                                     // since it was made first, and nobody has taken it; 0: it doesn't
        double free = 0.0;                                      // from then on it counts as let go
        double ended = 0.0;                                     // when it was last let go with zeros
        bool released = true;                                   // with zeros, as far as is known, and not made since
        double heard = std::numeric_limits<double>::infinity(); // when it was last known to be held; others ask again
    };

    struct Binding
    {
        uint32_t mask = 0;
        AxisDirMask directions = 0;
        bool step = false;
    };

    /** A handwheel with its selectors. */
    struct Wheel
    {
        double velocity = 0.0;
        int axis = -1; // -1: none selected
        int range = -1;
        bool IsTurning() const { return velocity != 0.0 && axis >= 0 && range >= 0; }
    };

    /** What a source wants. */
    struct Wish
    {
        int source = SourceNone;
        double velocity[9] = {};
        bool step = false;
        double speed = 0.0;
        double amount = 0.0; // rounding grid, or length of the step
        Permission permission = Permission::Current();
    };

    bool Start (Wish wish);
    void Refuse (int source);
    static void Refuse (Request& request);
    Request& GetRequest (const JogSender* sender);
    void ForgetSenders();
    void SetRequest (Request& request, bool step, const double* velocities);
    void LetGo (const Request& request, size_t axis);
    void LoseStick (Request& request);
    bool IsHeldBack (const Request& request) const;
    bool TakeRequest (Request& request);
    bool IsHandwheelAtRest() const;
    void Listen (bool taken, int owner);
    void ReleaseJog (bool expressionAsked, bool externalAsked);
    Wish ChooseSource (bool expressionAsked, bool externalAsked);
    Wish FromRequest (const Request& request, int source, double newSpeed, double amount) const;
    Wish FromWheel (const Wheel& wheel, int source) const;
    static bool IsInForce (const Request& request);
    bool RefreshVelocities();
    bool RefreshFromWheel (const Wheel& wheel);
    uint32_t GetKeys();
    bool SumBindings (double* sum, bool withSteps);
    Wheel ReadPendant() const;
    Wheel ReadHandwheel() const;
    double WheelVelocity (const Wheel& wheel) const;
    double PotSpeed (double fullSpeed) const;
    void ClearRequests();
    void EndJog();
    bool IsMoving() const;

    EngineServices& services;
    MachineStateCls& machine;
    JogStarter* engine = nullptr;

    std::recursive_mutex lock; // guards everything below; never held while the engine is called
    int mode = SourceNone;
    double velocity[9] = {};
    bool stepActive = false; // the step has not been released yet
    bool interrupted = false;
    double speed = 0.0;
    double rounding = 0.0;
    double lastTime = 0.0; // monotonic seconds of the last sign of life
    double lastHeld = 0.0; // when the window last saw that its jog is held
    double lastBeat = 0.0;
    std::map<std::string, Request> requests; // by who makes them
    Request& external = requests["automation"];
    Request* expression = &requests["others"]; // whose expressions count now
    Request* newest = expression;              // of the last new sender
    double allEnded = 0.0;                     // when one of them has last ended every jog
    double expressionSpeed = 12.0;
    double expressionAmount = 0.0;
    std::vector<Binding> bindings;
    int64_t connectTime = 0;               // of the connection for which the next one holds
    uint32_t releasedOnce = 0;             // jog inputs that were seen released
    bool inputsStep = false;               // those that are held now
    Permission pressed[SourcePendant + 1]; // of the sources that are polled, since they were let go

    double plannerSpeed = 0.0; // only the engine's thread
    double plannerRound = 0.0;
};
