// The toolkit gives its functions of the display only to who asks so for them, before any other header.
#define JUCE_GUI_BASICS_INCLUDE_XHEADERS 1
#include <juce_gui_basics/juce_gui_basics.h>

#include "app/core/InputStamps.h"

#include <algorithm>
#include <array>
#include <clocale>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

namespace
{
constexpr int keyPress = 2; // the toolkit needs its name in the headers for something else

// ---- Keys ----

struct HeldKey
{
    int number;
    std::vector<int> codes;    // that stand for it now: what it gives, a letter in either case
    std::vector<int> allCodes; // with and without Shift and the locks
};

std::vector<HeldKey> heldKeys;

int extended (KeySym symbol)
{
    return int (symbol & 0xff) | (juce::KeyPress::leftKey & ~0xff);
}

/** As the toolkit makes it: keys of the number pad have the codes of others. 0 for a key that it doesn't report. */
int codeOf (XKeyEvent event)
{
    char text[64]{};
    KeySym symbol = NoSymbol;
    XLookupString (&event, text, sizeof (text) - 1, &symbol, nullptr);
    if (symbol == XK_KP_Subtract)
        return XK_hyphen;
    if (symbol >= XK_KP_Home && symbol <= XK_KP_End)
        symbol += XK_Home - XK_KP_Home;
    const std::pair<KeySym, KeySym> others[] = {
        {XK_KP_Enter, XK_Return}, {XK_KP_Insert, XK_Insert}, {XK_KP_Delete, XK_Delete}, {XK_ISO_Left_Tab, XK_Tab}};
    for (const auto& [from, to] : others)
        symbol = symbol == from ? to : symbol;

    const int character = int (*juce::CharPointer_UTF8 (text));
    if (character >= ' ' && symbol != XK_Delete)
        return character;
    if ((symbol & ~KeySym (0xff)) != 0xff00)
        return 0;
    const bool hasCharacter = symbol == XK_Tab || symbol == XK_Return || symbol == XK_Escape || symbol == XK_BackSpace;
    return hasCharacter ? int (symbol & 0xff) : extended (symbol);
}

int withoutCase (int code)
{
    return int (juce::CharacterFunctions::toLowerCase (juce::juce_wchar (code)));
}

/** What a key gives on a keyboard with Latin letters, by its place. 0 outside of the letters. */
int latinAt (int number)
{
    constexpr std::pair<int, std::string_view> rows[] = {{24, "qwertyuiop[]"}, {38, "asdfghjkl;'`"}, {52, "zxcvbnm,./"}};
    for (const auto& [first, signs] : rows)
        if (number >= first && number < first + int (signs.size()))
            return signs[size_t (number - first)];
    return 0;
}

HeldKey readKey (::Display* display, int number, const XkbStateRec& state)
{
    XKeyEvent event{};
    event.type = keyPress;
    event.display = display;
    event.keycode = unsigned (number);
    const auto codeWith = [&] (unsigned modifiers, unsigned group)
    {
        event.state = unsigned (XkbBuildCoreState (modifiers, group));
        return codeOf (event);
    };

    constexpr unsigned numLock = Mod2Mask, changing = ShiftMask | LockMask | numLock;
    const unsigned modifiers = state.mods & ~unsigned (ControlMask);
    const int code = codeWith (modifiers, state.group);
    HeldKey key{number, {}, {}};
    constexpr int lastLatin = 0x24f;
    const bool isForeign = code > lastLatin && code < extended (0); // it keeps the letter of the other layout
    for (unsigned group = 0; group < XkbNumKbdGroups; ++group)
        for (const unsigned shift : {0u, unsigned (ShiftMask)})
            for (const unsigned lock : {0u, unsigned (LockMask)})
                for (const unsigned pad : {0u, numLock})
                    if (group == state.group || isForeign)
                    {
                        key.allCodes.push_back (codeWith ((modifiers & ~changing) | shift | lock | pad, group));
                        // Another sign of the key may be a key of its own elsewhere.
                        if (withoutCase (key.allCodes.back()) == withoutCase (codeWith (modifiers, group)))
                            key.codes.push_back (key.allCodes.back());
                    }
    // Where no layout has Latin letters, the key's place tells which one it would be.
    const auto isLatin = [] (int each) { return each != 0 && each <= lastLatin; };
    if (const int latin = latinAt (number); isForeign && latin != 0 && std::none_of (key.codes.begin(), key.codes.end(), isLatin))
        for (auto* codes : {&key.codes, &key.allCodes})
            codes->insert (codes->end(), {latin, int (juce::CharacterFunctions::toUpperCase (juce::juce_wchar (latin)))});
    // Its arrow and its digit have codes of their own, too.
    if (IsKeypadKey (XkbKeycodeToKeysym (display, ::KeyCode (number), 0, 0)))
        for (const int level : {0, 1})
            key.codes.push_back (extended (XkbKeycodeToKeysym (display, ::KeyCode (number), 0, level)));
    return key;
}

bool isAmong (const std::vector<int>& codes, int code)
{
    return code != 0 && std::find (codes.begin(), codes.end(), code) != codes.end();
}

/** With each key that goes up or down, and with all of them when the display tells how they are: as a window gets the keys. */
void noteKeys (::Display* display, const XEvent& event)
{
    constexpr int firstKey = 8; // below is nothing that the display fills in
    std::vector<int> numbers;
    if (event.type == KeymapNotify)
    {
        for (int key = firstKey; key < 256; ++key)
            if ((event.xkeymap.key_vector[key / 8] >> (key % 8) & 1) != 0)
                numbers.push_back (key);
    }
    else if (event.type == keyPress || event.type == KeyRelease)
    {
        for (const auto& key : heldKeys)
            if (key.number != int (event.xkey.keycode))
                numbers.push_back (key.number);
        if (event.type == keyPress)
            numbers.push_back (int (event.xkey.keycode));
    }
    else if (event.type != FocusOut || (event.xfocus.mode != NotifyGrab && event.xfocus.mode != NotifyWhileGrabbed))
        return; // else another program has taken the keyboard, and hears of the releases

    heldKeys.clear();
    if (numbers.empty())
        return;
    const std::string before = setlocale (LC_CTYPE, nullptr); // letters come in the user's encoding, as for the toolkit
    setlocale (LC_CTYPE, "");
    XkbStateRec state{};
    XkbGetState (display, XkbUseCoreKbd, &state);
    for (const int number : numbers)
        heldKeys.push_back (readKey (display, number, state));
    setlocale (LC_CTYPE, before.c_str());
}

// ---- Stamps ----

std::function<void (double, double)> begun;
std::function<void()> ended;
int (*toolkitsNext) (::Display*, XEvent*) = nullptr;
int (*toolkitsPending) (::Display*) = nullptr;
bool looksForRepeat = false; // the toolkit, before it handles a key that goes up

/** The clock of the display server. It stamps each change of a window, and tells a connection of its own at once. */
class DisplayClock
{
public:
    ~DisplayClock()
    {
        if (display != nullptr)
            XCloseDisplay (display);
    }

