#pragma once
#include "driving/readings/tyre_wear.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/reminders.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>

namespace driving {

struct DrivingSnapshot;

enum class Compound : std::uint8_t { soft, medium, hard, intermediate, wet, unknown };
[[nodiscard]] Compound compound_of(const telemetry::TelemetryData& frame);
// For the road: slicks in the wet, or rain tyres in the dry. He is being called in for others.
[[nodiscard]] bool has_wrong_tyres(const telemetry::TelemetryData& frame);

// Follows the stints of a race: how long the tyres will last, and whether they suit the track.
struct TyreCompound {
    void judge(const Tick& tick, Lines& lines);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;

private:
    using Line = std::optional<Remark>;
    void follow_stint(const Tick& tick);
    void begin_stint(const telemetry::TelemetryData& frame, Compound compound);
    [[nodiscard]] std::optional<int> laps_left(const telemetry::TelemetryData& frame) const;
    [[nodiscard]] bool last_to_the_end(const Tick& tick) const;
    [[nodiscard]] Line about_wear(const Tick& tick) const;
    [[nodiscard]] bool must_have_dried(const Tick& tick) const;
    void follow_rain(const Tick& tick);
    [[nodiscard]] Line about_weather(const Tick& tick) const;
    [[nodiscard]] Line about_stop(const Tick& tick) const;
    [[nodiscard]] Line about_track_temperature(const Tick& tick) const;
    Line about_stint(const Tick& tick);

    Compound compound_ = Compound::unknown;
    std::int32_t start_lap_ = 0, last_lap_ = 0, laps_ = 0, last_age_ = -1, last_set_ = -1;
    std::optional<float> last_wear_;  // per cent, on average; none: not told
    TyreWear wear_;
    bool told_wear_ = false, told_stop_ = false;  // in this stint
    Reminders mismatch_;                          // of these tyres and the weather
    bool told_light_rain_ = false;
    std::optional<double> rain_since_, heavy_rain_since_;  // s
    std::optional<double> rain_over_since_;                // s; none before it has rained
    bool told_drying_ = false;                             // in this stint
    std::int32_t told_stint_lap_ = 0;
    Cooldown line_{30};
};

}
