#pragma once
#include "ai_coach/answers/session_summary.h"
#include "ai_coach/questions/voice_command.h"

class Texts;

namespace ai_coach {

// What to say, in the coaching language. None for a free question, which takes the language model.
[[nodiscard]] std::optional<std::string> answer_from_facts(const VoiceCommand& question,
                                                           const std::optional<SessionSummary>& session,
                                                           const Texts& texts);

// His place and the gaps, for a free question about them that the language model has not answered. None: it
// asks for something else, or nobody races.
[[nodiscard]] std::optional<std::string> answer_on_place(const VoiceCommand& question,
                                                         const std::optional<SessionSummary>& session,
                                                         const Texts& texts);

}
