#pragma once

// The product as reports and the version server name it: the year's first two digits belong to the name.
namespace Product
{
constexpr const char* name = "Kestrovan Xelto 20";
constexpr const char* version = "21.11.15"; // the date of softwareVersion in machine/Controller.h

// Where the newest version is told and offered. A build without an address looks for no updates.
constexpr const char* versionAddress = "";
constexpr const char* downloadPage = "";
}
