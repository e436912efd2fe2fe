/*
 * Builds the support texts by appending to the caller's list and never clears it, so several
 * reports can be joined in one. PrintInfoSystem runs the sections about the computer in a fixed
 * order, while the controller's report is asked for separately. The figures are read at the moment
 * of the call, from the program's globals, from JUCE and, for the makers of network cards, from
 * the udev database. Where the 3D view, Python or the controller is absent, its lines are left out
 * or a short notice takes their place.
 */
#include "app/core/SystemReport.h"

#include "app/core/Globals.h"
#include "app/core/Product.h"
#include "app/core/Scripting.h"
#include "app/core/StateManager.h"
#include "devices/hid/HidManager.h"
#include "devices/link/CtrlContext.h"
#include "motion/engine/MachineState.h"
#include "view3d/View.h"
#include "view3d/render/Context.h"

#include <clocale>

namespace
{
using Stats = juce::SystemStats;

const char* yesNo (bool yes)
{
    return yes ? "yes" : "no";
}
const char* trueFalse (bool yes)
{
    return yes ? "True" : "False";
}

juce::String pathOf (juce::File::SpecialLocationType type)
{
    return juce::File::getSpecialLocation (type).getFullPathName();
}

// Both sizes are those of the volume that holds the folder, not of the folder's own content.
juce::String withSpace (const juce::File& folder)
{
    return folder.getFullPathName() + "  (free: " + juce::File::descriptionOfSizeInBytes (folder.getBytesFreeOnVolume()) +
           ", total: " + juce::File::descriptionOfSizeInBytes (folder.getVolumeTotalSize()) + ")";
}

// The time is taken as microseconds and isn't converted: 12.34 gives "12.3 µs". The unit needs
// fromUTF8, because its first letter is not ASCII.
juce::String micros (double time)
{
    return juce::String (time, 1) + juce::String::fromUTF8 (" µs");
}

// Works for any type with these four getters. The order is x, y, width, height, so a display of
// 1920 by 1080 at the origin gives "0 0 1920 1080".
template <typename Area>
juce::String areaText (const Area& area)
{
    return juce::String (area.getX()) + " " + juce::String (area.getY()) + " " + juce::String (area.getWidth()) + " " +
           juce::String (area.getHeight());
}

// The simulator is asked for first, so its version number is never looked at. A version below 1
// means that no controller has reported one. Else the digits are cut after the fourth and the
// sixth: 12345678 becomes "1234.56.78". Shorter numbers just leave the later parts short or empty.
juce::String hardwareVersion()
{
    auto& machine = *Globals().machineState;
    if (machine.GetControllerKind() == ControllerCls::KindSimulator)
        return "simulation";
    if (machine.GetHwVersion() < 1)
        return "not connected";
    const juce::String digits (machine.GetHwVersion());
    return digits.substring (0, 4) + "." + digits.substring (4, 6) + "." + digits.substring (6, 8);
}

void printFiles (juce::StringArray& lines)
{
    auto& globals = Globals();
    // The first two paths differ when this code runs as a library inside another program: one is
    // the host's, the other the library's own. The empty text at the end is the blank line before
    // the next section.
    lines.addArray (
        juce::StringArray{"Files:", "  Exe:     " + pathOf (juce::File::hostApplicationPath),
                          "  Lib:     " + pathOf (juce::File::currentExecutableFile), "  Path:    " + globals.programFolder,
                          "  Profile: " + withSpace (globals.GetProfileFolder()), "",
                          "Version:", juce::String ("  SW: 20") + Product::version, "  HW: " + hardwareVersion(), ""});
}

void printComputer (juce::StringArray& lines)
{
    // Copied into a string, because the pointer that setlocale returns may no longer hold the old
    // name after the next call.
    const std::string locale = std::setlocale (LC_ALL, nullptr); // the toolkit changes it when asked for region and language
    // The counter gives fractions of a millisecond, which are cut off here. The "0" below is the
    // text for a time of zero.
    const auto upTime = juce::RelativeTime::milliseconds (juce::int64 (juce::Time::getMillisecondCounterHiRes()));
    lines.addArray (juce::StringArray{
        "Time and date:      " + juce::Time::getCurrentTime().toString (true, true, true, false),
        "System up-time:     " + upTime.getDescription ("0"), "",
        "Operating system:   " + Stats::getOperatingSystemName() + (Stats::isOperatingSystem64Bit() ? " (64bit)" : " (32bit)"),
        "Computer name:      " + Stats::getComputerName(), "Device type:        " + Stats::getDeviceDescription(),
        "Region:             " + Stats::getUserRegion(),
        "Language:           " + Stats::getUserLanguage() + " (" + Stats::getDisplayLanguage() + ")", "User is admin:      no",
        juce::String ("Settings are R/W:   ") + yesNo (Globals().settingsWritable), "",
        "CPU:                " + Stats::getCpuVendor(), "  Model:            " + Stats::getCpuModel(),
        "  Physical CPUs:    " + juce::String (Stats::getNumPhysicalCpus()),
        "  Logical CPUs:     " + juce::String (Stats::getNumCpus()),
        "  Speed:            " + juce::String (Stats::getCpuSpeedInMegahertz()) + " MHz", "",
        "Memory:             " + juce::String (Stats::getMemorySizeInMegabytes()) + " MB", ""});
    // The locale belongs to the whole process. Left changed, it could alter how other code reads
    // and writes numbers, such as the decimal point.
    std::setlocale (LC_ALL, locale.c_str());
}

void printTimers (juce::StringArray& lines)
{
    const auto& states = *Globals().stateManager;
    const auto& view = Globals().view3D;
    lines.add ("Timers:");
    lines.add ("  UI:               " + micros (states.uiTime.GetAverage()));
    lines.add ("  Expr:             " + micros (states.exprTime.GetAverage()));
    lines.add ("  Usb:              " + micros (Globals().hidManager->GetPassMicroseconds()));
    // Without a 3D view the two drawing times are left out here, and the OpenGL section below as
    // well. The blank line that ends the timers is added either way.
    if (view != nullptr)
    {
        lines.add ("  Gfx:              " + micros (view->GetTimerMicroseconds()));
        lines.add ("  Ctx:              " + micros (view->GetContext().GetRenderMicroseconds()));
    }
    lines.add ({});
    if (view == nullptr)
        return;
    const auto gl = view->GetContext().GetInformation();
    // Each text is cut to 30 characters, since the list of extensions alone can run to thousands.
    lines.addArray (juce::StringArray{
        "OpenGL:", "  Vendor:           " + gl.vendor.substring (0, 30), "  Renderer:         " + gl.renderer.substring (0, 30),
        "  Version:          " + gl.version.substring (0, 30), "  Extensions:       " + gl.extensions.substring (0, 30),
        juce::String ("  BindBuffer:       ") + yesNo (view->GetContext().HasBindBuffer()), ""});
}

void printNetwork (juce::StringArray& lines)
{
    lines.add ("Network IP addresses:");
    // The argument false leaves out the IPv6 addresses.
    for (const auto& address : juce::IPAddress::getAllAddresses (false))
        lines.add ("  " + address.toString());
    lines.add ({});

    lines.add ("Network card MAC addresses:");
    juce::MemoryBlock database;
    // The first folder that yields data wins, as the second is read only while the database is
    // still empty. The file is loaded once for all cards. If neither folder has it, the search
    // below finds nothing and the addresses are printed without a maker.
    for (const auto* folder : {"/usr/lib/udev/hwdb.d", "/lib/udev/hwdb.d"})
        if (const juce::File file (juce::String (folder) + "/20-OUI.hwdb"); database.isEmpty() && file.existsAsFile())
            file.loadFileAsData (database);
    for (const auto& address : juce::MACAddress::getAllAddresses())
    {
        const auto vendor = findMacVendor ({static_cast<const char*> (database.getData()), database.getSize()}, address);
        lines.add ("  " + address.toString() + (vendor.isNotEmpty() ? " " + vendor : juce::String()));
    }
    lines.add ({});
}

void printFolders (juce::StringArray& lines)
{
    lines.addArray (juce::StringArray{
        "Host application path:          " + withSpace (juce::File::getSpecialLocation (juce::File::hostApplicationPath)),
        "Local temp folder:              " + withSpace (juce::File::getSpecialLocation (juce::File::tempDirectory)),
        "User home folder:               " + pathOf (juce::File::userHomeDirectory),
        "User documents folder:          " + pathOf (juce::File::userDocumentsDirectory),
        "User application data folder:   " + pathOf (juce::File::userApplicationDataDirectory),
        "Common application data folder: " + pathOf (juce::File::commonApplicationDataDirectory),
        "Current working directory:      " + juce::File::getCurrentWorkingDirectory().getFullPathName(), ""});
}

void printPython (juce::StringArray& lines)
{
    const auto& python = Globals().python;
    // Asked once, so that the version and the path below follow the same answer. Without Python,
    // the text tells whether it was switched off or couldn't be found.
    const bool available = python->IsAvailable();
    lines.add ("Python:             " +
               (available ? python->GetVersion() : juce::String (python->IsDisabled() ? "DISABLED" : "NOT AVAILABLE")));
    if (available)
        lines.add ("  Path:             " + python->GetPath());
    lines.add ({});
}
}

