#pragma once

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <juce_core/juce_core.h>
#include <string>
#include <umockdev.h>
#include <unistd.h>
#include <vector>

// Emulated devices below the real libraries. The emulation must be loaded before the program, so a test program that includes
// this starts itself anew with it.
inline const bool emulated = []
{
    const char* preloaded = std::getenv ("LD_PRELOAD");
    if (preloaded != nullptr && std::strstr (preloaded, "umockdev") != nullptr)
        return true;
    const auto line = juce::File ("/proc/self/cmdline").createInputStream();
    std::vector<std::string> arguments{"umockdev-wrapper",
                                       juce::File ("/proc/self/exe").getLinkedTarget().getFullPathName().toStdString()};
    juce::MemoryBlock all;
    line->readIntoMemoryBlock (all);
    const std::string text (static_cast<const char*> (all.getData()), all.getSize());
    for (size_t at = text.find ('\0') + 1; at < text.size(); at = text.find ('\0', at) + 1)
        arguments.emplace_back (text.c_str() + at);
    std::vector<char*> argv;
    for (auto& argument : arguments)
        argv.push_back (argument.data());
    argv.push_back (nullptr);
    execvp (argv[0], argv.data());
    std::perror (argv[0]);
    std::exit (1);
}();

/** What the emulated kernel answers to the requests for one device. Its thread calls it; false: it is no request of this kind. */
using IoctlHandler = std::function<bool (UMockdevIoctlClient*)>;

inline bool completeIoctl (UMockdevIoctlClient* client, int error = 0, int result = 0)
{
    umockdev_ioctl_client_complete (client, error == 0 ? result : -1, error);
    return true;
}

inline void attachIoctl (UMockdevTestbed* testbed, const std::string& node, IoctlHandler handler)
{
    struct Object
    {
        UMockdevIoctlBase parent;
        IoctlHandler* handler;
    };
    struct ObjectClass
    {
        UMockdevIoctlBaseClass parent;
    };
    static const auto handle = [] (UMockdevIoctlBase* self, UMockdevIoctlClient* client) -> gboolean
    { return (*reinterpret_cast<Object*> (self)->handler) (client); };
    static const GType type = g_type_register_static_simple (
        UMOCKDEV_TYPE_IOCTL_BASE, "TestIoctlHandler", sizeof (ObjectClass),
        [] (gpointer itsClass, gpointer) { static_cast<UMockdevIoctlBaseClass*> (itsClass)->handle_ioctl = handle; },
        sizeof (Object), [] (GTypeInstance*, gpointer) {}, GTypeFlags (0));

    auto* object = static_cast<Object*> (g_object_new (type, nullptr));
    object->handler = new IoctlHandler (std::move (handler)); // as long as the process: the emulation may ask late
    GError* error = nullptr;
    if (! umockdev_testbed_attach_ioctl (testbed, node.c_str(), UMOCKDEV_IOCTL_BASE (object), &error))
        std::fprintf (stderr, "%s: %s\n", node.c_str(), error->message);
    g_object_unref (object);
}
