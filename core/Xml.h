#pragma once

#include <juce_core/juce_core.h>

// The root of a document that may come from anybody; null when it is broken or nested beyond all sense. Files that it names
// are not read.
std::unique_ptr<juce::XmlElement> readXml (const std::string& file);
std::unique_ptr<juce::XmlElement> readXml (const juce::File& file);
