#pragma once
#include <string>

/** Places in this build and in its sources, for tests that start programs or read the project's files. */
std::string inBuild (const std::string& path);
std::string inSources (const std::string& path);
