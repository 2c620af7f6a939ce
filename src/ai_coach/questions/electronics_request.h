#pragma once
#include "ai_coach/questions/voice_command.h"
#include "base/guarded.h"
#include "base/result.h"

#include <functional>

class Texts;
namespace coaching {
struct MessageQueue;
}
namespace database {
class Database;
}

namespace ai_coach {

// "More TC": filed for the next setup like a finding of the engineer's, and confirmed.
struct ElectronicsRequests {
    struct Moment {
        std::int64_t session = 0;
        std::optional<std::int32_t> lap;
        double now = 0;  // s, on the loop's clock
        bool is_wet = false;
    };

    Guarded<database::Database>& store;
    Guarded<coaching::MessageQueue>& queue;
    const Texts& texts;
    // None without a session: there is nothing to file a change under.
    std::function<std::optional<Moment>()> moment = {};

    // Answers the confirmation.
    [[nodiscard]] Result<std::string> file(AidStep step, const Moment& now) const;
    // The same, confirmed over the radio.
    void apply_voice_electronics(AidStep step, const Moment& now) const;
};

}
