/*
 * Narrows doubles to floats one by one or as whole arrays, spreads one value over four wheels, and
 * widens text to UTF-16.
 */
#pragma once
#include <algorithm>
#include <array>
#include <filesystem>
#include <string>

// A drive is reckoned in wide numbers; simulators publish narrow ones.
namespace simulator {

inline float as_float(double value) { return static_cast<float>(value); }

template <std::size_t n>
std::array<float, n> floats(const std::array<double, n>& values) {
    std::array<float, n> result{};
    std::ranges::transform(values, result.begin(), as_float);
    return result;
}
inline std::array<float, 4> all_wheels(float value) { return {value, value, value, value}; }

// Reads the text in the platform's encoding of paths.
inline std::u16string utf16(const std::string& text) { return std::filesystem::path(text).u16string(); }

}
