#pragma once

#include "core/Clock.h"
#include "devices/hid/HidDevice.h"
#include "motion/engine/MachineState.h"

class HidServices;

// A wireless handwheel with a display.
class HidMpg : public HidDeviceCls
{
public:
    virtual bool UpdateDisplay() = 0; // false: the pendant didn't take it all
    bool OpenAgain() override { return OpenPendant (product); }

protected:
    explicit HidMpg (HidServices& s) : services (s) {}
    bool OpenPendant (int productId); // false: none is plugged in
    bool SendToDisplay (const std::vector<uint8_t>& bytes);

    HidServices& services;

private:
    Handle display; // the interface that takes it, perhaps the one that is read
};

/**
    The HB04B. Its axis selector tells what the wheel does:

        off     X Y Z                             A                     B                  C
        nothing jogs an axis of the chosen group  feed and traverse     spindle override   shows how it jogs
*/
class HidMpg_HB04B : public HidMpg
{
public:
    static std::unique_ptr<HidMpg_HB04B> Create (HidServices& services); // null: none is plugged in

    int Process (int timeoutMs, const std::vector<HidRequest>& requests) override;
    bool OpenAgain() override;
    bool UpdateDisplay() override;

    struct Keys
    {
        uint8_t first = 0, second = 0; // the second one was pressed while the first one was held
        int word = 0;                  // what they mean together
    };
    // For the object that takes the pendant over: what is held down is not pressed again, and the wheel may still turn.
    Keys GetKeys() const { return keys; }
    void SetKeys (const Keys& held)
    {
        keys = held;
        doubtfulTurns = samples.size();
    }

private:
    enum WheelMode
    {
        WheelOff,
        WheelJogs,
        WheelSpeed,
        WheelSpindle,
        WheelInfo
    };
    enum OverrideTarget
    {
        FeedAndTraverse,
        FeedOnly,
        TraverseOnly
    };
    struct Sample
    {
        double counts = 0.0, seconds = 0.0;
    };
    using Lines = std::array<std::string, 4>;

    explicit HidMpg_HB04B (HidServices& s) : HidMpg (s) {}
    bool TakeReport(); // true: a key was pressed
    bool TakeKeys();
    void ChangeView();
    void ChangeGroup();
    void TurnWheel (int counts);
    void ChangeSpeed (double by);
    void SelectAxis (int axis);
    void MeasureVelocity();
    void Publish();
    Lines GetPositionLines() const;
    Lines GetSpeedLines() const;
    Lines GetInfoLines() const;
    Lines GetLines() const;

    Keys keys;
    MachineStateCls::PendantState state; // as the rest of the application sees it
    WheelMode wheelMode = WheelJogs;
    int axisGroup = 0; // XYZ, ABC, UVW
    bool showMachine = false;
    int overrideTarget = FeedAndTraverse;

    std::array<Sample, 20> samples;
    size_t newestSample = 0;
    size_t doubtfulTurns = 0;                                                // passes until the mean speed can be trusted
    int turned = 0;                                                          // counts in this pass of the thread
    double turnTime = Clock::Seconds(), sampleTime = 0.0, displayTime = 0.0; // s
    double lastCount = turnTime;                                             // s; of the wheel, whatever it was for
};

/** The HB04: its display shows the machine's position. What its keys and wheel report is not known, so only tests make one. */
class HidMpg_HB04 : public HidMpg
{
public:
    static std::unique_ptr<HidMpg_HB04> Create (HidServices& services); // null: none is plugged in

    int Process (int timeoutMs, const std::vector<HidRequest>& requests) override;
    bool UpdateDisplay() override;

private:
    explicit HidMpg_HB04 (HidServices& s) : HidMpg (s) {}
};
