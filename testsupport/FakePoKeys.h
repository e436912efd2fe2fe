#pragma once

#include "devices/pokeys/PkFrame.h"

#include <atomic>
#include <map>
#include <mutex>
#include <string>
#include <vector>

/** A PoKeys device in software. What it is sent is kept, and read back where a real one does so. Any thread may ask it. */
class FakePoKeys
{
public:
    /** Answers to one frame, to the eight of a large request, or to the question who is there. */
    std::vector<uint8_t> Answer (const std::vector<uint8_t>& request);

    std::atomic<bool> silent{false}, refusing{false}, staleStatus{false};

    struct State
    {
        uint8_t type = Pk57Cnc;
        uint32_t serial = 12345;
        uint8_t version = 0x43, revision = 7;
        bool older = false; // doesn't tell its type
        std::string name;
        std::vector<uint8_t> discovery; // its answer to who is there

        std::array<int32_t, 8> position{};
        std::array<uint8_t, 3> switches{};
        std::array<uint8_t, 7> pins{};    // a bit for each
        std::array<uint8_t, 14> analog{}; // pins 41 to 47
        std::array<uint32_t, 7> pwm{};    // six duties and the period
        uint8_t axisCount = 8, outputs = 0;
        std::vector<PkFrame> requests;
        std::map<uint8_t, PkFrame> written; // for the pins, by command
    };
    State Get();
    /** The device waits as long as the result lives. */
    auto Use()
    {
        struct Access
        {
            std::unique_lock<std::mutex> guard;
            State* state;
            State* operator->() const { return state; }
        };
        return Access{std::unique_lock<std::mutex> (lock), &state};
    }
    /** The last one so far with this command and first parameter. */
    PkFrame GetLast (uint8_t command, uint8_t parameter);

private:
    std::vector<uint8_t> AnswerFrame (const PkFrame& request);
    void Fill (const PkFrame& request, PkFrame& answer);
    void FillIdentity (PkFrame& answer) const;
    void FillPulse (const PkFrame& request, PkFrame& answer);

    std::mutex lock; // guards the state
    State state;
};
