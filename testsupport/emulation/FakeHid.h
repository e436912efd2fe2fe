#pragma once

#include "testsupport/emulation/Emulation.h"

#include <mutex>
#include <optional>

/** A HID device on an emulated port, below the real HID library. */
class FakeHid
{
public:
    enum Kind
    {
        Plain,
        WithDisplay // takes feature reports
    };
    FakeHid (int vendorId, int productId, Kind kind = Plain);
    ~FakeHid();
    FakeHid (const FakeHid&) = delete;
    FakeHid& operator= (const FakeHid&) = delete;

    void Report (std::vector<uint8_t> bytes);         // filled up to 64
    std::vector<uint8_t> Receive (size_t size) const; // what it is sent, waits for it
    std::vector<uint8_t> GetFeatures();               // all so far; forgets them
    void Unplug();
    void RefuseFeaturesAfter (int count) { featuresLeft = count; }

    const std::string node;

private:
    bool Handle (UMockdevIoctlClient* client);

    const std::string port;
    const Kind kind;
    int wire = -1;
    std::mutex lock; // guards the features
    std::vector<uint8_t> features;
    std::atomic<int> featuresLeft{1 << 30};
};
