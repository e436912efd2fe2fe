/*
 * Gives the tests a fake device behind a fake network, and the answer with which it can be found.
 * PkOnNetwork passes arriving requests to FakePoKeys, and Open connects to it as a program would.
 */
#pragma once

#include "devices/pokeys/PkOpen.h"
#include "testsupport/FakeNetwork.h"
#include "testsupport/FakePoKeys.h"

constexpr int pkPort = 20055;

/** Says that it is at 10.20.30.1, a place of this computer. */
inline std::vector<uint8_t> discoveryAnswer (uint32_t serial, size_t size)
{
    std::vector<uint8_t> answer (size);
    /* The low 16 bits, high byte first: 0x12345678 gives 0x56, 0x78. Only answers of 18 bytes or
       more have room for the whole number. */
    answer[1] = uint8_t (serial >> 8);
    answer[2] = uint8_t (serial);
    const uint8_t address[] = {10, 20, 30, 1};
    std::copy_n (address, 4, answer.begin() + 5);
    if (size >= 18)
        std::memcpy (&answer[14], &serial, 4);
    return answer;
}

/** A device on the network. */
struct PkOnNetwork : FakePoKeys
{
    explicit PkOnNetwork (uint32_t ip = FakeNetwork::address)
        : network (
              sizeof (PkFrame), [this] (const std::vector<uint8_t>& request) { return Answer (request); }, ip, pkPort)
    {
    }

    std::unique_ptr<PkDevice> Open (bool useUdp = true)
    {
        PkNetDevice found;
        found.address = FakeNetwork::address;
        found.useUdp = useUdp;
        return pkOpenNet (found);
    }

    FakeNetwork network;
};
