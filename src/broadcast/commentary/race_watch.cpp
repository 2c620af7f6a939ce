/*
 * Both classes compare a tick with what they kept from earlier ones: ResultWatch times the wait
 * since the flag, and TrackLimits remembers each car's lap and whether it counted.
 */
#include "broadcast/commentary/race_watch.h"

#include "telemetry/frame/session_codes.h"

#include <algorithm>

namespace commentary {

bool ResultWatch::step(const RaceFacts& facts) {
    constexpr std::int32_t usual_lap_ms = 120'000;
    const auto& finished = facts.memory.session.finish.finished();
    const std::vector<overlays::Car>& order = facts.is_race() ? finished : facts.field.cars;
    const bool has_flag =
        !order.empty() && (facts.is_race() || facts.phase >= telemetry::session_phase::over);
    // This comes before the game's own answer is returned, so that an old flag is forgotten there
    // too.
    if (!has_flag) flag_since_.reset();
    if (facts.result_is_final) return *facts.result_is_final;
    if (!has_flag) return false;
    if (!flag_since_) flag_since_ = facts.at;
    // Nobody needs more than a lap for that, and some never come home.
    const auto lap_ms = overlays::plausible(order.front().best_lap_time_ms).value_or(usual_lap_ms);
    const auto still_races = [](const overlays::Car& car) {
        return car.has_finished != true && car.drives();
    };
    // After a best lap of 80 s the wait ends at 120 s, without a plausible one at 180 s.
    return facts.at - *flag_since_ > std::chrono::milliseconds(lap_ms) * 3 / 2
           || std::ranges::none_of(facts.field.cars, still_races);
}

std::vector<std::uint16_t> TrackLimits::step(const RaceFacts& facts) {
    std::vector<std::uint16_t> cuts;
    for (const overlays::Car& car : facts.field.cars) {
        const auto index = car_index(car);
        if (!index || !car.lap_valid) continue;
        Lap& lap = laps_[*index];
        // A new entry starts as not valid, so a car's first sight is never a cut.
        if (lap.valid && !*car.lap_valid && lap.number == car.lap_number && car.is_on_track())
            cuts.push_back(*index);
        lap = {car.lap_number, *car.lap_valid};
    }
    return cuts;
}

}
