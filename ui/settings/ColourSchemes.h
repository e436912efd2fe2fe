#pragma once

#include "settings/Settings.h"

#include <juce_graphics/juce_graphics.h>

// Colours that follow from others of the same settings. The pages of the panels take one of these each, all of them together
// recolour the application.

void matchSchemeTo (SettingsStruct& s, juce::Colour main); // background, outline and text

// From the colours of the scheme
void matchMenus (SettingsStruct& s);
void matchToolbars (SettingsStruct& s);
void matchPositions (SettingsStruct& s);
void matchSpeeds (SettingsStruct& s);
void matchStates (SettingsStruct& s);
void matchJogPanel (SettingsStruct& s);
void matchUtilities (SettingsStruct& s);
void matchView (SettingsStruct& s);
void matchCode (SettingsStruct& s);
void matchAllPanels (SettingsStruct& s);

// From a panel's own background
void matchViewToBackground (SettingsStruct& s);
void matchCodeToBackground (SettingsStruct& s);
