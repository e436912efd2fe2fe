#pragma once

#include "motion/kinematics/Kinematics.h"

/** A description, and below it the parameters of a kinematics type, all of them lengths. */
class KinematicsPanel : public KinematicsBaseComp
{
public:
    struct Row
    {
        const char* explanation;
        const char* caption;
        double minimum;
        double initial; // millimetres
        double interval = 0.001;
    };

    KinematicsPanel (const juce::String& description, int descriptionHeight, std::initializer_list<Row> parameters = {});

    void SetParameters (const juce::Array<double>& values) override;
    void GetParameters (juce::Array<double>& values) override;

private:
    struct Field
    {
        juce::Label explanation, caption;
        juce::Slider slider;
    };

    juce::TextEditor text;
    juce::Label nothingToSet;
    juce::OwnedArray<Field> fields;
};
