/*
 * Checks how pictures get into and out of ImageCls: conversion from juce images, grey values,
 * markers, and reading and saving files. The file tests share a fixture with a temporary folder,
 * into which they write pictures encoded by JUCE or libpng, fixed bytes or BMP files put together
 * by hand, and compare what the readers return with known pixels. Damaged input is made by cutting
 * files short or altering bytes with a seeded generator, so a failing run can be repeated. For
 * altered files the result is left open, and the reader merely has to return.
 */
#include "imaging/BmpFile.h"
#include "imaging/PictureFile.h"
#include "imaging/tests/Pictures.h"
#include "testsupport/TempFolder.h"

#include <gtest/gtest.h>
#include <png.h>

using namespace ImgMath;

// The expected values fit c + (255 - c) * (255 - alpha) / 256, cut off, with the channels taken as
// they stand rather than as premultiplied: 100 at alpha 128 gives 100 + 76 = 176, and 0 at alpha
// 200 gives 54. Alpha 126 already counts as fully transparent, 127 does not.
TEST (Image, TransparentPicturesLieOnWhite)
{
    const std::tuple<juce::PixelARGB, RGB> cases[] = {
        {{200, 0, 0, 0}, {54, 54, 54}},
        {{126, 0, 0, 0}, {255, 255, 255}},
        {{127, 0, 0, 0}, {127, 127, 127}},
        {{128, 0, 255, 100}, {126, 255, 176}},
    };
    juce::Image image (juce::Image::ARGB, int (std::size (cases)), 1, true);
    {
        juce::Image::BitmapData bitmap (image, juce::Image::BitmapData::writeOnly);
        // Written as raw pixels, because setting a colour through the image would premultiply the
        // channels.
        for (int x = 0; x < image.getWidth(); ++x)
            *reinterpret_cast<juce::PixelARGB*> (bitmap.getPixelPointer (x, 0)) = std::get<0> (cases[x]);
    }
    const auto buffer = toBuffer (image);
    for (int x = 0; x < image.getWidth(); ++x)
        EXPECT_EQ (buffer.GetPixelRGB (x, 0), std::get<1> (cases[x])) << x;
}

// SetPixel and ToGray cut off, SetPixelRGB rounds. With the weights 0.299, 0.587 and 0.114 the
// colour 100, 150, 200 comes to 140.75, hence 140 or 141. The same cut turns an even grey of 128
// into 127.
TEST (Image, GreyIsCutOffOrRounded)
{
    ImageCls gray (1, 1, 1);
    gray.SetPixel (0, 0, {128, 128, 128});
    EXPECT_EQ (gray.GetPixelGray (0, 0), 127);
    gray.SetPixelRGB (0, 0, {128, 128, 128});
    EXPECT_EQ (gray.GetPixelGray (0, 0), 128);
    gray.SetPixelRGB (0, 0, {100, 150, 200});
    EXPECT_EQ (gray.GetPixelGray (0, 0), 141);

    ImageCls colour (1, 1, 3);
    colour.SetPixel (0, 0, {100, 150, 200});
    colour.SetPixel (1, 0, {1, 1, 1}); // outside
    colour.ToGray();
    EXPECT_EQ (colour.GetChannels(), 1);
    EXPECT_EQ (colour.GetPixelGray (0, 0), 140);
}

TEST (Image, MarkersStandAroundTheirPixel)
{
    const std::pair<ImageCls::Marker, std::vector<std::string>> cases[] = {
        {ImageCls::Cross, {"..#..", "..#..", "#####", "..#..", "..#.."}},
        {ImageCls::DiagonalCross, {"#...#", ".#.#.", "..#..", ".#.#.", "#...#"}},
        {ImageCls::HorizontalLine, {".....", ".....", "#####", ".....", "....."}},
        {ImageCls::VerticalLine, {"..#..", "..#..", "..#..", "..#..", "..#.."}},
        {ImageCls::Square, {"#####", "#####", "#####", "#####", "#####"}},
        {ImageCls::Diamond, {"..#..", ".###.", "#####", ".###.", "..#.."}},
        {ImageCls::Disc, {"..#..", ".###.", "#####", ".###.", "..#.."}},
    };
    for (const auto& [marker, expected] : cases)
    {
        auto picture = fromText ({".....", ".....", ".....", ".....", "....."});
        picture.DrawMarker (marker, 2, 2, 5, {});
        EXPECT_EQ (packPixels (picture), packPixels (fromText (expected))) << marker;
    }
    // A square of size 3 around (2, 2) covers 1 to 3 in both directions, so just the pixel (1, 1)
    // lies in the picture. The second marker lies wholly outside and must leave no trace.
    auto corner = fromText ({"..", ".."});
    corner.DrawMarker (ImageCls::Square, 2, 2, 3, {});
    corner.DrawMarker (ImageCls::Square, -1000000, 0, 5, {});
    EXPECT_EQ (packPixels (corner), packPixels (fromText ({"..", ".#"})));
}

