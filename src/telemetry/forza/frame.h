#pragma once
#include "telemetry/forza/track_ordinals.h"
#include "telemetry/frame/telemetry_data.h"
#include "telemetry/shared/fields.h"

namespace telemetry::forza {

// Finds out where laps begin and how long they are, since the game counts only the metres of the whole drive.
class Laps {
public:
    void follow(Fields datagram);
    [[nodiscard]] bool is_another_race(Fields datagram) const;  // or the same from its beginning
    // m into the lap. None in the lap in which the program joined the race.
    [[nodiscard]] std::optional<float> distance(Fields datagram) const;
    [[nodiscard]] const TrackName& track() const { return track_->name; }
    [[nodiscard]] std::uint64_t race() const { return race_; }  // counts those that began
    [[nodiscard]] std::uint32_t rewinds() const { return rewinds_; }
    [[nodiscard]] bool has_only_led() const { return has_only_led_; }  // ... this one

private:
    struct Track {
        std::int32_t ordinal;
        TrackName name;
    };
    void begin_lap(Fields datagram);

    std::optional<std::int32_t> lap_;
    float race_time_ = 0;  // s
    std::uint64_t race_ = 0;
    std::uint32_t rewinds_ = 0;
    bool has_only_led_ = true;
    std::optional<float> began_at_;  // m of the whole drive; none: nobody saw it
    bool began_at_line_ = false;     // and not on the grid
    std::optional<Track> track_;     // one and the same through a session
};

// The game does not tell of its pits. A car that stands there gets fuel or tires, and one that comes home
// crosses the line much slower than before.
class PitStop {
public:
    void follow(Fields datagram);
    [[nodiscard]] bool is_in_box() const { return is_in_lane_ && stands_; }
    [[nodiscard]] bool is_in_lane() const { return is_in_lane_; }

private:
    struct Seen {
        float race_time, fuel, wear;  // s, and fractions
    };
    [[nodiscard]] bool comes_home(Fields datagram);

    std::optional<Seen> before_;
    std::optional<std::int32_t> lap_;
    float fastest_at_line_ = 0;  // m/s
    bool is_in_lane_ = false, stands_ = false;
};

[[nodiscard]] TelemetryData car_frame(Fields datagram, const Laps& laps, const PitStop& stop = {});

}
