#include "devices/pokeys/PkDevice.h"

static constexpr uint8_t pulseCommand = 0x85, largeCommand = 0xB0;
static constexpr size_t axes = PkPulseEngine::maxAxes;

static int ask (PkDevice& device, uint8_t sub, uint8_t p2 = 0, uint8_t p3 = 0, uint8_t p4 = 0)
{
    return pkAsk (device, pulseCommand, sub, p2, p3, p4);
}

/** `fill` writes the payload. */
template <typename Fill>
static int write (PkDevice& device, uint8_t sub, uint8_t p2, uint8_t p3, Fill fill)
{
    pkRequestInit (device.request, pulseCommand, sub, p2, p3);
    fill (device.request);
    return pkTransact (device);
}

/** `take` reads the answer of a request that has succeeded. */
template <typename Take>
static int taken (int result, PkDevice& device, Take take)
{
    if (result == PkDone)
        take (device.reply);
    return result;
}

// ---- Status ----

int pkPulseStatusParse (PkDevice& device)
{
    auto& pe = device.pe;
    const auto& reply = device.reply;
    pe.status3 = reply[3];
    pe.setup[5] = reply[4];
    pe.status5 = reply[5];
    pe.setup[0] = reply[8];
    pe.status9 = reply[9];
    pe.status10 = reply[10];
    pe.setup[1] = reply[11];
    pe.status12 = reply[12];
    pe.status13 = reply[13];
    pe.status14 = reply[14];
    pe.setup[2] = reply[15];
    reply.Get (16, pe.axisState);
    reply.Get (24, pe.position);
    pe.axisCount = reply[56];
    pe.status57 = reply[57];
    pe.status58 = reply[58];
    pe.status59 = reply[59];
    pe.setup[4] = reply[60];
    pe.status61 = reply[61];
    pe.status62 = reply[62];
    return PkDone;
}

/** The device returns a number that it was sent, so an old answer can't pass for the state of now. */
int pkPulseStatusRead (PkDevice& device)
{
    const auto echo = uint8_t ((device.requestId + 16) % 199);
    if (const int result = ask (device, 0x00, echo); result != PkDone)
        return result;
    if (device.reply[63] != uint8_t (echo + 90))
    {
        device.pe.status9 = 0;
        device.pe.setup[0] = 0;
        return PkFailed;
    }
    return pkPulseStatusParse (device);
}

int pkPulseStatus2Read (PkDevice& device)
{
    return taken (ask (device, 0x08), device, [&] (const PkFrame& reply) { reply.Get (8, device.pe.status2); });
}

// ---- Setup, outputs ----

int pkPulseSetupWrite (PkDevice& device)
{
    return write (device, 0x01, 0, 0, [&] (PkFrame& request) { request.Put (8, device.pe.setup); });
}

int pkPulseOutputsRead (PkDevice& device)
{
    return taken (ask (device, 0x04, 0, 0, 1), device,
                  [&] (const PkFrame& reply)
                  {
                      device.pe.outputsA = reply[3];
                      device.pe.outputsB = reply[4];
                  });
}

int pkPulseOutputsWrite (PkDevice& device)
{
    return ask (device, 0x04, device.pe.outputsA, device.pe.outputsB);
}

int pkPulseOption6Read (PkDevice& device)
{
    return taken (ask (device, 0x06, 0, 0, 1), device, [&] (const PkFrame& reply) { device.pe.option6 = reply[8]; });
}

int pkPulseOption6Write (PkDevice& device)
{
    return write (device, 0x06, 1, 0, [&] (PkFrame& request) { request[8] = device.pe.option6; });
}

int pkPulseAxisConfigRead (PkDevice& device)
{
    auto& pe = device.pe;
    if (pe.axisIndex >= axes)
        return PkBadIndex;
    return taken (ask (device, 0x10, pe.axisIndex), device,
                  [&] (const PkFrame& reply) { reply.Get (8, pe.axisConfig[pe.axisIndex]); });
}

int pkPulseAxisConfigWrite (PkDevice& device)
{
    auto& pe = device.pe;
    if (pe.axisIndex >= axes)
        return PkBadIndex;
    auto config = pe.axisConfig[pe.axisIndex];
    config.reserved = 0;
    return write (device, 0x11, pe.axisIndex, 0, [&] (PkFrame& request) { request.Put (8, config); });
}

// ---- Requests whose meaning is the device's ----

int pkPulseSub02Write (PkDevice& device)
{
    return ask (device, 0x02, device.pe.state02, device.pe.arg02b, device.pe.arg02c);
}

