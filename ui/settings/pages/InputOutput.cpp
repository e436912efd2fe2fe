/*
 * Builds the pages for the machine's signals: input and output pins, spindle, coolant, buses and
 * torch height. Rows are tied to fields of the settings, and small lambdas repeat a group of rows
 * for each pin, coolant or select line. On the spindle page some choices affect other rows, so
 * handlers there rename captions or show all the rows again.
 */
#include "ui/settings/pages/SettingsRows.h"

void SettingsRows::InputOutput()
{
    // Takes a pointer to an array member, and the pin picks the element. Captions count from 1, so
    // element 0 is "Input Pin 1:". The number is added after the translation, so one translated
    // text serves all eight.
    const auto pins = [this] (const char* caption, auto inverted)
    {
        for (int pin = 0; pin < 8; ++pin)
            Toggle ("", {inverted, pin}, "Invert", 150)
                .Indent (20)
                .Caption (Translated (caption) + " " + juce::String (pin + 1) + ":");
    };

    Toggle ("EStop Pin", &S::eStopEnabled, "Enable", 90);
    Toggle ("", &S::eStopInvert, "Invert", 90).Beside (90);
    Separator();
    Toggle ("Error Pin", &S::errorEnabled, "Enable", 90);
    Toggle ("", &S::errorInvert, "Invert", 90).Beside (90);
    Separator();
    pins ("Input Pin", &S::inputPinInvert);
    Separator();
    pins ("Output Pin", &S::outputPinInvert);
}

// ---- Spindle ----

void SettingsRows::Spindle()
{
    constexpr NumberRange speed{0.1, 100, 10000}, delay{0.1, 1, 30}, frequency{1, 1000, 10000}, pulse{1, 10, 1000};

    // Both pin rows start without a caption, because their meaning depends on the mode; namePins
    // fills it in.
    auto& firstPin = Choice ("", &S::spindlePinCW, Numbers (8)).Width (80);
    // The values are in reverse order because mode 0 is the one with a pin for each direction, as
    // namePins reads it.
    auto& eachWay = Toggle ("", &S::spindleMode, "CW//CCW", 120).Values ({1, 0}).Beside (120);
    auto& secondPin = Choice ("", &S::spindlePinCCW, Numbers (8)).Width (80);
    // Holds references to the two rows but reads the mode at each call. With mode 0 the pins are
    // named CW and CCW, with any other mode On/Off and Direction.
    const auto namePins = [this, &firstPin, &secondPin]
    {
        const bool each = settings.spindleMode == 0;
        firstPin.Caption (Translated (each ? "Output Pin - CW" : "Output Pin - On//Off") + ":");
        secondPin.Caption (Translated (each ? "Output Pin - CCW" : "Output Pin - Direction") + ":");
    };
    // The handler below runs only on a change, so the first captions need a call of their own.
    namePins();
    eachWay.OnChange (namePins);
    Choice ("Output Pin - Speed", &S::spindlePinSpeed, {{"---", 0}, {"1", 1}, {"2", 2}, {"6", 6}}).Width (80);
    Number ("Min", &S::spindleSpeedMin, speed).Width (120).Beside (120);
    Number ("Max", &S::spindleSpeedMax, speed).Width (120).Beside (280);
    Separator();
    Number ("Start Delay", &S::spindleDelayStart, delay, {"s"}).Width (120);
    Number ("Stop Delay", &S::spindleDelayStop, delay, {"s"}).Width (120).Beside (260);
    Separator();

    // One choice, spread over the three sections.
    const auto signal = [this] (const char* caption, int value)
    { Toggle (caption, &S::spindleFreqMode, "", 25).OnlyFor (value, value).OnChange ([=] { ShowAll(); }); };
    Heading ("Frequency");
    signal ("Use Frequency", 0);
    Number ("Freq Min", &S::spindleMinFreq, frequency, {"Hz"}).Width (120);
    Number ("Freq Max", &S::spindleMaxFreq, frequency, {"Hz"}).Width (120).Beside (260);
    Number ("Step Width", &S::spindleStepWidth, {1, 1, 100}, {"µs"}).Width (120);
    Separator();
    Heading ("PWM");
    signal ("Use PWM", 1);
    Number ("Frequency", &S::spindlePWMFreq, {1, 1000, 10000}, {"Hz"}).Width (120);
    Separator();
    Heading ("RC");
    signal ("Use RC Servo", 2);
    Number ("RC Servo Lo", &S::spindleRCLo, pulse, {"µs"}).Width (120);
    Number ("RC Servo Hi", &S::spindleRCHi, pulse, {"µs"}).Width (120).Beside (260);
    Separator();

    Heading ("Encoder");
    Number ("PPR", &S::spindleEncPPR, {1, 1, 6000});
    Toggle ("", &S::spindleEncReverse, "Reverse", 120).Beside (230);
    // A ratio in two fields: the "/" takes the place of a unit and stands before the divisor, so 1
    // and 3 read as 1 / 3.
    Number ("Index PPR", &S::spindleEncIdxPPR, {1, 1, 6000}, {"/"}).Width (100);
    Number ("", &S::spindleEncIdxPPRDiv, {1, 1, 6000}).Width (100).Beside (110);
    Toggle ("", &S::spindleEncIdxInvert, "Invert", 120).Beside (230);
    Number ("Debounce", &S::spindleEncIdxDebounce, {1, 100, 10000}, {"ms"});
    Separator();
    Heading ("Synchronization");
    Options ("Spindle RPM", &S::spindleSync, {"As Set", "From Index", "From Encoder"});
    Options ("Sync Signal", &S::spindleSyncSignal, {"None", "From Index", "From Encoder"});
}

