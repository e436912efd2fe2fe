/*
 * Reads a picture file into the toolkit's image, or gives an invalid image when that fails.
 * readPicture loads the whole file and picks the reader by the first bytes, not by the name. The
 * PNG and JPEG readers work alike: Start reads the header, makePicture checks the size and makes
 * the image, then ReadRows decodes straight into its memory. Png and Jpeg own the state of their
 * library and free it in the destructor, whichever way the reader returns.
 */
#include "imaging/PictureFile.h"

#include "core/Files.h"
#include "imaging/GifFile.h"

#include <csetjmp>
#include <cstdio>
#include <jerror.h>
#include <jpeglib.h>
#include <png.h>

using juce::Image;

Image makePicture (Image::PixelFormat format, int width, int height, double mostPixels)
{
    // As a double, the product of two large ints doesn't overflow before it is compared with the
    // limit.
    if (width <= 0 || height <= 0 || double (width) * height > mostPixels)
        return {};
    const Image image (format, width, height, true);
    // The toolkit doesn't check whether there was enough memory.
    return Image::BitmapData (image, Image::BitmapData::readOnly).data != nullptr ? image : Image();
}

namespace
{
// After an error the libraries leave by longjmp, which skips destructors: functions that call them must hold no object with one.
struct Png
{
    // Points into the file's memory, which must outlive this object. With no error function given,
    // libpng uses its own, which jumps to png_jmpbuf; the empty one silences warnings.
    explicit Png (const juce::MemoryBlock& file)
        : next (static_cast<const uint8_t*> (file.getData())), left (file.getSize()),
          png (png_create_read_struct (PNG_LIBPNG_VER_STRING, nullptr, nullptr, [] (png_structp, png_const_charp) {})),
          info (png != nullptr ? png_create_info_struct (png) : nullptr)
    {
    }
    ~Png() { png_destroy_read_struct (&png, &info, nullptr); }

    // Values are taken as they stand in the file, the upper byte of 16 bits, whatever the file says of their brightness.
    bool Start()
    {
        if (info == nullptr || setjmp (png_jmpbuf (png)) != 0)
            return false;
        png_set_read_fn (png, this,
                         [] (png_structp reader, png_bytep data, size_t bytes)
                         {
                             auto& self = *static_cast<Png*> (png_get_io_ptr (reader));
                             // png_error doesn't return, so nothing is copied from beyond the end.
                             if (bytes > self.left)
                                 png_error (reader, "cut off");
                             memcpy (data, self.next, bytes);
                             self.next += bytes;
                             self.left -= bytes;
                         });
        // Texts, profiles and the like: their headers may claim any size.
        png_set_keep_unknown_chunks (png, PNG_HANDLE_CHUNK_NEVER, nullptr, -1);
        png_read_info (png, info);
        // Palettes, grey of few bits and a transparent colour become 8-bit channels, and grey
        // becomes colour, so 3 channels are left, or 4 with alpha.
        png_set_expand (png);
        png_set_strip_16 (png);
        png_set_gray_to_rgb (png);
        png_set_bgr (png);
        png_set_interlace_handling (png);
        // Must come after the settings above: from here on png_get_channels tells what comes out,
        // not what the file holds.
        png_read_update_info (png, info);
        return true;
    }

    bool ReadRows (png_bytepp rows)
    {
        // Set anew, as the jump target of Start is gone once that has returned. The rows and the
        // image belong to the caller, so the jump doesn't skip their destructors.
        if (setjmp (png_jmpbuf (png)) != 0)
            return false;
        png_read_image (png, rows);
        return true;
    }

    const uint8_t* next;
    size_t left;
    // Stands before info, which is made from it: members are initialised in the order of their
    // declaration.
    png_structp png;
    png_infop info;
};

Image readPng (const juce::MemoryBlock& file, double mostPixels)
{
    Png png (file);
    if (! png.Start())
        return {};
    const bool alpha = png_get_channels (png.png, png.info) == 4;
    const auto image = makePicture (alpha ? Image::ARGB : Image::RGB, int (png_get_image_width (png.png, png.info)),
                                    int (png_get_image_height (png.png, png.info)), mostPixels);
    if (! image.isValid())
        return {};
    Image::BitmapData bitmap (image, Image::BitmapData::readWrite);
    std::vector<png_bytep> rows;
    for (int y = 0; y < bitmap.height; ++y)
        rows.push_back (bitmap.getLinePointer (y));
    if (! png.ReadRows (rows.data()))
        return {};
    // libpng gives plain colours, while the toolkit's ARGB pixels hold them multiplied by alpha.
    if (alpha)
        for (int y = 0; y < bitmap.height; ++y)
            for (int x = 0; x < bitmap.width; ++x)
                reinterpret_cast<juce::PixelARGB*> (bitmap.getPixelPointer (x, y))->premultiply();
    return image;
}

struct Jpeg
{
    Jpeg()
    {
        info.err = jpeg_std_error (&errors);
        // jpeg_create_decompress clears the struct but keeps err and client_data. As it points to
        // this object, the object must not be copied or moved.
        info.client_data = this;
        errors.error_exit = [] (j_common_ptr p) { longjmp (static_cast<Jpeg*> (p->client_data)->leave, 1); };
        // Other warnings are passed over, so a damaged but complete file can still give a picture.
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
        // Only after jpeg_read_header, which sets a default of its own.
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
        // Reads on to the end marker, so a file cut after its last row fails here too.
        return jpeg_finish_decompress (&info) != 0;
    }

    // Zeroed, so that the destructor can run even when creating failed.
    jpeg_decompress_struct info{};
    jpeg_error_mgr errors{};
    jmp_buf leave{};
};

Image readJpeg (const juce::MemoryBlock& file, double mostPixels)
{
    Jpeg jpeg;
    if (! jpeg.Start (file))
        return {};
    const auto image = makePicture (Image::RGB, int (jpeg.info.output_width), int (jpeg.info.output_height), mostPixels);
    if (! image.isValid())
        return {};
    Image::BitmapData bitmap (image, Image::BitmapData::writeOnly);
    return jpeg.ReadRows (bitmap) ? image : Image();
}
}

// The toolkit's own readers go on after an error that the system's libraries can't go on from, and trust the codes of a GIF file.
Image readPicture (const juce::File& file, double mostPixels)
{
    juce::MemoryBlock bytes;
    if (! isRegularFile (file) || ! file.loadFileAsData (bytes))
        return {};
    const std::string_view start (static_cast<const char*> (bytes.getData()), std::min<size_t> (bytes.getSize(), 4));
    return start == "\x89PNG"                  ? readPng (bytes, mostPixels)
           : start.substr (0, 2) == "\xff\xd8" ? readJpeg (bytes, mostPixels)
                                               : readGif (bytes, mostPixels);
}
