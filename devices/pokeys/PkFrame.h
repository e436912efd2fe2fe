#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <numeric>
#include <type_traits>

/** One request to a PoKeys device, or its answer: eight bytes of header, then the payload. Numbers have the lowest byte first. */
struct PkFrame
{
    // Places in the header. Between command and id stand four parameters, or results.
    enum Place : size_t
    {
        Code = 0,
        Command = 1,
        Parameters = 2,
        Id = 6,
        Checksum = 7,
        Payload = 8
    };
    static constexpr uint8_t Request = 0xBB, Answer = 0xAA;

    std::array<uint8_t, 64> bytes{};

    uint8_t& operator[] (size_t place) { return bytes[place]; }
    uint8_t operator[] (size_t place) const { return bytes[place]; }

    template <typename T>
    void Put (size_t place, const T& value)
    {
        static_assert (std::is_trivially_copyable_v<T>);
        std::memcpy (bytes.data() + place, &value, sizeof (value));
    }
    template <typename T>
    void Get (size_t place, T& value) const
    {
        static_assert (std::is_trivially_copyable_v<T>);
        std::memcpy (&value, bytes.data() + place, sizeof (value));
    }
};

/** It covers the header only. */
inline uint8_t pkChecksum (const PkFrame& frame)
{
    return std::accumulate (frame.bytes.begin(), frame.bytes.begin() + PkFrame::Checksum, uint8_t (0));
}

/** Makes a request ready to be sent. Each send has an id of its own. */
inline void pkSeal (PkFrame& request, uint8_t id)
{
    request[PkFrame::Code] = PkFrame::Request;
    request[PkFrame::Id] = id;
    request[PkFrame::Checksum] = pkChecksum (request);
}

inline bool pkIsAnswer (const PkFrame& frame, uint8_t id)
{
    return frame[PkFrame::Code] == PkFrame::Answer && frame[PkFrame::Id] == id && frame[PkFrame::Checksum] == pkChecksum (frame);
}

/** On USB. */
namespace PkUsb
{
constexpr uint16_t vendorId = 0x1DC3;
constexpr uint16_t productId = 0x1001, hidProductId = 0x1002, bulkProductId = 0x1011;
constexpr uint8_t outEndpoint = 0x02, inEndpoint = 0x82;
} // namespace PkUsb

/** What a device calls itself, as far as it can be a motion controller. */
enum PkType : uint8_t
{
    Pk57Cnc = 32,
    Pk57CncDb25 = 38
};

/** The two version bytes of a device as one number. */
constexpr uint32_t pkVersion (uint8_t version, uint8_t revision)
{
    return 100000u * (1u + (version >> 4)) + 1000u * (version & 0x0Fu) + revision;
}
