#pragma once

#include "core/Axis.h"
#include "core/Permission.h"
#include "motion/engine/DeadMansHandle.h"

#include <array>
#include <cstdint>
#include <limits>
#include <map>
#include <mutex>
#include <string>
#include <thread>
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
    Collects the jogs that all sources ask for, and lets one source at a time move the axes. Each source holds a DeadMansHandle:
    an axis moves while its source asks for it, and what a stop, a program, a dialog or another source has ended needs a new push.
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

    // ---- The sources tell what they ask for: nine velocity factors, signed, or all 0. step: one step instead of a motion that
    // lasts. ----

    /** Jog keys and jog buttons: every 50 ms while one is held, and when all are released. mayBegin: the press is meant for the
        machine. */
    void SetJog (const double* velocities, bool step, int source, bool mayBegin = true);
    /**
        Jogs of expressions. Within a JogText the jog belongs to that text. All other expressions share one jog, which lasts until
        one of them asks for 0.
    */
    void SetExpressionJog (bool step, const double* velocities, double speed, double amount);
    void SetExternalJog (bool step, const double* velocities);
    /** The jog of another program ends with the program, or with the thread that works for it. */
    void EndJogOf (std::thread::id asker);

    /** The source of the jog in work. */
    int GetMode();
    bool IsJogging();

    // ---- For the engine and the planner, on the engine's thread ----

    /** Starts a jog that a source asks for; true when one started. */
    bool Process();
    /** After every cycle while IsActive: the axes follow what the source asks for now. */
    void Refresh();
    bool IsActive();
    /**
        The jog is planned to its end. When its source still holds it, something else has ended it, such as a limit: it has to
        let go. A push that came too late for this jog begins the next one.
    */
    void End();
    /**
        From here to EndInterruption a program or dialog has the machine. A key or stick that is held meanwhile has to be released
        before it can jog.
    */
    void Interrupt();
    void EndInterruption();
    /**
        What the source asks for now. An axis that is blocked (at a limit) gets 0 until its source has asked for 0. GetSpeed and
        GetRound return the values of this moment until the next call.
    */
    void GetVelocities (double* velocities, bool* blocked);
    double GetSpeed() const { return plannerSpeed; }
    double GetRound() const { return plannerRound; }

private:
    friend class JogText;
    using Velocities = std::array<double, axisCount>;

    /** What a source asks for. */
    struct Wish
    {
        Velocities velocity{};
        bool step = false;
        double speed = 0.0;  // 0: that of the jog panel
        double amount = 0.0; // rounding grid, or length of the step
    };

    struct Request
    {
        int source = SourceNone;
        DeadMansHandle handle;
        Wish wish;
        bool isStepDue = false; // pushed, and no jog or step has followed yet
        double stepTime = 0.0;  // s, of the last step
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
    };

    void Tell (Request& request, const Wish& wish, bool isHeld, bool mayBegin = true);
    void TellOthers (int source, const Wish& wish);
    void TellText (const std::string& name, const Wish& wish, bool isRefused);
    void ReadController();
    template <typename Function>
    void ForEach (Function function);
    void Spend (Request& request);
    void ObeyStops();
    void SpendHeld (const Request* except);
    bool WasControllerSilent();
    bool MayBegin (const Request& request) const;
    Request* Choose();
    double GetSpeedOf (const Wish& wish) const;

    uint32_t GetKeys();
    Wish ReadInputs();
    Wheel ReadPendant() const;
    Wheel ReadHandwheel() const;
    Wish FromWheel (const Wheel& wheel) const;
    double PotSpeed (double fullSpeed) const;

    EngineServices& services;
    MachineStateCls& machine;
    JogStarter* engine = nullptr;

    std::recursive_mutex lock; // guards everything below; never held while the engine is called
    std::array<Request, SourceButtons + 1> requests;
    Request& others;                      // shared by other programs and all expressions outside of a JogText
    std::map<std::string, Request> texts; // of each JogText
    std::thread::id asker;                // the thread that has used `others` last
    Permission permission;                // renewed after each stop that the sources have obeyed
    bool interrupted = false;

    Request* current = nullptr; // the source whose jog runs
    Wish inWork;
    std::vector<Binding> bindings;
    int64_t connectTime = 0;   // of the connection to which releasedOnce belongs
    uint32_t releasedOnce = 0; // jog inputs that were seen released

    // Only the engine's thread
    double lastLook = std::numeric_limits<double>::infinity(); // s, when it last read the sources
    double plannerSpeed = 0.0;
    double plannerRound = 0.0;
};

/**
    While it lives, this thread evaluates a text that is evaluated again and again, such as the statements of a device. All jogs
    that the text asks for count as one. If it asks for none, its jog ends.
*/
class JogText
{
public:
    JogText (JogDeviceCls& jog, std::string name);
    ~JogText();
    JogText (const JogText&) = delete;
    JogText& operator= (const JogText&) = delete;

    const std::string& GetName() const { return name; }
    /** The text has asked for a jog. */
    bool IsHeld() const;
    /** The jog that the text asks for now must not begin, or has to end. The device has to be released before it can jog. */
    void Refuse() { isRefused = true; }

    static JogText* Current();

private:
    friend class JogDeviceCls;
    void Add (const JogDeviceCls::Wish& wish);

    JogDeviceCls& jog;
    const std::string name;
    JogText* const previous;
    JogDeviceCls::Wish wish;
    bool isRefused = false;
};
