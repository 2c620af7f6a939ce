#pragma once
#include "base/guarded.h"
#include "coaching/queue/modes.h"
#include "driving/analyses/brake_points.h"
#include "driving/analyses/car/brake_heat.h"
#include "driving/analyses/car/brake_wear.h"
#include "driving/analyses/car/engine_temperature.h"
#include "driving/analyses/car/grip_use.h"
#include "driving/analyses/car/slip_map.h"
#include "driving/analyses/car/slippery_corners.h"
#include "driving/analyses/car/suspension.h"
#include "driving/analyses/car/tc_level.h"
#include "driving/analyses/car/traction_control.h"
#include "driving/analyses/car/tyre_balance.h"
#include "driving/analyses/car/tyre_compound.h"
#include "driving/analyses/car/tyre_heat.h"
#include "driving/analyses/car/tyre_pressure.h"
#include "driving/analyses/car/tyre_saving.h"
#include "driving/analyses/car/tyre_warm_up.h"
#include "driving/analyses/car/weight_transfer.h"
#include "driving/analyses/corners/corner_exit.h"
#include "driving/analyses/lap_summary.h"
#include "driving/analyses/laps/consistency.h"
#include "driving/analyses/laps/flow.h"
#include "driving/analyses/laps/lap_differential.h"
#include "driving/analyses/laps/mistake_recovery.h"
#include "driving/analyses/laps/optimal_lap.h"
#include "driving/analyses/laps/weaknesses.h"
#include "driving/analyses/laps/wet_pace.h"
#include "driving/analyses/laps/wet_patience.h"
#include "driving/analyses/race/blue_flag.h"
#include "driving/analyses/race/defending.h"
#include "driving/analyses/race/dirty_air.h"
#include "driving/analyses/race/formation.h"
#include "driving/analyses/race/gap_analysis.h"
#include "driving/analyses/race/gap_management.h"
#include "driving/analyses/race/incidents.h"
#include "driving/analyses/race/position_strategy.h"
#include "driving/analyses/race/race_briefing.h"
#include "driving/analyses/race/race_pace.h"
#include "driving/analyses/race/radio.h"
#include "driving/analyses/race/radio_calls.h"
#include "driving/analyses/race/risk.h"
#include "driving/analyses/race/rivals.h"
#include "driving/analyses/race/safety_car.h"
#include "driving/analyses/race/track_limits.h"
#include "driving/analyses/race/track_position.h"
#include "driving/analyses/race/undercut.h"
#include "driving/analyses/sector_comparison.h"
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
#include "driving/corners/corner_scores.h"
#include "driving/driver_history.h"
#include "driving/laps/fuel_tracker.h"
#include "driving/laps/stint_tracker.h"
#include "driving/live_track.h"
#include "driving/training_plan.h"

#include <atomic>

namespace driving {

// What the driving step shares with the rest of the program.
struct CoachingState {
    // Written by the step, and read by anybody
    Snapshot<std::optional<DriverSessionContext>> session_context;  // of the session that is recorded
    Snapshot<std::optional<TrainingPlan>> training_plan;
    Snapshot<std::vector<coaching::CoachingMessage>> parting_words;  // once the driver has left the game
    Snapshot<FuelTracker> fuel;                                      // as of the last lap
    Snapshot<LiveTrack> live_track;
    Snapshot<std::optional<CornerScore>> corner_score;  // of the last corner
    std::atomic<coaching::MentalState> state_of_mind = coaching::MentalState::calm;

    Guarded<StintTracker> stint;  // for the setup step, which also writes into it

    Guarded<RadioCalls> radio_calls;  // from the pit wall, until there is time for them
    std::atomic<bool> race_update_wanted = false;

    // The records of the analyses, in the order of their rows in step/analyses.cpp
    Guarded<BrakePoints> brake_points;
    Guarded<SlipMap> slip_map;
    Guarded<SlipperyCorners> slippery_corners;
    Guarded<TyreHeat> tyre_heat;
    Guarded<FuelLevel> fuel_level;
    Guarded<WeatherChanges> weather_changes;
    Guarded<TrackCondition> track_condition;
    Guarded<TrackTemperature> track_temperature;
    Guarded<WeatherStrategy> weather_strategy;
    Guarded<PitWindow> pit_window;
    Guarded<Undercut> undercut;
    Guarded<SafetyCar> safety_car;
    Guarded<FuelStrategy> fuel_strategy;
    Guarded<TrackPosition> track_position;
    Guarded<Rivals> rivals;
    Guarded<Risk> risk;
    Guarded<BlueFlag> blue_flag;
    Guarded<Formation> formation;
    Guarded<TyreCompound> tyre_compound;
    Guarded<Incidents> incidents;
    Guarded<TrackLimits> track_limits;
    Guarded<EngineTemperature> engine_temperature;
    Guarded<TyreWarmUp> tyre_warm_up;
    Guarded<Defending> defending;
    Guarded<DirtyAir> dirty_air;
    Guarded<MistakeRecovery> mistake_recovery;
    Guarded<PedalLog> pedal_log;
    Guarded<TrailBraking> trail_braking;
    Guarded<Throttle> throttle;
    Guarded<Coasting> coasting;
    Guarded<LiftOff> lift_off;
    Guarded<BrakeHeat> brake_heat;
    Guarded<BrakeWear> brake_wear;
    Guarded<WeightTransfer> weight_transfer;
    Guarded<GripUse> grip_use;
    Guarded<TractionControl> traction_control;
    Guarded<TcLevel> tc_level;
    Guarded<TyrePressure> tyre_pressure;
    Guarded<TyreBalance> tyre_balance;
    Guarded<Suspension> suspension;
    Guarded<CornerExit> corner_exit;
    Guarded<SectorComparison> sector_comparison;
    Guarded<LapSummary> lap_summary;
    Guarded<WetPatience> wet_patience;
    Guarded<WetPace> wet_pace;
    Guarded<Consistency> consistency;
    Guarded<OptimalLap> optimal_lap;
    Guarded<Flow> flow;
    Guarded<TyreSaving> tyre_saving;
    Guarded<LapDifferential> lap_differential;
    Guarded<RacePace> race_pace;
    Guarded<Weaknesses> weaknesses;
    Guarded<Radio> radio;
    Guarded<PositionStrategy> position_strategy;
    Guarded<GapManagement> gap_management;
    Guarded<GapAnalysis> gap_analysis;
    Guarded<RaceBriefing> race_briefing;
};

}
