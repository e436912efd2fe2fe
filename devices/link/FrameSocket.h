#pragma once

#include <netinet/in.h>

#include <memory>

/** What a wait for a frame has brought. */
enum class Reception
{
    Frame,
    Nothing,
    Broken // nothing will come any more
};

/** Frames to and from one device on the network. All that it sends have the same size. */
class FrameSocket
{
public:
    /** Null when the device can't be reached. address: first octet in the lowest byte. */
    static std::unique_ptr<FrameSocket> Open (uint32_t address, int port, bool datagrams);
    ~FrameSocket();
    FrameSocket (const FrameSocket&) = delete;
    FrameSocket& operator= (const FrameSocket&) = delete;

    bool Send (const void* frame, size_t size);
    /** Only what comes from the device. */
    Reception Receive (void* frame, size_t size, double waitMs);

private:
    FrameSocket (int openSocket, const sockaddr_in& deviceAddress, bool isDatagram);

    const int socket;
    const sockaddr_in address;
    const bool datagram; // else a stream
    size_t filled = 0;   // bytes of a frame that the stream has delivered so far
};
