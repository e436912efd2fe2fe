#include "imaging/PictureFile.h"
#include "imaging/tests/Pictures.h"
#include "testsupport/TempFolder.h"

#include <gtest/gtest.h>
#include <png.h>

using namespace ImgMath;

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
        for (int x = 0; x < image.getWidth(); ++x)
            *reinterpret_cast<juce::PixelARGB*> (bitmap.getPixelPointer (x, 0)) = std::get<0> (cases[x]);
    }
    const auto buffer = toBuffer (image);
    for (int x = 0; x < image.getWidth(); ++x)
        EXPECT_EQ (buffer.GetPixelRGB (x, 0), std::get<1> (cases[x])) << x;
}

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

TEST (Image, PicturesThatCannotExistAreNotValid)
{
    EXPECT_FALSE (ImageCls (100000, 100000, 3).IsValid());
    EXPECT_FALSE (ImageCls (-1, 10, 3).IsValid());
    EXPECT_EQ (ImageCls().LoadFromFile ("/nowhere.png"), 0);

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
    for (const auto& [file, tolerance] : {std::pair{Write ("a.png", png, picture), 0}, {Write ("a.jpg", jpeg, picture), 12}})
    {
        const auto read = toBuffer (readPicture (file));
        ASSERT_TRUE (read.IsValid()) << file.getFileName();
        for (int y = 0; y < 30; ++y)
            for (int x = 0; x < 40; ++x)
                ASSERT_NEAR (read.GetPixelGray (x, y), expected.GetPixelGray (x, y), tolerance) << x << " " << y;
    }

    ImageCls gif;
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
    png_set_gAMA (png, info, 1.0);
    png_write_info (png, info);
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

TEST_F (PictureFileTest, DamagedFilesGiveNoPictureOrADamagedOne)
{
    const auto picture = drawn (40, 30, [] (auto& g) { g.fillEllipse (5, 5, 20, 20); });
    juce::PNGImageFormat png;
    juce::JPEGImageFormat jpeg;
    const std::string files[] = {TempFolder::read (Write ("a.png", png, picture).getFullPathName().toStdString()),
                                 TempFolder::read (Write ("a.jpg", jpeg, picture).getFullPathName().toStdString()),
                                 std::string (std::begin (triangle), std::end (triangle))};
    EXPECT_FALSE (readPicture (juce::File (folder.write ("empty.png", "\x89PNG\r\n\x1a\n"))).isValid());
    EXPECT_FALSE (readPicture (juce::File ("/dev/zero")).isValid());
    EXPECT_FALSE (makePicture (juce::Image::RGB, 37000, 37000).isValid()); // claimed by a file of a few bytes
    juce::Random random (1);
    for (const auto& file : files)
    {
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
