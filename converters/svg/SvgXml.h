#pragma once

#include <juce_core/juce_core.h>

// The document's root; null when it is broken, nested beyond all sense or not SVG. Files that it names are not read.
std::unique_ptr<juce::XmlElement> readSvg (const std::string& file);