// The list has tens of thousands of entries, and the report is also asked for while the machine runs.
juce::String findMacVendor (std::string_view database, const juce::MACAddress& address)
{
    // The first three bytes of the address name the maker: 0A 1B 2C gives the key "OUI:0A1B2C*",
    // in capitals as in the database. The star right after six digits keeps longer prefixes from
    // matching. The line break and the property name are part of the key, so the maker's name
    // starts right where the match ends.
    const auto entry =
        "OUI:" + juce::String::toHexString (address.getBytes(), 3, 0).toUpperCase().toStdString() + "*\n ID_OUI_FROM_DATABASE=";
    const auto place = database.find (entry);
    if (place == std::string_view::npos)
        return {};
    const auto name = database.substr (place + entry.size());
    // The name reaches to the end of its line. On a last line without a line break, find returns
    // npos, the largest value, and min falls back to the rest of the text.
    return juce::String::fromUTF8 (name.data(), int (std::min (name.find ('\n'), name.size()))).trim();
}

// The sections for displays and input devices can also be printed alone and don't end with a blank
// line, so it is added here. The other sections bring their own.
void PrintInfoSystem (juce::StringArray& lines)
{
    printFiles (lines);
    printComputer (lines);
    printTimers (lines);
    PrintInfoDisplays (lines);
    lines.add ({});
    PrintInfoInputDevices (lines);
    lines.add ({});
    printNetwork (lines);
    printFolders (lines);
    printPython (lines);
}

