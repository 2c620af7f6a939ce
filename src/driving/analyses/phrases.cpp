#include "driving/analyses/phrases.h"

#include "base/numbers.h"
#include "base/sentences.h"
#include "base/texts.h"

#include <fmt/core.h>

#include <algorithm>
#include <array>
#include <cmath>

namespace driving {

std::int64_t milliseconds(double seconds) { return saturated<std::int64_t>(std::round(seconds * 1000)); }

std::string lap_time_phrase(std::int64_t ms) {
    const std::int64_t tenths = ms / 100;
    if (ms < 60'000) return fmt::format("{}.{}s", tenths / 10, tenths % 10);
    return fmt::format("{}:{:02}.{}", tenths / 600, tenths / 10 % 60, tenths % 10);
}

std::string lap_gap_phrase(std::int64_t lap_ms, std::int64_t best_ms) {
    const std::int64_t tenths = std::max<std::int64_t>(lap_ms / 100 - best_ms / 100, 1);
    return fmt::format("{}.{}", tenths / 10, tenths % 10);
}

std::string exact_lap_time(std::int64_t ms) {
    return ms < 60'000 ? fmt::format("{}.{:03}", ms / 1000, ms % 1000) : lap_time_text(ms);
}

std::string format_duration_ms(std::int64_t ms) {
    return ms < 1000 ? fmt::format("{}ms", std::max<std::int64_t>(ms, 0))
                     : fmt::format("{:.1f}s", static_cast<double>(ms) / 1000);
}

std::string seconds_phrase(std::int64_t ms) { return fmt::format("{:.2f}s", static_cast<double>(ms) / 1000); }

std::optional<Figure> gap_phrase(float seconds) {
    return seconds >= 0.1F && std::isfinite(seconds) ? std::optional(Figure::rounded(seconds, 1))
                                                     : std::nullopt;
}

std::optional<Figure> round_gap_phrase(float seconds) {
    constexpr float tenths_matter_s = 10;
    if (seconds >= tenths_matter_s && std::isfinite(seconds)) return Figure::rounded(seconds, 0);
    return gap_phrase(seconds);
}

Figure litres_phrase(float litres) {
    constexpr float tenths_are_coarse = 0.08F, least = 0.01F;
    return Figure::rounded(std::max(litres, least), litres < tenths_are_coarse ? 2 : 1);
}

std::int32_t whole_laps(float to_go) {
    constexpr float as_good_as_over = 0.1F;
    return static_cast<std::int32_t>(std::ceil(std::clamp(to_go - as_good_as_over, 0.0F, 999.0F)));
}

std::string wheel_phrase(const Texts& texts, std::size_t wheel) {
    constexpr std::array keys{"wheel_cap.fl", "wheel_cap.fr", "wheel_cap.rl", "wheel_cap.rr"};
    return texts.translate(keys.at(wheel));
}

std::string wheel_phrase_within(const Texts& texts, std::size_t wheel) {
    constexpr std::array keys{"wheel.fl", "wheel.fr", "wheel.rl", "wheel.rr"};
    return texts.translate(keys.at(wheel));
}

}
