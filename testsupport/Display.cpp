#include "testsupport/Display.h"

#include <X11/extensions/Xrandr.h>
#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <stdexcept>
#include <string>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

TestDisplay::TestDisplay (int width, int height)
{
    int ready[2];
    if (pipe (ready) != 0)
        throw std::runtime_error ("no pipe for the display server");

    const std::string screen = std::to_string (width) + "x" + std::to_string (height) + "x24";
    const std::string readyFd = std::to_string (ready[1]);

    server = fork();
    if (server == 0)
    {
        // The server must not outlive a crashed test.
        prctl (PR_SET_PDEATHSIG, SIGTERM);
        close (ready[0]);
        dup2 (open ("/dev/null", O_WRONLY), STDERR_FILENO); // it tells of every display that others have
        execlp ("Xvfb", "Xvfb", "-displayfd", readyFd.c_str(), "-screen", "0", screen.c_str(), "+extension", "GLX", "-nolisten",
                "tcp", "-noreset", static_cast<char*> (nullptr));
        _exit (127);
    }
    close (ready[1]);

    std::string number;
    char c = 0;
    while (read (ready[0], &c, 1) == 1 && c != '\n')
        number += c;
    close (ready[0]);

    if (server < 0 || number.empty())
        throw std::runtime_error ("Xvfb did not start");
    setenv ("DISPLAY", (":" + number).c_str(), 1);
}

void TestDisplay::Resize (int width, int height)
{
    auto* display = XOpenDisplay (nullptr);
    const auto root = DefaultRootWindow (display);
    auto* resources = XRRGetScreenResources (display, root);
    RROutput output = resources->outputs[0];
    std::string name = std::to_string (width) + "x" + std::to_string (height);
    XRRModeInfo info{};
    info.width = info.hTotal = (unsigned) width;
    info.height = info.vTotal = (unsigned) height;
    info.name = name.data();
    info.nameLength = (unsigned) name.size();
    RRMode mode = 0;
    for (int i = 0; i < resources->nmode; ++i)
        if (resources->modes[i].name == name)
            mode = resources->modes[i].id;
    if (mode == 0)
        XRRAddOutputMode (display, output, mode = XRRCreateMode (display, root, &info));
    XGrabServer (display); // in between it shows nothing
    XRRSetCrtcConfig (display, resources, resources->crtcs[0], CurrentTime, 0, 0, None, RR_Rotate_0, nullptr, 0);
    XRRSetScreenSize (display, root, width, height, width / 4, height / 4);
    XRRSetCrtcConfig (display, resources, resources->crtcs[0], CurrentTime, 0, 0, mode, RR_Rotate_0, &output, 1);
    XRRFreeScreenResources (resources);
    XCloseDisplay (display);
}

void TestDisplay::End()
{
    if (server <= 0)
        return;
    // It loses a signal that comes just before it begins to wait.
    for (int tries = 0; waitpid (server, nullptr, WNOHANG) == 0; ++tries)
    {
        constexpr int mostTries = 100;
        if (tries % 10 == 0)
            kill (server, tries < mostTries ? SIGTERM : SIGKILL);
        usleep (20000);
    }
    server = -1;
}
