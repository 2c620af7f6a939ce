/*
 * Computes the filter bank and lays it out as a file in memory: a header of 128 bytes, then 80 x
 * 201 floats of 4 bytes, 64448 bytes in all.
 */
#include "ai_coach/models/mel_filters.h"

#include <fmt/core.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

namespace ai_coach {
namespace {

constexpr int bands = 80, frequencies = 201;
// Column 200, the last, falls on 200 x 40 = 8000 Hz, the upper end of the top band.
constexpr double hz_per_column = 40, highest_hz = 8000;

// The scale is linear up to 1 kHz, which is 15 mel, and logarithmic above.
double mel_of(double hz) { return hz < 1000 ? 3 * hz / 200 : 15 + 27 * std::log(hz / 1000) / std::log(6.4); }
// The inverse of mel_of(). The branches meet at 15 mel, as 15 x 200 / 3 = 1000 Hz.
double hz_of(double mel) { return mel < 15 ? mel * 200 / 3 : 1000 * std::pow(6.4, (mel - 15) / 27); }

// A triangle of equal area for each band.
float weight(int band, double hz) {
    // Corners 0 to 81 lie evenly in mel. Band 79 uses 79, 80 and 81, so it ends at highest_hz.
    const auto corner = [&](int which) { return hz_of(mel_of(highest_hz) * (band + which) / (bands + 1)); };
    const double low = corner(0), peak = corner(1), high = corner(2);
    // The lower of the two slopes; outside the triangle it is negative, and max() below makes it
    // zero.
    const double height = std::min((hz - low) / (peak - low), (high - hz) / (high - peak));
    return static_cast<float>(std::max(0.0, height) * 2 / (high - low));
}

std::string npy_header() {
    constexpr std::size_t preamble = 10, total = 128;  // the data begins at a multiple of 64
    const std::string shape =
        fmt::format("{{'descr': '<f4', 'fortran_order': False, 'shape': ({}, {}), }}", bands, frequencies);
    // The length after the preamble, 118, takes two bytes, low one first. Padding to 117 and the
    // newline fill it exactly.
    const std::string version_1{'\x93', 'N', 'U', 'M', 'P', 'Y', 1, 0, total - preamble, 0};
    return version_1 + fmt::format("{:<{}}\n", shape, total - preamble - 1);
}

}

std::string mel_filters_npy() {
    // The bytes are copied as they lie in memory, while the header promises little-endian '<f4'.
    static_assert(std::endian::native == std::endian::little);
    std::string file = npy_header();
    for (int band = 0; band < bands; ++band) {
        for (int column = 0; column < frequencies; ++column) {
            const auto bytes =
                std::bit_cast<std::array<char, sizeof(float)>>(weight(band, column * hz_per_column));
            file.append(bytes.data(), bytes.size());
        }
    }
    return file;
}

}
