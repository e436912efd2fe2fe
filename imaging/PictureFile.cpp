#include "imaging/PictureFile.h"

#include "imaging/GifFile.h"

#include <csetjmp>
#include <cstdio>
#include <jerror.h>
#include <jpeglib.h>
#include <png.h>

using juce::Image;

// The toolkit's own readers go on after an error that the system's libraries can't go on from, and trust the codes of a GIF file.
Image makePicture (Image::PixelFormat format, int width, int height)
{
    if (width <= 0 || height <= 0)
        return {};
    const Image image (format, width, height, true);
    // It takes the memory for granted, too.
    return Image::BitmapData (image, Image::BitmapData::readOnly).data != nullptr ? image : Image();
}

namespace
{
Image readPng (const juce::MemoryBlock& file)
{
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    if (png_image_begin_read_from_memory (&png, file.getData(), file.getSize()) == 0)
        return {};

    const bool alpha = (png.format & PNG_FORMAT_FLAG_ALPHA) != 0;
    const auto image = makePicture (alpha ? Image::ARGB : Image::RGB, int (png.width), int (png.height));
    if (! image.isValid())
    {
        png_image_free (&png);
        return {};
    }
    png.format = alpha ? PNG_FORMAT_BGRA : PNG_FORMAT_BGR;
    Image::BitmapData bitmap (image, Image::BitmapData::readWrite);
    if (png_image_finish_read (&png, nullptr, bitmap.data, bitmap.lineStride, nullptr) == 0)
        return {};
    if (alpha)
        for (int y = 0; y < bitmap.height; ++y)
            for (int x = 0; x < bitmap.width; ++x)
                reinterpret_cast<juce::PixelARGB*> (bitmap.getPixelPointer (x, y))->premultiply();
    return image;
}

// The library leaves its calls by a jump, so no object with a destructor may live where one can begin.
struct Jpeg
{
    Jpeg()
    {
        info.err = jpeg_std_error (&errors);
        info.client_data = this;
        errors.error_exit = [] (j_common_ptr p) { longjmp (static_cast<Jpeg*> (p->client_data)->leave, 1); };
        errors.emit_message = [] (j_common_ptr p, int)
        {
            // The rest of a cut file would be grey.
            if (p->err->msg_code == JWRN_JPEG_EOF || p->err->msg_code == JWRN_HIT_MARKER)
                p->err->error_exit (p);
        };
        errors.output_message = [] (j_common_ptr) {};
    }
    ~Jpeg() { jpeg_destroy_decompress (&info); }

    bool Start (const juce::MemoryBlock& file)
    {
        if (setjmp (leave) != 0)
            return false;
        jpeg_create_decompress (&info);
        jpeg_mem_src (&info, static_cast<const unsigned char*> (file.getData()), file.getSize());
        jpeg_read_header (&info, TRUE);
        info.out_color_space = JCS_EXT_BGR;
        return jpeg_start_decompress (&info) != 0;
    }

    bool ReadRows (Image::BitmapData& bitmap)
    {
        if (setjmp (leave) != 0)
            return false;
        while (info.output_scanline < info.output_height)
        {
            JSAMPROW row = bitmap.getLinePointer (int (info.output_scanline));
            jpeg_read_scanlines (&info, &row, 1);
        }
        return jpeg_finish_decompress (&info) != 0;
    }

    jpeg_decompress_struct info{};
    jpeg_error_mgr errors{};
    jmp_buf leave{};
};

Image readJpeg (const juce::MemoryBlock& file)
{
    Jpeg jpeg;
    if (! jpeg.Start (file))
        return {};
    const auto image = makePicture (Image::RGB, int (jpeg.info.output_width), int (jpeg.info.output_height));
    if (! image.isValid())
        return {};
    Image::BitmapData bitmap (image, Image::BitmapData::writeOnly);
    return jpeg.ReadRows (bitmap) ? image : Image();
}
}

Image readPicture (const juce::File& file)
{
    juce::MemoryBlock bytes;
    if (! file.existsAsFile() || ! file.loadFileAsData (bytes))
        return {};
    const std::string_view start (static_cast<const char*> (bytes.getData()), std::min<size_t> (bytes.getSize(), 4));
    return start == "\x89PNG" ? readPng (bytes) : start.substr (0, 2) == "\xff\xd8" ? readJpeg (bytes) : readGif (bytes);
}
