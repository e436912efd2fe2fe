#pragma once

/** Among the properties of a message box that nobody waits for. */
constexpr const char* noteBox = "isNote";
