#pragma once
#include "database/database.h"

namespace database {

extern const Sql history_tables;

// What a car did on a track in one condition, averaged over all its sessions. Whoever saves it has done the
// averaging. Fours are FL, FR, RL, RR; rates are events a lap.
struct SetupHistoryRecord {
    std::optional<std::int64_t> id;
    std::string car;  // in whatever form when it is saved, as the track
    std::string track;
    std::string condition_key;  // "practice_dry_dry": session type, weather, compound
    std::array<float, 4> avg_hot_pressure{}, avg_pressure_gain{};  // psi
    std::array<float, 4> avg_tire_temp{}, avg_brake_temp{};        // Celsius
    float lockup_rate_front = 0, lockup_rate_rear = 0;
    float tc_activation_rate = 0, abs_activation_rate = 0;
    float understeer_rate = 0, oversteer_rate = 0;
    // None: never measured
    std::optional<std::array<float, 3>> understeer_by_band, oversteer_by_band;  // low, mid, high speed
    std::optional<std::array<float, 3>> understeer_no_abs, oversteer_no_tc;     // overall, low, high speed
    float wheelspin_rate = 0;
    float avg_lateral_g = 0, avg_braking_g = 0;
    std::uint32_t total_laps = 0, total_sessions = 0;  // 0: the game tells so little that only fuel is kept
    std::int64_t last_updated = 0;
    float avg_corner_entry_speed = 0, avg_apex_speed = 0, avg_corner_exit_speed = 0, avg_min_corner_speed = 0;
    float avg_front_load_ratio = 0.5F;
    float avg_weight_transfer_variation = 0;
    float avg_overlap_time = 0, avg_overlap_events = 0;
    float avg_steering_correlation = 0;
    float avg_steering_smoothness = 50;
    float avg_steering_response_delay_ms = 0;
    std::uint32_t steering_response_delay_samples = 0;
    float avg_oscillation_front_mm_s2 = 0, avg_oscillation_rear_mm_s2 = 0;
    std::uint32_t oscillation_samples = 0;
    float peak_kerb_impact_severity = 0, avg_kerb_impact_severity = 0;
    std::uint32_t kerb_severity_samples = 0;
    std::optional<float> kerb_jolt_full_scale_ms2;
    std::optional<std::string> last_session_id;
    float avg_fuel_per_lap = 0, min_fuel_per_lap = 0, max_fuel_per_lap = 0;  // litres
    std::uint32_t fuel_consumption_samples = 0;
    std::optional<std::string> track_layout;
    bool aid_rates_debounced = false;
    std::uint32_t corner_speed_laps = 0, corner_speed_sessions = 0;  // behind the corner speeds; only read
};
constexpr auto description(Of<SetupHistoryRecord>) {
    using R = SetupHistoryRecord;
    return record("SetupHistoryRecord", field<&R::id>(), field<&R::car>(), field<&R::track>(),
                  field<&R::condition_key>(), field<&R::avg_hot_pressure>(), field<&R::avg_pressure_gain>(),
                  field<&R::avg_tire_temp>(), field<&R::avg_brake_temp>(), field<&R::lockup_rate_front>(),
                  field<&R::lockup_rate_rear>(), field<&R::tc_activation_rate>(),
                  field<&R::abs_activation_rate>(), field<&R::understeer_rate>(), field<&R::oversteer_rate>(),
                  field<&R::understeer_by_band>(), field<&R::oversteer_by_band>(),
                  field<&R::understeer_no_abs>(), field<&R::oversteer_no_tc>(), field<&R::wheelspin_rate>(),
                  field<&R::avg_lateral_g>(), field<&R::avg_braking_g>(), field<&R::total_laps>(),
                  field<&R::total_sessions>(), field<&R::last_updated>(), field<&R::avg_corner_entry_speed>(),
                  field<&R::avg_apex_speed>(), field<&R::avg_corner_exit_speed>(),
                  field<&R::avg_min_corner_speed>(), field<&R::avg_front_load_ratio>(),
                  field<&R::avg_weight_transfer_variation>(), field<&R::avg_overlap_time>(),
                  field<&R::avg_overlap_events>(), field<&R::avg_steering_correlation>(),
                  field<&R::avg_steering_smoothness>(), field<&R::avg_steering_response_delay_ms>(),
                  field<&R::steering_response_delay_samples>(), field<&R::avg_oscillation_front_mm_s2>(),
                  field<&R::avg_oscillation_rear_mm_s2>(), field<&R::oscillation_samples>(),
                  field<&R::peak_kerb_impact_severity>(), field<&R::avg_kerb_impact_severity>(),
                  field<&R::kerb_severity_samples>(), field<&R::kerb_jolt_full_scale_ms2>(),
                  field<&R::last_session_id>(), field<&R::avg_fuel_per_lap>(), field<&R::min_fuel_per_lap>(),
                  field<&R::max_fuel_per_lap>(), field<&R::fuel_consumption_samples>(),
                  field<&R::track_layout>(), field<&R::aid_rates_debounced>());
}

// Replaces the row of its car, track, condition and layout in the game of the handle's session. The new id.
Result<std::int64_t> save_setup_history(Database& db, SetupHistoryRecord history);

// In the current game. Rows without a game or a layout serve where there is no better one.
struct HistoryOf {
    CarName car;  // in whatever form, as the track
    TrackName track;
    std::optional<std::string> layout = {};  // none or empty: any
};
Result<std::optional<SetupHistoryRecord>> get_setup_history(Database& db, const HistoryOf& of,
                                                            std::string_view condition_key);
// All rows whose condition key ends so: "_dry_dry" finds those of every session type. Neither this nor the
// lists below have rows that only know the fuel.
Result<std::vector<SetupHistoryRecord>> get_setup_history_ending_in(Database& db, const HistoryOf& of,
                                                                    std::string_view suffix);

struct SetupHistorySummary {
    std::string car;
    std::string track;
    std::string condition_key;
    std::uint32_t total_laps = 0;
    std::string confidence_level;  // learning, preliminary or confident
    std::int64_t last_updated = 0;
};
constexpr auto description(Of<SetupHistorySummary>) {
    using R = SetupHistorySummary;
    return record("SetupHistorySummary", field<&R::car>(), field<&R::track>(), field<&R::condition_key>(),
                  field<&R::total_laps>(), field<&R::confidence_level>(), field<&R::last_updated>());
}
// The newest first; of this game, and those without one.
Result<std::vector<SetupHistorySummary>> list_setup_history_conditions(Database& db, const CarName& car,
                                                                       const TrackName& track,
                                                                       std::optional<std::string_view> game);

struct SetupHistoryCombo {
    std::string car;
    std::string track;
    std::int64_t total_laps = 0;
    std::int64_t last_updated = 0;
    std::optional<std::string> game;
};
constexpr auto description(Of<SetupHistoryCombo>) {
    using R = SetupHistoryCombo;
    return record("SetupHistoryCombo", field<&R::car>(), field<&R::track>(), field<&R::total_laps>(),
                  field<&R::last_updated>(), field<&R::game>());
}
// The most driven first.
Result<std::vector<SetupHistoryCombo>> list_setup_history_combos(Database& db);

struct HistoricalFuel {
    float litres_per_lap = 0;
    std::uint32_t samples = 0;  // laps
};
// Of this weather ("dry", "wet") where it has been driven, else of the other.
Result<std::optional<HistoricalFuel>> get_historical_fuel(Database& db, const HistoryOf& of,
                                                          std::optional<std::string_view> weather);
// What a lap of this length would take, by all tracks whose length is known.
Result<std::optional<HistoricalFuel>> get_historical_fuel_any_track(Database& db, const CarName& car,
                                                                    float lap_length_m,
                                                                    std::optional<std::string_view> weather);

}
