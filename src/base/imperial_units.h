#pragma once
#include "base/texts.h"

// The keys of two words, in assets/texts/: "unit.liters" becomes "unit.gallons".
struct UnitWords {
    std::string_view metric, imperial;
};

[[nodiscard]] constexpr double in_gallons(double litres) { return litres / 3.785; }
[[nodiscard]] constexpr double in_fahrenheit(double celsius) { return celsius * 1.8 + 32; }
// Of a difference, which has no zero
[[nodiscard]] constexpr double in_fahrenheit_degrees(double degrees) { return degrees * 1.8; }

// Everything is reckoned, and stored, in metric units. This turns the figures of one line into those that a
// driver with imperial ones reads on his pages, and answers which words of its text go with them.
[[nodiscard]] std::vector<UnitWords> in_imperial_units(std::string_view key, NamedValues& values);
