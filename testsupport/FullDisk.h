#pragma once

#include <csignal>
#include <sys/resource.h>

// While it lives, this process can't write more than a few bytes into any file.
class FullDisk
{
public:
    explicit FullDisk (unsigned long bytes = 20)
    {
        std::signal (SIGXFSZ, SIG_IGN);
        getrlimit (RLIMIT_FSIZE, &before);
        rlimit small = before;
        small.rlim_cur = bytes;
        setrlimit (RLIMIT_FSIZE, &small);
    }
    ~FullDisk() { setrlimit (RLIMIT_FSIZE, &before); }
    FullDisk (const FullDisk&) = delete;
    FullDisk& operator= (const FullDisk&) = delete;

private:
    rlimit before;
};
