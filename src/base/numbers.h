#pragma once
#include <charconv>
#include <concepts>
#include <limits>
#include <optional>
#include <string>
#include <string_view>

// Numbers to text and back, always with a point, whatever the user's locale says.

// The shortest text that reads back to the same number of the same width: "0.8", "3.0".
[[nodiscard]] std::string number_text(double value);
[[nodiscard]] std::string number_text(float value);

// The whole text must be the number; no blanks, no plus sign.
template <class T>
[[nodiscard]] std::optional<T> number_from(std::string_view text) {
    T value{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
    return value;
}

// Without its fraction, and no further than the type reaches; 0 for what is no number.
template <std::integral T, std::floating_point F>
[[nodiscard]] constexpr T saturated(F value) {
    if (value != value) return 0;
    if (value <= static_cast<F>(std::numeric_limits<T>::min())) return std::numeric_limits<T>::min();
    if (value >= static_cast<F>(std::numeric_limits<T>::max())) return std::numeric_limits<T>::max();
    return static_cast<T>(value);
}
