#pragma once
#include "ai_coach/answers/session_summary.h"
#include "ai_coach/questions/voice_command.h"

class Texts;

namespace ai_coach {

// What to say, in the coaching language. None for a free question, which takes the language model.
[[nodiscard]] std::optional<std::string> answer_from_facts(const VoiceCommand& question,
                                                           const std::optional<SessionSummary>& session,
                                                           const Texts& texts);

// For a free question that the language model has not answered, from what it is about. None: nothing that the
// facts tell.
[[nodiscard]] std::optional<std::string> answer_on_topic(const VoiceCommand& question,
                                                         const std::optional<SessionSummary>& session,
                                                         const Texts& texts);

}
