#include "driving/reference/read_references.h"

#include "base/log.h"
#include "database/driving/lap_rules.h"
#include "database/driving/lap_samples.h"
#include "database/driving/reference_laps.h"
#include "database/driving/sessions_and_laps.h"
#include "database/setups/history.h"
#include "driving/corners/detection.h"
#include "telemetry/reader/possible.h"

#include <algorithm>
#include <utility>

namespace driving {

using coaching::ReferenceTrace;
using database::Database;
using database::LapData;
using database::PersonalBest;

namespace {

constexpr std::int64_t fewest_samples = 10;

void read_bests(References& references, const ReferencesFor& driven, Database& db) {
    database::BestOf wanted{.track = {driven.track},
                            .car = {driven.car},
                            .wet = driven.wet,
                            .layout = database::Layout{driven.layout}};
    references.best = get_personal_best(db, wanted).value_or(std::nullopt);
    wanted.session_type = driven.session_type;
    references.best_of_type =
        wanted.session_type ? get_personal_best(db, wanted).value_or(std::nullopt) : std::nullopt;
}

// Goes through all laps ever driven here, so only once a session.
void read_stops(References& references, const ReferencesFor& driven, Database& db) {
    if (std::exchange(references.stops_are_read, true)) return;
    const database::TrackName track{driven.track};
    const database::CarName car{database::CarName{driven.car}.display_name()};
    references.pit_loss = estimate_pit_lane_loss(db, track, car, db.last_game()).value_or(std::nullopt);
    references.fresh_tyres = estimate_fresh_tyre_gain(db, track, car).value_or(std::nullopt);
    references.stops_before_restart =
        get_stops_before_restart(db, driven.session, driven.lap).value_or(std::nullopt);
}

void read_consumption(References& references, const ReferencesFor& driven, Database& db) {
    const std::string_view weather = driven.wet ? "wet" : "dry";
    auto stored = get_historical_fuel(db, {{driven.car}, {driven.track}, driven.layout}, weather)
                      .value_or(std::nullopt);
    const bool is_of_this_track = stored && stored->samples >= 2;
    if (!is_of_this_track)
        stored = driven.lap_length_m
                     ? get_historical_fuel_any_track(db, {driven.car}, *driven.lap_length_m, weather)
                           .value_or(std::nullopt)
                     : std::nullopt;
    if (!stored || (!is_of_this_track && stored->samples < 3)) return;
    if (!references.consumption)
        log_info("[FUEL] Historical consumption for {}/{}: {:.2f} L/lap ({} samples, source: {})", driven.car,
                 driven.track, stored->litres_per_lap, stored->samples,
                 is_of_this_track ? "this track" : "any track");
    references.consumption = {stored->litres_per_lap, is_of_this_track};
}

void read_fastest_lap(References& references, const ReferencesFor& driven, Database& db) {
    const auto fastest = [&](bool wet) {
        return fastest_lap_here(db, {driven.track}, driven.layout, db.last_game(), wet)
            .value_or(std::nullopt);
    };
    const auto lap = fastest(false);
    references.was_always_wet = !lap && fastest(true);
    if (!lap || (references.fastest_here && references.fastest_here->lap_id == *lap)) return;
    const auto frames = get_lap_samples(db, *lap).value_or(std::vector<telemetry::TelemetryData>());
    references.fastest_here = {*lap, detect_corners(in_one_turn(frames))};
}

// Practice may also be compared with the best lap of any session.
void read_brake_points(References& references, const ReferencesFor& driven, Database& db) {
    const bool is_practice = driven.session_type.value_or(0) == 0;
    const auto& best = references.best_of_type || !is_practice ? references.best_of_type : references.best;
    references.brake_points = {};
    if (!best || driven.wet) return;
    references.brake_points = get_brake_points(db, best->lap_id).value_or(database::LapBrakePoints());
}

std::vector<LapData> clean_laps_of_session(const ReferencesFor& driven, Database& db) {
    auto laps = get_session_laps_for_combo(db, driven.session, driven.layout, {driven.car}, driven.wet)
                    .value_or(std::vector<LapData>());
    std::erase_if(laps, [](const LapData& lap) { return !is_clean_timed_lap(lap); });
    return laps;
}

// In the rain one lap is not like another: far off the best one, today's pace counts.
constexpr double pace_gate = 1.1;
bool is_another_rain(const LapData& lap, const PersonalBest& best) {
    return lap.lap_time > pace_gate * best.best_lap_time;
}

void tell_of_other_rain(const std::vector<LapData>& session, const PersonalBest& best) {
    if (session.empty()) return;
    const LapData& last = session.back();
    const bool was_other = session.size() > 1 && is_another_rain(session[session.size() - 2], best);
    if (is_another_rain(last, best) == was_other) return;
    if (was_other)
        log_info(
            "[REFERENCE] Pace back within {:.2f}x of weather-matched PB lap {} ({:.3f}s) on lap {} "
            "({:.3f}s); reference line from the PB again",
            pace_gate, best.lap_id, best.best_lap_time, last.lap_number, last.lap_time);
    else
        log_info(
            "[REFERENCE] Weather-matched PB lap {} ({:.3f}s) is over the {:.2f}x pace gate for lap {} "
            "({:.3f}s); reference line from session best lap {}",
            best.lap_id, best.best_lap_time, pace_gate, last.lap_number, last.lap_time,
            std::ranges::min(session, {}, &LapData::lap_time).lap_id);
}

std::optional<std::int64_t> fastest_recorded_lap(const ReferencesFor& driven, Database& db) {
    const auto found = find_reference_laps(db, {.track = {driven.track},
                                                .car = {driven.car},
                                                .layout = driven.layout,
                                                .wet = driven.wet,
                                                .least_samples = fewest_samples,
                                                .session_edges = true,
                                                .most_laps = 1});
    return found && !found->empty() ? std::optional(found->front().lap_id) : std::nullopt;
}

// The lap whose line is the reference: the best one, if it was recorded and says something about today.
std::optional<std::int64_t> choose_reference_lap(const References& references, const ReferencesFor& driven,
                                                 Database& db) {
    if (!references.best) return driven.tells_sectors ? std::nullopt : fastest_recorded_lap(driven, db);
    const PersonalBest& best = *references.best;
    const std::int64_t samples = count_lap_samples(db, best.lap_id).value_or(fewest_samples);
    const bool is_recorded = samples >= fewest_samples;
    if (is_recorded && !driven.wet) return best.lap_id;
    const auto session = clean_laps_of_session(driven, db);
    if (driven.wet) tell_of_other_rain(session, best);
    if (is_recorded && (session.empty() || !is_another_rain(session.back(), best))) return best.lap_id;

    const auto stored = driven.wet ? std::nullopt : fastest_recorded_lap(driven, db);
    const auto fastest = std::ranges::min_element(session, {}, &LapData::lap_time);
    if (!stored && fastest == session.end()) return std::nullopt;
    const std::int64_t chosen = stored ? *stored : fastest->lap_id;
    if (!references.trace || references.trace->lap_id() != chosen)
        log_info("[REFERENCE] CVX-5273 PB lap {} has {} samples, using lap {} ({}) instead", best.lap_id,
                 samples, chosen, stored ? "stored" : "session best");
    return chosen;
}

std::shared_ptr<const ReferenceTrace> build_trace(std::vector<telemetry::TelemetryData> frames,
                                                  std::int64_t lap_id) {
    std::erase_if(frames, [](const auto& frame) { return !(frame.distance <= telemetry::longest_lap_m); });
    float length = 0;
    for (const telemetry::TelemetryData& frame : frames) length = std::max(length, frame.distance);
    auto trace = ReferenceTrace::build(frames, length, lap_id);
    if (!trace) {
        log_info("[REF-LINE] Reference lap {} has {} samples, not enough to build a reference", lap_id,
                 frames.size());
        return nullptr;
    }
    log_info(
        "[REF-LINE] Built reference from lap {}: {} samples over {:.0f} m, largest gap {:.0f} m, {:.0f} m "
        "without samples",
        lap_id, frames.size(), length, trace->largest_gap(), trace->uncovered());
    return std::make_shared<const ReferenceTrace>(std::move(*trace));
}

void read_lap(References& references, std::int64_t lap_id, Database& db) {
    auto frames = get_lap_samples(db, lap_id);
    if (!frames) {
        log_info("[REF-LINE] Failed to load telemetry for PB lap {}: {}", lap_id, frames.error().text);
        return log_info("[GEAR] Best-lap gear reference unavailable: {}", frames.error().text);
    }
    references.gears = std::make_shared<const LapGears>(*frames);
    references.trace = build_trace(std::move(*frames), lap_id);
}

}

References read_references(References references, const ReferencesFor& driven, Database& db) {
    read_bests(references, driven, db);
    read_brake_points(references, driven, db);
    read_stops(references, driven, db);
    read_consumption(references, driven, db);
    read_fastest_lap(references, driven, db);
    const auto lap = choose_reference_lap(references, driven, db);
    if (lap && references.trace && references.trace->lap_id() == *lap) return references;
    references.trace = nullptr;
    references.gears = nullptr;
    if (lap) read_lap(references, *lap, db);
    return references;
}

}
