#pragma once
#include "ai_coach/answers/free_question.h"
#include "ai_coach/answers/session_facts.h"

#include <functional>

namespace ai_coach {

// The road of a question. A free one may take minutes: not for a thread that others wait for.
struct Answers {
    using Tell = std::function<Result<>(const std::string& answer)>;

    FactSources sources;
    const FreeQuestions& free_questions;
    Tell speak;

    void process_voice_command(const VoiceCommand& question) const;  // aloud; a failure is only logged
    [[nodiscard]] Result<std::string> answer_in_writing(const VoiceCommand& question) const;

private:
    [[nodiscard]] Result<> answer(const VoiceCommand& question, const Tell& tell) const;
};

}