int pkPulseSub03Write (PkDevice& device)
{
    if (device.pe.mask03 == 0)
        return PkBadIndex;
    return write (device, 0x03, device.pe.mask03, 0, [&] (PkFrame& request) { request.Put (8, device.pe.values03); });
}

int pkPulseSub05 (PkDevice& device)
{
    return ask (device, 0x05);
}

int pkPulseSub0A (PkDevice& device, uint8_t a, uint8_t b, uint8_t c)
{
    return ask (device, 0x0A, a, b, c);
}

int pkPulseSub0BWrite (PkDevice& device)
{
    const uint8_t count = device.pe.count0B;
    return write (device, 0x0B, count != 0, uint8_t (count - 1), [&] (PkFrame& request) { request.Put (8, device.pe.data0B); });
}

int pkPulseSub20Write (PkDevice& device)
{
    return write (device, 0x20, 0, 0, [&] (PkFrame& request) { request.Put (8, device.pe.values20); });
}

int pkPulseSub21Write (PkDevice& device)
{
    return write (device, 0x21, device.pe.mask21, 0, [&] (PkFrame& request) { request.Put (8, device.pe.values21); });
}

int pkPulseSub22 (PkDevice& device)
{
    return ask (device, 0x22, device.pe.state02, 1);
}

int pkPulseSub23Write (PkDevice& device)
{
    const auto& pe = device.pe;
    return write (device, 0x23, pe.mask23, 0,
                  [&] (PkFrame& request)
                  {
                      request.Put (8, pe.values23);
                      request.Put (40, pe.float23);
                      request[44] = pe.optionA23;
                      request[45] = pe.optionB23;
                  });
}

int pkPulseSub23WriteOptions (PkDevice& device)
{
    return write (device, 0x23, 0, 1,
                  [&] (PkFrame& request)
                  {
                      request[44] = device.pe.optionA23;
                      request[45] = device.pe.optionB23;
                  });
}

int pkPulseSub24Read (PkDevice& device)
{
    return taken (ask (device, 0x24), device,
                  [&] (const PkFrame& reply)
                  {
                      reply.Get (8, device.pe.values24);
                      device.pe.byte24 = reply[40];
                  });
}

int pkPulseSub24ReadValues (PkDevice& device)
{
    return taken (ask (device, 0x24, 1), device, [&] (const PkFrame& reply) { reply.Get (8, device.pe.values24); });
}

int pkPulseSub30 (PkDevice& device)
{
    return ask (device, 0x30);
}

int pkPulseSub31 (PkDevice& device)
{
    return ask (device, 0x31);
}

int pkPulseSub32 (PkDevice& device)
{
    return ask (device, 0x32);
}

int pkPulseSub33 (PkDevice& device)
{
    return ask (device, 0x33);
}

int pkPulseSub34 (PkDevice& device)
{
    return ask (device, 0x34);
}

int pkPulseSub35Read (PkDevice& device)
{
    auto& pe = device.pe;
    return taken (ask (device, 0x35), device,
                  [&] (const PkFrame& reply)
                  {
                      reply.Get (8, pe.sub35Bytes);
                      reply.Get (12, pe.sub35ValueA);
                      reply.Get (16, pe.sub35ValueB);
                      reply.Get (20, pe.sub35ValueC);
                      pe.sub35Byte = reply[24];
                      reply.Get (25, pe.sub35ValueD);
                      reply.Get (29, pe.sub35Data);
                      pe.sub35Last = reply[63];
                  });
}

int pkPulseSub36Write (PkDevice& device, uint8_t a, uint16_t b, uint16_t c, uint16_t d, uint16_t e)
{
    return write (device, 0x36, 0, 0,
                  [&] (PkFrame& request)
                  {
                      request[8] = a;
                      request.Put (12, std::array<uint16_t, 4>{b, c, d, e});
                      request[20] = device.pe.sub35Byte;
                  });
}

int pkPulseSub40Read (PkDevice& device)
{
    auto& pe = device.pe;
    return taken (ask (device, 0x40), device,
                  [&] (const PkFrame& reply)
                  {
                      for (size_t i = 0; i < axes; ++i)
                      {
                          reply.Get (8 + 4 * i, pe.sub40WordA[i]);
                          pe.sub40ByteC[i] = reply[10 + 4 * i];
                      }
                      reply.Get (40, pe.sub40WordB);
                      pe.sub40ArgA = reply[3];
                      pe.sub40ArgB = reply[4];
                  });
}

