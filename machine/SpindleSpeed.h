#pragma once

struct SettingsStruct;

/** How fast the spindle really turns for a programmed speed: with the operator's factor, and within its range. */
double getSpindleSpeed (const SettingsStruct& settings, double factor, double programmed);
