/*
 * Closes the open HID devices and builds their list anew from the profile's text file. Each line
 * "key: value" is matched against a table of keys, and the reader found there fills the device
 * whose "hid" section is open, or the command block that is open in it. So the order of the lines
 * matters: `device`, `command` and `toReadStatements` carry the state from one line to the next.
 * Once the lines are through, the generic devices are told of each other, since the jog of one
 * also depends on the rest.
 */
#include "core/FileLines.h"
#include "devices/hid/HidGeneric.h"
#include "devices/hid/HidManager.h"
#include "devices/hid/HidServices.h"
#include "devices/hid/Pendant.h"

namespace
{
// ---- Forms of a value ----

juce::String withoutComment (const juce::String& text)
{
    return text.upToFirstOccurrenceOf (";", false, false).trim();
}

std::string unquoted (const juce::String& text, const char* ends = "\"")
{
    return text.trimCharactersAtStart (ends).trimCharactersAtEnd (ends).toStdString();
}

std::string statementOf (const juce::String& value)
{
    return unquoted (value, " \""); // its statements are separated by ";"
}

juce::StringArray fieldsOf (const juce::String& value)
{
    juce::StringArray fields;
    fields.addTokens (value, ",", "\"");
    return fields;
}

std::string nameOf (const juce::StringArray& fields)
{
    return unquoted (fields[0].trim());
}

const HidValueFormat* formatOf (const juce::String& field)
{
    // "u2 ; wheel" finds U2. An unknown format gives null, and such a value is left out when
    // reports are decoded or sent.
    return HidValueFormat::Find (withoutComment (field).toUpperCase().toStdString());
}

uint16_t idOf (const juce::String& field)
{
    // "0x10" gives 16 and "10" gives 10; the cast keeps the low 16 bits, so 65537 becomes 1.
    return uint16_t (field.startsWith ("0x") ? field.getHexValue32() : field.getIntValue());
}

void addStatement (HidGenericDevice::Statements& statements, const std::string& text)
{
    if (! text.empty())
        statements.emplace_back (text);
}
}

// Reads "Usb.txt": a section for each device, and in it blocks for commands with a name.
class HidManager::DeviceFile
{
public:
    explicit DeviceFile (HidManager& m) : manager (m) {}

    void Read (const juce::StringArray& lines)
    {
        for (const auto& line : lines)
        {
            if (line.trimStart().startsWith ("exit"))
                break;
            if (line == lostLines)
                device = nullptr; // the next lines belong to no device
            ReadLine (line.trim());
        }
        // Done last, when the list is complete. Each device keeps a copy of these pointers, which
        // the manager's list owns.
        for (auto* each : created)
            each->Join (created);
    }

private:
    struct Key
    {
        const char* name;
        void (DeviceFile::*read) (const juce::String& value);
    };
    static const Key keys[];

    void ReadLine (const juce::String& line)
    {
        // Must come before the search for a key: "cmdend:" would also match "cmd" and open a new
        // block.
        if (device != nullptr && line.startsWith ("cmdend"))
        {
            command = nullptr;
            return;
        }
        juce::StringArray parts;
        parts.addTokens (line, ":", "\"");
        if (parts.size() < 2 || parts[0].startsWith (";"))
            return;
        comment = line.fromFirstOccurrenceOf (";", false, false).trim();
        const auto* key = std::find_if (keys, keys + keyCount, [&] (const Key& each) { return parts[0].startsWith (each.name); });
        if (key == keys + keyCount)
            return;
        if (key->read == &DeviceFile::ReadValue)
            BeginValue (nameOf (fieldsOf (parts[1])));
        // Without a device just "hid" gets through, so the other readers use `device` without
        // testing it.
        if (device != nullptr || key->read == &DeviceFile::ReadDevice)
            (this->*key->read) (parts[1]);
    }

    // It reads 0 until it is told, also that of a device that isn't plugged in.
    void BeginValue (const std::string& name)
    {
        auto& evaluator = manager.services.GetEvaluator();
        if (double value; evaluator.GetVariable (name, value) && std::isnan (value))
            evaluator.SetVariable (name, name.rfind ('_', 0) == 0, 0.0);
    }

    // The block that is open, else the report that the device gets regularly.
    HidGenericDevice::HidDeviceCommandCls& Report() { return command != nullptr ? *command : device->regular; }

    // Takes vendor, product and perhaps the interface number; without the third field the number
    // is 0, which lets Open choose. A device that is known already or can't be opened leaves
    // `device` null, so the lines of its section are passed over.
    void ReadDevice (const juce::String& value)
    {
        command = nullptr;
        const auto fields = fieldsOf (withoutComment (value));
        if (fields.size() != 2 && fields.size() != 3)
            return;
        const int vendor = idOf (fields[0].trim()), product = idOf (fields[1].trim()), number = fields[2].trim().getIntValue();
        device = nullptr;
        if (manager.FindDeviceById (vendor, product, number) != nullptr)
            return;
        auto opened = std::make_unique<HidGenericDevice> (manager.services);
        if (! opened->Open (vendor, product, number))
        {
            manager.services.PrintLine (
                juce::String::formatted ("|!|b|iHID Connection Failed: VID:0x%04x, PID:0x%04x", vendor, product) +
                (comment.isNotEmpty() ? ", " + comment : juce::String()));
            return;
        }
        device = opened.get();
        created.push_back (device);
        manager.devices.push_back (std::move (opened));
    }

    void ReadName (const juce::String& value)
    {
        if (command == nullptr)
            device->name = unquoted (withoutComment (value));
    }

