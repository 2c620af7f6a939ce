#pragma once
#include "ai_coach/answers/session_summary.h"

#include <cstdint>

class Texts;

namespace ai_coach {

// One word about the phase in which his passes differ most from the best.
[[nodiscard]] std::string corner_answer(std::uint64_t number,
                                        const std::optional<SessionSummary::Corner>& passes,
                                        const Texts& texts);

}
