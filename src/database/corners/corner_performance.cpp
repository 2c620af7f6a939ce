#include "database/corners/corner_performance.h"

#include "base/statistics.h"
#include "database/driving/car_models.h"
#include "database/driving/lap_rules.h"
#include "database/setups/snapshots.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace database {

constinit const Sql corner_performance_tables = R"sql(
CREATE TABLE IF NOT EXISTS corner_performance (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    track_name TEXT NOT NULL,         -- folded
    car_name TEXT NOT NULL,           -- as given
    corner_number INTEGER NOT NULL,   -- 0: parked, its section is not in the current file
    corner_name TEXT,
    section_count INTEGER,
    lap_id INTEGER,
    entry_speed REAL,
    apex_speed REAL,
    exit_speed REAL,
    brake_point_distance REAL,
    apex_distance REAL,
    gear_at_apex INTEGER NOT NULL DEFAULT 0,
    tc_activation_pct REAL,
    abs_activation_pct REAL,
    time_in_corner REAL,
    time_loss_vs_pb REAL,
    created_at INTEGER NOT NULL,
    front_load_ratio REAL NOT NULL DEFAULT 0,
    weight_transfer_variation REAL NOT NULL DEFAULT 0,
    slip_balance REAL NOT NULL DEFAULT 0,
    game TEXT,
    section_hash TEXT,
    corner_removed_at INTEGER,
    min_throttle REAL,
    peak_brake REAL,
    brake_seconds REAL,
    FOREIGN KEY (lap_id) REFERENCES laps(lap_id)
);
CREATE INDEX IF NOT EXISTS idx_corner_perf_lookup ON corner_performance(track_name, car_name, corner_number);
CREATE INDEX IF NOT EXISTS idx_corner_perf_recent
    ON corner_performance(track_name, car_name, corner_number, created_at DESC);
CREATE INDEX IF NOT EXISTS idx_corner_perf_lap ON corner_performance(lap_id);

-- What each version of a track's section file called its sections.
CREATE TABLE IF NOT EXISTS section_name_history (
    track_name TEXT NOT NULL,  -- folded
    section_hash TEXT NOT NULL,
    corner_number INTEGER NOT NULL,
    corner_name TEXT NOT NULL,
    recorded_at INTEGER NOT NULL,
    PRIMARY KEY (track_name, section_hash, corner_number)
);
)sql";

namespace {

// CornerPerformance
constexpr std::string_view columns = R"sql(
    cp.id, cp.track_name, cp.car_name, cp.corner_number, IFNULL(cp.corner_name, ''), cp.lap_id, cp.entry_speed,
    cp.apex_speed, cp.exit_speed, cp.brake_point_distance, IFNULL(cp.apex_distance, 0), cp.gear_at_apex,
    cp.tc_activation_pct, cp.abs_activation_pct, cp.time_in_corner, cp.time_loss_vs_pb, cp.created_at)sql";

// A measure that was no number has become NULL in old files.
constexpr std::string_view is_measured = R"sql((cp.entry_speed + cp.apex_speed + cp.exit_speed
    + cp.brake_point_distance + cp.abs_activation_pct + cp.time_in_corner + cp.time_loss_vs_pb) IS NOT NULL)sql";

// A row names the car as the game did, with its race number. Whoever has the name from a session, where it
// stands without, means it under all numbers.
constexpr std::string_view is_of_the_car = R"sql((cp.car_name IN (SELECT value FROM json_each(?4))
    OR IFNULL(l.car_name, (SELECT s.car_name FROM sessions s WHERE s.session_id = l.session_id))
        IN (SELECT value FROM json_each(?4))))sql";

// Nothing speaks against the lap, which may still be running.
constexpr std::string_view lap_counts =
    "(IFNULL(l.is_valid, 1) = 1 AND IFNULL(l.excluded_from_coaching, 0) = 0)";

bool is_finite(const CornerPerformance& corner, const CornerMeasures& measures) {
    return std::ranges::all_of(
        std::array{corner.entry_speed, corner.exit_speed, corner.brake_point_distance,
                   corner.abs_activation_pct, corner.time_in_corner, corner.time_loss_vs_pb,
                   measures.front_load_ratio, measures.weight_transfer_variation, measures.slip_balance},
        [](float value) { return std::isfinite(value); });
}

std::optional<std::string_view> unless_empty(const std::string& text) {
    return text.empty() ? std::nullopt : std::optional<std::string_view>(text);
}

