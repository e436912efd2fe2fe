#pragma once

constexpr double mmPerInch = 25.4;
