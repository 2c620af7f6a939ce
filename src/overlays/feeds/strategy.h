#pragma once
#include "overlays/feeds/moment.h"

#include <deque>
#include <map>

// Fuel, stints and stops. The figures are those that the coach speaks.
namespace overlays {

struct FuelData {
    std::optional<float> litres;  // none: the game tells only a share of the tank
    std::optional<float> share;   // that one, until it is known how many laps it lasts
    float per_lap = 0;
    std::string source;  // of per_lap
    float laps_left = 0;
    bool by_energy = false;             // which ends before the fuel
    std::optional<float> needed;        // to the end of the race
    std::optional<float> laps_short;    // of it, where the game tells no litres
    std::optional<float> stints_short;  // of it, in full tanks or loads of energy
    bool is_enough = false;             // ... to which it lasts
};
constexpr auto description(Of<FuelData>) {
    using R = FuelData;
    return record("FuelData", field<&R::litres>(), field<&R::share>(), field<&R::per_lap>(),
                  field<&R::source>(), field<&R::laps_left>(), field<&R::by_energy>(), field<&R::needed>(),
                  field<&R::laps_short>(), field<&R::stints_short>(), field<&R::is_enough>());
}

struct PitStrategyData {
    std::string feasibility;
    float litres_short = 0, save_per_lap = 0;
    bool asks_to_save = false;  // else the fuel lasts, though a little of the reserve may be missing
    bool splash = false;
    std::uint32_t stop_kind = 0;  // driving::FuelStopPlan::Kind
    std::int32_t stop_lap = 0;
    float litres_to_add = 0;
    std::optional<float> energy_to_set;  // 0 to 1, in place of the litres, which follow it
    std::optional<std::int32_t> window_open_s, window_close_s;  // from now; below 0: that long ago
    std::optional<std::int32_t> stops_missing;
};
constexpr auto description(Of<PitStrategyData>) {
    using R = PitStrategyData;
    return record("PitStrategyData", field<&R::feasibility>(), field<&R::litres_short>(),
                  field<&R::save_per_lap>(), field<&R::asks_to_save>(), field<&R::splash>(),
                  field<&R::stop_kind>(), field<&R::stop_lap>(), field<&R::litres_to_add>(),
                  field<&R::energy_to_set>(), field<&R::window_open_s>(), field<&R::window_close_s>(),
                  field<&R::stops_missing>());
}

struct StintData {
    std::optional<std::int32_t> stint_left_ms, total_left_ms;
    std::int32_t tyre_age_laps = 0;
    std::optional<std::int32_t> laps;  // none: the program came in the middle of the stint
    bool is_last = false;              // the race ends before its time is up
};
constexpr auto description(Of<StintData>) {
    using R = StintData;
    return record("StintData", field<&R::stint_left_ms>(), field<&R::total_left_ms>(),
                  field<&R::tyre_age_laps>(), field<&R::laps>(), field<&R::is_last>());
}

struct PitStopRow {
    std::int32_t id = 0;
    std::string name;
    std::optional<std::string> car_number;
    std::int32_t lap = 0;
    std::optional<std::int32_t> lane_ms;
};
constexpr auto description(Of<PitStopRow>) {
    using R = PitStopRow;
    return record("PitStopRow", field<&R::id>(), field<&R::name>(), field<&R::car_number>(), field<&R::lap>(),
                  field<&R::lane_ms>());
}

struct PitTrackerData {
    std::vector<PitStopRow> recent, predicted;
    std::optional<bool> window_open;
    std::optional<std::int32_t> window_left_ms;  // until it closes, or opens
};
constexpr auto description(Of<PitTrackerData>) {
    using R = PitTrackerData;
    return record("PitTrackerData", field<&R::recent>(), field<&R::predicted>(), field<&R::window_open>(),
                  field<&R::window_left_ms>());
}

[[nodiscard]] std::optional<float> displayed_fuel(const telemetry::TelemetryData& frame);
[[nodiscard]] std::optional<FuelData> fuel(const Moment& now);
[[nodiscard]] std::optional<PitStrategyData> pit_strategy(const Moment& now);

// Times every car's way through the pit lane.
class PitStops {
public:
    void step(const Moment& now);
    [[nodiscard]] std::optional<PitTrackerData> pit_tracker(const Moment& now) const;
    [[nodiscard]] std::optional<StintData> stint(const Moment& now) const;

private:
    struct Stints {
        bool was_on_track = false, has_stopped = false, has_used_window = false;
        std::uint8_t stops_before_window = 0;
        std::optional<Instant> in_lane_since;
        std::int32_t first_lap = 1;  // of this stint
    };
    bool follow_wear(const telemetry::TelemetryData& frame);
    [[nodiscard]] bool is_expected(const Car& car, bool window_open, std::optional<double> usual_laps) const;

    std::map<std::int32_t, Stints> cars_;
    std::deque<PitStopRow> recent_;  // newest first
    std::vector<double> stint_laps_;
    std::optional<std::int32_t> own_first_lap_, first_lap_before_stop_;
    bool own_stop_ = false;  // until he has left the pit lane
    float last_wear_ = 0;
};

}
