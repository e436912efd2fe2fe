/*
 * Keeps the list of kinematics types sorted by id, and looks types up in it by id or by name. An
 * item enters itself while it is constructed and leaves when it is destroyed, so the list holds
 * plain pointers and owns nothing. GetName goes through the same list, so the name of a type that
 * is not registered is empty.
 */
#include "motion/kinematics/Kinematics.h"

std::unique_ptr<KinematicsBase> CurrentKinematics;

KinematicsItem::KinematicsItem (int typeId, const juce::String& typeName, const juce::String& typeDescription)
    : id (typeId), name (typeName), description (typeDescription)
{
    auto& registry = GetRegistry();
    // Stops behind equal ids, so of two types with one id Find returns the one that was registered
    // first.
    int position = 0;
    while (position < registry.size() && registry[position]->id <= id)
        ++position;
    registry.insert (position, this);
}

KinematicsItem::~KinematicsItem()
{
    // The list is complete before the first item is, so at exit it is destroyed after the static
    // items and can still be used here.
    GetRegistry().removeFirstMatchingValue (this);
}

juce::Array<KinematicsItem*>& KinematicsItem::GetRegistry()
{
    // Made on first use: the types register from static initialisers in any order.
    static juce::Array<KinematicsItem*> registry;
    return registry;
}

KinematicsItem* KinematicsItem::Find (int typeId)
{
    for (auto* item : GetRegistry())
        if (item->id == typeId)
            return item;
    return nullptr;
}

KinematicsItem* KinematicsItem::FindByName (const juce::String& typeName)
{
    for (auto* item : GetRegistry())
        if (item->name.equalsIgnoreCase (typeName))
            return item;
    return nullptr;
}

KinematicsItem* KinematicsItem::GetCurrent (int selectedId)
{
    auto* selected = Find (selectedId);
    return selected != nullptr ? selected : Find (1);
}

void KinematicsItem::SetParameter (int i, double value)
{
    if (juce::isPositiveAndBelow (i, parameterValues.size()))
        parameterValues.set (i, value);
}

void KinematicsItem::AddParameter (const juce::String& parameterName)
{
    parameterNames.add (parameterName);
    parameterValues.add (0.0);
}

juce::String KinematicsBase::GetName() const
{
    const auto* item = KinematicsItem::Find (GetId());
    return item != nullptr ? item->name : juce::String();
}