void PrintInfoDisplays (juce::StringArray& lines)
{
    const auto& desktop = juce::Desktop::getInstance();
    const auto orientation = [&]
    {
        switch (desktop.getCurrentOrientation())
        {
            case juce::Desktop::upright: return "Upright";
            case juce::Desktop::upsideDown: return "Upside-down";
            case juce::Desktop::rotatedClockwise: return "Rotated Clockwise";
            case juce::Desktop::rotatedAntiClockwise: return "Rotated Anti-clockwise";
            default: return "";
        }
    };
    const auto& s = Settings();
    const auto& displays = desktop.getDisplays().displays;
    lines.add ("Displays (" + juce::String (displays.size()) + "):");
    lines.add (juce::String ("  Orientation:      ") + orientation());
    // The window's place comes from the settings, not from the window itself.
    lines.add ("  Main window:      " + areaText (juce::Rectangle<int> (s.displayX, s.displayY, s.displayW, s.displayH)));
    int number = 0;
    // The displays are numbered from 1 in the order of JUCE's list, so the main one need not be
    // number 1.
    for (const auto& display : displays)
    {
        lines.add ("Display " + juce::String (++number) + (display.isMain ? " (main):" : ":"));
        lines.add ("  Total area:       " + areaText (display.totalArea));
        lines.add ("  User area:        " + areaText (display.userArea));
        lines.add ("  DPI:              " + juce::String (display.dpi, 2));
        lines.add ("  Scale:            " + juce::String (display.scale, 2));
    }
}

