#pragma once

#include "interpreter/read/Sources.h"

#include <juce_core/juce_core.h>

class CommandsCls;

// The operator's choice; no file when he cancels.
juce::File askForArchive (CommandsCls& commands, bool save);

// Lets the zip builder read a program's text. The builder deletes this stream, not the text.
class ZipInputStream : public juce::InputStream
{
public:
    explicit ZipInputStream (Kestrovan::ReadBufferStream* source) : source (source) {}

    juce::int64 getTotalLength() override { return source != nullptr ? source->GetSize() : 0; }
    bool isExhausted() override { return source == nullptr || ended || source->IsEOF(); }
    int read (void* buffer, int size) override;
    juce::String readString() override { return {}; }
    juce::int64 getPosition() override { return source != nullptr ? source->GetPosition() : 0; }
    bool setPosition (juce::int64 position) override;

private:
    Kestrovan::ReadBufferStream* source;
    bool ended = false; // the source has no more text
};
