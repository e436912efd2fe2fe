#pragma once

#include "imaging/Image.h"

// A BMP file, with one channel when its palette is grey. Not valid: the file is missing, damaged, too large or of another kind.
ImgMath::ImageCls readBmp (const juce::File& file);
