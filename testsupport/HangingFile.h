#pragma once

#include <csignal>
#include <fcntl.h>
#include <stdexcept>
#include <string>
#include <unistd.h>

// While it lives, whoever opens the file waits, as on a share that doesn't answer (at most 45 s, then the kernel ends it).
class HangingFile
{
public:
    explicit HangingFile (const std::string& path) : file (open (path.c_str(), O_RDWR))
    {
        std::signal (SIGIO, SIG_IGN); // by which the kernel tells that somebody waits
        if (fcntl (file, F_SETLEASE, F_WRLCK) != 0)
            throw std::runtime_error ("no lease of " + path);
    }
    ~HangingFile() { close (file); }
    HangingFile (const HangingFile&) = delete;
    HangingFile& operator= (const HangingFile&) = delete;

private:
    const int file;
};
