/*
 * Registers the direct mapping under id 1, which KinematicsItem::GetCurrent falls back to, and
 * lays out its fixed panel.
 */
#include "motion/kinematics/Kinematics_Trivial.h"

static KinematicsItemStore<Kinematics_Trivial> trivialKinematics (1, "Trivial", "Direct axis to motor mapping");

Kinematics_TrivialComp::Kinematics_TrivialComp()
{
    text.setText ("No configuration needed", juce::dontSendNotification);
    text.setBounds (140, 79, 415, 22);
    addAndMakeVisible (text);
    setSize (555, 112);
}
