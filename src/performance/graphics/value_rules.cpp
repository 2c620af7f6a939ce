/*
 * Turns the text and numbers of settings files into flags, levels and modes. The parsers answer
 * nothing for text they do not know, which apply_option then stores as an unset option. The level
 * functions meet in level_up_to, except clamped_level, which limits the number itself.
 */
#include "performance/graphics/value_rules.h"

#include "base/text.h"

#include <cmath>

namespace performance {

Flag parse_true_false(std::string_view text) {
    const std::string word = lower_ascii(text);
    if (word == "true" || word == "1") return true;
    if (word == "false" || word == "0") return false;
    return std::nullopt;
}

Flag parse_on_off(std::string_view text) {
    const std::string word = lower_ascii(text);
    if (word == "yes" || word == "on") return true;
    if (word == "no" || word == "off") return false;
    return parse_true_false(word);
}

Flag parse_not_zero(std::string_view text) {
    // Any number but 0 is on, so "2" and "-1" are too; text that is no number gives nothing.
    const auto number = parse_number<std::int64_t>(text);
    return number ? Flag(*number != 0) : std::nullopt;
}

QualityLevel capped_level(Signed number, QualityLevel absent) {
    return number ? level_up_to(*number, {0, 1, 2}) : absent;
}

QualityLevel clamped_level(std::optional<std::int64_t> number, QualityLevel absent) {
    return number ? static_cast<QualityLevel>(std::clamp<std::int64_t>(*number, 0, 3)) : absent;
}

QualityLevel level_up_to(std::int32_t number, const std::array<std::uint32_t, 3>& highest) {
    // The index of the first bound not below the number is the level, so the bounds must ascend.
    // With 512, 1024 and 2048, 512 gives 0, 600 gives 1 and 4096 gives 3.
    return static_cast<QualityLevel>(std::ranges::lower_bound(highest, static_cast<std::uint32_t>(number))
                                     - highest.begin());
}

QualityLevel size_level(std::int32_t pixels) { return level_up_to(pixels, {512, 1024, 2048}); }

std::optional<AntiAliasingMode> msaa_of(std::optional<std::int64_t> samples) {
    switch (samples.value_or(0)) {
        case 2: return AntiAliasingMode::Msaa2x;
        case 4: return AntiAliasingMode::Msaa4x;
        case 8: return AntiAliasingMode::Msaa8x;
        default: return std::nullopt;
    }
}

AntiAliasingMode fxaa_if(bool is_on) { return is_on ? AntiAliasingMode::Fxaa : AntiAliasingMode::Off; }

WindowMode numbered_window_mode(std::optional<std::int64_t> number) {
    // An absent number equals neither 0 nor 1, so it ends as borderless, like 2.
    return number == 0 ? WindowMode::Windowed : number == 1 ? WindowMode::Fullscreen : WindowMode::Borderless;
}

std::uint32_t percent_of(float fraction) { return saturated<std::uint32_t>(std::round(fraction * 100)); }

RawSettings raw_settings(std::initializer_list<RawSetting> settings) {
    RawSettings found;
    for (const auto& [name, json] : settings)
        if (!json.empty()) found.emplace(name, JsonText{json});
    return found;
}

}
