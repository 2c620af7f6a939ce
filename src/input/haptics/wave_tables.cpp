#include "input/haptics/wave_tables.h"

#include "base/numbers.h"

#include <array>
#include <cmath>
#include <cstdint>
#include <numbers>

namespace input {
namespace {

// Built before the program starts, so that no block of sound waits for them.
const auto sine_table = [] {
    std::array<float, 2048> table{};
    for (std::size_t i = 0; i < table.size(); ++i)
        table[i] = std::sin(static_cast<float>(i) / table.size() * 2 * std::numbers::pi_v<float>);
    return table;
}();

constexpr auto noise_table = [] {
    std::array<float, noise_table_size> table{};
    std::uint32_t state = 0xDEADBEEF;
    for (float& entry : table) {
        state = state * 1'664'525 + 1'013'904'223;
        entry = static_cast<float>(state) * 0x1p-32F * 2 - 1;
    }
    return table;
}();

template <std::size_t size>
float lookup(const std::array<float, size>& table, float phase) {
    const float position = std::abs(phase - std::trunc(phase)) * size;
    const auto i = saturated<std::uint32_t>(position);
    const float from = table[i % size], to = table[(i + 1) % size];
    return from + (to - from) * (position - static_cast<float>(i));
}

}

float sine_table_lookup(float phase) { return lookup(sine_table, phase); }
float noise_table_lookup(float phase) { return lookup(noise_table, phase); }

}
