#pragma once
#include "ai_coach/answers/session_summary.h"
#include "ai_coach/questions/voice_command.h"

#include <cstdint>
#include <span>

class Texts;
namespace coaching {
struct Segment;
}

namespace ai_coach {

// The coach calls corners by their names, and so may he: "How is Les Combes?" becomes a question about
// turn 5.
[[nodiscard]] VoiceCommand with_number_of_corner(const VoiceCommand& question,
                                                 std::span<const coaching::Segment> corners,
                                                 const Texts& texts);

// "What am I doing wrong at La Source?", in a game that only numbers its corners: which one he means is not
// known, and an answer on another would mislead him.
[[nodiscard]] bool asks_by_name_not_on_list(const VoiceCommand& question,
                                            std::span<const coaching::Segment> corners, const Texts& texts);

// One word about the phase in which his passes differ most from the best.
[[nodiscard]] std::string corner_answer(std::uint64_t number,
                                        const std::optional<SessionSummary::Corner>& passes,
                                        const Texts& texts);

}
