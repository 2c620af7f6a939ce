#include "coaching/trigger.h"
#include "driving/coaching_state.h"
#include "driving/live_rows.h"
#include "settings/settings.h"
#include "setups/formats/setup_file.h"
#include "setups/garages/garage.h"
#include "setups/step/step_state.h"

#include <algorithm>
#include <functional>

namespace setups {
namespace {

using coaching::Priority;
using coaching::Trigger;
using telemetry::FrameTick;

bool gets_files(const StepState& state) {
    return garage_of(state.car->seat.game) && !state.session.gets_no_file;
}

void want_export(StepState& state, bool is_session_change) {
    auto& pending = state.session.pending;
    if (!pending) pending = SessionState::PendingExport();
    pending->is_session_change |= is_session_change;
}

// A guess from the length of the lap is slow on a fast track, and would leave a long race short of fuel.
std::optional<float> known_pace(const driving::CoachingState& coaching) {
    if (const auto driven = coaching.driving.get()->pace) return driven;
    const auto best = coaching.live_track.get()->references.best;
    if (!best || !(best->best_lap_time > 0 && best->best_lap_time < 600)) return std::nullopt;
    return static_cast<float>(best->best_lap_time);
}

// Temperatures wander in the first seconds of a session, and the file is named and filled by them.
std::chrono::seconds settle_delay(const StepState& state) {
    const Seat& seat = state.car->seat;
    const bool was_exported_in_menus = state.menus.pair == std::pair(seat.car, seat.track);
    return std::chrono::seconds(names::game(seat.game).can.weather || !was_exported_in_menus ? 5 : 0);
}

// The line keeps the rows of what the driver is asked to dial in.
std::optional<HeldLine> line_for(StepState& state, const ExportOrder& order,
                                 std::span<const AppliedChange> changes) {
    auto news = state.session.announced.news_of(changes, order.variant);
    if (news.empty()) return std::nullopt;
    const auto first_in_file =
        std::stable_partition(news.begin(), news.end(), std::mem_fn(&AppliedChange::is_for_the_driver));
    const std::vector<AppliedChange> targets(news.begin(), first_in_file), in_file(first_in_file, news.end());
    const auto describe = [=, seat = order.seat, is_race = order.variant.session == SessionKind::race,
                           &texts = state.parts.texts](std::span<const AppliedChange> in_car) {
        std::vector<AppliedChange> all(in_car.begin(), in_car.end());
        all.insert(all.end(), in_file.begin(), in_file.end());
        return describe_setup_change(all, seat, is_race, texts);
    };
    HeldLine held{*describe(targets), order.variant, targets, describe};
    held.is_owed = held.is_for_box = targets.empty() && order.variant.session != SessionKind::race;
    if (!targets.empty()) held.rest = describe({});
    for (const AppliedChange& change : changes)
        if (change.is_for_the_driver()) held.line.in_car_rows.push_back({change.issue_id, order.session_id});
    return held;
}

void announce_file(StepState& state, const ExportOrder& order, const Exported& exported) {
    SessionState& session = state.session;
    state.car->baseline_is_fresh = true;
    const bool is_on_grid = order.live.is_on_grid && garage_or_none(order.seat.game).is_open_on_grid;
    // On most games' grids, and at a stop of the race, he can load none.
    const bool is_too_late =
        order.variant.session == SessionKind::race && (!order.live.in_pits || order.lap_number > 1);
    // When it is dry again, he needs the one from before the rain once more.
    const bool is_new = std::exchange(session.announced_file, *exported.path) != *exported.path
                        && *state.parts.in_garage.loaded.get() != *exported.path;
    if (is_new && is_on_grid) {
        session.lines.hold(
            {.line = engineers_line("session.setup_ready_grid", Priority::high, Trigger::setup_ready_on_grid),
             .is_owed = true,
             .is_for_grid = true});
    } else if (is_new && !is_too_late) {
        const PressureOutcome pressures = exported.pressures;
        const std::string_view key = pressures == PressureOutcome::plain ? "session.setup_ready_pits"
                                     : pressures == PressureOutcome::capped
                                         ? "session.setup_ready_pressures_capped"
                                         : "session.setup_ready_pressures_estimated";
        const Priority priority = pressures == PressureOutcome::plain ? Priority::critical : Priority::high;
        auto line = engineers_line(std::string(key), priority, Trigger::setup_ready);
        if (exported.has_gone_back) line.suffix = state.parts.texts.translate("setup.gone_back");
        session.lines.hold({.line = std::move(line),
                            .is_for_box = true,
                            .is_for_out_lap = order.variant.session != SessionKind::race});
    }
    session.announced.news_of(exported.changes, order.variant);  // they are in the file
    std::vector<AppliedChange> in_car;
    std::ranges::copy_if(exported.changes, std::back_inserter(in_car), &AppliedChange::is_for_the_driver);
    auto held = line_for(state, order, in_car);
    if (!held) return;
    step_log.info(
        "[SETUP] CVX-4976: holding the in-car half of the {} export until the first driven lap, with {} "
        "row(s) still pending (CVX-4999)",
        order.variant.text(), in_car.size());
    session.lines.hold(std::move(*held));
}

std::vector<AppliedChange> corrected_wheels(const PressureCorrection& correction) {
    std::vector<AppliedChange> changes;
    for (std::size_t wheel = 0; wheel < 4; ++wheel)
        if (correction.moved[wheel])
            changes.push_back(
                {.parameter = SetupParameter::TirePressureFL + wheel, .after = correction.cold_psi[wheel]});
    return changes;
}

void announce_mid_session(StepState& state, const ExportOrder& order, const Exported& exported) {
    state.session.mid_session.has_exported = true;
    SetupAutoApplied event{.recommendations_count = static_cast<std::uint32_t>(exported.changes.size())};
    std::ranges::transform(exported.changes, std::back_inserter(event.changes), &AppliedChange::text);
    setup_auto_applied.emit(state.parts.emit, event);
    std::vector<AppliedChange> changes = exported.changes;
    std::ranges::copy(corrected_wheels(order.correction), std::back_inserter(changes));
    if (auto held = line_for(state, order, changes)) state.session.lines.hold(std::move(*held));
}

void announce_pressures(StepState& state, const ExportOrder& order) {
    const auto changes = corrected_wheels(order.correction);
    HeldLine held = changes.size() == 1
                        ? line_for(state, order, changes).value()
                        : HeldLine{.line = engineers_line("session.pressures_adjusted", Priority::high,
                                                          Trigger::pressure_correction),
                                   .is_owed = true,
                                   .is_for_box = true};
    state.session.lines.hold(std::move(held));
}

// Only the user can help: the folder is read-only, its disk full, or Windows keeps it from unknown programs.
void take_refusal(StepState& state, const ExportOrder& order) {
    if (order.variant.session == SessionKind::race) return;  // he could load nothing
    if (order.occasion <= Occasion::weather_change) state.session.refused = order.occasion;
    if (!std::exchange(state.told_of_refusal, true))
        state.session.lines.hold({.line = engineers_line("setup.not_saved"), .is_for_box = true});
}

void try_refused_again(StepState& state, const FrameTick& tick) {
    auto& refused = state.session.refused;
    if (refused && tick.frame->is_in_pit && tick.at - state.session.tried_at >= std::chrono::minutes(1))
        want_export(state, *std::exchange(refused, std::nullopt) == Occasion::session_change);
}

void take_failure(StepState& state, const ExportOrder& order, int code) {
    constexpr int most_retries = 6;
    SessionState& session = state.session;
    if (code == not_saved) return take_refusal(state, order);
    if (code == no_setup_folder || code == fixed_setup) session.gets_no_file = true;
    if (code != no_baseline && code != no_baseline_before_garage) return;
    if (order.occasion <= Occasion::weather_change && session.retries < most_retries) {
        want_export(state, order.occasion == Occasion::session_change);
        step_log.info(
            "[SETUP] CVX-5704: export found no baseline, re-armed it (retry {} of {}, car identity pending: "
            "{})",
            ++session.retries, most_retries, code == no_baseline_before_garage);
    }
    if (code == no_baseline) state.parts.in_garage.has_no_baseline_for.set(order.seat);
    const bool is_race = order.variant.session == SessionKind::race;  // no time for what cannot be helped
    const bool has_driven_it_before = state.car->prepared && state.car->prepared->has_history;
    if (code != no_baseline || is_race || has_driven_it_before  // then he knows
        || !state.told_of_no_baseline.emplace(order.seat.car, order.seat.track_key).second)
        return;
    session.lines.hold({.line = engineers_line("setup.no_baseline"), .is_for_box = true});
    step_log.info("[SETUP] CVX-2738: Coached 'no baseline' for {}/{}", order.seat.car, order.seat.track_key);
}

}

bool writes_files(const StepState& state, const FrameTick& tick) {
    return tick.settings->setup_engineer.auto_apply_enabled && gets_files(state);
}

ExportOrder order_for(const StepState& state, Occasion occasion, const FrameTick& tick) {
    ExportOrder order = export_order(occasion, state.car->seat, *tick.frame, state.parts.rows.session.get(),
                                     state.race_clock.green_at_ms());
    const auto fuel = state.parts.coaching_state.fuel.get()->best_known();
    order.race.litres_per_lap = fuel.per_lap;
    order.race.fuel_source = fuel.source;
    order.race.pace_s = known_pace(state.parts.coaching_state).value_or(order.race.pace_s);
    order.race.plans_stops = tick.settings->setup_engineer.pit_strategy_enabled;
    return order;
}

void post(StepState& state, ExportOrder order) {
    state.session.awaits_answer = true;
    post_export(state.parts.exporter, std::move(order), state.session.answers.first);
}

void export_when_due(StepState& state, const FrameTick& tick, const SessionWatch::News& news) {
    const auto& session = tick.frame->session;
    auto& pending = state.session.pending;
    if (news.new_session || news.weather_turned) want_export(state, news.new_session);
    try_refused_again(state, tick);
    if (!gets_files(state)) pending.reset();
    // While the driver has it switched off, the file waits for the switch.
    if (!pending || !writes_files(state, tick) || !temperatures_ready(session, state.car->seat.game)) return;
    if (!pending->since) {
        pending->since = tick.at;
        return step_log.info(
            "[SETUP] Telemetry loop: deferring export for {}s to let temps stabilize (ambient={}C, "
            "track={}C, session_change={})",
            settle_delay(state).count(), session.ambient_temp.value_or(0), session.track_temp.value_or(0),
            pending->is_session_change);
    }
    if (tick.at - *pending->since < settle_delay(state)) return;
    const bool is_session_change = std::exchange(pending, std::nullopt)->is_session_change;
    if (!is_session_change && session_kind(session) == SessionKind::race)
        return step_log.info(
            "[SETUP] CVX-2504: Suppressing mid-race setup export in telemetry loop (weather change)");
    state.session.tried_at = tick.at;
    post(state,
         order_for(state, is_session_change ? Occasion::session_change : Occasion::weather_change, tick));
}

void take_answers(StepState& state) {
    while (const auto answer = state.session.answers.second.try_receive()) {
        const auto& [order, result] = *answer;
        state.session.awaits_answer = false;
        if (result && result->path) {
            GarageSetup& in_garage = state.parts.in_garage;
            in_garage.file.set(*result->path);
            if (!result->is_as_before || *in_garage.loaded.get() != *result->path)
                in_garage.loaded.set(std::filesystem::path());
            state.parts.in_garage.has_no_baseline_for.set(std::nullopt);
            state.session.refused.reset();
            state.told_of_refusal = false;
        }
        if (!result)
            take_failure(state, order, result.error().code);
        else if (!result->path || result->is_as_good_as_loaded)
            continue;
        else if (order.occasion == Occasion::mid_session && !result->changes.empty())
            announce_mid_session(state, order, *result);
        else if (!order.correction.is_empty())
            announce_pressures(state, order);
        else
            announce_file(state, order, *result);
    }
}

}
