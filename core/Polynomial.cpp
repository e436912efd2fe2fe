#include "core/Polynomial.h"

#include <cmath>

double polyEvaluate (const std::vector<double>& coefficients, double x)
{
    double sum = 0.0;
    for (auto c = coefficients.rbegin(); c != coefficients.rend(); ++c)
        sum = sum * x + *c;
    return sum;
}

int interpolatePolynomial (const std::vector<std::pair<double, double>>& points, std::vector<double>& coefficients)
{
    const size_t n = points.size();
    coefficients.assign (n, 0.0);
    for (const auto& [x, y] : points)
    {
        // Lagrange's basis: 0 at every other point.
        std::vector<double> basis (n, 0.0);
        basis[0] = y;
        double divisor = 1.0;
        for (const auto& other : points)
        {
            if (other.first == x)
                continue;
            for (size_t k = n; k-- > 0;)
                basis[k] = (k > 0 ? basis[k - 1] : 0.0) - other.first * basis[k];
            divisor *= x - other.first;
        }
        for (size_t k = 0; k < n; ++k)
            coefficients[k] += basis[k] / divisor;
    }
    return int (n);
}

double logDigitSearch (int base, int value)
{
    double x = 1.0, step = 1.0;
    for (double before = 0.0; x != before;)
    {
        before = x;
        if (std::pow (base, x) > value)
        {
            x -= step;
            step /= 10.0;
        }
        x += step;
    }
    return x;
}
