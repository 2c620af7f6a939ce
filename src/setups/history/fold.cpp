#include "setups/history/fold.h"

#include "database/driving/sessions_and_laps.h"
#include "database/setups/snapshots.h"
#include "driving/kerb_figures.h"
#include "driving/readings/tyre_temperatures.h"
#include "setups/or_zero.h"
#include "telemetry/frame/session_codes.h"

namespace setups {
namespace {

using evidence::wheels_text;
using Row = database::SetupHistoryRecord;

constexpr LogTarget history_log{"corvex_lumora_lib::setups::history_aggregator"};

void blend(float& average, std::optional<float> lap, bool is_first) {
    if (lap && std::isfinite(*lap)) average = is_first ? *lap : 0.9F * average + 0.1F * *lap;
}

// For a figure of which 0 means "not measured".
void blend_measured(float& average, float lap) {
    if (lap > 0) blend(average, lap, !(average > 0));
}

void fold_wheels(Row& row, const telemetry::TelemetryData& frame) {
    constexpr float least_psi = 10, most_psi = 45;
    const PerWheel<float> temps = or_zero(driving::tyre_temperatures(frame)),
                          hot_psi = or_zero(frame.tyre_pressure.if_told()),
                          cold_psi = or_zero(frame.cold_tyre_pressure.if_told()),
                          brakes = or_zero(frame.brake_temp.if_told());
    PerWheel<float> gains{};
    bool has_implausible = false, has_lost_pressure = false;
    for (std::size_t wheel = 0; wheel < 4; ++wheel) {
        blend_measured(row.avg_tire_temp[wheel], temps[wheel]);
        blend_measured(row.avg_brake_temp[wheel], brakes[wheel]);
        const float hot = hot_psi[wheel], cold = cold_psi[wheel];
        if (!(hot >= least_psi && hot <= most_psi)) {
            has_implausible = true;
            continue;
        }
        blend_measured(row.avg_hot_pressure[wheel], hot);
        if (!(cold > least_psi)) continue;
        gains[wheel] = hot - cold;
        if (hot < cold)
            has_lost_pressure = true;
        else
            blend(row.avg_pressure_gain[wheel], gains[wheel], !(row.avg_pressure_gain[wheel] > 0));
    }
    if (has_implausible)
        history_log.info("[HISTORY] Ignoring implausible hot pressure (outside {:.0f}-{:.0f} PSI): {}",
                         least_psi, most_psi, wheels_text(hot_psi));
    if (has_lost_pressure)
        history_log.info(
            "[HISTORY] Ignoring non-physical pressure gain (hot below cold = stale cold reading): {}",
            wheels_text(gains));
}

void fold_events(Row& row, const EventCounts& events, bool is_first) {
    using enum Event;
    const auto count = [&](Event event) { return static_cast<float>(events[event]); };
    for (const auto& [rate, event] : {std::pair{&Row::lockup_rate_front, front_lockup},
                                      {&Row::lockup_rate_rear, rear_lockup},
                                      {&Row::understeer_rate, understeer},
                                      {&Row::oversteer_rate, oversteer},
                                      {&Row::wheelspin_rate, wheelspin}})
        blend(row.*rate, count(event), is_first);
    // Older rows counted every flicker of an aid.
    const bool aids_begin = !std::exchange(row.aid_rates_debounced, true);
    blend(row.tc_activation_rate, count(tc_activation), aids_begin);
    blend(row.abs_activation_rate, count(abs_activation), aids_begin);

    const auto blend_three = [&](std::optional<std::array<float, 3>>& rates, std::array<Event, 3> of) {
        const bool begins = !rates;
        if (begins) rates.emplace();
        for (std::size_t i = 0; i < of.size(); ++i) blend((*rates)[i], count(of[i]), begins);
    };
    blend_three(row.understeer_by_band, {slow_understeer, mid_understeer, fast_understeer});
    blend_three(row.oversteer_by_band, {slow_oversteer, mid_oversteer, fast_oversteer});
    blend_three(row.understeer_no_abs,
                {unaided_understeer, unaided_slow_understeer, unaided_fast_understeer});
    blend_three(row.oversteer_no_tc, {unaided_oversteer, unaided_slow_oversteer, unaided_fast_oversteer});
}

void fold_driving(Row& row, const LapObservation& lap, bool is_first) {
    blend_measured(row.avg_lateral_g, lap.evidence.max_lateral_g);
    blend_measured(row.avg_braking_g, lap.evidence.max_braking_g);
    if (const auto& speeds = lap.corner_speeds) {
        blend_measured(row.avg_corner_entry_speed, speeds->entry);
        blend_measured(row.avg_apex_speed, speeds->apex);
        blend_measured(row.avg_corner_exit_speed, speeds->exit);
        blend_measured(row.avg_min_corner_speed, speeds->slowest);
    }
    const evidence::Transients& figures = lap.evidence.transients;
    blend(row.avg_front_load_ratio, figures.front_load_ratio, is_first);
    blend(row.avg_weight_transfer_variation, figures.weight_transfer_variation, is_first);
    blend(row.avg_overlap_time, figures.overlap_time, is_first);
    blend(row.avg_overlap_events, static_cast<float>(figures.overlap_events), is_first);
    blend(row.avg_steering_correlation, figures.steering_correlation, is_first);
    blend(row.avg_steering_smoothness, figures.steering_smoothness, is_first);
    if (const auto delay = lap.steering_response_delay_ms; delay > 0.0F && std::isfinite(*delay))
        blend(row.avg_steering_response_delay_ms, delay, row.steering_response_delay_samples++ == 0);
}

double pooled_mean(double stored, std::uint32_t stored_samples, double lap, std::uint32_t lap_samples) {
    return (stored * stored_samples + lap * lap_samples)
           / (static_cast<double>(stored_samples) + lap_samples);
}

void fold_oscillation(Row& row, const evidence::Transients& figures) {
    const auto [front, rear] = figures.oscillation_mm_s2;
    if (figures.oscillation_samples == 0 || !std::isfinite(front) || !std::isfinite(rear)) return;
    const auto pooled_rms = [&](double stored, double lap) {
        return static_cast<float>(std::sqrt(
            pooled_mean(stored * stored, row.oscillation_samples, lap * lap, figures.oscillation_samples)));
    };
    row.avg_oscillation_front_mm_s2 = pooled_rms(row.avg_oscillation_front_mm_s2, front);
    row.avg_oscillation_rear_mm_s2 = pooled_rms(row.avg_oscillation_rear_mm_s2, rear);
    row.oscillation_samples += figures.oscillation_samples;
}

void fold_kerbs(Row& row, const KerbStrikes& kerbs) {
    if (kerbs.samples == 0 || !std::isfinite(kerbs.mean_severity) || !std::isfinite(kerbs.peak_severity))
        return;
    if (row.kerb_severity_samples == 0) row.kerb_jolt_full_scale_ms2 = driving::KerbFigures::full_scale_ms2;
    row.peak_kerb_impact_severity = std::max(row.peak_kerb_impact_severity, kerbs.peak_severity);
    row.avg_kerb_impact_severity = static_cast<float>(pooled_mean(
        row.avg_kerb_impact_severity, row.kerb_severity_samples, kerbs.mean_severity, kerbs.samples));
    row.kerb_severity_samples += kerbs.samples;
}

bool is_plausible_fuel(std::optional<float> litres) { return litres > 0.5F && litres < 26.4F; }

void fold_fuel(Row& row, std::optional<float> litres) {
    if (!is_plausible_fuel(litres)) return;
    const bool is_first = row.fuel_consumption_samples++ == 0;
    blend(row.avg_fuel_per_lap, litres, is_first);
    row.min_fuel_per_lap = is_first ? *litres : std::min(row.min_fuel_per_lap, *litres);
    row.max_fuel_per_lap = is_first ? *litres : std::max(row.max_fuel_per_lap, *litres);
    history_log.info("[HISTORY] Fuel: {:.2f}L this lap, avg: {:.2f}L ({} samples)", *litres,
                     row.avg_fuel_per_lap, row.fuel_consumption_samples);
}

// For the log; none for a lap that tells of the tyre.
std::optional<std::string> why_it_says_nothing(const telemetry::TelemetryData& frame, std::string_view key) {
    const TyreCondition tyres = tyre_condition(frame);
    const bool wets = tyres == TyreCondition::wet, slicks = !wets && tyres != TyreCondition::unknown;
    constexpr int not_told = -1;
    const int grip =
        frame.session.track_grip_is_surface ? frame.session.track_grip.value_or(not_told) : not_told;
    if (wets && grip != not_told && grip < telemetry::wet_track_grip)
        return fmt::format(
            "Not aggregating {} - wet tyres with track grip {} (needs {} = wet or flooded), the line has "
            "dried and these laps measure the mismatch",
            key, grip, telemetry::wet_track_grip);
    if (frame.session.is_wet() ? slicks : wets)
        return fmt::format(
            "Not aggregating {} - the compound does not match the weather, so these laps describe the "
            "mismatch rather than the tyre",
            key);
    if (slicks && grip == telemetry::damp_track_grip)
        return fmt::format(
            "Not aggregating {} - slick tyres with track grip {} (damp is {}), these laps measure the damp "
            "line rather than the tyre",
            key, grip, telemetry::damp_track_grip);
    return std::nullopt;
}

void log_transients(const LapObservation& lap) {
    const evidence::Transients& figures = lap.evidence.transients;
    setup_log.info(
        "[SETUP] transient(lap): front_load={:.2f} weight_transfer_var={:.3f} steer_corr={:.2f} "
        "steer_smooth={:.0f} trail_overlap={:.1f}s/{}ev corner_speeds={} osc_f={:.0f} osc_r={:.0f} mm/s2 "
        "osc_n={}",
        figures.front_load_ratio.value_or(0.5F), figures.weight_transfer_variation.value_or(0),
        figures.steering_correlation.value_or(0), figures.steering_smoothness.value_or(50),
        figures.overlap_time, figures.overlap_events, lap.corner_speeds.has_value(),
        figures.oscillation_mm_s2[front_axle], figures.oscillation_mm_s2[rear_axle],
        figures.oscillation_samples);
}

}

void fold_lap_into_history(Row& history, const LapObservation& lap) {
    const bool is_first = history.total_laps++ == 0;
    fold_wheels(history, lap.at_line);
    fold_events(history, lap.evidence.events, is_first);
    fold_driving(history, lap, is_first);
    fold_oscillation(history, lap.evidence.transients);
    fold_kerbs(history, lap.kerbs);
    fold_fuel(history, lap.fuel_used);
}

void HistoryKeeper::add_lap(database::Database& db, const Seat& seat, std::int64_t session,
                            const LapObservation& lap) {
    const auto& frame = lap.at_line;
    const std::string key =
        condition_key({session_kind(frame.session), frame.session.is_wet()}, tyre_condition(frame));
    if (std::exchange(context_, {seat, key}) != std::pair(seat, key)) told_.clear();
    if (const auto why = why_it_says_nothing(frame, key)) {
        if (told_.insert(*why).second) history_log.info("[HISTORY] {}", *why);
        return;
    }
    const bool has_pressures = frame.tyre_pressure.is_told();
    if (!has_pressures && told_.insert("fuel alone").second)
        history_log.info(
            "[HISTORY] Skipping all but the fuel: no pressure data available (game may not expose tire "
            "pressures)");
    if (!has_pressures && !is_plausible_fuel(lap.fuel_used)) return;
    const auto stored =
        database::get_setup_history(db, {seat.stored_car(), seat.stored_track(), seat.layout}, key);
    if (!stored)
        return setup_log.warning(
            "[SETUP] Failed to load setup history for {}/{}: {} (saves suppressed for this context)",
            seat.car, seat.track_key, stored.error().text);
    Row row = stored->value_or(Row{});
    if (told_.insert("loaded").second) {
        if (*stored)
            history_log.info("[HISTORY] Loaded historical data: {}/{}/{} ({} laps, {} sessions)", seat.car,
                             seat.track_key, key, row.total_laps, row.total_sessions);
        else
            history_log.info("[HISTORY] No historical data for {}/{}/{}", seat.car, seat.track_key, key);
    }
    row.car = seat.car;
    row.track = seat.track_key;
    row.track_layout = seat.layout;
    row.condition_key = key;
    row.last_updated = db.now();
    if (has_pressures) {
        if (std::exchange(row.last_session_id, std::to_string(session)) != std::to_string(session))
            ++row.total_sessions;
        fold_lap_into_history(row, lap);
        history_log.info("[HISTORY] Processed lap {} for {}/{}/{}", row.total_laps, seat.car, seat.track_key,
                         key);
        log_transients(lap);
    } else {
        fold_fuel(row, lap.fuel_used);
    }
    if (const auto saved = database::save_setup_history(db, row); !saved)
        setup_log.warning("[SETUP] Failed to save historical data: {}", saved.error().text);
    else
        setup_log.info("[SETUP] Saved historical data for {}/{}: {} laps", seat.car, seat.track_key,
                       row.total_laps);
}

void attach_session_outcome(database::Database& db, const Seat& seat, std::int64_t session) {
    const auto read = database::get_session_lap_summary(db, session);
    if (!read)
        setup_log.warning("[SETUP] session_lap_outcome failed for session {}: {}", session,
                          read.error().text);
    const database::SessionLapSummary laps = read.value_or(database::SessionLapSummary{});
    const auto changed = database::finalize_snapshot_pace(db, seat.stored_car(), seat.stored_track(),
                                                          std::to_string(session), {laps.average, laps.laps});
    const auto text = [](std::optional<double> seconds) {
        return seconds ? fmt::format("{:.3f}", *seconds) : "none";
    };
    if (!changed)
        setup_log.warning("[SETUP] CVX-3761: snapshot outcome update failed: {}", changed.error().text);
    else if (*changed == 0)
        setup_log.info(
            "[SETUP] CVX-3761: no snapshot row to attach an outcome to for {}/{} session {} ({} laps "
            "measured)",
            seat.car, seat.track_key, session, laps.laps);
    else
        setup_log.info("[SETUP] CVX-3761: snapshot outcome recorded for {}/{}: {} laps, best {}, avg {}",
                       seat.car, seat.track_key, laps.laps, text(laps.fastest), text(laps.average));
}

}