TEST (Image, PicturesThatCannotExistAreNotValid)
{
    EXPECT_FALSE (ImageCls (100000, 100000, 3).IsValid());
    EXPECT_FALSE (ImageCls (-1, 10, 3).IsValid());
    EXPECT_EQ (ImageCls().LoadFromFile ("/nowhere.png"), 0);

    // The sizes differ by one column, and copying refuses instead of filling the part that fits.
    const ImageCls buffer (2, 2, 3);
    juce::Image other (juce::Image::RGB, 3, 2, true);
    juce::Image::BitmapData bitmap (other, juce::Image::BitmapData::writeOnly);
    EXPECT_EQ (buffer.CopyToBitmap (bitmap), 0);
}

namespace
{
// 12 x 10 pixels in interlaced rows: a black triangle with its right angle at the bottom left, on white
constexpr uint8_t triangle[] = {0x47, 0x49, 0x46, 0x38, 0x39, 0x61, 0x0c, 0x00, 0x0a, 0x00, 0xf0, 0x01, 0x00, 0x00, 0x00, 0x00,
                                0xff, 0xff, 0xff, 0x21, 0xf9, 0x04, 0x00, 0x00, 0x00, 0x00, 0x00, 0x2c, 0x00, 0x00, 0x00, 0x00,
                                0x0c, 0x00, 0x0a, 0x00, 0x40, 0x02, 0x15, 0x44, 0x8e, 0x19, 0xc0, 0xdd, 0xe8, 0x8c, 0x5a, 0x6c,
                                0xc2, 0x28, 0xaf, 0xbd, 0xd5, 0xe2, 0x89, 0x75, 0x47, 0xf8, 0x04, 0x05, 0x00, 0x3b};

// GoogleTest makes a new fixture, and so a new folder, for each test. Write must get a fresh name
// every time, since juce::FileOutputStream appends to a file that exists. The stream is closed
// when Write returns, so the file is complete for whoever reads it.
class PictureFileTest : public testing::Test
{
protected:
    juce::File Write (const juce::String& name, juce::ImageFileFormat& format, const juce::Image& image)
    {
        const juce::File file (juce::String (folder.path()) + "/" + name);
        juce::FileOutputStream stream (file);
        EXPECT_TRUE (format.writeImageToStream (image, stream));
        return file;
    }

    TempFolder folder;
};
}

TEST_F (PictureFileTest, ReadsWhatOthersWrite)
{
    const auto picture = drawn (40, 30, [] (auto& g) { g.fillEllipse (5, 5, 20, 20); });
    juce::PNGImageFormat png;
    juce::JPEGImageFormat jpeg;
    jpeg.setQuality (1);
    const auto expected = toBuffer (picture);
    // PNG loses nothing and must match exactly; JPEG may be off by 12 grey levels even at the best
    // quality.
    for (const auto& [file, tolerance] : {std::pair{Write ("a.png", png, picture), 0}, {Write ("a.jpg", jpeg, picture), 12}})
    {
        const auto read = toBuffer (readPicture (file));
        ASSERT_TRUE (read.IsValid()) << file.getFileName();
        for (int y = 0; y < 30; ++y)
            for (int x = 0; x < 40; ++x)
                ASSERT_NEAR (read.GetPixelGray (x, y), expected.GetPixelGray (x, y), tolerance) << x << " " << y;
    }

    ImageCls gif;
    // Built from a range because the bytes contain zeros, at which a string made from a plain
    // pointer would end.
    gif.LoadFromFile (folder.write ("a.gif", std::string (std::begin (triangle), std::end (triangle))));
    ASSERT_EQ (gif.GetWidth(), 12);
    for (int y = 0; y < 10; ++y)
        for (int x = 0; x < 12; ++x)
            EXPECT_EQ (gif.GetPixelGray (x, y), x <= y ? 0 : 255) << x << " " << y;
}

