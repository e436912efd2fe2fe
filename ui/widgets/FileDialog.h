#pragma once

#include "app/commands/FileTypes.h"

// With the toolkit's dialog or KDE's, as it is set.
juce::File askForFile (const FileQuestion& question);
