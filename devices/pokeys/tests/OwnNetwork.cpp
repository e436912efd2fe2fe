/*
 * Starts the test program a second time inside a network namespace of its own, before main runs.
 * An environment variable marks the second start, so it happens once; listing the tests needs no
 * network and goes straight on.
 */
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <unistd.h>
#include <vector>

// The tests ask everybody on the network, so they begin anew in one of their own, where this computer is 10.20.30.1 as well.
[[gnu::constructor]] static void enterOwnNetwork (int argc, char** argv)
{
    constexpr const char* mark = "XELTO_OWN_NETWORK";
    if (std::getenv (mark) != nullptr || (argc > 1 && std::strcmp (argv[1], "--gtest_list_tests") == 0))
        return;
    // A trial run: where namespaces or veth links are refused, the program ends with 0.
    if (std::system ("unshare -Urn ip link add type veth") != 0)
    {
        std::puts ("[  SKIPPED ] This system gives nobody a network of his own.");
        std::exit (0);
    }
    setenv (mark, "1", 1);
    // The shell gets the program's path as $0 and its arguments as $@, then replaces itself with
    // it.
    const std::string setUp = "ip link set lo up && ip link add cable0 type veth peer name cable1 && "
                              "ip addr add 10.20.30.1/24 broadcast + dev cable0 && ip link set cable0 up && "
                              "ip link set cable1 up && exec \"$0\" \"$@\"";
    char path[4096] = {};
    if (readlink ("/proc/self/exe", path, sizeof (path) - 1) < 0)
        std::perror ("own path");
    std::vector<const char*> command{"unshare", "-Urn", "sh", "-c", setUp.c_str(), path};
    command.insert (command.end(), argv + 1, argv + argc);
    command.push_back (nullptr);
    execvp (command[0], const_cast<char**> (command.data()));
    // Reached only when execvp failed.
    std::perror (command[0]);
    std::exit (1);
}
