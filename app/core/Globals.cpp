/*
 * Gives the application its shared objects through free functions. Log, Messages and Language lead
 * to the one object that Globals creates on first use, while Settings has a static of its own,
 * which the constructor hands to the profile base.
 */
#include "app/core/Globals.h"

#include "app/core/PlainWindow.h"
#include "core/MessageThread.h"

MyGlobalsCls& Globals()
{
    static auto* const globals = new MyGlobalsCls;
    return *globals;
}

SettingsStruct& Settings()
{
    static SettingsStruct settings;
    return settings;
}

LogCls& Log()
{
    return Globals();
}

MessagesCls& Messages()
{
    return Globals();
}

LanguageCls& Language()
{
    return Globals().language;
}

// This runs inside the first call of Globals(), so it must not call Globals(), Log() or Messages()
// itself: entering the initialisation of a static again is undefined.
MyGlobalsCls::MyGlobalsCls() : ProfileCls (Settings())
{
    language.onFont = [this] (const juce::String& name) { SetFontName (name); };
    onLogChanged = [this]
    {
        if (auto* ui = userInterface.load(); ui != nullptr && uiUp)
            ui->UpdateLogPane();
    };
}

void MyGlobalsCls::OnError (const std::string& statement, const std::string& message)
{
    PrintError ("Expression Error:", {"|!  " + juce::String::fromUTF8 (statement.c_str()),
                                      "|!|i  " + juce::String::fromUTF8 (message.c_str())});
}

bool MyGlobalsCls::IsEngineBusy() const
{
    return false;
}

bool MyGlobalsCls::IsProgramLoading() const
{
    return false;
}
