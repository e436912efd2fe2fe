#include "app/core/Globals.h"
#include "automation/api/Api.h"
#include "automation/pipe/TextPipe.h"
#include "testsupport/Display.h"
#include "testsupport/Paths.h"
#include "testsupport/TempFolder.h"

#include <gtest/gtest.h>
#include <regex>
#include <thread>

// What a program in C that runs in this place has to complain about.
static std::string complaintsOf (FILE* program)
{
    std::string text;
    for (int letter; (letter = fgetc (program)) != EOF;)
        text += char (letter);
    return pclose (program) == 0 ? text : text + "(failed)";
}

TEST (Exports, AProgramInCCallsThemAll)
{
    const auto source = TempFolder::read (inSources ("automation/tests/ApiCaller.c"));
    const auto header = TempFolder::read (inSources ("automation/api/Api.h"));
    const std::regex declaration ("\n    [\\w* ]+[* ](\\w+) \\(");
    int count = 0;
    for (std::sregex_iterator found (header.begin(), header.end(), declaration), end; found != end; ++found, ++count)
        EXPECT_TRUE (std::regex_search (source, std::regex ("\\b" + found->str (1) + "\\b"))) << found->str (1);
    EXPECT_EQ (count, 173);

    const TestDisplay display;
    const TempFolder folder;
    setenv ("TMPDIR", folder.path().c_str(), 1);
    folder.write ("Fräse/Settings.settings", "<Settings><description>Große Fräse</description></Settings>");
    folder.write ("Fräse/Späne.nc", "G21 G90\nG1 X300 F600\n");
    folder.write ("Fräse/kurz.nc", "G21 G90\nG0 X3\n");
    const auto start = [&] (const std::string& place)
    { return popen (("\"" + inBuild ("bin/api_caller") + "\" " + place + " " + folder.path() + "/").c_str(), "r"); };

    EXPECT_EQ (complaintsOf (start ("alone")), "");
    auto* host = start ("host");
    EXPECT_EQ (complaintsOf (start ("outside")), "");
    EXPECT_EQ (complaintsOf (host), "");
    unsetenv ("TMPDIR");
}

TEST (Exports, RequestsAndRepliesHaveTheirForm)
{
    const TempFolder folder;
    setenv ("TMPDIR", folder.path().c_str(), 1);
    TextPipe instance;
    ASSERT_TRUE (instance.Serve (false));

    double x = 0, y = 0, z = 0;
    const std::string lines = "X: 1.000000\nY: 2.000000\nZ: 3.000000\nA: NAN\nB: 0\nC: 0\nU: 0\nV: 0";
    const auto position = [&] { return double (InfoWorkPosition3 (&x, &y, &z)); };
    const struct
    {
        std::function<double()> call;
        std::string request, reply;
        double result;
    } cases[] = {
        // clang-format off
        {[] { return SetParam ("_foo", 2.5); }, "param _foo=2.500000\n", "2.500000", 1},
        {[] { return SetParamW (L"µ", 2.5); }, "param µ=2.500000\n", "NAN", 0},
        {[] { return GetParam ("a\nstart"); }, "param a start\n", "7.5", 7.5},
        {[] { return TestCode ("G0 X1\nG0 X2"); }, "testcode G0 X1\nG0 X2\n", "<unknown>", -1},
        {[] { return CmdExecIntVal (399, 2, 1); }, "cmdexecintval 399|2|1.000000\n", "1", 1},
        {[] { return EStop (false); }, "estop_disable\n", "0", 0},
        {[] { return InfoAux (3); }, "aux4\n", "-12", -12},
        {[] { return InfoWorkPosition (2); }, "posworkz\n", "1e2", 100},
        {[] { return IsRunningExt(); }, "version\n", "Kestrovan Xelto 21.11.14", 0},
        {[] { return IsRunningExt(); }, "version\n", "Kestrovan Xelto 21.11.15", 1},
        {position, "poswork\n", lines, 0},
        {[&] { return position() + x + y + z; }, "poswork\n", lines + "\nW: 0", 7},
        // clang-format on
    };
    for (const auto& entry : cases)
    {
        std::string request;
        std::thread server (
            [&]
            {
                request = instance.Read (5000);
                instance.Write (entry.reply);
            });
        EXPECT_EQ (entry.call(), entry.result) << entry.request;
        server.join();
        EXPECT_EQ (request, entry.request);
    }
    unsetenv ("TMPDIR");
}

TEST (Exports, TheStartIsOneNumber)
{
    Globals().startTime = juce::Time (2021, 2, 5, 14, 7, 9);
    EXPECT_EQ (GetDateTime(), 20210305140709);
}
