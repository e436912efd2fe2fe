#pragma once

// Stands in what readProfileFile gives where a damaged file has lost lines, or the begin of one. A comment to most of its readers.
constexpr const char* lostLines = "; (lost: the file is damaged here)";