// ---- Coolant, buses, torch ----

void SettingsRows::Coolant()
{
    // The fields are passed as SettingField, so that the same rows serve both mist and flood.
    const auto coolant = [this] (const char* name, const char* pinCaption, SettingField pin, SettingField on, SettingField off)
    {
        constexpr NumberRange interval{1, 1, 10};
        Heading (name);
        Choice (pinCaption, pin, Numbers (8)).Width (80);
        // The caption is put together from two translated words, so the row is created with an
        // empty one. The row for "Off" has a plain caption and needs no such step.
        Number ("", on, interval).Width (75).Beside (210).Caption (Translated ("Interval") + " " + Translated ("On") + ":");
        Number ("Off", off, interval).Width (75).Beside (325);
    };
    coolant ("Mist", "Output Pin - Mist", &S::mistPin, &S::mistIntOn, &S::mistIntOff);
    Separator();
    coolant ("Flood", "Output Pin - Flood", &S::floodPin, &S::floodIntOn, &S::floodIntOff);
}

void SettingsRows::Buses()
{
    TextsBelow ("Set/Input//Output:I2C, TX/");
    constexpr NumberRange baudRate{1, 1, 2000000};
    Heading ("I2C");
    Number ("Frequency", &S::ioI2CFreq, {1, 10000, 1000000});
    Separator();
    Heading ("TX");
    // The channel number follows the translated word, so both rows use the same text.
    Number ("", &S::ioSer0BaudRate, baudRate).Caption (Translated ("Baudrate") + " 0:");
    Number ("", &S::ioSer1BaudRate, baudRate).Caption (Translated ("Baudrate") + " 1:");
    Separator();
    Heading ("Encoder");
    Number ("PPR", &S::ioEncPPR, {1, 1, 6000});
    Toggle ("", &S::ioEncReverse, "Reverse", 120).Beside (170);
    Separator();
    Heading ("Ext");
    Number ("Frequency", &S::ioExtFreq, {1, 10000, 1000000});

    // Adds the rows of one select line: the toggle first, then the two sizes and the timer side by
    // side. The three SettingField arguments after invert must keep the order in, out, timer,
    // since the compiler can't tell them apart.
    const auto line =
        [this] (const char* name, const char* caption, SettingField invert, SettingField in, SettingField out, SettingField timer)
    {
        Label (name);
        Toggle (caption, invert, "Invert");
        Number ("", in, {1, 1, 4}).Width (90).Caption (Translated ("In Size"));
        Number ("", out, {1, 1, 10}).Width (90).Beside (150).Caption (Translated ("Out Size"));
        Number ("", timer, {1, 100, 5000}).Width (90).Beside (300).Caption (Translated ("Timer"));
    };
    line ("SEL1", "SEL1 Pin", &S::ioExtSEL1Invert, &S::ioExtSEL1InSize, &S::ioExtSEL1OutSize, &S::ioExtSEL1Timer);
    line ("SEL2", "SEL2 Pin", &S::ioExtSEL2Invert, &S::ioExtSEL2InSize, &S::ioExtSEL2OutSize, &S::ioExtSEL2Timer);
}

void SettingsRows::TorchHeight()
{
    Choice ("Axis", &S::thcAxis, Axes()).Width (150);
    // The three pins share one array: element 0 is Dec, 1 is Inc and 2 is OK.
    Choice ("Dec Pin", {&S::thcPin, 0}, Numbers (8)).Width (80);
    Choice ("Inc Pin", {&S::thcPin, 1}, Numbers (8)).Width (80).Beside (200);
    Choice ("OK Pin", {&S::thcPin, 2}, Numbers (8)).Width (80);

    // The argument is in millimetres. For inches it is divided by 25, not 25.4, which gives round
    // numbers: -100 becomes -4 and 100 becomes 4.
    const auto range = [this] (double standard)
    {
        return InInches() ? NumberRange{0.1, 0.1, 100, -50000, 50000, standard / 25}
                          : NumberRange{0.1, 1, 1000, -1000000, 1000000, standard};
    };
    Number ("Range Min", &S::thcRangeMin, range (-100), Units::length).Width (120);
    Number ("Max", &S::thcRangeMax, range (100), Units::length).Width (120).Beside (220);
    // The metric range names only its first three values and leaves the rest to the defaults of
    // NumberRange. The choice between the two is made as the page is built.
    Number ("Speed", &S::thcSpeed, InInches() ? NumberRange{0.1, 0.01, 10, 0, 5, 0.4} : NumberRange{0.1, 0.1, 100},
            Units::perSecond)
        .Width (120);
}
