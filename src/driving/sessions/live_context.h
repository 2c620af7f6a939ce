#pragma once
#include "names/games.h"
#include "names/track_identity.h"
#include "telemetry/frame/telemetry_data.h"

#include <optional>
#include <string>
#include <string_view>

namespace driving {

// While a game loads, it has words of its own for the two.
[[nodiscard]] bool is_known_car(std::string_view name);
[[nodiscard]] bool is_known_track(std::string_view name);

// The track, layout, car and game that everything remembered belongs to.
struct LiveContext {
    // True: it is another one, and what was remembered is of no use any more.
    bool step(const telemetry::TelemetryData& frame, names::GameKind game);

    std::string track_name;  // as the game has it; empty until it names one
    std::optional<std::string> layout;
    std::string car;
    names::GameKind game = names::GameKind::ACC;
    names::TrackIdentity track = names::resolve_track_alias("Unknown");
};

}
