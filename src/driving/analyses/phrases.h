#pragma once
#include "base/texts.h"
#include "coaching/delta_phrase.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>

// How the coach puts figures and places into words.
namespace driving {

using coaching::delta_phrase;
[[nodiscard]] std::int64_t milliseconds(double seconds);
// "1:28.9"; "58.9s"
[[nodiscard]] std::string lap_time_phrase(std::int64_t ms);
// How far a lap was off a better one: "0.6", as who hears both times would reckon it. At least a tenth.
[[nodiscard]] std::string lap_gap_phrase(std::int64_t lap_ms, std::int64_t best_ms);
// To the thousandth, for those that are compared: "1:28.950"; "58.950"
[[nodiscard]] std::string exact_lap_time(std::int64_t ms);
// "450ms"; "1.5s"
[[nodiscard]] std::string format_duration_ms(std::int64_t ms);
// "0.42s"
[[nodiscard]] std::string seconds_phrase(std::int64_t ms);
// "2.4"; none for less than a tenth, nor for what is no figure
[[nodiscard]] std::optional<Figure> gap_phrase(float seconds);
// The same, and "24" where tenths do not matter any more
[[nodiscard]] std::optional<Figure> round_gap_phrase(float seconds);
// To save on a lap: "0.4"; "0.04" on a short oval, where a whole lap takes little
[[nodiscard]] Figure litres_phrase(float litres);
// "3 laps to go": this one among them, unless it is as good as over
[[nodiscard]] std::int32_t whole_laps(float to_go);
// "Front left"; "front left", within a sentence
[[nodiscard]] std::string wheel_phrase(const Texts& texts, std::size_t wheel);
[[nodiscard]] std::string wheel_phrase_within(const Texts& texts, std::size_t wheel);

}
