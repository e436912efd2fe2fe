#pragma once

#include "core/Permission.h"

#include <hidapi/hidapi.h>

#include <array>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

// What a device is asked to do: the name of one of its commands, and perhaps numbers for it.
struct HidRequest
{
    std::string text;
    Permission permission; // of the request
};

// One HID device. A thread of its own talks to it.
class HidDeviceCls
{
public:
    static constexpr int reportSize = 65; // the report's number and 64 bytes

    virtual ~HidDeviceCls() = default;

    // The interface with this number (from 1 on) when it is one of the maker's own kind; else, and for 0, the last one of that
    // kind, or the first of all. False: there is none, or it can't be opened.
    bool Open (int vendorId, int productId, int interfaceNumber);
    bool Is (int vendorId, int productId, int interfaceNumber) const; // 0: any

    // One turn: carries the commands out and reads what has come; it waits for one report. Below 0: the device doesn't answer.
    virtual int Process (int timeoutMs, const std::vector<HidRequest>& requests) = 0;
    // When it was unplugged: all begins as at the start. False: it isn't there yet.
    virtual bool OpenAgain() { return Open (vendor, product, number); }

    const std::string& GetPath() const { return path; }
    std::string GetIdentity() const;            // the same when it is opened again, wherever it is plugged in
    std::vector<uint8_t> GetLastReport() const; // any thread

    std::string name; // commands are queued for it

protected:
    using Handle = std::shared_ptr<hid_device>;
    static Handle OpenPath (const char* path);

    // What lies beyond the end of a short report stays as it was.
    int Read (int size, int timeoutMs);

    Handle device;
    int vendor = 0, product = 0;
    std::string path;
    std::array<uint8_t, reportSize> report{}; // the last one

private:
    int number = 0;
    int reportLength = 0;
    mutable std::mutex reportLock; // held while the report changes
};
