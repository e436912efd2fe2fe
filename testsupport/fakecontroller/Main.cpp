// A motion controller in software, for trying the program without a machine: fake_controller [address [port]]
// Without an address it listens on 127.0.0.1. With one of this computer's addresses the list of controllers finds it from other
// computers. On this one the list needs the same port: close the program, and write into the profile's Settings.settings
// connectionPrimaryDevice 268501041, connectionPrimarySerial 1234, connectionPrimaryPort 4357, and connectionPrimaryIP 16777343,
// which is 127.0.0.1.
// What is wired to it acts as File/Settings ... say: at Input/Output enable the EStop Pin, at Probe & Measure choose input 1, and
// at Limit Switches the inputs 1 to 3 for X, Y and Z.
// It obeys the words that it reads, each with a number:

#include "devices/link/CtrlFrame.h"
#include "testsupport/FakeNetwork.h"

#include <arpa/inet.h>
#include <functional>
#include <iostream>

int main (int argc, char** argv)
{
    FakeDevice device;
    const char* address = argc > 1 ? argv[1] : "127.0.0.1";
    device.info.IpAddress = inet_addr (address);
    const uint32_t listensTo = argc > 1 ? INADDR_ANY : inet_addr (address); // only so does it hear broadcasts
    FakeNetwork network (sizeof (CtrlFrame), answererOf (device), listensTo, argc > 2 ? std::atoi (argv[2]) : 4357);
    std::cout << "Listening on " << address << ":" << network.GetPort() << std::endl;

    const std::map<std::string, std::function<void (int)>> words{
        {"surface", [&] (int z) { device.SetSurface (z); }}, // steps, as below
        {"switches",
         [&] (int place)
         {
             for (int axis = 0; axis < 3; ++axis)
                 device.AddLimitSwitch (axis, place < 0 ? -1 : 1, place, axis + 1);
         }},
        {"estop", [&] (int on) { device.PressEStop (on != 0); }},
        {"handwheel", [&] (int counts) { device.TurnHandwheel (counts); }},
        {"silent", [&] (int on) { device.SetSilent (on != 0); }},
        {"lose", [&] (int oneIn) { network.faults.lostRequests = network.faults.lostAnswers = oneIn; }},
        {"status", [&] (int)
         {
             for (const auto steps : device.GetPosition())
                 std::cout << steps << ' ';
             std::cout << "queued " << device.GetQueued() << " moves " << device.GetMoves() << " stalls " << device.GetStalls()
                       << std::endl;
         }}};
    std::string word;
    for (int number = 0; std::cin >> word >> number;)
        if (const auto found = words.find (word); found != words.end())
            found->second (number);
    return 0;
}
