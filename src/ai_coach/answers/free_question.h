#pragma once
#include "ai_coach/answers/session_summary.h"
#include "base/result.h"

#include <chrono>

class BlockingPool;
class Texts;

namespace ai_coach {

class CoachModel;

struct Reply {
    std::string text;
    bool is_the_models = false;  // else a line of ours
};

// Any question that is no quick one goes to the language model.
struct FreeQuestions {
    CoachModel& model;
    const Texts& texts;
    BlockingPool& pool;
    std::chrono::milliseconds time_limit = std::chrono::seconds(90);

    // What to say: the model's reply, or a line of ours when that is late, empty or names a figure that the
    // session does not hold. Loads the model if need be; an error means that nothing is said. It waits long.
    [[nodiscard]] Result<Reply> ask_language_model(const std::string& question,
                                                   const std::optional<SessionSummary>& session) const;
};

}
