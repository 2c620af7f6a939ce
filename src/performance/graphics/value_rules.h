#pragma once
#include "base/numbers.h"
#include "base/record/json.h"
#include "performance/records.h"

#include <algorithm>

// How the simulators' texts and numbers become options and levels.
namespace performance {

using Flag = std::optional<bool>;
using Signed = std::optional<std::int32_t>;
using Unsigned = std::optional<std::uint32_t>;
using Real = std::optional<float>;

template <class T>
[[nodiscard]] std::optional<T> parse_number(std::string_view text) {
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    return number_from<T>(text);
}
[[nodiscard]] Flag parse_on_off(std::string_view text);      // also "1", "true", "yes" and their opposites
[[nodiscard]] Flag parse_true_false(std::string_view text);  // also "1" and "0"
[[nodiscard]] Flag parse_not_zero(std::string_view text);

// A row of a simulator's table of options: its keys in the file, and the member that they set.
//
//     constexpr std::array table{option<&Options::width>("ResolutionWidth", "WindowResolutionWidth"),
//                                option<&Options::vsync, parse_on_off>("VSync")};
template <class Options>
struct Option {
    std::array<std::string_view, 3> keys;
    void (*set)(Options&, std::string_view text);
};

template <auto member, auto parse = parse_number<typename decltype(records::member_of(member))::value_type>>
constexpr auto option(auto... keys) {
    using Options = decltype(records::class_of(member));
    return Option<Options>{{keys...},
                           [](Options& options, std::string_view text) { options.*member = parse(text); }};
}

// The last word counts: a text that does not parse unsets the option.
template <class Options, std::size_t n>
void apply_option(const std::array<Option<Options>, n>& table, Options& options, std::string_view key,
                  std::string_view text) {
    for (const Option<Options>& row : table)
        if (!key.empty() && std::ranges::count(row.keys, key) > 0) row.set(options, text);
}

// 0 to 3. Capped, a negative number is the highest level; clamped, the lowest.
[[nodiscard]] QualityLevel capped_level(Signed number, QualityLevel absent = QualityLevel::High);
[[nodiscard]] QualityLevel clamped_level(std::optional<std::int64_t> number,
                                         QualityLevel absent = QualityLevel::High);
// The first level whose highest number is not below this one, taken as unsigned
[[nodiscard]] QualityLevel level_up_to(std::int32_t number, const std::array<std::uint32_t, 3>& highest);
[[nodiscard]] QualityLevel size_level(std::int32_t pixels);

[[nodiscard]] std::optional<AntiAliasingMode> msaa_of(std::optional<std::int64_t> samples);
[[nodiscard]] AntiAliasingMode fxaa_if(bool is_on);
// 0 a window, 1 the full screen
[[nodiscard]] WindowMode numbered_window_mode(std::optional<std::int64_t> number);
[[nodiscard]] std::uint32_t percent_of(float fraction);

struct Upscaling {
    UpscalerMode mode = UpscalerMode::None;
    std::int32_t quality = 0;
};

struct RawSetting {
    template <class T>
    RawSetting(std::string_view key, const std::optional<T>& value)
        : name(key), json(value ? to_json(*value) : std::string()) {}

    std::string_view name;
    std::string json;  // empty: the file does not have it
};
[[nodiscard]] RawSettings raw_settings(std::initializer_list<RawSetting> settings);

}
