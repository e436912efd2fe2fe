#include <csignal>
#include <cstdio>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

// A test that hangs is ended after five minutes. Shortly before, it shows where its threads stand.
static constexpr unsigned patienceSeconds = 280;

[[maybe_unused]] static const bool isWatched = []
{
    std::signal (SIGALRM,
                 [] (int)
                 {
                     prctl (PR_SET_PTRACER, PR_SET_PTRACER_ANY);
                     char process[20];
                     std::snprintf (process, sizeof (process), "%d", int (getpid()));
                     const pid_t child = fork();
                     if (child == 0)
                     {
                         execlp ("eu-stack", "eu-stack", "-p", process, static_cast<char*> (nullptr));
                         _exit (127);
                     }
                     waitpid (child, nullptr, 0);
                 });
    alarm (patienceSeconds);
    return true;
}();
