#pragma once
#include "base/record/describe.h"

namespace setups {

// How far one setting of one car goes. ACC's brake bias 640..850, click 2, scale 0.1 is 64 % to 85 % in steps
// of 0.2.
struct ParamRange {
    std::optional<std::int32_t> min, max;
    std::optional<std::int32_t> click;  // absent: 1
    std::optional<float> scale;         // absent: 1
    bool implicit_zero_min = false;     // without a `min`, a `max` of 0 means that it cannot move

    [[nodiscard]] std::optional<float> lowest() const { return scaled(min); }
    [[nodiscard]] std::optional<float> highest() const { return scaled(max); }
    [[nodiscard]] std::optional<float> scaled(std::optional<std::int32_t> number) const {
        return number ? std::optional(static_cast<float>(*number) * scale.value_or(1)) : std::nullopt;
    }
    [[nodiscard]] bool is_fixed() const { return (min || implicit_zero_min) && max == min.value_or(0); }

    bool operator==(const ParamRange&) const = default;
};
constexpr auto description(Of<ParamRange>) {
    using R = ParamRange;
    return record("ParamRange", field<&R::min>(), field<&R::max>(), field<&R::click>(), field<&R::scale>(),
                  field<&R::implicit_zero_min>());
}

// ACC's files count clicks from the bottom of a range; the others hold the number itself.
enum class Counting : std::uint8_t { clicks, bounds };

// Without a range both only keep a value from going below 0. In clicks, the first divides a range by its
// click, the second takes its `max` as the last click.
[[nodiscard]] std::int32_t clamp_clicks_to_range(std::int32_t value, const std::optional<ParamRange>& range,
                                                 Counting counting);
[[nodiscard]] std::int32_t clamp_lever_to_range(std::int32_t value, const std::optional<ParamRange>& range,
                                                Counting counting);

// A value that lies outside already is not made to jump; it only may not get further out.
[[nodiscard]] std::int32_t clamp_keeping_current(std::int32_t proposed, std::int32_t current,
                                                 std::optional<std::pair<std::int32_t, std::int32_t>> range);

}