CornerPass middle_of(std::span<const CornerPass> passes) {
    const auto middle = [&](float CornerPass::*figure) {
        std::vector<double> values;
        for (const CornerPass& pass : passes) values.push_back(pass.*figure);
        return static_cast<float>(*median(std::move(values)));
    };
    return {middle(&CornerPass::entry_speed), middle(&CornerPass::apex_speed),
            middle(&CornerPass::exit_speed), middle(&CornerPass::time_in_corner),
            middle(&CornerPass::brake_point)};
}

}

Result<std::optional<std::int64_t>> insert_corner_performance(Database& db, const CornerPerformance& corner,
                                                              const CornerMeasures& measures) {
    if (!(std::isfinite(corner.apex_speed) && corner.apex_speed >= 5)) {
        log.info("[CORNER] Rejecting corner {} record: apex {:.2f} km/h is not a driven corner",
                 corner.corner_number, corner.apex_speed);
        return std::nullopt;
    }
    if (!is_finite(corner, measures)) {
        log.info("[CORNER] Rejecting corner {} record: a measure is not a number", corner.corner_number);
        return std::nullopt;
    }
    if (corner.lap_id
        && !TRY(db.row<bool>("SELECT EXISTS (SELECT 1 FROM laps WHERE lap_id = ?1)", *corner.lap_id))) {
        log.info("[CORNER] Rejecting corner {} record: its lap was deleted", corner.corner_number);
        return std::nullopt;
    }
    return TRY(db.insert(
        R"sql(
        INSERT INTO corner_performance (track_name, car_name, corner_number, corner_name, lap_id, entry_speed,
            apex_speed, exit_speed, brake_point_distance, apex_distance, gear_at_apex, tc_activation_pct,
            abs_activation_pct, time_in_corner, time_loss_vs_pb, created_at, front_load_ratio,
            weight_transfer_variation, slip_balance, section_count, section_hash, game)
        VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13, ?14, ?15, ?16, ?17, ?18, ?19, ?20, ?21,
            ?22))sql",
        TrackName{corner.track_name}.folded(), corner.car_name, corner.corner_number,
        unless_empty(corner.corner_name), corner.lap_id, corner.entry_speed, corner.apex_speed,
        corner.exit_speed, corner.brake_point_distance, corner.apex_distance, corner.gear_at_apex,
        corner.tc_activation_pct, corner.abs_activation_pct, corner.time_in_corner, corner.time_loss_vs_pb,
        corner.created_at, measures.front_load_ratio, measures.weight_transfer_variation,
        measures.slip_balance, measures.section_count, measures.section_hash, db.session_game));
}

Result<std::vector<CornerPerformance>> get_session_corner_performance(Database& db, std::int64_t session_id) {
    return db.rows<CornerPerformance>(
        {"SELECT", columns, "FROM", corner_performance_with_laps,
         "WHERE l.session_id = ?1 AND cp.corner_number > 0 AND l.visited_pit_lane = 0 AND", corner_is_current,
         "AND", is_measured, "ORDER BY cp.lap_id, cp.corner_number"},
        session_id);
}

Result<std::vector<CornerSpeedSummary>> get_corner_speed_summary(Database& db, const TrackName& track,
                                                                 const CarName& car,
                                                                 std::optional<std::string_view> game,
                                                                 std::optional<std::string_view> layout) {
    return db.rows<CornerSpeedSummary>(
        {"WITH passes AS (SELECT cp.*, l.session_id AS session,", is_wet_lap, "AS is_wet FROM",
         corner_performance_with_laps, "WHERE cp.track_name = ?1 AND", is_of_the_car, "AND",
         corner_is_current, "AND (?3 IS NULL OR cp.game IS NULL OR cp.game = ?3) AND cp.corner_number > 0",
         "AND cp.entry_speed IS NOT NULL AND cp.apex_speed IS NOT NULL AND", lap_counts,
         // The averages are those of the last ten sessions: where he was slow months ago says nothing of
         // today
         R"sql(AND IFNULL(l.visited_pit_lane, 0) = 0 AND (?2 IS NULL OR IFNULL(l.track_layout, '') = ?2)),
        alike AS (SELECT *, DENSE_RANK() OVER (ORDER BY session DESC) <= 10 AS recent FROM passes
            WHERE is_wet = (SELECT MIN(is_wet) FROM passes))
        SELECT corner_number, IFNULL(AVG(entry_speed) FILTER (WHERE recent), AVG(entry_speed)), MAX(entry_speed),
            IFNULL(AVG(apex_speed) FILTER (WHERE recent), AVG(apex_speed)), MAX(apex_speed),
            COALESCE(AVG(exit_speed) FILTER (WHERE recent), AVG(exit_speed), 0), IFNULL(MAX(exit_speed), 0),
            COUNT(*) FROM alike GROUP BY corner_number ORDER BY corner_number)sql"},
        track.folded(), layout, game, TRY(names_of_car(db, car.text)));
}

