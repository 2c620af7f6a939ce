/*
 * Turns measured hot tyre pressures into an order with new cold ones. correct_pressures passes a
 * row of gates first: warm tyres, known cold pressures, enough time since the last correction,
 * tyres that suit the variant and known targets. Then each wheel with samples is judged by
 * decide_pressure, and what is worth a file is written into the order. If no wheel has to move,
 * the pressures may be remembered as right ones instead. What may happen only once, or not too
 * often, is kept in the session's pressure memory.
 */
#include "base/record/json.h"
#include "base/reports.h"
#include "coaching/trigger.h"
#include "database/setups/tyre_pressures.h"
#include "driving/readings/tyre_temperatures.h"
#include "setups/cars/pressure_limits.h"
#include "setups/garages/garage.h"
#include "setups/or_zero.h"
#include "setups/step/step_state.h"

#include <utility>

namespace setups {
namespace {

using telemetry::FrameTick;
using telemetry::TelemetryData;

// Untold pressures arrive here as zeros and fail the lower bound, as NaN does; the second test is
// for infinity.
bool are_all_told(const PerWheel<float>& cold) {
    return std::ranges::all_of(cold, [](float psi) { return psi > 10 && std::isfinite(psi); });
}

// A game without a conversion of its own keeps the psi as reckoned. With one, the car must be
// prepared, since its setup is read.
float psi_in_file(const Seated& car, std::size_t wheel, float psi) {
    const auto in_file = garage_or_none(car.seat.game).psi_in_file;
    return in_file ? in_file(car.prepared->setup, wheel, psi) : psi;
}

// Where the game does not tell them, they are those of the file that the driver has loaded.
std::optional<PerWheel<float>> cold_pressures(const Seated& car, const TelemetryData& frame) {
    // One wheel without a plausible value discards the told pressures of all four, so told and
    // stored ones are never mixed.
    if (const auto told = or_zero(frame.cold_tyre_pressure.if_told()); are_all_told(told)) return told;
    const ManagedSetup& stored = car.prepared->setup;
    PerWheel<float> cold = stored.variant(variant_of(frame)).tyre_pressures_psi;
    // The car runs what the file could hold, not what was reckoned, so the stored values go
    // through the same conversion.
    for (std::size_t wheel = 0; wheel < 4; ++wheel) cold[wheel] = psi_in_file(car, wheel, cold[wheel]);
    const bool is_loaded = garage_or_none(car.seat.game).shows_file == ShowsFile::by_hot_pressures;
    // Stored pressures stand in only where the hot pressures can show whether the file is in the
    // car, and only once the setup has been filled.
    return is_loaded && stored.values.filled && are_all_told(cold) ? std::optional(cold) : std::nullopt;
}

// Whether the last correction has left this tyre as it was: then he has not loaded the file, or drives one of
// his own. Where the game tells the cold pressures, they say so themselves.
bool has_not_followed(const Seated& car, const ExportOrder& order, std::size_t wheel) {
    // Say the last hot pressure was 26.0 and the target is 27.0, a gap of 1.0 that the last file
    // should have narrowed. If the tyre now reads 26.2 in the same air, it has moved by 0.2, less
    // than 0.4, and counts as not having followed. Had the gap been below 0.75, too little was
    // asked for to tell.
    constexpr float noticeable_psi = 0.75F, alike_psi = 0.4F;
    const auto& last = car.prepared->learned_pressures;
    if (!last || garage_or_none(car.seat.game).shows_file != ShowsFile::by_hot_pressures) return false;
    const float before = last->hot_pressure[wheel], now = order.correction.hot_psi[wheel].value_or(0);
    // What warmer or colder air adds to the pressure is taken out first, or a change in the
    // weather would look like a loaded file. Unknown air counts as 20 degrees.
    const float warmer = static_cast<float>(order.air_temp.value_or(20)) - last->reference_temp;
    return std::fabs(order.correction.target_hot_psi[wheel] - before) >= noticeable_psi
           && std::fabs(now - before - psi_per_degree * warmer) < alike_psi;
}

// Builds a sample with nothing but temperatures and compound, so that warm is decided by the same
// method that samples have.
bool tyres_are_warm(const TelemetryData& frame) {
    SetupMetrics now;
    now.tire_temps = or_zero(driving::tyre_temperatures(frame));
    now.compound_class = compound_class(frame);
    return now.tires_warm();
}

void remind_to_load_the_setup(StepState& state, const TelemetryData& frame, const PerWheel<float>& cold) {
    const Seat& seat = state.car->seat;
    const PerWheel<float> hot = or_zero(frame.tyre_pressure.if_told());
    // The exchange has to stay last: it uses up the session's one reminder, and the conditions
    // before it must all have let the call through by then.
    if (garage_or_none(seat.game).shows_file != ShowsFile::by_hot_pressures || frame.session.is_race()
        || state.session.announced_file.empty() || !hot_pressures_below_exported(hot, cold)
        || std::exchange(state.session.pressures.has_reminded, true))
        return;
    state.session.lines.hold({.line = engineers_line("session.setup_ready_pits", coaching::Priority::high,
                                                     coaching::Trigger::setup_ready),
                              .is_owed = true});
    step_log.info(
        "[SETUP] CVX-5043: hot pressures {} read below the exported cold {} on every wheel for {}/{} - the "
        "driver is not on the Corvex setup, reminded the driver to load it",
        evidence::wheels_text(hot), evidence::wheels_text(cold), seat.car, seat.track_key);
}

// Gives the new cold pressure in tenths of a psi: 26.0 with a step of 0.27 becomes 26.3. The
// limits depend on the weather, and in the dry also on the car's own window.
float corrected_cold(const Seated& car, bool wet, float cold, float step) {
    const Seat& seat = car.seat;
    const PressureTargets window =
        wet ? wet_pressure_targets
            : pressure_targets_for_car(seat.game, seat.car, car.prepared->pressure_window);
    const float floor =
        single_wheel_pressure_floor(seat.game, seat.car, wet, window.min_cold_psi, cold, step < 0);
    // One that lies outside already is not made to jump, least of all the wrong way.
    return std::clamp(std::round((cold + step) * 10) / 10, std::min(floor, cold),
                      std::max(window.max_cold_psi, cold));
}

// One psi more or less has to bring the tyre clearly nearer, or the next file would take it back.
bool is_worth_a_file(const Seat& seat, float cold, float wanted, float filed) {
    // Measures how much nearer the filed value comes to the wanted one. From 26.0 with 26.7 wanted
    // and 27.0 filed, the gap shrinks from 0.7 to 0.3; that gain of 0.4 is below 0.5 and not worth
    // it. With 26.8 wanted it is 0.6 and passes. Without a conversion, filed equals wanted and the
    // whole move counts.
    const float least_psi = garage_or_none(seat.game).psi_in_file ? 0.5F : pressure_deadband_psi / 2;
    return std::fabs(wanted - cold) - std::fabs(wanted - filed) >= least_psi;
}

// A wheel without a value shows a dash, so the text has four entries in any case.
std::string by_wheel(const PerWheel<std::optional<float>>& values) {
    std::string text;
    for (std::size_t wheel = 0; wheel < 4; ++wheel)
        text += fmt::format("{}{}={}", wheel == 0 ? "" : " ", wheel_labels[wheel],
                            values[wheel] ? fmt::format("{:.1f}", *values[wheel]) : "-");
    return text;
}

// A baseline that misses by this much wants a look from its makers.
void audit_first_visit(StepState& state, const ExportOrder& order, const PerWheel<float>& driven_cold) {
    // Needs the pressures that were driven, because the order's cold ones already carry the
    // correction by now.
    const PressureCorrection& correction = order.correction;
    PerWheel<std::optional<float>> cold, gain;
    float worst = 0;
    for (std::size_t wheel = 0; wheel < 4; ++wheel) {
        cold[wheel] = driven_cold[wheel];
        const auto hot = correction.hot_psi[wheel];
        // A wheel without samples has no gain to show and must not count as a deviation.
        if (!hot) continue;
        gain[wheel] = *hot - driven_cold[wheel];
        worst = std::max(worst, std::fabs(*hot - correction.target_hot_psi[wheel]));
    }
    // The exchange comes last, so a visit that is within 1 psi so far does not use up the one
    // audit of the session.
    if (state.car->prepared->has_history || worst < 1
        || std::exchange(state.session.pressures.was_audited, true))
        return;
    const std::int32_t air = order.air_temp.value_or(0), track = order.track_temp.value_or(0);
    step_log.info(
        "[PSI_AUDIT] First-visit baseline off target {}/{} ({}): amb={}C trk={}C target={:.1f} cold[{}] "
        "hot[{}] gain[{}] maxdev={:.1f}",
        order.seat.car, order.seat.track_key, order.variant.weather(), air, track,
        correction.target_hot_psi.front(), by_wheel(cold), by_wheel(correction.hot_psi), by_wheel(gain),
        worst);
    Report report{.level = Report::Level::info,
                  .message = "[PSI_AUDIT] First-visit baseline pressure off target"};
    report.tag("psi_audit", "first_visit")
        .tag("car", order.seat.car)
        .tag("track", order.seat.track_key)
        .tag("compound", std::string(order.variant.weather()));
    report.extra("ambient_c", to_json(air))
        .extra("track_c", to_json(track))
        .extra("target_hot_psi", to_json(correction.target_hot_psi.front()));
    report.extra("baseline_cold", json_quoted(by_wheel(cold)))
        .extra("measured_hot", json_quoted(by_wheel(correction.hot_psi)));
    report.extra("gain", json_quoted(by_wheel(gain))).extra("max_dev_psi", to_json(worst));
    // The report is copied into the job, so it is filed on the exporter's side and does not hold
    // up this step.
    state.parts.exporter.post(
        {.name = "pressure audit", .work = [report](Workbench&) { file_report(report); }});
}

// The same verdict on nearly the same deviation is stored once.
void record_pressure_decision(StepState& state, const ExportOrder& order, std::size_t wheel,
                              const WheelDecision& decision, float cold) {
    // Deviations are compared in steps of 0.05 psi: 0.31 and 0.32 both give 6 and count as the
    // same. A correction is stored even when it repeats the last entry.
    const std::pair now(decision.verdict, rounded(20 * decision.deviation));
    if (std::exchange(state.session.pressures.last_decisions[wheel], now) == now
        && decision.verdict != PressureVerdict::corrected)
        return;
    const database::PressureDecision row{
        .game = std::string(names::game(order.seat.game).id),
        .key = {order.seat.car, order.seat.track_key, std::string(order.variant.weather())},
        .wheel = static_cast<std::uint8_t>(wheel),
        .outcome = std::string(name_of(decision.verdict)),
        .observed_hot_mean = order.correction.hot_psi[wheel].value_or(0),
        .target = order.correction.target_hot_psi[wheel],
        .deviation = decision.deviation,
        .band = pressure_deadband_psi,
        .cold_pressure = cold,
        .ambient_temp = order.air_temp,
        .track_temp = order.track_temp,
        .session_id = order.session_id};
    step_log.info(
        "[SETUP] CVX-4904 pressure decision {} {}/{} ({}) wheel {}: outcome={} hot_mean={:.2f} target={:.2f} "
        "deviation={:+.2f} band={:.2f} cold={:.2f} gain={:+.2f} amb={}C trk={}C",
        row.game, row.key.car, row.key.track, row.key.condition, wheel_labels[wheel], row.outcome,
        row.observed_hot_mean, row.target, row.deviation, row.band, cold, row.observed_hot_mean - cold,
        row.ambient_temp.value_or(0), row.track_temp.value_or(0));
    // The row is copied because the write happens later, when the order may be gone. A failed
    // write is logged and does not affect the correction.
    state.writes.add([row](database::Database& db) {
        if (const auto stored = insert_pressure_decision(db, row); !stored)
            step_log.warning("[SETUP] CVX-4917 failed to persist pressure decision: {}", stored.error().text);
    });
}

void decide_each_wheel(StepState& state, ExportOrder& order, bool on_rain_tyres) {
    PressureCorrection& correction = order.correction;
    for (std::size_t wheel = 0; wheel < 4; ++wheel) {
        const rules::HotPressures& hot = state.car->aggregator.pressures.hot_pressures(wheel);
        // Leaves the wheel's hot pressure empty and its cold one as driven, and records no
        // decision.
        if (hot.count == 0) continue;
        const float cold = correction.cold_psi[wheel];
        const WheelDecision decision =
            decide_pressure(wheel, hot, cold, correction.target_hot_psi[wheel], order.lap_number);
        // Must be set before has_not_followed, which reads it from the order and would otherwise
        // compare with zero.
        correction.hot_psi[wheel] = hot.mean();
        if (decision.verdict == PressureVerdict::corrected) {
            const float wanted = corrected_cold(*state.car, on_rain_tyres, cold, decision.step),
                        filed = psi_in_file(*state.car, wheel, wanted);
            // Skips the record below as well, so no correction is stored that did not make it into
            // the order.
            if (!is_worth_a_file(order.seat, cold, wanted, filed)  // or it stands at its limit
                || has_not_followed(*state.car, order, wheel))
                continue;
            // The order gets what the file will hold, not what was wanted. The local value stays
            // as driven, and the record below relies on that.
            correction.cold_psi[wheel] = filed;
            correction.moved[wheel] = true;
            step_log.info(
                "[SETUP] Proactive correction wheel {}: cold {:.1f} -> {:.1f} (avg hot {:.1f}, target "
                "{:.1f})",
                wheel_labels[wheel], cold, filed, hot.mean(), correction.target_hot_psi[wheel]);
        }
        record_pressure_decision(state, order, wheel, decision, cold);
    }
}

// The cold pressures of other air are reckoned from those that were right once. Where files have whole psi,
// these lie in between.
void remember_right_pressures(StepState& state, ExportOrder order) {
    // The order comes by value, so the changes to its cold pressures below vanish if a later wheel
    // makes the method return.
    const bool has_whole_psi = garage_or_none(order.seat.game).psi_in_file;
    const float near_psi = has_whole_psi ? 0.75F : 0.3F;
    PressureCorrection& correction = order.correction;
    if (state.session.pressures.are_remembered) return;
    for (std::size_t wheel = 0; wheel < 4; ++wheel) {
        const rules::HotPressures& hot = state.car->aggregator.pressures.hot_pressures(wheel);
        // All four wheels have to be settled and near their target; the first one that is not ends
        // the attempt, and a later call may try again.
        if (!hot.settled || hot.tail.size() < 3) return;
        const float missing = correction.target_hot_psi[wheel] - hot.tail.mean();
        // Written as a negation so that a NaN is turned away too.
        if (!(std::fabs(missing) <= near_psi)) return;
        // With a target of 27.0 and a settled 26.4, a cold 26.0 is remembered as 26.6, which the
        // file itself could not hold.
        if (has_whole_psi) correction.cold_psi[wheel] += std::round(missing * 10) / 10;
    }
    state.session.pressures.are_remembered = true;
    post_right_pressures(state.parts.exporter, std::move(order));
}

}

std::optional<ExportOrder> correct_pressures(StepState& state, const FrameTick& tick, bool has_new_readings) {
    const TelemetryData& frame = *tick.frame;
    const Seated& car = *state.car;
    auto& memory = state.session.pressures;
    // The car must be tested first, since cold_pressures reads its prepared setup without asking.
    const auto cold = car.prepared && tyres_are_warm(frame) ? cold_pressures(car, frame) : std::nullopt;
    if (!cold) return std::nullopt;
    // Stands before the gates below because the reminder needs neither new readings nor leave to
    // export again.
    remind_to_load_the_setup(state, frame, *cold);
    const bool is_race = session_kind(frame.session) == SessionKind::race;
    // A race skips this gate, as its correction is learned and not written.
    if (!is_race && !may_reexport(state, tick)) return std::nullopt;
    if (!has_new_readings
        || (memory.corrected_at && tick.at - *memory.corrected_at < std::chrono::minutes(10)))
        return std::nullopt;

    ExportOrder order = order_for(state, Occasion::pressure_correction, tick);
    const bool waits = !tyres_suit(order.live.tyres, order.variant.wet);
    // The exchange runs on each pass, so the log gets one line when the waiting begins, and
    // another only after suitable tyres have been on in between.
    if (!std::exchange(memory.waits_for_tyres, waits) && waits)
        step_log.info(
            "[SETUP] CVX-6163: proactive pressure correction waits - the tyres on the car are the other "
            "weather's variant");
    if (waits) return std::nullopt;
    const CompoundClass compound = compound_class(frame);
    const auto target = rules::hot_pressure_targets(car.aggregator.car, compound);
    if (!target) return std::nullopt;
    PressureCorrection& correction = order.correction;
    correction.cold_psi = *cold;
    correction.target_hot_psi = *target;
    // Keeps the pressures as driven, before the wheels below change the cold ones.
    correction.driven_psi = cold;
    decide_each_wheel(state, order, is_rain_tyre(compound));
    if (correction.is_empty()) {
        remember_right_pressures(state, std::move(order));
        return std::nullopt;
    }

    const auto [fl, fr, rl, rr] = correction.cold_psi;
    step_log.info("[SETUP] Proactive correction ready: FL={:.1f} FR={:.1f} RL={:.1f} RR={:.1f}", fl, fr, rl,
                  rr);
    audit_first_visit(state, order, *cold);
    if (is_race)
        step_log.info(
            "[SETUP] CVX-4862: learned the pressure correction for {}/{} in a race; ACC locks the setup at "
            "the start, so no file is written and nothing is announced",
            car.seat.car, car.seat.track_key);
    correction.is_only_learned = is_race || !writes_files(state, tick);
    // Only a correction that is handed out starts the ten minutes; the early returns above leave
    // the next pass free to try.
    memory.corrected_at = tick.at;
    return order;
}

}
