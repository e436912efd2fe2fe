#pragma once

#include <juce_core/juce_core.h>

// The root of a document from an unknown source; null when it is broken or nested too deeply. Files that the document names are
// not read.
std::unique_ptr<juce::XmlElement> readXml (const std::string& content);
std::unique_ptr<juce::XmlElement> readXml (const juce::File& file);
