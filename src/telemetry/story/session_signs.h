#pragma once
#include "base/clock.h"
#include "telemetry/frame/telemetry_data.h"

#include <optional>
#include <string>

namespace telemetry {

// Tells when a game has gone on to another session, or has begun the same one anew. A game that numbers its
// sessions is believed; of the others kind, track, lap and clock say it.
class SessionSigns {
public:
    // True with the first frame of the other session. Who watches sees the laps of other cars: they say
    // nothing.
    [[nodiscard]] bool step(const TelemetryData& frame, Instant now, bool is_watched);
    // The game was gone for a while: it may come back with the same session, or with another one.
    void reconnected();

private:
    void take_kind_and_track(const TelemetryData& frame);
    [[nodiscard]] bool is_another(const TelemetryData& frame) const;
    [[nodiscard]] bool has_begun_anew(const TelemetryData& frame, bool is_watched) const;

    std::optional<Instant> connected_at_;
    std::optional<std::uint64_t> number_;
    // Of the last frame that told it
    std::optional<std::uint8_t> type_;
    std::optional<std::int32_t> index_;
    std::string track_, layout_;
    std::optional<float> elapsed_ms_, left_ms_;
    std::uint8_t phase_ = 0;
    std::int32_t lap_ = 0;
    bool was_gone_ = false;  // and still settles: these are what was known before
};

}
