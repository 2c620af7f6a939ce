#pragma once
#include "base/pattern.h"

// What all languages do alike.
namespace voice {

// "3-5" becomes "3 to 5"; dates and times stay.
[[nodiscard]] std::string expand_ranges(std::string_view text, std::string_view language);
// "#7" becomes "number 7": a numeral alone sounds like a place.
[[nodiscard]] std::string expand_car_numbers(std::string_view text, std::string_view language);
// Whether "9:15" is a time of day rather than a lap time. The match's first group is what stands before the
// colon.
[[nodiscard]] bool is_clock_time_context(const Pattern::Match& time, std::string_view language);

}
