#pragma once

#include <limits>

constexpr double mmPerInch = 25.4;
constexpr double pi = 3.14159265358979323846;
constexpr double unset = std::numeric_limits<double>::quiet_NaN(); // stands for "no value"
