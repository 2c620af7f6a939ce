#pragma once
#include "ai_coach/answers/session_summary.h"

#include <string_view>

// A language model invents figures. The driver hears none that the session does not hold.
namespace ai_coach {

// With the forms in which they are said: without the sign, as milliseconds or percent, as minutes and
// seconds.
[[nodiscard]] std::vector<double> answer_allowed_figures(const SessionSummary& session);

// Whole numbers up to 20 always pass; others must be one of `allowed`, rounded or cut as a speaker would.
[[nodiscard]] std::optional<std::string> first_unsupported_figure(std::string_view reply,
                                                                  const std::vector<double>& allowed);

// "Lap 1:42,3 and 7." -> "1:42.3", "7"
[[nodiscard]] std::vector<std::string> numbers_in_text(std::string_view text);

}
