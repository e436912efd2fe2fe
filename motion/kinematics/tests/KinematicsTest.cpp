#include "motion/kinematics/Kinematics_Trivial.h"

#include <gtest/gtest.h>

TEST (Kinematics, DirectMappingIsRegistered)
{
    auto* item = KinematicsItem::Find (1);
    ASSERT_NE (item, nullptr);
    EXPECT_EQ (KinematicsItem::FindByName ("TRIVIAL"), item);
    EXPECT_EQ (KinematicsItem::FindByName (""), nullptr);
    EXPECT_EQ (KinematicsItem::GetCurrent (7), item);
    item->SetParameter (0, 5.0);
    EXPECT_EQ (item->GetParameters().size(), 0);
    EXPECT_EQ (item->GetParameter (0), 0.0);
    EXPECT_TRUE (item->GetParameterName (0).isEmpty());
}

TEST (Kinematics, RegistryKeepsItsOrder)
{
    using Item = KinematicsItemStore<Kinematics_Trivial>;
    const auto ids = []
    {
        std::vector<int> result;
        for (auto* item : KinematicsItem::GetRegistry())
            result.push_back (item->id);
        return result;
    };
    auto fifty = std::make_unique<Item> (50, "a", "", "Arm", "Base");
    Item thirty (30, "b", ""), second (30, "c", "");
    EXPECT_EQ (ids(), (std::vector<int>{1, 30, 30, 50}));
    EXPECT_EQ (KinematicsItem::Find (30), &thirty);
    EXPECT_EQ (fifty->GetParameterCount(), 2);
    fifty->SetParameter (1, 2.5);
    EXPECT_EQ (fifty->GetParameter (1), 2.5);
    fifty.reset();
    EXPECT_EQ (ids(), (std::vector<int>{1, 30, 30}));
}

TEST (Kinematics, PanelConvertsUnits)
{
    Kinematics_TrivialComp panel;
    panel.SetUnits (1);
    EXPECT_EQ (panel.MmToUnit (25.4), 1.0);
    EXPECT_EQ (panel.GetUnitsText(), "in");
    panel.SetUnits (2);
    EXPECT_EQ (panel.UnitToMm (25.4), 25.4);
    EXPECT_EQ (panel.GetUnitsText(), "mm");
}
