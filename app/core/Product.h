#pragma once

// The product as reports and the version server name it: the year's first two digits belong to the name.
namespace Product
{
constexpr const char* name = "Kestrovan Xelto 20";
constexpr const char* version = "21.11.15";
}
