#pragma once
#include "telemetry/forza/track_ordinals.h"
#include "telemetry/frame/telemetry_data.h"
#include "telemetry/shared/fields.h"

namespace telemetry::forza {

// Finds out where laps begin and how long they are, since the game counts only the metres of the whole drive.
class Laps {
public:
    void follow(Fields datagram);
    [[nodiscard]] float distance(Fields datagram) const;  // m into the lap
    [[nodiscard]] const TrackName& track() const { return track_->name; }

private:
    struct Track {
        std::int32_t ordinal;
        TrackName name;
    };
    std::optional<std::int32_t> lap_;
    float began_at_ = 0;  // m of the whole drive
    bool beginning_seen_ = false;
    std::optional<Track> track_;  // one and the same through a session
};

[[nodiscard]] TelemetryData car_frame(Fields datagram, const Laps& laps);

}