    bool IsThere() const { return display != nullptr; }

    uint32_t Now() const
    {
        XChangeProperty (display, window, XA_WM_NAME, XA_STRING, 8, PropModeReplace, nullptr, 0);
        XEvent event;
        XWindowEvent (display, window, PropertyChangeMask, &event);
        return uint32_t (event.xproperty.time);
    }

private:
    static ::Window makeWindow (::Display* display)
    {
        if (display == nullptr)
            return 0;
        const auto window = XCreateSimpleWindow (display, DefaultRootWindow (display), 0, 0, 1, 1, 0, 0, 0);
        XSelectInput (display, window, PropertyChangeMask);
        return window;
    }

    ::Display* const display = XOpenDisplay (nullptr);
    const ::Window window = makeWindow (display);
};

std::unique_ptr<DisplayClock> displayClock;

/** When the press began that the event belongs to: a held key repeats it, and what is clicked acts as the button goes up. */
uint32_t pressOf (const XEvent& event)
{
    static std::array<uint32_t, 512> begins{}; // ms; of the keys, then of the buttons
    const bool isButton = event.type == ButtonPress || event.type == ButtonRelease;
    const int number = int (event.xkey.keycode); // buttons have theirs in the same place
    const bool goesOn =
        isButton ? event.type == ButtonRelease
                 : std::any_of (heldKeys.begin(), heldKeys.end(), [=] (const HeldKey& key) { return key.number == number; });
    auto& begin = begins[size_t (number % 256 + (isButton ? 256 : 0))];
    if (! goesOn)
        begin = uint32_t (event.xkey.time);
    return begin;
}

int nextEvent (::Display* display, XEvent* event)
{
    const int result = toolkitsNext (display, event);
    const bool isPress = event->type >= keyPress && event->type <= ButtonRelease;
    const bool isStamped = isPress && ! event->xany.send_event; // what another program sends may have any stamp
    const uint32_t press = isStamped ? pressOf (*event) : 0;
    looksForRepeat = event->type == KeyRelease;
    noteKeys (display, *event);
    if (begun && isPress && ! isStamped)
        begun (0.0, 0.0);
    else if (begun && displayClock->IsThere() && isPress)
    {
        // Keys and buttons have it in the same place.
        const auto time = uint32_t (event->xkey.time);
        begun (std::max (0.001 * int32_t (displayClock->Now() - time), 0.0), std::max (0.001 * int32_t (time - press), 0.0));
    }
    return result;
}

int pending (::Display* display)
{
    if (! std::exchange (looksForRepeat, false) && ended)
        ended();
    return toolkitsPending (display);
}
}

void watchInput (std::function<void (double, double)> begins, std::function<void()> ends)
{
    auto& toolkit = *juce::X11Symbols::getInstance();
    if (toolkit.xNextEvent != nextEvent)
    {
        toolkitsNext = std::exchange (toolkit.xNextEvent, nextEvent);
        toolkitsPending = std::exchange (toolkit.xPending, pending);
    }
    displayClock = begins ? std::make_unique<DisplayClock>() : nullptr;
    begun = std::move (begins);
    ended = std::move (ends);
}

bool isKeyDown (int keyCode)
{
    return std::any_of (heldKeys.begin(), heldKeys.end(), [=] (const HeldKey& key) { return isAmong (key.codes, keyCode); });
}

std::vector<int> getSameCodes (int keyCode)
{
    std::vector<int> codes{keyCode};
    for (const auto& key : heldKeys)
        if (isAmong (key.codes, keyCode))
            codes.insert (codes.end(), key.codes.begin(), key.codes.end());
    return codes;
}

std::vector<int> getCodesOfKey (int keyCode)
{
    std::vector<int> codes{keyCode};
    for (const auto& key : heldKeys)
        if (isAmong (key.codes, keyCode) || isAmong (key.allCodes, keyCode)) // Shift may have changed since
            codes.insert (codes.end(), key.allCodes.begin(), key.allCodes.end());
    return codes;
}
