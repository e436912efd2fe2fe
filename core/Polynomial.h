#pragma once

#include <utility>
#include <vector>

// Coefficients in ascending powers.
double polyEvaluate (const std::vector<double>& coefficients, double x);
// The polynomial through the points; returns the number of coefficients. Points of the same x ignore each other.
int interpolatePolynomial (const std::vector<std::pair<double, double>>& points, std::vector<double>& coefficients);
// The logarithm of the value, searched digit by digit from below.
double logDigitSearch (int base, int value);
