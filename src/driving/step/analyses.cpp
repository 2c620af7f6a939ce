/*
 * Runs the coaching rules from one table, whose rows say which record is called, how often and
 * behind which gate. For one place in the driving step, `analyse` walks the rows in table order,
 * lets records gather, and lets those judge whose cadence is due and whose gate is open; `end_lap`
 * tells records that a lap is over. The tick's number spreads the costly rows over time, so they
 * need no timers of their own. `Resets` works beside this: `begin` notes which records must start
 * anew, and `work_off` is repeated until none of them is still waiting.
 */
#include "driving/step/analyses.h"

#include "base/log.h"

#include <fmt/ranges.h>

#include <algorithm>
#include <array>
#include <utility>

namespace driving {
namespace {

// Asks only for analysis to be on and the car to be out of the pits, so a lap in a race passes as
// well as a timed one.
bool is_on_flying_lap(const Tick& tick) { return tick.analysis_enabled && !tick.in_pits; }

// Unlike `is_driving_freely` this lets the pits through; only a close battle silences the row.
bool is_undisturbed(const Tick& tick) { return tick.analysis_enabled && !tick.close_battle; }

bool is_driving_freely(const Tick& tick) { return is_on_flying_lap(tick) && !tick.close_battle; }

// What he risks in qualifying is his own affair.
bool is_practising(const Tick& tick) { return is_driving_freely(tick) && !tick.qualifying; }

// The pits are not ruled out here, so a change of weather can be told during a stop.
bool is_racing(const Tick& tick) { return tick.analysis_enabled && tick.race; }

bool may_be_told(const Tick& tick) { return tick.analysis_enabled; }

// Keeps advice on the suspension out of the race, but lets practice and qualifying through.
bool is_out_of_race(const Tick& tick) { return is_on_flying_lap(tick) && !tick.race; }

// Does not look at `analysis_enabled`, so a row gated by this alone goes on in a race while
// analysis is off.
bool races_on_track(const Tick& tick) { return tick.race && !tick.in_pits; }

// True in a race as well as in practice.
bool is_no_qualifying(const Tick& tick) { return !tick.qualifying; }

using State = CoachingState;

// The order of the rows is the order of the calls, so moving one can change which line is heard. A
// gate without a level has level 0 and skips the question of the category; one without `when` sets
// no condition on the tick. `race_briefing` has neither, so its gate is open on every tick. The
// array lives as long as the program, which `Resets` relies on, because it keeps pointers to rows
// between ticks.
constexpr std::array table{
    analysis<&State::brake_points>("brake_analyzer", Cadence::every_tick,
                                   {.level = 1, .category = "brake_analysis", .when = is_undisturbed},
                                   Sink::direct),
    analysis<&State::slip_map>("slip_map", Cadence::every_tick, {.level = 3, .category = "level3_slip_map"},
                               Sink::throttled),
    analysis<&State::slippery_corners>("wet_corner", Cadence::every_tick,
                                       {.level = 3, .category = "level3_wet_corner"}, Sink::throttled),
    analysis<&State::tyre_heat>("tire_temp", Cadence::every_tick,
                                {.level = 1, .category = "tire_management", .when = TyreHeat::is_told},
                                Sink::throttled),
    analysis<&State::fuel_level>("fuel", Cadence::every_tick,
                                 {.level = 1, .category = "fuel_management", .when = FuelLevel::matters},
                                 Sink::throttled),
    analysis<&State::weather_changes>("weather_monitor", Cadence::every_tick, {.when = is_racing},
                                      Sink::throttled),
    analysis<&State::track_condition>("track_condition_announcer", Cadence::every_tick, {.when = may_be_told},
                                      Sink::throttled),
    analysis<&State::track_temperature>("track_temp_monitor", Cadence::every_tick,
                                        {.when = TrackTemperature::matters}, Sink::throttled),
    analysis<&State::weather_strategy>(
        "weather_strategy", Cadence::strategy,
        {.level = 6, .category = "level6_weather_strategy", .when = WeatherStrategy::matters},
        Sink::throttled),
    analysis<&State::pit_window>("pit_window", Cadence::strategy,
                                 {.level = 6, .category = "level6_pit_strategy", .when = races_on_track},
                                 Sink::throttled, BelongsTo::track),
    analysis<&State::undercut>("undercut_overcut", Cadence::strategy,
                               {.level = 6, .category = "level6_undercut_defense", .when = Undercut::matters},
                               Sink::throttled),
    analysis<&State::safety_car>("safety_car", Cadence::strategy,
                                 {.level = 6, .category = "level6_safety_car", .when = SafetyCar::matters},
                                 Sink::throttled),
    analysis<&State::fuel_strategy>("fuel_strategy_advisor", Cadence::strategy,
                                    {.level = 6, .category = "level6_fuel_strategy", .when = races_on_track},
                                    Sink::throttled),
    analysis<&State::track_position>(
        "track_position", Cadence::strategy,
        {.level = 6, .category = "level6_position_strategy", .when = TrackPosition::matters},
        Sink::throttled),
    analysis<&State::rivals>("competitor_intelligence", Cadence::strategy,
                             {.level = 6, .category = "level6_driver_comparison", .when = Rivals::matters},
                             Sink::throttled),
    analysis<&State::risk>("risk_assessment", Cadence::strategy,
                           {.level = 6, .category = "level6_risk_assessment", .when = Risk::matters},
                           Sink::throttled),
    analysis<&State::blue_flag>("blue_flag", Cadence::strategy,
                                {.level = 6, .category = "level6_blue_flag", .when = BlueFlag::is_shown},
                                Sink::throttled),
    analysis<&State::formation>(
        "formation_restart", Cadence::strategy,
        {.level = 6, .category = "level6_formation_restart", .when = Formation::matters}, Sink::throttled),
    analysis<&State::tyre_compound>("tire_compound", Cadence::strategy,
                                    {.level = 6, .category = "level6_tire_strategy", .when = races_on_track},
                                    Sink::throttled),
    analysis<&State::incidents>("post_incident", Cadence::strategy,
                                {.level = 6, .category = "level6_post_incident", .when = Incidents::matter},
                                Sink::throttled),
    analysis<&State::track_limits>("track_limits", Cadence::every_tick,
                                   {.level = 2, .category = "level2_track_limits"}, Sink::throttled),
    analysis<&State::engine_temperature>(
        "engine_temp", Cadence::every_tick,
        {.level = 4, .category = "level4_engine_temp", .when = is_on_flying_lap}, Sink::throttled),
    analysis<&State::tyre_warm_up>(
        "tire_warmup", Cadence::level_5,
        {.level = 5, .category = "level5_tire_warmup", .when = TyreWarmUp::matters}, Sink::throttled),
    analysis<&State::defending>("defensive_line", Cadence::level_5,
                                {.level = 5, .category = "level5_defensive", .when = Defending::matters},
                                Sink::throttled),
    analysis<&State::dirty_air>("dirty_air", Cadence::level_5,
                                {.level = 5, .category = "level5_dirty_air", .when = DirtyAir::matters},
                                Sink::throttled),
    analysis<&State::mistake_recovery>(
        "mistake_recovery", Cadence::level_5,
        {.level = 5, .category = "level5_mistake_recovery", .when = MistakeRecovery::can_help}, Sink::direct),
    analysis<&State::pedal_log>("pedal_log", Cadence::technique_0, {.when = is_driving_freely}, Sink::direct),
    analysis<&State::trail_braking>("trail_braking", Cadence::technique_0,
                                    {.level = 2,
                                     .category = "level2_trail_braking",
                                     .when = is_practising,
                                     .watches_for = "basic_technique"},
                                    Sink::direct),
    analysis<&State::throttle>("throttle", Cadence::technique_0,
                               {.level = 2,
                                .category = "level2_throttle",
                                .when = is_driving_freely,
                                .watches_for = "basic_technique"},
                               Sink::direct),
    analysis<&State::coasting>("coasting", Cadence::technique_1,
                               {.level = 2,
                                .category = "level2_coasting",
                                .when = is_driving_freely,
                                .watches_for = "basic_technique"},
                               Sink::direct),
    analysis<&State::lift_off>("lift_off", Cadence::technique_2,
                               {.level = 2, .category = "level2_lift_off", .when = is_practising},
                               Sink::direct),
    analysis<&State::brake_heat>("brake_temperature_coach", Cadence::technique_2,
                                 {.level = 4, .category = "level4_brake_temp", .when = is_on_flying_lap},
                                 Sink::direct),
    analysis<&State::brake_wear>("brake_wear_coach", Cadence::technique_2,
                                 {.level = 4, .category = "level4_brake_wear", .when = is_on_flying_lap},
                                 Sink::direct),
    analysis<&State::weight_transfer>(
        "weight_transfer_detector", Cadence::every_tick,
        {.level = 2, .category = "level2_weight_transfer", .when = is_practising}, Sink::direct),
    analysis<&State::grip_use>("grip_state", Cadence::corner_pass,
                               {.level = 4, .category = "level4_grip", .when = GripUse::matters},
                               Sink::direct, BelongsTo::corners),
    analysis<&State::traction_control>("electronics_coach", Cadence::corner_pass,
                                       {.level = 4, .category = "level4_electronics"}, Sink::direct),
    analysis<&State::tc_level>("tc_level_recommender", Cadence::strategy,
                               {.level = 4, .category = "level4_tc_level", .when = TcLevel::matters},
                               Sink::throttled),
    analysis<&State::tyre_pressure>(
        "tire_pressure", Cadence::corner_pass,
        {.level = 4, .category = "level4_tire_pressure", .when = is_on_flying_lap}, Sink::direct),
    analysis<&State::tyre_balance>("tire_balance", Cadence::corner_pass,
                                   {.level = 4, .category = "level4_tire_balance", .when = is_on_flying_lap},
                                   Sink::direct, BelongsTo::track),
    analysis<&State::suspension>("suspension", Cadence::corner_pass,
                                 {.level = 4, .category = "level4_suspension", .when = is_out_of_race},
                                 Sink::direct, BelongsTo::corners),
    analysis<&State::corner_exit>(
        "corner_exit", Cadence::corner_pass,
        {.level = 3, .category = "level3_exit", .when = CornerExit::can_be_compared}, Sink::throttled,
        BelongsTo::corners),
    analysis<&State::sector_comparison>("sector_comparison", Cadence::sector_end,
                                        {.level = 1, .category = "sector_feedback", .when = is_on_flying_lap},
                                        Sink::direct, BelongsTo::track),
    analysis<&State::lap_summary>("lap_summary", Cadence::lap_end, {.level = 1, .category = "lap_completion"},
                                  Sink::direct),
    analysis<&State::wet_patience>("wet_patience", Cadence::lap_end,
                                   {.level = 5, .category = "mental_coaching"}, Sink::direct),
    analysis<&State::wet_pace>("wet_pace", Cadence::lap_end, {.level = 5, .category = "wet_pace"},
                               Sink::direct),
    analysis<&State::consistency>("consistency", Cadence::lap_end,
                                  {.level = 5, .category = "level5_consistency", .when = is_no_qualifying},
                                  Sink::direct, BelongsTo::track),
    analysis<&State::optimal_lap>("optimal_lap", Cadence::lap_end, {.level = 5, .category = "level5_optimal"},
                                  Sink::direct, BelongsTo::track),
    analysis<&State::flow>("flow_state", Cadence::lap_end, {.level = 5, .category = "level5_flow_state"},
                           Sink::direct, BelongsTo::track),
    analysis<&State::tyre_saving>("tire_saving", Cadence::lap_end,
                                  {.level = 6, .category = "level6_tire_saving", .when = races_on_track},
                                  Sink::direct),
    analysis<&State::lap_differential>("differential", Cadence::lap_end,
                                       {.level = 5, .category = "level5_differential"}, Sink::direct),
    analysis<&State::race_pace>("race_pace", Cadence::lap_end,
                                {.level = 6, .category = "level6_race_pace", .when = RacePace::matters},
                                Sink::direct),
    analysis<&State::weaknesses>("weakness_analyzer", Cadence::lap_end,
                                 {.level = 5, .category = "level5_weakness"}, Sink::direct),
    analysis<&State::radio>("radio_comms", Cadence::after_laps, {.when = Radio::is_on}, Sink::throttled),
    analysis<&State::position_strategy>("position_strategy", Cadence::after_laps,
                                        {.when = PositionStrategy::is_on}, Sink::throttled),
    analysis<&State::gap_management>(
        "gap_management", Cadence::after_laps,
        {.level = 6, .category = "level6_gap_management", .when = GapManagement::matters}, Sink::throttled),
    analysis<&State::gap_analysis>("gap_analyzer", Cadence::after_laps, {.when = GapAnalysis::is_on},
                                   Sink::throttled),
    analysis<&State::race_briefing>("race_briefing", Cadence::after_laps, {}, Sink::direct),
};

// The cadences of corners and sectors count as on track, as do those that go by the tick count.
// Only the two named here run elsewhere, so a new cadence lands on track unless it is added.
Place place_of(Cadence cadence) {
    if (cadence == Cadence::lap_end) return Place::lap_end;
    return cadence == Cadence::after_laps ? Place::after_laps : Place::on_track;
}

// The busier the computer and the more frames a game sends, the rarer the costly work.
std::uint32_t spacing(const Tick& tick) {
    // iRacing gets twice the spacing of other games.
    const std::uint32_t by_game = tick.game == names::GameKind::IRacing ? 2 : 1;
    // The result serves as a divisor, so it must not be 0: a throttle level of 0 or less counts as
    // 1, and `cadence.coaching` has to be at least 1. A cadence of 3 in iRacing at throttle level
    // 2 gives 3 * 2 * 2 = 12 ticks.
    return tick.loop.cadence.coaching * by_game
           * static_cast<std::uint32_t>(std::max(tick.throttle_level, 1));
}

// Three turns share one rhythm and take it by rotation. With a spacing of 3 the length is 6: turn
// 0 comes on ticks 0, 18 and 36, turn 1 on 6 and 24, turn 2 on 12 and 30. Each turn thus comes
// round every six spacings, and no two fall on the same tick.
bool is_technique_turn(const Tick& tick, std::uint32_t turn) {
    const std::uint32_t length = 2 * spacing(tick);
    return tick.number % length == 0 && tick.number / length % 3 == turn;
}

// Level 0 has to be answered first, as such rows carry no category to look up. This is the user's
// part of the gate; the state of the race is left to `when`.
bool is_allowed(const Gate& gate, const Tick& tick) {
    return gate.level == 0
           || coaching::coaching_level_category_allowed(tick.coaching, gate.level, gate.category);
}

// Needed for judging, where both halves must agree. `watch` and `end_lap` use `is_allowed` by
// itself, since they go on with a category that is switched off, only without being heard.
bool is_open(const Gate& gate, const Tick& tick) {
    return (!gate.when || gate.when(tick)) && is_allowed(gate, tick);
}

// `when` comes first and stops everything, silent watching included. After that the row is heard
// if its own category is on. If it is off, a row with `watches_for` still watches as long as that
// category of level 1 is on: with `level2_throttle` off and `basic_technique` on, the throttle
// record keeps up to date but says nothing.
void watch(const Analysis& row, CoachingState& records, const Tick& tick, Lines& lines) {
    if (row.gate.when && !row.gate.when(tick)) return;
    const std::string_view other = row.gate.watches_for;
    if (is_allowed(row.gate, tick)) {
        row.watch(records, tick, lines);
    } else if (!other.empty() && coaching::coaching_level_category_allowed(tick.coaching, 1, other)) {
        // A throwaway collector: the record is called as usual, and its lines vanish at the end of
        // this block.
        Lines unheard;
        row.watch(records, tick, unheard);
    }
}

}

// Shows the table to other files without its length, which is part of the array's type and changes
// with each row added.
const std::span<const Analysis> analyses = table;

// Tells only whether the moment is right; the place and the gate are tested by `analyse`. The
// switch has no default, so a compiler that warns of unhandled enumerators can point out a cadence
// that was added and forgotten.
bool is_due(Cadence cadence, const Tick& tick) {
    switch (cadence) {
        case Cadence::technique_0: return is_technique_turn(tick, 0);
        case Cadence::technique_1: return is_technique_turn(tick, 1);
        case Cadence::technique_2: return is_technique_turn(tick, 2);
        // The remainder 3 makes these ticks odd, while technique turns fall on even ones, so the
        // two never share a tick. With a spacing of 3 they are 3, 21 and 39.
        case Cadence::level_5: return tick.number % (6 * spacing(tick)) == 3;
        // With a spacing of 3 these are ticks 7, 52 and 97. Both this length and that of level 5
        // are multiples of three spacings, so the remainders 7 and 3 keep them apart.
        case Cadence::strategy: return tick.number % (15 * spacing(tick)) == 7;
        // These three go by events: the pointer is set only on a tick that brings a finished
        // corner, sector or lap, and rules on this cadence can count on it.
        case Cadence::corner_pass: return tick.corner != nullptr;
        case Cadence::sector_end: return tick.sector != nullptr;
        case Cadence::lap_end: return tick.lap != nullptr;
        // For `after_laps` the place already says when, so there is nothing left to test.
        case Cadence::every_tick:
        case Cadence::after_laps: return true;
    }
    // Reached only by a value outside the enumeration.
    return false;
}

// Place, cadence and gate must all agree before a row judges. With a spacing of 2, tick 7 on track
// is one for the strategy rows, as 7 % 30 is 7; level 5 waits for 15 and the technique rows for a
// multiple of 4.
void analyse(Place place, std::span<const Analysis> rows, CoachingState& records, const Tick& tick,
             Lines& lines) {
    for (const Analysis& row : rows) {
        // Stands before the test of the place, so that rows which judge at the end of a lap gather
        // on track too, and does so for one place only, or they would gather several times a tick.
        // Neither cadence nor gate is asked. Rows take turns, so when one judges, those below it
        // have not yet observed this tick.
        if (place == Place::on_track && row.observe) row.observe(records, tick);
        if (place_of(row.cadence) != place) continue;
        // Must come before `watch` and `judge`, so that their lines are put down to this row.
        lines.come_from(&row);
        // Ahead of the judgement, which can then use what was seen on this very tick.
        if (row.watch) watch(row, records, tick, lines);
        if (row.judge && is_due(row.cadence, tick) && is_open(row.gate, tick))
            row.judge(records, tick, lines);
    }
    // No row is speaking any more; a line added later must not be put down to the last one.
    lines.come_from(nullptr);
}

// Calls each row that has a `lap_done`, whatever its cadence and even if its `when` says no,
// because what belonged to the old lap has to go in any case. It has to run after the `lap_end`
// rows have judged, or they would find their records already cleared.
void end_lap(std::span<const Analysis> rows, CoachingState& records, const Tick& tick, Lines& lines) {
    for (const Analysis& row : rows) {
        if (!row.lap_done) continue;
        // New for each row, so one record never meets the discarded lines of another.
        Lines unheard;
        lines.come_from(&row);
        // A switched-off category costs the row its voice, not the call. Both arms are lvalues of
        // one type, so a reference is passed on and nothing is copied.
        row.lap_done(records, tick, is_allowed(row.gate, tick) ? lines : unheard);
    }
    lines.come_from(nullptr);
}

// Relies on the order of `BelongsTo`: `session` takes in every row, `track` those of track and
// corners, `corners` only their own. A row already waiting is not added twice and keeps its
// `has_waited`, so calling this again before the work is done is harmless. Rows are known by their
// address and must outlive the wait.
void Resets::begin(std::span<const Analysis> rows, BelongsTo what) {
    for (const Analysis& row : rows)
        if (row.belongs_to >= what && std::ranges::find(due_, &row, &Due::row) == due_.end())
            due_.push_back({&row});
}

// Tries each waiting record once and never blocks. If 3 are due and one is in use, the first call
// names 2 as reset and 1 as skipped; while that one stays in use, later calls return two empty
// lists, and once it is free it is named as reset.
database::AnalyzerResets Resets::work_off(CoachingState& records) {
    database::AnalyzerResets analyzers;
    for (Due& due : due_) {
        // Called without a test for null, since `analysis` gives every row a `new_session`, if
        // only to put a fresh record in place.
        if (due.row->new_session(records))
            analyzers.reset.push_back(std::exchange(due.row, nullptr)->name);
        else if (!std::exchange(due.has_waited, true))
            analyzers.skipped.push_back(due.row->name);
    }
    // Finished rows were only marked with null in the loop, as erasing there would have upset the
    // iteration. This has to precede the log, which asks whether `due_` is empty.
    std::erase_if(due_, [](const Due& due) { return !due.row; });
    if (!analyzers.skipped.empty())
        log_info("[SESSION_RESET] {} analyzers reset, {} skipped on a held lock: {}", analyzers.reset.size(),
                 analyzers.skipped.size(), fmt::join(analyzers.skipped, ", "));
    else if (!analyzers.reset.empty() && due_.empty())
        log_info("[SESSION_RESET] all {} analyzers reset", analyzers.reset.size());
    // Both lists cover this call alone, so a caller who wants the whole tally has to gather them
    // until `are_done`.
    return analyzers;
}

}
