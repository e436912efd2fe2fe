/*
 * Adds captioned controls for the settings to the pages that need no layout or state of their own.
 * The constructors come from the base class, so an object is made like any other page and then
 * filled by calling the one function for the page wanted.
 */
#pragma once

#include "ui/settings/SettingsPage.h"

// The pages that are no more than their rows: each function adds those of one.
struct SettingsRows : Form_SettingsBase
{
    using Form_SettingsBase::Form_SettingsBase;

    void General();
    void MachineInfo();
    void MotorDrivers();

    void UserInterface();
    void Menus();
    void Toolbars();
    void PositionPanel();
    void SpeedPanel();
    void StatePanel();
    void JogPanel();
    void Code();
    void Utilities();

    void Motors();
    void StepsPerUnit();
    void MotorSpeed();
    void MotorAcceleration();
    void MotorLimits();
    void LimitSwitches();
    void Motion();
    void AdvancedMotion();

    void Jogging();
    void Keyboard();
    void Handwheel();

    void InputOutput();
    void Spindle();
    void Coolant();
    void Buses();
    void TorchHeight();

    void Paths();
    void Events();
    void Probe();
    void Home();
    void Offsets();
    void GantrySquare();
};
