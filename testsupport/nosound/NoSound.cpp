// Preloaded into a program on emulated devices. The emulation keeps a record of every file below /dev that can't be opened, and
// ends the program at the 50th: the search for sound cards alone asks for more, and goes on as long as the program runs.

#include <cerrno>
#include <cstdarg>
#include <cstring>
#include <dlfcn.h>

using Open = int (*) (const char*, int, ...);

static int openUnlessSound (const char* name, const char* path, int flags, int mode)
{
    if (std::strncmp (path, "/dev/snd/", 9) == 0 || std::strncmp (path, "/dev/aload", 10) == 0)
    {
        errno = ENOENT;
        return -1;
    }
    return reinterpret_cast<Open> (dlsym (RTLD_NEXT, name)) (path, flags, mode);
}

extern "C" int open (const char* path, int flags, ...)
{
    va_list rest;
    va_start (rest, flags);
    const int mode = va_arg (rest, int);
    va_end (rest);
    return openUnlessSound ("open", path, flags, mode);
}

extern "C" int open64 (const char* path, int flags, ...)
{
    va_list rest;
    va_start (rest, flags);
    const int mode = va_arg (rest, int);
    va_end (rest);
    return openUnlessSound ("open64", path, flags, mode);
}

// What the compiler makes of them in hardened libraries.
extern "C" int __open_2 (const char* path, int flags)
{
    return openUnlessSound ("__open_2", path, flags, 0);
}

extern "C" int __open64_2 (const char* path, int flags)
{
    return openUnlessSound ("__open64_2", path, flags, 0);
}
