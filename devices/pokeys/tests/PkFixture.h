#pragma once

#include "devices/pokeys/PkOpen.h"
#include "devices/pokeys/tests/FakePoKeys.h"
#include "testsupport/FakeNetwork.h"

constexpr int pkPort = 20055;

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