Result<std::vector<CornerTechnique>> get_corner_technique_history(Database& db, const TrackName& track,
                                                                  const std::optional<std::string>& layout,
                                                                  const CarName& car, std::int64_t since,
                                                                  std::int64_t limit) {
    return db.rows<CornerTechnique>(
        {"SELECT cp.corner_number, cp.time_loss_vs_pb, cp.tc_activation_pct, cp.abs_activation_pct,",
         "cp.front_load_ratio, cp.weight_transfer_variation, cp.slip_balance FROM",
         corner_performance_with_laps, "WHERE cp.track_name = ?1 AND", lap_has_the_layout,
         "AND (cp.game IS NULL OR cp.game = ?3) AND cp.car_name", in_list_4, "AND", corner_is_current,
         "AND cp.corner_number > 0 AND IFNULL(l.excluded_from_coaching, 0) = 0",
         "AND cp.time_loss_vs_pb IS NOT NULL AND cp.abs_activation_pct IS NOT NULL",
         "AND IFNULL(l.session_id, 0) NOT IN", sessions_on_another_setup,
         "AND cp.created_at >= ?5 ORDER BY cp.created_at DESC LIMIT ?6"},
        track.folded(), layout.value_or(""), db.last_game(), TRY(names_of_car(db, car.text)), since, limit);
}

Result<std::vector<ApexGear>> get_apex_gear_samples(Database& db, const CarName& car, std::int64_t limit) {
    return db.rows<ApexGear>(
        {"SELECT apex_speed, gear_at_apex FROM corner_performance WHERE car_name", in_list_1,
         "AND gear_at_apex > 0 AND apex_speed > 0 AND (game IS NULL OR game = ?2)",
         "ORDER BY created_at DESC LIMIT ?3"},
        TRY(names_of_car(db, car.text)), db.last_game(), limit);
}

Result<std::optional<std::uint8_t>> get_preferred_apex_gear(Database& db, const DrivenCorner& corner) {
    constexpr std::size_t least = 3, most = 12;
    const auto gears = TRY(db.rows<std::uint8_t>(
        {"SELECT cp.gear_at_apex FROM", corner_performance_with_laps, "WHERE cp.track_name = ?1 AND",
         lap_has_the_layout, "AND (cp.game IS NULL OR cp.game = ?3) AND cp.car_name", in_list_4,
         "AND cp.corner_number = ?5 AND", corner_is_current, "ORDER BY cp.created_at DESC LIMIT ?6"},
        corner.track.folded(), corner.layout.value_or(""), db.last_game(),
        TRY(names_of_car(db, corner.car.text)), corner.number, at_most(most)));
    if (gears.size() < least) return std::nullopt;
    return std::ranges::min(
        gears, {}, [&](std::uint8_t gear) { return std::pair(-std::ranges::count(gears, gear), gear); });
}

Result<std::optional<CornerComparison>> get_corner_comparison(Database& db, const DrivenCorner& corner,
                                                              std::int64_t passes, std::optional<bool> wet) {
    constexpr std::size_t lately = 5;
    const auto recent = TRY(db.rows<CornerPass>(
        {"SELECT cp.entry_speed, cp.apex_speed, cp.exit_speed, cp.time_in_corner, "
         "IFNULL(cp.brake_point_distance, 0) + 0.0 AS brake_point FROM",
         corner_performance_with_laps, "WHERE cp.track_name = ?1 AND", lap_has_the_layout,
         "AND (cp.game IS NULL OR cp.game = ?3) AND", is_of_the_car, "AND cp.corner_number = ?5 AND",
         corner_is_current,
         "AND cp.time_in_corner > 0 AND cp.entry_speed > 0 AND cp.apex_speed > 0 AND cp.exit_speed > 0 AND",
         lap_counts, "AND (?7 IS NULL OR", has_unknown_weather, "OR", is_wet_lap,
         "= ?7)",  // the running lap has none yet
         "ORDER BY cp.created_at DESC, cp.id DESC LIMIT ?6"},
        corner.track.folded(), corner.layout.value_or(""), db.last_game(),
        TRY(names_of_car(db, corner.car.text)), corner.number, at_most(passes), wet));
    if (recent.size() < 2) return std::nullopt;
    const CornerPass latest = recent.front(),
                     best = std::ranges::min(recent, {}, &CornerPass::time_in_corner);
    return CornerComparison{.latest = latest,
                            .best = best,
                            .usual = middle_of(std::span(recent).first(std::min(recent.size(), lately))),
                            .time_lost = latest.time_in_corner - best.time_in_corner,
                            .corner_number = static_cast<std::uint8_t>(corner.number)};
}

}
