#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace driving {

// Tells when the game has moved on to another session, so that its laps get a session of their own in the
// store.
struct SessionFork {
    // `track_key`: of its identity; empty while the game names no track.
    [[nodiscard]] bool is_new(const telemetry::TelemetryData& frame, std::string_view track_key) const {
        const bool other_type = type && frame.session.session_type && type != frame.session.session_type;
        const bool lap_went_back = lap >= 1 && frame.lap_number < lap;
        const bool other_track = !track.empty() && !track_key.empty() && track != track_key;
        return other_type || lap_went_back || other_track;
    }
    void remember(const telemetry::TelemetryData& frame, std::string_view track_key) {
        if (frame.session.session_type) type = frame.session.session_type;
        if (!track_key.empty()) track = track_key;
        lap = frame.lap_number;
    }

    std::optional<std::uint8_t> type;
    std::int32_t lap = 0;
    std::string track;
};

}
