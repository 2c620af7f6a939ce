#pragma once
#include "database/database.h"

namespace database {

extern const Sql corner_performance_tables;

// How one corner was driven on one lap. Speeds are km/h, distances metres along the lap, shares percent.
struct CornerPerformance {
    std::optional<std::int64_t> id;
    std::string track_name;
    std::string car_name;
    std::uint8_t corner_number = 0;
    std::string corner_name;
    std::optional<std::int64_t> lap_id;
    float entry_speed = 0;
    float apex_speed = 0;
    float exit_speed = 0;
    float brake_point_distance = 0;
    float apex_distance = 0;
    std::uint8_t gear_at_apex = 0;
    std::optional<float> tc_activation_pct;
    float abs_activation_pct = 0;
    float time_in_corner = 0;
    float time_loss_vs_pb = 0;  // seconds
    std::int64_t created_at = 0;
};
constexpr auto description(Of<CornerPerformance>) {
    using C = CornerPerformance;
    return record("CornerPerformance", field<&C::id>(), field<&C::track_name>(), field<&C::car_name>(),
                  field<&C::corner_number>(), field<&C::corner_name>(), field<&C::lap_id>(),
                  field<&C::entry_speed>(), field<&C::apex_speed>(), field<&C::exit_speed>(),
                  field<&C::brake_point_distance>(), field<&C::apex_distance>(), field<&C::gear_at_apex>(),
                  field<&C::tc_activation_pct>(), field<&C::abs_activation_pct>(),
                  field<&C::time_in_corner>(), field<&C::time_loss_vs_pb>(), field<&C::created_at>());
}

// What the lap's end knows beside it.
struct CornerMeasures {
    float front_load_ratio = 0;
    float weight_transfer_variation = 0;
    float slip_balance = 0;
    // Of the section data that the corner's number comes from
    std::optional<std::uint8_t> section_count;
    std::optional<std::string> section_hash;
};
// The new row's id; none when it was no driven corner.
Result<std::optional<std::int64_t>> insert_corner_performance(Database& db, const CornerPerformance& corner,
                                                              const CornerMeasures& measures);

// ---- reading: only what was recorded at the corners as they are numbered now -----------------------------

// In the order of the laps
Result<std::vector<CornerPerformance>> get_session_corner_performance(Database& db, std::int64_t session_id);

struct CornerSpeedSummary {
    std::int32_t corner_number = 0;
    double avg_entry_speed = 0;
    double best_entry_speed = 0;
    double avg_apex_speed = 0;
    double best_apex_speed = 0;
    double avg_exit_speed = 0;
    double best_exit_speed = 0;
    std::int32_t sample_count = 0;
};
constexpr auto description(Of<CornerSpeedSummary>) {
    using C = CornerSpeedSummary;
    return record("CornerSpeedSummary", field<&C::corner_number>(), field<&C::avg_entry_speed>(),
                  field<&C::best_entry_speed>(), field<&C::avg_apex_speed>(), field<&C::best_apex_speed>(),
                  field<&C::avg_exit_speed>(), field<&C::best_exit_speed>(), field<&C::sample_count>());
}
// Of laps that count, and in the dry, unless he has only driven in the wet.
Result<std::vector<CornerSpeedSummary>> get_corner_speed_summary(Database& db, const TrackName& track,
                                                                 const CarName& car,
                                                                 std::optional<std::string_view> game,
                                                                 std::optional<std::string_view> layout = {});

struct CornerTechnique {
    std::uint8_t corner_number = 0;
    float time_loss_vs_pb = 0;
    std::optional<float> tc_activation_pct;
    float abs_activation_pct = 0;
    float front_load_ratio = 0;
    float weight_transfer_variation = 0;
    float slip_balance = 0;
};
constexpr auto description(Of<CornerTechnique>) {
    using C = CornerTechnique;
    return record("CornerTechnique", field<&C::corner_number>(), field<&C::time_loss_vs_pb>(),
                  field<&C::tc_activation_pct>(), field<&C::abs_activation_pct>(),
                  field<&C::front_load_ratio>(), field<&C::weight_transfer_variation>(),
                  field<&C::slip_balance>());
}
// The newest first, none from before `since`.
Result<std::vector<CornerTechnique>> get_corner_technique_history(Database& db, const TrackName& track,
                                                                  const std::optional<std::string>& layout,
                                                                  const CarName& car, std::int64_t since,
                                                                  std::int64_t limit);

// What gear the car was in at which speed: at every track, whatever its corners are called.
struct ApexGear {
    double apex_speed = 0;
    std::uint8_t gear = 0;
};
constexpr auto description(Of<ApexGear>) {
    return record("ApexGear", field<&ApexGear::apex_speed>(), field<&ApexGear::gear>());
}
Result<std::vector<ApexGear>> get_apex_gear_samples(Database& db, const CarName& car, std::int64_t limit);

// A corner of one layout: another one may have another corner under its number.
struct DrivenCorner {
    TrackName track;
    std::optional<std::string> layout;
    CarName car;
    std::int32_t number = 0;
};
// The gear that the driver took most often in his last passes, the lower one of two; none with too few.
Result<std::optional<std::uint8_t>> get_preferred_apex_gear(Database& db, const DrivenCorner& corner);

struct CornerPass {
    float entry_speed = 0, apex_speed = 0, exit_speed = 0;
    float time_in_corner = 0;
    float brake_point = 0;  // m of the lap; 0: he did not brake
};
constexpr auto description(Of<CornerPass>) {
    using R = CornerPass;
    return record("CornerPass", field<&R::entry_speed>(), field<&R::apex_speed>(), field<&R::exit_speed>(),
                  field<&R::time_in_corner>(), field<&R::brake_point>());
}
// The last pass through a corner on a lap that counts, against the quickest of the last `passes`; with `wet`
// only of those in such weather.
struct CornerComparison {
    CornerPass latest, best;
    CornerPass usual;  // how he takes it by now: a single pass may be far off to either side
    float time_lost = 0;
    std::uint8_t corner_number = 0;
};
// None with fewer than two passes.
Result<std::optional<CornerComparison>> get_corner_comparison(Database& db, const DrivenCorner& corner,
                                                              std::int64_t passes,
                                                              std::optional<bool> wet = {});

// ---- for queries of other stores -------------------------------------------------------------------------

// The table with the laps of its rows; the conditions below count on these names.
inline constexpr std::string_view corner_performance_with_laps =
    "corner_performance cp LEFT JOIN laps l ON l.lap_id = cp.lap_id";
// That the row's corner still has its number: it was not removed, and the row is younger than the first list
// that was learned for its track.
inline constexpr std::string_view corner_is_current = R"sql((cp.corner_removed_at IS NULL AND NOT EXISTS (
    SELECT 1 FROM learned_corner_epochs e
    WHERE e.track_name = cp.track_name AND (e.game = '' OR cp.game IS NULL OR e.game = cp.game)
        AND (l.lap_id IS NULL OR e.layout = IFNULL(l.track_layout, '')) AND e.first_learned_at >= cp.created_at)))sql";
// That the lap was driven on layout ?2 of track ?1 in game ?3. A row without a lap counts where that is the
// only layout with learned corners.
inline constexpr std::string_view lap_has_the_layout = R"sql((CASE WHEN l.lap_id IS NULL
    THEN NOT EXISTS (SELECT 1 FROM learned_corners c WHERE c.track_name = ?1 AND c.game = ?3 AND c.layout <> ?2)
    ELSE IFNULL(l.track_layout, '') = ?2 END))sql";

}
