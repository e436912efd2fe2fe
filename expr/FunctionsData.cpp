/*
 * Computes digests, checksums, cube solutions and colour parts, and sets the camera rectangle.
 * Functions with a text answer put it in textResult and return a size as their number. File
 * digests are the only ones that leave the calling thread: a job reads the file while the caller
 * waits, and both share one result object until the job is done or the wait is stopped.
 */
#include "expr/Functions.h"
#include "expr/Wait.h"
#include "expr/cube/CubeSolver.h"

#include "core/Checksum.h"
#include "core/FileWorker.h"

#include <juce_cryptography/juce_cryptography.h>

#include <atomic>
#include <filesystem>

namespace Kestrovan
{
namespace ExpressionUtils
{

namespace
{
template <typename Digest>
double DigestText (FunctionCall& call)
{
    const std::string& text = call.Text (0);
    call.textResult = Digest (text.data(), text.size()).toHexString().toStdString();
    return static_cast<double> (text.size());
}

/** Reads a file on a thread of its own, so that a stop ends the wait even when the disk hangs. */
struct FileDigest
{
    std::string text; // empty when the file can't be read
    double size = 0.0;
    // Atomic because the caller sets it while the reading thread checks it.
    std::atomic<bool> isGivenUp{false};
};

class WatchedFile : public juce::FileInputStream
{
public:
    WatchedFile (const juce::File& file, const FileDigest& digest) : FileInputStream (file), result (digest) {}
    // Returning 0 looks like the end of the file, so the digest loop finishes at its next read
    // once the caller has given up.
    int read (void* buffer, int size) override { return result.isGivenUp ? 0 : FileInputStream::read (buffer, size); }

private:
    const FileDigest& result;
};

template <typename Digest>
double DigestFile (FunctionCall& call)
{
    // Shared ownership keeps the result alive for a job that is still stuck in a read after this
    // function has returned.
    const auto result = std::make_shared<FileDigest>();
    FileWorker reader;
    reader.Add (
        [result, file = call.services.GetProfileFile (call.Text (0))]
        {
            std::error_code error; // devices and pipes may have no end
            if (! std::filesystem::is_regular_file (file.getFullPathName().toStdString(), error))
                return;
            WatchedFile stream (file, *result);
            if (stream.failedToOpen())
                return;
            result->text = Digest (stream).toHexString().toStdString();
            result->size = static_cast<double> (file.getSize());
        });
    if (! Wait (call.services).For (reader))
    {
        // After a stop the job may still be writing text and size, so neither is read on this
        // path.
        result->isGivenUp = true;
        return 0.0;
    }
    // An unreadable file returns 0 and leaves textResult alone. An empty file also returns 0 but
    // does set a digest, so the text tells the two apart.
    if (! result->text.empty())
        call.textResult = result->text;
    return result->size;
}

const std::uint8_t* Bytes (const std::string& text)
{
    return reinterpret_cast<const std::uint8_t*> (text.data());
}

juce::Colour Colour (const FunctionCall& call)
{
    // The low 32 bits are taken as alpha, red, green and blue, from the top byte down. 65280 is
    // 0x00FF00, pure green: hue about 120, saturation 100 and brightness 100.
    return juce::Colour (call.Unsigned (0));
}
}

double FnRubik (FunctionCall& call)
{
    const std::string cube = CubeSolver::NormalizeFacelets (call.Text (0));
    if (call.Count() == 2)
    {
        // The target is a local, passed by address, and lives until the solver returns.
        const std::string target = CubeSolver::NormalizeFacelets (call.Text (1));
        call.textResult = CubeSolver::Solve (cube, &target);
    }
    else
    {
        call.textResult = CubeSolver::Solve (cube);
    }
    return static_cast<double> (call.textResult.size());
}

double FnSha256 (FunctionCall& call)
{
    return DigestText<juce::SHA256> (call);
}

double FnSha256File (FunctionCall& call)
{
    return DigestFile<juce::SHA256> (call);
}

double FnMd5 (FunctionCall& call)
{
    return DigestText<juce::MD5> (call);
}

double FnMd5File (FunctionCall& call)
{
    return DigestFile<juce::MD5> (call);
}

double FnCrc16 (FunctionCall& call)
{
    // Checksums of 16 or 32 bits fit a double exactly.
    return crc16Modbus (Bytes (call.Text (0)), static_cast<std::uint32_t> (call.Text (0).size()));
}

double FnCrc32 (FunctionCall& call)
{
    return crc32 (Bytes (call.Text (0)), static_cast<std::uint32_t> (call.Text (0).size()));
}

double FnRgbHue (FunctionCall& call)
{
    return Colour (call).getHue() * 360.0f;
}

double FnRgbSaturation (FunctionCall& call)
{
    return Colour (call).getSaturation() * 100.0f;
}

double FnRgbBrightness (FunctionCall& call)
{
    return Colour (call).getBrightness() * 100.0f;
}

double FnCameraRect (FunctionCall& call)
{
    call.services.SetCameraRect (call.Integer (0), call.Integer (1), call.Integer (2), call.Integer (3));
    return 1.0;
}

} // namespace ExpressionUtils
} // namespace Kestrovan
