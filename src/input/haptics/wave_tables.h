#pragma once
#include <cstddef>

namespace input {

inline constexpr std::size_t noise_table_size = 4096;

// Both take a phase in cycles, and blend the two entries around it.
[[nodiscard]] float sine_table_lookup(float phase);
[[nodiscard]] float noise_table_lookup(float phase);  // -1 to 1, the same in every run

}