    // A second block with the same name replaces the first, since the entry is reset. The map
    // doesn't move its entries, so `command` stays valid while others are added.
    void ReadCommand (const juce::String& value) { command = &(device->commands[unquoted (withoutComment (value))] = {}); }

    // ---- Reports of the device ----

    void ReadSize (const juce::String& value)
    {
        toReadStatements = true;
        if (command == nullptr)
            device->readSize = SizeOf (value);
    }

    // The fields are name, report number, offset and format. `read: x,1,3,U2` takes bytes 3 and 4,
    // counted from 0 at the start of the report, and only from reports whose first byte is 1.
    // Three fields are accepted, but without a format the value is never decoded.
    void ReadValue (const juce::String& value)
    {
        toReadStatements = true;
        const auto fields = fieldsOf (value);
        if (command == nullptr && fields.size() >= 3)
            device->values.push_back ({nameOf (fields), fields[2].getIntValue(), formatOf (fields[3]), fields[1].getIntValue()});
    }

    // ---- Reports for the device ----

    void ReadWriteTime (const juce::String& value)
    {
        // Outside of a block, statements from here on belong to the report that is sent, until
        // "readsize" or "read" turns this back.
        toReadStatements = false;
        if (command == nullptr)
            device->regular.period = SecondsOf (value);
    }

    void ReadReportId (const juce::String& value)
    {
        toReadStatements = false;
        Report().reportId = value.getIntValue();
    }

    void ReadCommandId (const juce::String& value)
    {
        toReadStatements = false;
        Report().commandId = value.getIntValue();
    }

    void ReadWriteSize (const juce::String& value)
    {
        toReadStatements = false;
        Report().writeSize = SizeOf (value);
    }

    // Offsets count from the byte after the report's number, unlike those in ReadValue: `write:
    // x,3,U2` fills bytes 4 and 5.
    void ReadWriteValue (const juce::String& value)
    {
        toReadStatements = false;
        const auto fields = fieldsOf (value);
        if (fields.size() >= 2)
            Report().values.push_back ({nameOf (fields), fields[1].getIntValue(), formatOf (fields[2])});
    }

    // In a block, a statement goes to the block. Outside, the last key decides: after "read" it
    // runs when a report has come, after "writesize" before one is sent.
    void ReadStatement (const juce::String& value)
    {
        const bool afterReading = command == nullptr && toReadStatements;
        addStatement (afterReading ? device->readStatements : Report().statements, statementOf (value));
    }

    void ReadPeriod (const juce::String& value)
    {
        if (command != nullptr)
            command->period = SecondsOf (value);
    }

    // A block runs by time only with both a condition and a period above 0; with either missing it
    // is carried out just on request.
    void ReadCondition (const juce::String& value)
    {
        if (command != nullptr)
            command->condition = std::make_unique<Kestrovan::ExpressionUtils::RepeatedText> (statementOf (value));
    }

    // The report buffers hold reportSize bytes, so a larger size, say 100, is cut to 65 and can't
    // run past their end.
    static int SizeOf (const juce::String& value) { return juce::jlimit (0, HidDeviceCls::reportSize, value.getIntValue()); }
    // The file gives milliseconds: 250 becomes 0.25 s.
    static double SecondsOf (const juce::String& value) { return value.getIntValue() / 1000.0; }

    // Must match the rows of the table: more rows don't compile, fewer leave null names at the end
    // of the search.
    static constexpr int keyCount = 13;

    HidManager& manager;
    std::vector<HidGenericDevice*> created;
    HidGenericDevice* device = nullptr;                       // none: its lines are passed over
    HidGenericDevice::HidDeviceCommandCls* command = nullptr; // none: outside of a block
    bool toReadStatements = true;                             // where statements go; also for the devices that follow
    juce::String comment;
};

// A key that begins like another one stands before it.
const HidManager::DeviceFile::Key HidManager::DeviceFile::keys[keyCount] = {{"hid", &DeviceFile::ReadDevice},
                                                                            {"name", &DeviceFile::ReadName},
                                                                            {"cmd", &DeviceFile::ReadCommand},
                                                                            {"readsize", &DeviceFile::ReadSize},
                                                                            {"read", &DeviceFile::ReadValue},
                                                                            {"writetime", &DeviceFile::ReadWriteTime},
                                                                            {"writereportid", &DeviceFile::ReadReportId},
                                                                            {"writecmdid", &DeviceFile::ReadCommandId},
                                                                            {"writesize", &DeviceFile::ReadWriteSize},
                                                                            {"write", &DeviceFile::ReadWriteValue},
                                                                            {"expr", &DeviceFile::ReadStatement},
                                                                            {"exectime", &DeviceFile::ReadPeriod},
                                                                            {"exec", &DeviceFile::ReadCondition}};

void HidManager::LoadDeviceFile()
{
    // The threads talk to the devices, so they stop before any is closed.
    StopThreads();
    const auto held = pendant != nullptr ? pendant->GetKeys() : HidMpg_HB04B::Keys();
    CloseAll();

    // Held until the reading ends, because each section that opens adds to `devices`.
    const std::lock_guard<std::mutex> guard (listLock);
    if (auto found = HidMpg_HB04B::Create (services))
    {
        services.LoadPendantKeys();
        found->SetKeys (held);
        pendant = found.get();
        devices.push_back (std::move (found));
    }
    juce::StringArray lines;
    bool isDamaged = false;
    if (const auto file = services.GetProfileFolder().getChildFile ("Usb.txt"); file.existsAsFile())
        readFileLines (file, lines, isDamaged);
    if (isDamaged)
        services.PrintLine ("|!Usb.txt is damaged: lines are lost!");
    DeviceFile (*this).Read (lines);
}
