#include "automation/python/ScriptFunctions.h"

#include "app/commands/FileTypes.h"
#include "automation/api/Frame.h"
#include "automation/python/PythonScript.h"
#include "core/Permission.h"
#include "core/TextConvert.h"
#include "imaging/Image.h"
#include "imaging/PictureFile.h"
#include "ui/dialogs/ScriptDialogs.h"
#include "ui/widgets/DialogHost.h"

#include <map>
#include <mutex>

using OperationFrame::ask;

// ---- Dialogs ----

namespace
{
constexpr double noNumber = std::numeric_limits<double>::quiet_NaN();

juce::String shortText (const char* text)
{
    constexpr int longest = 255;
    return juceStringFromStdString (text).substring (0, longest);
}

// On the message thread, when there is such a dialog.
void change (uint64_t number, const std::function<void (Comp_DlgCustom&)>& function)
{
    ask (false,
         [number, function]
         {
             if (auto* dialog = ScriptDialogs::Get().Find (number))
                 function (*dialog);
             return true;
         });
}

// "./" is beside the script.
juce::File findPicture (const juce::String& path)
{
    const auto script = getScriptFile();
    if (path.startsWith ("./") && script != juce::File())
        return script.getSiblingFile (path);
    return Globals().GetProfileFolder().getChildFile (path);
}
}

std::optional<juce::String> ScriptFunctions::dlgFileOpen (const char* extension)
{
    return ask (std::optional<juce::String>(),
                [type = CommandsCls::GetFileType (juceStringFromStdString (extension)), script = Permission::Share()]
                {
                    juce::String chosenExtension, filter;
                    const auto path = Globals().commands->ShowFileDialog (type, {}, false, chosenExtension, filter);
                    if (path.isNotEmpty())
                        *script = Permission(); // an operator who answers wants the script to go on, also after a stop
                    return path;
                });
}

uint64_t ScriptFunctions::dlgNew (const char* title, int flags, int width, int height)
{
    return ask (uint64_t (0), [title = shortText (title), flags, width, height]
                { return ScriptDialogs::Get().Add (std::make_unique<Comp_DlgCustom> (title, flags, width, height, 0, 0)); });
}

void ScriptFunctions::dlgAddLabel (uint64_t dialog, const char* text, int x, int y, int width, int height, uint32_t colour)
{
    change (dialog, [=, text = shortText (text)] (Comp_DlgCustom& d) { d.AddLabel (text, x, y, width, height, colour); });
}

void ScriptFunctions::dlgAddCheckbox (uint64_t dialog, const char* caption, int value, int x, int y, int width, int height,
                                      uint32_t colour)
{
    change (dialog, [=, caption = shortText (caption)] (Comp_DlgCustom& d)
            { d.AddCheckbox (caption, {}, value, x, y, width, height, colour); });
}

void ScriptFunctions::dlgAddInput (uint64_t dialog, const char* caption, double value, double lowest, double highest,
                                   int decimals, int x, int y, int width, int height, uint32_t colour)
{
    change (dialog, [=, caption = shortText (caption)] (Comp_DlgCustom& d)
            { d.AddInput (caption, decimals, x, y, width, value, lowest, highest, height, colour); });
}

void ScriptFunctions::dlgAddImage (uint64_t dialog, const char* path, int x, int y, int width, int height)
{
    const auto name = juceStringFromStdString (path);
    change (dialog, [=, picture = readPicture (findPicture (name))] (Comp_DlgCustom& d)
            { d.AddImage (picture, name, x, y, width, height); });
}

bool ScriptFunctions::dlgShow (uint64_t dialog)
{
    struct Answer
    {
        juce::WaitableEvent given;
        bool isOK = false;
    };
    const auto answer = std::make_shared<Answer>();
    const auto closed = [dialog, answer, script = Permission::Share()] (int)
    {
        const auto* found = ScriptDialogs::Get().Find (dialog);
        answer->isOK = found != nullptr && found->GetResult() == DialogOK;
        if (answer->isOK)
            *script = Permission(); // as above
        answer->given.signal();
    };
    const auto open = [dialog, closed]
    {
        auto* found = ScriptDialogs::Get().Find (dialog);
        if (found == nullptr || found->getParentComponent() != nullptr) // it is open already
            return false;
        openScriptDialog (*found, closed);
        return true;
    };
    if (! ask (false, open))
        return false;
    while (! answer->given.wait (10))
        if (MessageThread::MustGiveUp())
            return false;
    return answer->isOK;
}

double ScriptFunctions::dlgGetValue (uint64_t dialog, int index)
{
    return ScriptDialogs::Get().GetValue (dialog, index);
}

void ScriptFunctions::dlgClose (uint64_t dialog)
{
    ask (false,
         [dialog]
         {
             ScriptDialogs::Get().Close (dialog);
             return true;
         });
}

// ---- Pictures ----

namespace
{
using Picture = std::shared_ptr<const ImgMath::ImageCls>; // also held by who reads it while another thread closes it

std::mutex pictureLock; // guards the next two
std::map<uint64_t, Picture> pictures;
uint64_t lastPicture = 0;

Picture getPicture (uint64_t number)
{
    const std::lock_guard<std::mutex> guard (pictureLock);
    const auto found = pictures.find (number);
    return found != pictures.end() ? found->second : nullptr;
}

// Far outside stays outside.
int toCoordinate (uint64_t value)
{
    return int (std::min<uint64_t> (value, std::numeric_limits<int>::max()));
}
}

uint64_t ScriptFunctions::imageOpen (const char* path)
{
    const auto picture = std::make_shared<ImgMath::ImageCls>();
    picture->LoadFromFile (juceStringFromStdString (path));
    if (! picture->IsValid())
        return 0;
    const std::lock_guard<std::mutex> guard (pictureLock);
    pictures[++lastPicture] = picture;
    return lastPicture;
}

void ScriptFunctions::imageClose (uint64_t image)
{
    const std::lock_guard<std::mutex> guard (pictureLock);
    pictures.erase (image);
}

std::optional<std::vector<int>> ScriptFunctions::imageSize (uint64_t image)
{
    const auto picture = getPicture (image);
    if (picture == nullptr)
        return {};
    return std::vector<int>{picture->GetWidth(), picture->GetHeight()};
}

std::optional<std::vector<int>> ScriptFunctions::imageGetPixel (uint64_t image, uint64_t x, uint64_t y)
{
    const auto picture = getPicture (image);
    if (picture == nullptr)
        return {};
    const auto colour = picture->GetPixelRGB (toCoordinate (x), toCoordinate (y));
    return std::vector<int> (colour.begin(), colour.end());
}

std::optional<double> ScriptFunctions::imageGetPixelGray (uint64_t image, uint64_t x, uint64_t y)
{
    const auto picture = getPicture (image);
    if (picture == nullptr)
        return {};
    return picture->GetPixelGray (toCoordinate (x), toCoordinate (y)) / 255.0;
}
