/*
 * Plays the device from a State in memory. Answer cuts a request into frames, and AnswerFrame
 * records each one, checks it and lets Fill and its helpers read or change the state for the
 * reply. The lock is held throughout a frame, so the helpers must not call Get or Use, which would
 * lock it again.
 */
#include "testsupport/FakePoKeys.h"

std::vector<uint8_t> FakePoKeys::Answer (const std::vector<uint8_t>& request)
{
    // The temporary from Use holds the lock until the copy is made.
    if (request.empty())
        return Use()->discovery;
    std::vector<uint8_t> answer;
    for (size_t begin = 0; begin + sizeof (PkFrame) <= request.size(); begin += sizeof (PkFrame))
    {
        PkFrame frame;
        std::copy_n (request.begin() + long (begin), sizeof (PkFrame), frame.bytes.begin());
        // Only the answer to the last frame is returned. The earlier parts of a large request give
        // none, so nothing is lost.
        answer = AnswerFrame (frame);
    }
    return answer;
}

std::vector<uint8_t> FakePoKeys::AnswerFrame (const PkFrame& request)
{
    constexpr uint8_t largeCommand = 0xB0, lastPart = 16;
    const std::lock_guard<std::mutex> guard (lock);
    // Recorded before the checks: requests that are damaged or stay unanswered can be found later
    // as well.
    state.requests.push_back (request);
    const bool damaged = request[PkFrame::Code] != PkFrame::Request || request[PkFrame::Checksum] != pkChecksum (request);
    if (silent || damaged || (request[PkFrame::Command] == largeCommand && (request[2] & lastPart) == 0))
        return {};

    PkFrame answer;
    answer[PkFrame::Command] = request[PkFrame::Command];
    Fill (request, answer);
    answer[PkFrame::Code] = PkFrame::Answer;
    answer[PkFrame::Id] = request[PkFrame::Id];
    // Comes last, when all other bytes are in place.
    answer[PkFrame::Checksum] = pkChecksum (answer);
    return {answer.bytes.begin(), answer.bytes.end()};
}

void FakePoKeys::Fill (const PkFrame& request, PkFrame& answer)
{
    const bool writes = request[2] == 1;
    switch (request[PkFrame::Command])
    {
        case 0x00: FillIdentity (answer); break;
        case 0x06: std::copy_n (state.name.begin(), std::min<size_t> (state.name.size(), 10), answer.bytes.begin() + 8); break;
        // The date is read in pieces: part 0 is "May ", 1 is "05 2", and 2 the remaining three
        // characters.
        case 0x04: std::memcpy (&answer[2], &"May 05 2021"[4 * request[2]], request[2] < 2 ? 4 : 3); break;
        case 0x3A: answer.Put (8, state.analog); break;
        // Pins count from 0 here: pin 10 is bit 2 of byte 1, set when byte 3 of the request is 0.
        // A refusal is told in byte 2 and leaves the pins alone.
        case 0x40:
            answer[2] = refusing;
            if (auto& pins = state.pins[request[2] / 8]; ! refusing)
                pins = uint8_t ((pins & ~(1 << request[2] % 8)) | (request[3] == 0) << request[2] % 8); // on is low
            break;
        case 0x85: FillPulse (request, answer); break;
        case 0xB0:
            answer[40] = 5;
            answer[63] = 5;
            break;
        case 0xC0:
            if (writes)
                state.written[0xC0] = request;
            else if (request[3] == 0)
                std::copy_n (state.written[0xC0].bytes.begin() + 8, 56, answer.bytes.begin() + 8);
            break;
        // A write is answered with the values it has just stored.
        case 0xCB:
            if (writes)
                request.Get (9, state.pwm);
            answer.Put (9, state.pwm);
            break;
        case 0xCC: answer.Put (8, state.pins); break;
        // Each of the 13 results takes four bytes, with the value in the first: a 7 in request
        // byte 9 gives 107 in answer byte 12.
        case 0xD8:
            for (size_t i = 0; i < 13; ++i)
                answer[8 + 4 * i] = uint8_t (100 + request[8 + i]);
            break;
        default: break;
    }
}

void FakePoKeys::FillIdentity (PkFrame& answer) const
{
    answer[4] = state.version;
    answer[5] = state.revision;
    // The older form has room for only 16 bits of the serial number, high byte first: 12345
    // becomes 0x30, 0x39.
    if (state.older)
    {
        answer[2] = uint8_t (state.serial >> 8);
        answer[3] = uint8_t (state.serial);
        return;
    }
    std::memcpy (&answer[8], "PKEx", 4);
    answer.Put (12, state.serial);
    answer[18] = state.type;
    std::memcpy (&answer[20], "May 05 2021", 11);
}

void FakePoKeys::FillPulse (const PkFrame& request, PkFrame& answer)
{
    switch (request[2])
    {
        case 0x00:
            answer.Put (24, state.position);
            answer[56] = state.axisCount;
            answer[58] = 100; // room in its buffer
            // Follows byte 3 of the request, so a 1 gives 91. With staleStatus it is one more, 92,
            // and no longer fits the request.
            answer[63] = uint8_t (request[3] + 90 + staleStatus);
            break;
        case 0x04:
            // Byte 5 other than 0 only reads; the answer carries the outputs in force either way.
            if (request[5] == 0)
                state.outputs = request[4];
            answer[4] = state.outputs;
            break;
        case 0x08: answer.Put (8, state.switches); break;
        default: break;
    }
}

FakePoKeys::State FakePoKeys::Get()
{
    const std::lock_guard<std::mutex> guard (lock);
    return state;
}

// Searches a copy from the newest back, so the device isn't held up meanwhile. If there is none, a
// default frame comes back.
PkFrame FakePoKeys::GetLast (uint8_t command, uint8_t parameter)
{
    const auto requests = Get().requests;
    const auto found =
        std::find_if (requests.rbegin(), requests.rend(),
                      [=] (const PkFrame& request) { return request[PkFrame::Command] == command && request[2] == parameter; });
    return found != requests.rend() ? *found : PkFrame();
}
