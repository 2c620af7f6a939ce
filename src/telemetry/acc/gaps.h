#pragma once
#include "telemetry/acc/car_list.h"
#include "telemetry/acc/reference_lap.h"
#include "telemetry/shared/gap_smoother.h"
#include "telemetry/shared/gap_tracker.h"
#include "telemetry/shared/now_and_then.h"

#include <vector>

namespace telemetry::acc {

// A car and its place among the others.
struct Runner {
    const SessionCar* car = nullptr;
    std::int32_t position = 0;  // counting from 1
    std::int32_t laps = 0;
    std::optional<std::int32_t> class_position, delta_to_leader_ms, gap_to_front_ms, laps_behind_leader;
};

// The cars in the order of their positions. Those that have left stand behind those that have taken their
// places.
struct Ranking {
    std::vector<Runner> runners;
    bool is_spread_out = false;  // over more than half a lap

    [[nodiscard]] const Runner* at(std::int32_t position) const;
    [[nodiscard]] const Runner* of(const SessionCar* car) const;
};
[[nodiscard]] Ranking official_order(const CarTable<SessionCar>& cars);
// By the distance driven
[[nodiscard]] Ranking acc_race_order(const CarTable<SessionCar>& cars);
// What it would be in that order
[[nodiscard]] std::int32_t place_on_the_road(const Runner& runner, const Ranking& ranking);

// Seconds, as seen from one car
struct PlayerGaps {
    std::optional<float> to_leader, ahead, behind;
    std::optional<float> unsmoothed_ahead, unsmoothed_behind;
};

struct Circumstances {
    bool is_race = false;
    std::string_view track;
    const broadcasting::RealtimeUpdate* session = nullptr;  // null when the game does not say
    std::optional<std::int32_t> field_best;                 // ms
    Instant now;
};

// Measures the gaps of a race in time and those of any other session by best laps.
class GapMeter {
public:
    // Fills in the gaps of all cars.
    PlayerGaps measure(Ranking& ranking, const SessionCar* player, const Circumstances& circumstances);
    void reset();

private:
    double seconds(const Circumstances& circumstances);
    PlayerGaps measure_race(Ranking& ranking, const Runner* player, const Circumstances& circumstances);
    PlayerGaps measure_best_laps(Ranking& ranking, const Runner* player, Instant now);
    PlayerGaps smoothed(const PlayerGaps& raw, bool car_ahead, bool car_behind, Instant now);

    double green_at_ = 0;  // s
    GapTracker tracker_;
    GapSmoother smoother_;
    ReferenceLap reference_lap_;
    NowAndThen explains_{std::chrono::seconds(10)};
};

}
