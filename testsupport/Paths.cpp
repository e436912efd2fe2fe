/*
 * Puts a relative path behind a directory fixed at compile time.
 */
#include "testsupport/Paths.h"

std::string inBuild (const std::string& path)
{
    return XELTO_BINARY_DIR "/" + path;
}
std::string inSources (const std::string& path)
{
    return XELTO_SOURCE_DIR "/" + path;
}