// Height maps: the upper byte is the height, whatever the file says of its brightness.
TEST_F (PictureFileTest, ValuesOfSixteenBitsStayAsTheyStand)
{
    const auto path = folder.file ("heights.png");
    FILE* file = fopen (path.c_str(), "wb");
    png_structp png = png_create_write_struct (PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct (png);
    png_init_io (png, file);
    png_set_IHDR (png, info, 3, 1, 16, PNG_COLOR_TYPE_GRAY, PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_BASE, PNG_FILTER_TYPE_BASE);
    // A reader that applied this gamma would shift the values.
    png_set_gAMA (png, info, 1.0);
    png_write_info (png, info);
    // PNG stores the upper byte first, so row[2 * x] is the expected height. 0x4099 must give
    // 0x40, although its lower byte is more than half and rounding would make it 0x41.
    const uint8_t row[] = {0x40, 0x99, 0x80, 0x00, 0xc0, 0xff};
    png_write_row (png, row);
    png_write_end (png, info);
    png_destroy_write_struct (&png, &info);
    fclose (file);

    const auto picture = readPicture (juce::File (path));
    ASSERT_TRUE (picture.isValid());
    for (int x = 0; x < 3; ++x)
        EXPECT_EQ (picture.getPixelAt (x, 0).getRed(), row[2 * x]);
}

TEST_F (PictureFileTest, WhatIsSavedIsReadAgain)
{
    const auto picture = toBuffer (drawn (40, 30, [] (auto& g) { g.fillEllipse (5, 5, 20, 20); }));
    // The PNG replaces a file with other content, while the JPEG is new. Comparing the returned
    // size with the size on disk also shows that nothing of the old file is left over.
    const juce::File png (folder.write ("a.png", "old")), jpeg (folder.file ("a.jpg"));
    const auto pngSize = picture.SaveToPng (png), jpegSize = picture.SaveToJpeg (jpeg);
    EXPECT_EQ (pngSize, png.getSize());
    EXPECT_EQ (jpegSize, jpeg.getSize());
    ImageCls read;
    ASSERT_GT (read.LoadFromFile (png), 0);
    EXPECT_EQ (packPixels (read), packPixels (picture));
    ASSERT_GT (read.LoadFromFile (jpeg), 0);
    EXPECT_LT (read.GetPixelGray (15, 15), 20);

    // Neither format has room for it.
    const ImageCls line (1000001, 1, 1);
    // One column more than libpng accepts by default, and far beyond the 16 bits JPEG has for a
    // width.
    EXPECT_EQ (line.SaveToPng (png), 0);
    EXPECT_EQ (line.SaveToJpeg (jpeg), 0);
    EXPECT_EQ (ImageCls().SaveToPng (png), 0);
    // The failed saves must have left the earlier PNG in place.
    EXPECT_GT (read.LoadFromFile (png), 0);
}

namespace
{
struct BmpCase
{
    const char* what;
    int bits, compression;
    std::string palette, pixels;
    std::vector<uint32_t> expected; // three pixels from the top left on, and the three below them
};

// The two letters and thirteen little-endian integers make up the 54 bytes before the palette. One
// integer holds two fields, the plane count 1 in its lower half and the bits per pixel in the
// upper one. File size and data size stay 0, so the reader can't rely on them.
std::string bmpFile (const BmpCase& c, int width, int height)
{
    juce::MemoryOutputStream file;
    file << "BM";
    for (const int value : {0, 0, int (54 + c.palette.size()), 40, width, height, 1 | c.bits << 16, c.compression, 0, 0, 0,
                            int (c.palette.size() / 4), 0})
        file.writeInt (value);
    return std::string (static_cast<const char*> (file.getData()), file.getDataSize()) + c.palette + c.pixels;
}

std::string hex (const char* digits)
{
    juce::MemoryBlock bytes;
    bytes.loadFromHexString (digits);
    return {static_cast<const char*> (bytes.getData()), bytes.getSize()};
}
}

// A positive height means that rows are stored from the bottom up, so the pixel bytes begin with
// the lower row. With 1 bit, 0x60 starts with 0, 1, 1 and gives red, blue, blue below. Rows are
// padded to four bytes, and palette entries are blue, green, red and a spare byte. In the last
// case a run of nine is cut at the row's end, and the skipped upper row becomes 0 instead of
// palette entry 0.
TEST_F (PictureFileTest, BmpFilesOfEachKind)
{
    constexpr uint32_t red = 0x0000ff, green = 0x00ff00, blue = 0xff0000;
    const auto colours = hex ("0000ff00 00ff0000 ff000000"), grays = hex ("10101000 80808000 f0f0f000");
    const std::vector<uint32_t> picture{red, green, blue, blue, green, red};
    const BmpCase cases[] = {
        {"1 bit", 1, 0, hex ("0000ff00 ff000000"), hex ("60000000 a0000000"), {blue, red, blue, red, blue, blue}},
        {"4 bits", 4, 0, colours, hex ("21000000 01200000"), picture},
        {"8 bits", 8, 0, colours, hex ("02010000 00010200"), picture},
        {"grey", 8, 0, grays, hex ("02010000 00010200"), {0x10, 0x80, 0xf0, 0xf0, 0x80, 0x10}},
        {"16 bits", 16, 0, {}, hex ("1f00e003 007c0000 007ce003 1f000000"), picture},
        {"24 bits", 24, 0, {}, hex ("ff000000 ff000000 ff000000 0000ff00 ff00ff00 00000000"), picture},
        {"32 bits", 32, 0, {}, hex ("ff000000 00ff0000 0000ff00 0000ff00 00ff0000 ff000000"), picture},
        {"runs of 8 bits", 8, 1, colours, hex ("0102 0101 0100 0000 0003 00010200 0001"), picture},
        {"runs of 4 bits", 4, 2, colours, hex ("0221 0100 0000 0003 0120 0001"), picture},
        {"skipped", 8, 1, colours, hex ("0902 0002 0001 0001"), {0, 0, 0, blue, blue, blue}},
    };
    juce::Random random (3);
    for (const auto& c : cases)
    {
        const auto file = bmpFile (c, 3, 2);
        EXPECT_EQ (packPixels (readBmp (juce::File (folder.write ("a.bmp", file)))), c.expected) << c.what;
        // The loss of the last three bytes must be noticed in each format, as must a header that
        // claims far more pixels than the file holds.
        EXPECT_FALSE (readBmp (juce::File (folder.write ("a.bmp", file.substr (0, file.size() - 3)))).IsValid()) << c.what;
        EXPECT_FALSE (readBmp (juce::File (folder.write ("a.bmp", bmpFile (c, 100000, 100000)))).IsValid()) << c.what;
        for (int i = 0; i < 200; ++i)
        {
            auto altered = file;
            for (int changes = 0; changes < 3; ++changes)
                altered[size_t (random.nextInt (int (file.size())))] = char (random.nextInt (256));
            readBmp (juce::File (folder.write ("a.bmp", altered)));
        }
    }
}

TEST_F (PictureFileTest, DamagedFilesGiveNoPictureOrADamagedOne)
{
    const auto picture = drawn (40, 30, [] (auto& g) { g.fillEllipse (5, 5, 20, 20); });
    juce::PNGImageFormat png;
    juce::JPEGImageFormat jpeg;
    const std::string files[] = {TempFolder::read (Write ("a.png", png, picture).getFullPathName().toStdString()),
                                 TempFolder::read (Write ("a.jpg", jpeg, picture).getFullPathName().toStdString()),
                                 std::string (std::begin (triangle), std::end (triangle))};
    EXPECT_FALSE (readPicture (juce::File (folder.write ("empty.png", "\x89PNG\r\n\x1a\n"))).isValid());
    // A source that never ends must be refused instead of being read on and on.
    EXPECT_FALSE (readPicture (juce::File ("/dev/zero")).isValid());
    EXPECT_FALSE (makePicture (juce::Image::RGB, 37000, 37000).isValid()); // claimed by a file of a few bytes
    // 30 million pixels are above the default limit, but within the one passed explicitly.
    const auto large = Write ("large.png", png, juce::Image (juce::Image::RGB, 6000, 5000, true));
    EXPECT_FALSE (readPicture (large).isValid());
    EXPECT_TRUE (readPicture (large, mostPicturePixels).isValid());
    juce::Random random (1);
    for (const auto& file : files)
    {
        // Lengths stop before the last tenth of the file, so nothing is claimed about cuts close
        // to the end. The 1 in the step keeps the loop moving for files under 50 bytes. The names
        // carry no extension, so the content has to tell the format.
        for (size_t length = 0; length < file.size() * 9 / 10; length += 1 + file.size() / 50)
            EXPECT_FALSE (
                readPicture (juce::File (folder.write ("cut" + std::to_string (length), file.substr (0, length)))).isValid())
                << length;
        for (int i = 0; i < 100; ++i)
        {
            std::string altered = file;
            for (int changes = 0; changes < 3; ++changes)
                altered[size_t (random.nextInt (int (file.size())))] = char (random.nextInt (256));
            readPicture (juce::File (folder.write ("altered" + std::to_string (i), altered)));
        }
    }
}
