#pragma once

#include "core/Units.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <algorithm>
#include <memory>

class KinematicsBase;

// Nothing calls the conversions yet: each axis has its own motors, whatever type the settings name.

/**
    One kinematics type: its id, name and parameters, with their current values. The types register themselves as static
    objects; the list is ordered by id. Message thread only.
*/
class KinematicsItem
{
public:
    KinematicsItem (int typeId, const juce::String& typeName, const juce::String& typeDescription);
    virtual ~KinematicsItem();
    KinematicsItem (const KinematicsItem&) = delete;
    KinematicsItem& operator= (const KinematicsItem&) = delete;

    /** A new object of the type, with its panel. The caller owns it. */
    virtual KinematicsBase* Create() = 0;

    static juce::Array<KinematicsItem*>& GetRegistry();
    static KinematicsItem* Find (int typeId);
    /** Ignores case. */
    static KinematicsItem* FindByName (const juce::String& typeName);
    /** The selected type (motionKinematicsId of the settings), or the direct mapping when that one does not exist. */
    static KinematicsItem* GetCurrent (int selectedId);

    int GetParameterCount() const { return parameterNames.size(); }
    juce::String GetParameterName (int i) const { return parameterNames[i]; }
    double GetParameter (int i) const { return parameterValues[i]; }
    void SetParameter (int i, double value);
    const juce::Array<double>& GetParameters() const { return parameterValues; }

    const int id;
    const juce::String name;
    const juce::String description;

protected:
    void AddParameter (const juce::String& parameterName);

private:
    juce::StringArray parameterNames;
    juce::Array<double> parameterValues;
};

/** Registers a kinematics class. Its parameters' names follow the description. */
template <typename Kinematics>
class KinematicsItemStore : public KinematicsItem
{
public:
    template <typename... Names>
    KinematicsItemStore (int typeId, const juce::String& typeName, const juce::String& typeDescription, Names... names)
        : KinematicsItem (typeId, typeName, typeDescription)
    {
        (AddParameter (names), ...);
    }

    KinematicsBase* Create() override { return new Kinematics(); }
};

/** Settings panel of a kinematics type. Values are millimetres and degrees, shown in the chosen units. */
class KinematicsBaseComp : public juce::Component
{
public:
    virtual void SetParameters (const juce::Array<double>& values) = 0;
    virtual void GetParameters (juce::Array<double>& values) = 0;

    /** 1 inches, else millimetres. */
    void SetUnits (int newUnits) { units = newUnits; }
    int GetUnits() const { return units; }
    juce::String GetUnitsText() const { return units == 1 ? "in" : "mm"; }
    double MmToUnit (double value) const { return units == 1 ? value / mmPerInch : value; }
    double UnitToMm (double value) const { return units == 1 ? value * mmPerInch : value; }

private:
    int units = 0;
};

/** Converts between what the motors do and the axes X Y Z A B C U V W (millimetres, degrees). */
class KinematicsBase
{
public:
    virtual ~KinematicsBase() = default;

    virtual int GetId() const = 0;
    /** A count of values that the type does not take changes nothing. */
    virtual void SetParameters (const juce::Array<double>& values) = 0;
    virtual void GetParameters (juce::Array<double>& values) const = 0;
    /** False: no such position, or out of reach. */
    virtual bool MotorToAxis (const double* motor, double* axis) const = 0;
    virtual bool AxisToMotor (const double* axis, double* motor) const = 0;
    virtual int Reserved() const { return 0; }

    KinematicsBaseComp* GetComponent() const { return component.get(); }
    juce::String GetName() const;

protected:
    std::unique_ptr<KinematicsBaseComp> component;
};

/** The machine's kinematics, from start to shutdown. */
extern std::unique_ptr<KinematicsBase> CurrentKinematics;
