// The only list of the analyses.
#include "driving/analyses/car/brake_heat.h"
#include "driving/analyses/car/brake_wear.h"
#include "driving/analyses/car/engine_temperature.h"
#include "driving/analyses/car/for_the_setup.h"
#include "driving/analyses/car/grip_use.h"
#include "driving/analyses/car/slip_map.h"
#include "driving/analyses/car/slippery_corners.h"
#include "driving/analyses/car/suspension.h"
#include "driving/analyses/car/traction_control.h"
#include "driving/analyses/car/tyre_balance.h"
#include "driving/analyses/car/tyre_compound.h"
#include "driving/analyses/car/tyre_heat.h"
#include "driving/analyses/car/tyre_pressure.h"
#include "driving/analyses/car/tyre_saving.h"
#include "driving/analyses/car/tyre_warm_up.h"
#include "driving/analyses/car/weight_transfer.h"
#include "driving/analyses/corners/apex_hits.h"
#include "driving/analyses/corners/brake_points.h"
#include "driving/analyses/corners/corner_exit.h"
#include "driving/analyses/gears/gear_choice.h"
#include "driving/analyses/gears/gear_learning.h"
#include "driving/analyses/incidents/incidents.h"
#include "driving/analyses/incidents/risk.h"
#include "driving/analyses/incidents/safety_car.h"
#include "driving/analyses/incidents/track_limits.h"
#include "driving/analyses/kerbs/kerbs.h"
#include "driving/analyses/laps/consistency.h"
#include "driving/analyses/laps/flow.h"
#include "driving/analyses/laps/lap_differential.h"
#include "driving/analyses/laps/lap_summary.h"
#include "driving/analyses/laps/mistake_recovery.h"
#include "driving/analyses/laps/optimal_lap.h"
#include "driving/analyses/laps/sector_comparison.h"
#include "driving/analyses/laps/weaknesses.h"
#include "driving/analyses/laps/wet_pace.h"
#include "driving/analyses/laps/wet_patience.h"
#include "driving/analyses/radio/formation.h"
#include "driving/analyses/radio/position_strategy.h"
#include "driving/analyses/radio/qualifying_place.h"
#include "driving/analyses/radio/race_briefing.h"
#include "driving/analyses/radio/radio.h"
#include "driving/analyses/rivals/blue_flag.h"
#include "driving/analyses/rivals/defending.h"
#include "driving/analyses/rivals/dirty_air.h"
#include "driving/analyses/rivals/gap_analysis.h"
#include "driving/analyses/rivals/gap_management.h"
#include "driving/analyses/rivals/overtaking_aids.h"
#include "driving/analyses/rivals/race_pace.h"
#include "driving/analyses/rivals/rivals.h"
#include "driving/analyses/rivals/track_position.h"
#include "driving/analyses/rivals/undercut.h"
#include "driving/analyses/steering/steering.h"
#include "driving/analyses/steering/steering_response.h"
#include "driving/analyses/strategy/fuel_level.h"
#include "driving/analyses/strategy/fuel_strategy.h"
#include "driving/analyses/strategy/pit_window.h"
#include "driving/analyses/strategy/track_condition.h"
#include "driving/analyses/strategy/track_temperature.h"
#include "driving/analyses/strategy/weather_changes.h"
#include "driving/analyses/strategy/weather_strategy.h"
#include "driving/analyses/technique/coasting.h"
#include "driving/analyses/technique/lift_off.h"
#include "driving/analyses/technique/pedal_log.h"
#include "driving/analyses/technique/throttle.h"
#include "driving/analyses/technique/trail_braking.h"
#include "driving/tick/analyses.h"
#include "driving/tick/analysis.h"
#include "driving/tick/on_the_road.h"

#include <array>

