#pragma once
#include "ai_coach/answers/session_summary.h"
#include "ai_coach/questions/voice_command.h"
#include "base/clock.h"
#include "base/guarded.h"

#include <functional>

class Texts;
namespace database {
class Database;
}
namespace driving {
struct CoachingState;
struct LiveRows;
}
namespace settings {
struct Config;
}
namespace setups {
struct Findings;
}
namespace telemetry {
struct LastFrame;
struct TelemetryData;
}

namespace ai_coach {

// Where the facts lie. None of it belongs to the loop, so any thread may look.
struct FactSources {
    Guarded<database::Database>& reader;
    const driving::LiveRows& rows;
    const driving::CoachingState& coaching;
    const Snapshot<telemetry::LastFrame>& last_frame;
    const Snapshot<std::optional<setups::Findings>>& findings;
    std::function<std::shared_ptr<const settings::Config>()> settings;
    const Texts& texts;
    const Clock& clock;
    std::function<bool()> has_setup_to_load = {};  // of ours, in the game's garage
    // Of our setup for such a moment; none: no file of this session has any.
    std::function<std::optional<std::array<float, 4>>(const telemetry::TelemetryData&)> cold_pressures = {};
};

// None without a session, his own or a race that a team-mate has begun.
[[nodiscard]] Result<std::optional<SessionSummary>> gather_facts(const FactSources& from,
                                                                 const VoiceCommand& question);

}