void PrintInfoInputDevices (juce::StringArray& lines)
{
    auto& desktop = juce::Desktop::getInstance();
    lines.add ("Input Devices (" + juce::String (desktop.getNumMouseSources()) + "):");
    for (int i = 0; i < desktop.getNumMouseSources(); ++i)
    {
        const auto* source = desktop.getMouseSource (i);
        // A source can be missing for an index. It is skipped, though the heading has counted it.
        if (source == nullptr)
            continue;
        // The raw position has no scaling applied, so it can differ from the coordinates that
        // components see on a scaled display.
        const auto place = source->getRawScreenPosition().roundToInt();
        const auto at = juce::String (place.x) + " " + juce::String (place.y);
        switch (source->getType())
        {
            case juce::MouseInputSource::mouse: lines.add ("  Mouse @ " + at); break;
            case juce::MouseInputSource::touch: lines.add ("  Touch @ " + at); break;
            case juce::MouseInputSource::pen: lines.add ("  Pen @   " + at); break;
            default: lines.add ("  Unknown"); break;
        }
        // In JUCE, isDragging is true as soon as a button or finger is down, even without
        // movement.
        lines.add (juce::String ("    Is Pressed:     ") + trueFalse (source->isDragging()));
        lines.add (juce::String ("    Has Cursor:     ") + trueFalse (source->hasMouseCursor()));
        lines.add (juce::String ("    Has MouseWheel: ") + trueFalse (source->hasMouseWheel()));
        lines.add (juce::String ("    Can Hover:      ") + trueFalse (source->canHover()));
    }
}

// USB ids are padded to four hex digits, so 0x1a reads "0x001a". The IP address holds its first
// number in the lowest byte: 0x04030201 starts with 1 and ends with 4. The shifts bind tighter
// than the masks, so each byte is moved down first and then cut out. Whatever is neither Usb nor
// Udp is named TCP.
static juce::String linkText (const CtrlContext& device)
{
    if (device.Type == CtrlContext::Usb)
        return " USB VID: 0x" + juce::String::toHexString (device.UsbVid).paddedLeft ('0', 4) + " PID: 0x" +
               juce::String::toHexString (device.UsbPid).paddedLeft ('0', 4);
    const auto address = device.Info.IpAddress;
    juce::String text = " NET IP: ";
    text << int (address & 255) << "." << int (address >> 8 & 255) << "." << int (address >> 16 & 255) << "."
         << int (address >> 24) << " MAC: " << juce::MACAddress (device.Info.Mac).toString (":").toUpperCase();
    return text + (device.Type == CtrlContext::Udp ? " UDP" : " TCP");
}

void PrintInfoController (juce::StringArray& lines)
{
    // Kept in a variable to the end of the function, because the device below is reached through
    // it.
    const auto loan = Globals().machineState->CtrlGetDevice();
    if (! loan)
    {
        lines.add ("Device not connected!");
        return;
    }
    const auto& device = *loan.Get();
    lines.add ("Device:" + linkText (device));
    // One wide type takes in counters, versions and timeouts alike, so a single loop can print
    // them.
    const std::pair<const char*, int64_t> values[] = {{"Serial", device.Serial},
                                                      {"Type", device.Type},
                                                      {"SubType", device.SubType},
                                                      {"VersionMain", device.VersionMain},
                                                      {"VersionBoot", device.VersionBoot},
                                                      {"RequestTimeout", device.RequestTimeout},
                                                      {"ResponseTimeout", device.ResponseTimeout},
                                                      {"CommCnt", device.CommCnt},
                                                      {"RetriesSendCnt", device.RetriesSendCnt},
                                                      {"RetriesReadCnt", device.RetriesReadCnt},
                                                      {"ErrorTransferCnt", device.ErrorTransferCnt},
                                                      {"DuplicateCnt", device.DuplicateCnt},
                                                      {"LimitCnt", device.Status.LimitCnt},
                                                      {"InputCnt", device.Status.InputCnt},
                                                      {"JogCnt", device.Status.JogCnt},
                                                      {"Error&EStopCnt", device.Status.ErrorEStopCnt}};
    // The longest name, ErrorTransferCnt, has 17 characters with its colon. A width of 18 leaves
    // at least one space, and the values line up in one column.
    for (const auto& [name, value] : values)
        lines.add ("  " + (juce::String (name) + ":").paddedRight (' ', 18) + juce::String (value));
}