namespace driving {
namespace {

// The root of the driving gates here: is_driving_freely, is_practising, is_out_of_race and
// races_on_flying_lap are built on it, while may_be_told, races_on_track and is_no_qualifying are
// not. It asks for no lap number, lap time or speed, so a lap counts as flying as soon as analysis
// is enabled and the car is out of the pits. As a gate of its own it serves BrakeHeat, BrakeWear,
// TyreBalance and SectorComparison, which therefore go on in a close battle. A condition added
// here narrows those four and, through the other gates, the technique rows, Suspension and
// PitWindow as well.
bool is_on_flying_lap(const Tick& tick) { return tick.analysis_enabled && !tick.in_pits; }

// For rows whose findings would be spoiled by other cars or a disturbance: PedalLog, Throttle,
// Steering, Coasting, GearChoice, Kerbs and ApexHits. The kind of session is not asked for, so a
// race or qualifying lap passes while nobody is close. With analysis enabled, the car on track and
// close_battle set, this is false and is_practising with it, yet is_on_flying_lap stays true and
// BrakeHeat is still let through. TrailBraking and WeightTransfer use the stricter is_practising,
// which adds only the test for qualifying; a new condition here reaches those two as well.
bool is_driving_freely(const Tick& tick) {
    return is_on_flying_lap(tick) && !tick.close_battle && !tick.is_disturbed();
}

// What is risked in qualifying is the driver's own affair.
bool is_practising(const Tick& tick) { return is_driving_freely(tick) && !tick.qualifying; }

// The widest of the gates that look at analysis_enabled: unlike is_on_flying_lap it leaves the
// pits out, so a driver who stands in the box still passes, as does one in a battle, in qualifying
// or in a race. Only TrackCondition uses it, a row that names its lines but neither a level nor a
// category, so it adds no topic of its own to coaching_topics. Putting is_on_flying_lap in its
// place would close that row for as long as the car is in the pits. It is a function because a
// row's `when` is handed a predicate over the tick, not a flag.
bool may_be_told(const Tick& tick) { return tick.analysis_enabled; }

// Qualifying passes here, and so does a close battle outside a race, because only the race flag is
// added to the flying lap. That makes it no substitute for is_practising, which leaves the race
// flag alone. Take a race lap on track with analysis enabled, nobody close, no disturbance and
// qualifying false: is_practising is true and this is false. In undisturbed qualifying on track it
// is the other way round. Suspension is the one row that uses it, so its gate shuts with the race
// flag, however empty the road is.
bool is_out_of_race(const Tick& tick) { return is_on_flying_lap(tick) && !tick.race; }

// Does not look at analysis_enabled, which is the whole difference from races_on_flying_lap. With
// race true, in_pits false and analysis_enabled false, this is true and the other is false; with
// analysis enabled both give the same answer. TyreCompound, at the strategy cadence, and
// TyreSaving, at the end of a lap, rely on it, so their own gates stay open in a race on track
// while analysis is disabled. Building it on is_on_flying_lap would look like a tidy-up but would
// change when both rows run. A battle or a disturbance closes neither.
bool races_on_track(const Tick& tick) { return tick.race && !tick.in_pits; }

// The race counterpart of is_out_of_race: for one tick the two are never both true, and both are
// false in the pits or with analysis disabled. PitWindow alone uses it, so that row's gate closes
// once the car is in the pits and opens again when it has left them, provided the race flag and
// analysis still hold. Close battles and disturbances are let through on purpose of the condition:
// is_driving_freely is not part of it, so a fight for position does not shut the gate on the pit
// window.
bool races_on_flying_lap(const Tick& tick) { return tick.race && is_on_flying_lap(tick); }

// Asks for nothing but the session, so practice and race both pass, and neither the pits, a battle
// nor disabled analysis makes it false. Consistency uses it and has the lap_end cadence, so a tick
// with in_pits set still gets through this gate; is_on_flying_lap would turn that tick away. It is
// also the weaker half of is_practising, which joins the same test to is_driving_freely. Whoever
// swaps one for the other also makes Consistency depend on traffic and disturbances, not just on
// the kind of session.
bool is_no_qualifying(const Tick& tick) { return !tick.qualifying; }

// Where a row has a topic and its record only observes, the corner coach speaks of its faults.
constexpr std::array table{
    analysis<BrakePoints>("brake_analyzer", Cadence::every_tick, {.level = 1, .category = "brake_analysis"},
                          Sink::direct),
    analysis<SlipMap>("slip_map", Cadence::every_tick, {.level = 3, .category = "level3_slip_map"},
                      Sink::throttled),
    analysis<SlipperyCorners>("wet_corner", Cadence::every_tick,
                              {.level = 3, .category = "level3_wet_corner"}, Sink::throttled),
    analysis<TyreHeat>("tire_temp", Cadence::every_tick,
                       {.level = 1, .category = "tire_management", .when = TyreHeat::matters},
                       Sink::throttled),
    analysis<FuelLevel>("fuel", Cadence::every_tick,
                        {.level = 1, .category = "fuel_management", .when = FuelLevel::matters},
                        Sink::throttled),
    analysis<WeatherChanges>("weather_monitor", Cadence::every_tick,
                             {.lines = "weather", .when = WeatherChanges::matters}, Sink::throttled),
    analysis<TrackCondition>("track_condition_announcer", Cadence::every_tick,
                             {.lines = "track_condition", .when = may_be_told}, Sink::throttled),
    analysis<TrackTemperature>("track_temp_monitor", Cadence::every_tick,
                               {.lines = "setup", .when = TrackTemperature::matters}, Sink::throttled),
    analysis<WeatherStrategy>(
        "weather_strategy", Cadence::strategy,
        {.level = 6, .category = "level6_weather_strategy", .when = WeatherStrategy::matters},
        Sink::throttled),
    analysis<PitWindow>("pit_window", Cadence::strategy,
                        {.level = 6,
                         .category = "level6_pit_strategy",
                         .lines = "level6_pit_window",
                         .when = races_on_flying_lap},
                        Sink::throttled, BelongsTo::track),
    analysis<Undercut>("undercut_overcut_advisor", Cadence::strategy,
                       {.level = 6,
                        .category = "level6_undercut_defense",
                        .lines = "level6_undercut_overcut",
                        .when = Undercut::matters},
                       Sink::throttled),
    // Others see at once that he may fight again, and would speak before the green flag.
    analysis<SafetyCar>("safety_car_coach", Cadence::every_tick,
                        {.level = 6, .category = "level6_safety_car", .when = SafetyCar::matters},
                        Sink::throttled),
    analysis<FuelStrategy>("fuel_strategy_advisor", Cadence::strategy,
                           {.level = 6, .category = "level6_fuel_strategy", .when = FuelStrategy::matters},
                           Sink::throttled),
    analysis<TrackPosition>("track_position_advisor", Cadence::strategy,
                            {.level = 6,
                             .category = "level6_position_strategy",
                             .lines = "level6_track_position",
                             .when = TrackPosition::matters},
                            Sink::throttled),
    analysis<Rivals>("competitor_intelligence", Cadence::strategy,
                     {.level = 6,
                      .category = "level6_driver_comparison",
                      .lines = "level6_competitor_intel",
                      .when = Rivals::matters},
                     Sink::throttled),
    analysis<Risk>("risk_assessment_advisor", Cadence::strategy,
                   {.level = 6, .category = Risk::topic, .when = Risk::matters}, Sink::throttled),
    analysis<BlueFlag>("blue_flag_coach", Cadence::strategy,
                       {.level = 6, .category = "level6_blue_flag", .when = BlueFlag::is_shown},
                       Sink::throttled),
    analysis<Formation>("formation_restart_coach", Cadence::strategy,
                        {.level = 6, .category = "level6_formation_restart", .when = Formation::matters},
                        Sink::throttled),
    analysis<OvertakingAids>("drs_p2p_coach", Cadence::strategy,
                             {.level = 6, .category = "level6_drs_p2p", .when = OvertakingAids::matter},
                             Sink::throttled),
    analysis<TyreCompound>(
        "tire_compound_coach", Cadence::strategy,
        {.level = 6, .category = "level6_tire_strategy", .lines = "tire_compound", .when = races_on_track},
        Sink::throttled),
    analysis<Incidents>(
        "post_incident", Cadence::strategy,
        {.lines = "post_incident", .when = Incidents::matter, .asks = {{{6, "level6_post_incident"}}}},
        Sink::throttled),
    analysis<TrackLimits>("track_limits", Cadence::every_tick,
                          {.level = 2, .category = "level2_track_limits", .lines = "track_limits"},
                          Sink::throttled),
    analysis<EngineTemperature>("engine_temp", Cadence::every_tick,
                                {.level = 4, .category = "level4_engine_temp", .when = is_on_the_road},
                                Sink::throttled),
    analysis<TyreWarmUp>(
        "tire_warmup", Cadence::level_5,
        {.level = 5, .category = "level5_tire_warmup", .lines = "tire_warmup", .when = TyreWarmUp::matters},
        Sink::throttled),
    analysis<Defending>(
        "defensive_line", Cadence::level_5,
        {.level = 5, .category = "level5_defensive", .lines = "race_craft", .when = Defending::matters},
        Sink::throttled),
    analysis<DirtyAir>(
        "dirty_air", Cadence::level_5,
        {.level = 5, .category = "level5_dirty_air", .lines = "dirty_air", .when = DirtyAir::matters},
        Sink::throttled),
    analysis<MistakeRecovery>(
        "mistake_recovery_coach", Cadence::level_5,
        {.level = 5, .category = "level5_mistake_recovery", .when = MistakeRecovery::can_help}, Sink::direct),
    analysis<PedalLog>("pedal_log", Cadence::technique_0, {.when = is_driving_freely}, Sink::direct),
    analysis<TrailBraking>("trail_braking_detector", Cadence::technique_0,
                           {.level = 2,
                            .category = "level2_trail_braking",
                            .when = is_practising,
                            .watches_for = "basic_technique"},
                           Sink::direct),
    analysis<Throttle>("throttle_analyzer", Cadence::technique_0,
                       {.level = 2,
                        .category = "level2_throttle",
                        .when = is_driving_freely,
                        .watches_for = "basic_technique"},
                       Sink::direct),
    analysis<Steering>("steering_smoothness", Cadence::technique_0,
                       {.level = 2, .category = "level2_steering", .when = is_driving_freely}, Sink::direct,
                       BelongsTo::corners),
    analysis<SteeringResponse>("steering_response_analyzer", Cadence::every_tick, {}, Sink::direct,
                               BelongsTo::track),
    analysis<Coasting>("coasting_detector", Cadence::technique_1,
                       {.level = 2,
                        .category = "level2_coasting",
                        .when = is_driving_freely,
                        .watches_for = "basic_technique"},
                       Sink::direct),
    analysis<GearLearning>("gear_learning", Cadence::every_tick, {}, Sink::direct),
    analysis<GearChoice>("gear_selection_analyzer", Cadence::technique_1,
                         {.level = 2, .category = "level2_gears", .when = is_driving_freely}, Sink::direct),
    analysis<Kerbs>("curb_usage", Cadence::technique_1,
                    {.level = 2, .category = "level2_curb_usage", .when = is_driving_freely}, Sink::direct,
                    BelongsTo::track),
    analysis<LiftOff>("lift_off", Cadence::technique_2, {.level = 2, .category = "level2_lift_off"},
                      Sink::direct),
    analysis<BrakeHeat>("brake_temperature_coach", Cadence::technique_2,
                        {.level = 4, .category = "level4_brake_temp", .when = is_on_flying_lap},
                        Sink::direct),
    analysis<BrakeWear>("brake_wear_coach", Cadence::technique_2,
                        {.level = 4, .category = "level4_brake_wear", .when = is_on_flying_lap},
                        Sink::direct),
    analysis<WeightTransfer>("weight_transfer_detector", Cadence::every_tick,
                             {.level = 2, .category = "level2_weight_transfer", .when = is_practising},
                             Sink::direct),
    analysis<GripUse>("grip_state", Cadence::corner_pass,
                      {.level = 4, .category = "level4_grip", .when = GripUse::matters}, Sink::direct,
                      BelongsTo::corners),
    analysis<TractionControl>("electronics_detector", Cadence::every_tick, {}, Sink::direct),
    analysis<TyrePressure>("tire_pressure_analyzer", Cadence::every_tick,
                           {.level = 1,
                            .category = "tire_management",
                            .lines = "level4_tire_pressure",
                            .when = is_on_the_road,
                            .asks = {{{4, "level4_tire_pressure"}}}},
                           Sink::direct),
    analysis<TyreBalance>("tire_balance_analyzer", Cadence::every_tick,
                          {.level = 4, .category = "level4_tire_balance", .when = is_on_flying_lap},
                          Sink::direct, BelongsTo::track),
    analysis<Suspension>("suspension_detector", Cadence::corner_pass,
                         {.level = 4, .category = "level4_suspension", .when = is_out_of_race}, Sink::direct,
                         BelongsTo::corners),
    analysis<CornerExit>("corner_exit", Cadence::corner_pass,
                         {.level = 3, .category = "level3_exit", .when = CornerExit::can_be_compared},
                         Sink::throttled, BelongsTo::corners),
    analysis<ApexHits>("apex_hit_rate", Cadence::every_tick,
                       {.level = 3, .category = "level3_apex_hit", .when = is_driving_freely}, Sink::direct,
                       BelongsTo::corners),
    analysis<SectorComparison>("sector_comparison", Cadence::sector_end,
                               {.level = 1, .category = "sector_feedback", .when = is_on_flying_lap},
                               Sink::direct, BelongsTo::track),
    analysis<LapSummary>("lap_summary", Cadence::lap_end, {.level = 1, .category = "lap_completion"},
                         Sink::direct),
    analysis<WetPatience>("wet_patience", Cadence::lap_end, {.level = 5, .category = "mental_coaching"},
                          Sink::direct),
    analysis<WetPace>("wet_pace", Cadence::lap_end, {.level = 5, .category = "wet_pace"}, Sink::direct),
    analysis<Consistency>(
        "consistency_analyzer", Cadence::lap_end,
        {.level = 5, .category = "level5_consistency", .lines = "consistency", .when = is_no_qualifying},
        Sink::direct, BelongsTo::track),
    analysis<OptimalLap>("optimal_lap_calculator", Cadence::lap_end,
                         {.level = 5, .category = "level5_optimal", .lines = "optimal"}, Sink::direct,
                         BelongsTo::track),
    analysis<Flow>("flow_state_detector", Cadence::lap_end, {.level = 5, .category = "level5_flow_state"},
                   Sink::direct, BelongsTo::track),
    analysis<RacePace>("race_pace_predictor", Cadence::lap_end,
                       {.level = 6, .category = "level6_race_pace", .when = RacePace::matters}, Sink::direct),
    analysis<TyreSaving>("tire_saving_advisor", Cadence::lap_end,
                         {.level = 6, .category = "level6_tire_saving", .when = races_on_track},
                         Sink::direct),
    analysis<LapDifferential>("differential", Cadence::lap_end,
                              {.level = 5, .category = "level5_differential", .lines = "differential"},
                              Sink::direct),
    analysis<Weaknesses>("weakness_analyzer", Cadence::lap_end,
                         {.level = 5, .category = "level5_weakness", .lines = "weakness"}, Sink::direct),
    analysis<Radio>("radio_comms", Cadence::after_laps,
                    {.lines = "level6_comms",
                     .when = Radio::is_on,
                     .asks = {{{1, "race_awareness"}, {6, "level6_comms"}}}},
                    Sink::throttled),
    analysis<QualifyingPlace>(
        "qualifying_place", Cadence::after_laps,
        {.lines = "level6_comms", .when = QualifyingPlace::matters, .asks = {{{6, "level6_comms"}}}},
        Sink::direct),
    analysis<PositionStrategy>("position_strategy", Cadence::after_laps,
                               {.lines = "position_strategy",
                                .when = PositionStrategy::is_on,
                                .asks = {{{1, "race_awareness"}, {5, "level5_position_strategy"}}}},
                               Sink::throttled),
    analysis<GapManagement>("gap_management_advisor", Cadence::after_laps,
                            {.level = 6, .category = "level6_gap_management", .when = GapManagement::matters},
                            Sink::throttled),
    analysis<GapAnalysis>(
        "gap_analyzer", Cadence::after_laps,
        {.when = GapAnalysis::is_on, .asks = {{{1, "race_awareness"}, {5, "level5_gap_analysis"}}}},
        Sink::throttled),
    analysis<RaceBriefing>("race_briefing", Cadence::after_laps, {.lines = "level6_comms"}, Sink::direct),
    analysis<ForTheSetup>("setup_figures", Cadence::after_laps, {}, Sink::direct),
};

}

// The one way to the rows from outside, as the array itself has internal linkage. The array is a
// constant with static storage, so the span stays valid as long as the program runs, the rows
// can't be changed through it, and it can be read even while other statics are being set up. The
// array's size is deduced, so a new row needs no count, but each entry must be a constant
// expression of the same type. Row order reaches the callers: coaching_topics lists the topics in
// it, and where two rows share one, as TyreHeat and TyrePressure do, the first settles its place.
std::span<const Analysis> analysis_table() { return table; }

}