int pkPulseSub41Write (PkDevice& device)
{
    const auto& pe = device.pe;
    return write (device, 0x41, pe.sub40ArgA, pe.sub40ArgB,
                  [&] (PkFrame& request)
                  {
                      for (size_t i = 0; i < axes; ++i)
                      {
                          request.Put (8 + 4 * i, pe.sub40WordA[i]);
                          request[10 + 4 * i] = pe.sub40ByteC[i];
                      }
                  });
}

// ---- A record for each axis, in groups of bytes that travel together ----

struct RecordGroup
{
    uint8_t sub;
    size_t stride; // between two axes in the payload
    std::initializer_list<size_t> places;
};

static const RecordGroup group50{0x50, 3, {16, 15, 17}}, group51{0x51, 6, {0, 1, 2, 3, 4, 5}},
    group52{0x52, 6, {8, 9, 10, 11, 12, 13}}, group53{0x53, 6, {6, 7, 14}};
static constexpr uint8_t recordWrite = 0x10;

/** `move` is called with a byte of the payload and the one of the record that belongs to it. */
template <typename Frame, typename Records, typename Move>
static void eachByte (const RecordGroup& group, Frame& frame, Records& records, Move move)
{
    for (size_t axis = 0; axis < axes; ++axis)
    {
        size_t place = PkFrame::Payload + group.stride * axis;
        for (const size_t inRecord : group.places)
            move (frame.bytes[place++], records[axis][inRecord]);
    }
}

static int takeRecords (int result, PkDevice& device, const RecordGroup& group)
{
    return taken (result, device,
                  [&] (const PkFrame& reply)
                  { eachByte (group, reply, device.pe.axisRecords50, [] (const uint8_t& from, uint8_t& to) { to = from; }); });
}

static int readRecords (PkDevice& device, const RecordGroup& group)
{
    return takeRecords (ask (device, group.sub), device, group);
}

static int writeRecords (PkDevice& device, const RecordGroup& group, uint8_t parameter = 0)
{
    const auto fill = [&] (PkFrame& request)
    { eachByte (group, request, device.pe.axisRecords50, [] (uint8_t& to, const uint8_t& from) { to = from; }); };
    return takeRecords (write (device, group.sub, recordWrite, parameter, fill), device, group);
}

int pkPulseSub50Read (PkDevice& device)
{
    return taken (readRecords (device, group50), device, [&] (const PkFrame& reply) { device.pe.byte50 = reply[4]; });
}

int pkPulseSub50Write (PkDevice& device)
{
    return taken (writeRecords (device, group50, device.pe.byte50), device,
                  [&] (const PkFrame& reply) { device.pe.byte50 = reply[4]; });
}

int pkPulseSub51Read (PkDevice& device)
{
    return readRecords (device, group51);
}

int pkPulseSub52Read (PkDevice& device)
{
    const int result = readRecords (device, group52);
    return result == PkDone ? readRecords (device, group53) : result;
}

int pkPulseSub52Write (PkDevice& device)
{
    const int result = writeRecords (device, group52);
    return result == PkDone ? writeRecords (device, group53) : result;
}

int pkPulseSubF0 (PkDevice& device)
{
    return ask (device, 0xF0);
}

// ---- The motion buffer ----

static int takeFilled (int result, PkDevice& device)
{
    return taken (result, device,
                  [&] (const PkFrame& reply)
                  {
                      device.pe.fillResult = reply[2];
                      pkPulseStatusParse (device);
                  });
}

static int fill (PkDevice& device, uint8_t sub)
{
    const auto& pe = device.pe;
    const auto copy = [&] (PkFrame& request) { std::copy_n (pe.buffer.begin(), 56, request.bytes.begin() + PkFrame::Payload); };
    return takeFilled (write (device, sub, pe.bufferEntries, pe.setup[0] & 0x0F, copy), device);
}

static int fillLarge (PkDevice& device, uint8_t sub)
{
    const auto& pe = device.pe;
    pkRequestInit (device.request, largeCommand, 0, sub, pe.bufferEntries, pe.setup[0] & 0x0F);
    device.multiPayload = pe.buffer;
    return takeFilled (pkTransactMulti (device), device);
}

int pkPulseBufferFill (PkDevice& device)
{
    return fill (device, 0xFF);
}

int pkPulseBufferFillAlt (PkDevice& device)
{
    return fill (device, 0xFE);
}

int pkPulseBufferFillLarge (PkDevice& device)
{
    return fillLarge (device, 0xFF);
}

int pkPulseBufferFillLargeAlt (PkDevice& device)
{
    return fillLarge (device, 0xFE);
}
