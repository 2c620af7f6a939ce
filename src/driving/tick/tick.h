#pragma once
#include "coaching/levels.h"
#include "coaching/queue/modes.h"
#include "coaching/segments/technique_log.h"
#include "driving/readings/hindrance.h"
#include "driving/readings/hot_pressures.h"
#include "driving/readings/impacts.h"
#include "driving/readings/pit_visits.h"
#include "driving/readings/rain_forecast.h"
#include "driving/standings/race_place.h"
#include "driving/tick/corner_list.h"
#include "driving/tick/store_reads.h"
#include "names/track_identity.h"
#include "telemetry/frame_tick.h"

#include <cstdint>
#include <memory>
#include <optional>

class Texts;

namespace driving {

class BrakePedal;
class CornerScores;
class PendingWrites;
class RadioCalls;
struct CoachingState;
struct CornerPass;
struct LiveRows;
struct SectorEnd;
struct LapResult;
struct References;

// Whom the analyses may ask and tell, and what the frame and the settings say by themselves
struct TickFacts {
    const telemetry::FrameTick& frame_tick;
    const telemetry::TelemetryData& frame;
    const settings::CoachingConfig& coaching;
    coaching::AllowedTopics& topics;
    const Texts& texts;
    const names::TrackIdentity& track;
    const References& references;
    const BrakePedal& brake;
    const LiveRows& rows;               // that are being recorded
    PendingWrites& writes;              // to the store, as soon as it is free
    coaching::TechniqueLog& technique;  // faults of the driver's hands and feet are written down here
    RadioCalls& radio_calls;            // from the pit wall, until there is time for them
    CoachingState& coaching_state;
    StoreReads reads;
    const IdealPressures& ideal_pressures;  // may be empty
    telemetry::SessionOpponents standings;  // of the frame, in the order of the race and with every gap

    std::shared_ptr<const CornerList> corners;

    names::GameKind game = names::GameKind::ACC;  // that the user has chosen, else the connected one
    telemetry::LapPhase phase = telemetry::LapPhase::PreSession;
    Instant at;
    // Seconds, on the clock that lines and cooldowns go by; it starts again with each connection.
    double now = 0;
    std::uint32_t number = 0;  // of the step's own ticks
    int throttle_level = 1;    // how much less a slow computer has to do; 1: nothing is left out
    coaching::Tier tier = coaching::Tier::balanced;
    coaching::TrackSurface surface = coaching::TrackSurface::dry;  // as the queue has taken it

    bool race = false, qualifying = false, wet = false;
    bool in_pits = false;           // in the box or the lane
    bool analysis_enabled = false;  // on a flying lap, and the coach may speak

    float green_at_ms = 0;  // when the race began, on the clock of `frame.session`

    bool is_settling = false;  // the game has just connected or begun a session: nothing is recorded

    [[nodiscard]] bool may_be_race() const { return race || frame.session.may_be_race(); }
};

// What the driver's car has been through, and what it is in
struct OwnCar {
    PitVisits own_pits;
    bool has_just_hit = false;              // something, in the last three seconds
    std::optional<Contact> contact;         // ... that has hurt the car, in the last ten
    bool close_battle = false;              // somebody is less than 0.4 s away
    bool held_up = false;                   // by a car close ahead
    Hindrance hindrance = Hindrance::none;  // why this moment tells nothing of how he drives
    bool takes_it_easy = false;             // home, to cool the tires, or behind a safety car
    bool brakes_by_key = false;  // which is down or not: he drives with a keyboard, or with buttons
    bool is_coached = false;     // a corner costs him time, and he is being told so

    // The other one chooses speed and line for both of them.
    [[nodiscard]] bool is_behind_slower_car() const { return held_up || hindrance == Hindrance::slower_car; }
    // By more than a car ahead, behind which his hands and feet still tell something
    [[nodiscard]] bool is_disturbed() const {
        return hindrance == Hindrance::yellow_flag || hindrance == Hindrance::off_road;
    }
};

// How the race stands for him, and how long it lasts
struct RaceOutlook {
    RacePlace place;
    double place_held_s = 0;  // since when he has had it; through a pass it goes to and fro
    // None until laps have shown it
    std::optional<float> pace;          // s, of a normal lap now
    std::optional<float> fuel_per_lap;  // l
    float fuel_saved_per_lap = 0;       // ... against a usual lap
    std::optional<float> laps_to_go;    // from here to the end of the race
    float laps_to_green = 0;            // before the race begins, on the same fuel
    bool end_is_guessed = false;        // by time, and no lap has shown yet how long one takes
    bool is_time_up = false;            // of a race by time: at the latest when the leader ends this lap
    bool may_last_longer = false;       // ... by a lap: nobody knows where he is
    RainToCome rain;
    float laps_driven = 0;  // the part of this one, too; steady where the game counts a lap late
};

// What every part of the driving step knows of the moment. Made once a tick, from parts that are complete: a
// question that takes a tick cannot be asked before.
struct Tick : TickFacts, OwnCar, RaceOutlook {
    bool saves_fuel = false;     // it gets home if he saves, and that has been the plan for a while
    bool asked_to_save = false;  // fuel, until it lasts; tyres or energy in the last two minutes

    const names::CornerDefinition* in_corner = nullptr;  // taking it or braking for it
    const CornerScores* corner_scores = nullptr;         // of the passes so far

    // The road here, by the racing line of the best lap
    std::optional<float> curvature;           // 1/m
    std::optional<float> sharpest_ahead;      // ... within the next 150 m
    std::optional<float> racing_line_offset;  // m to its side; the sign tells which side

    // What has just happened, for the analyses that run on it
    const CornerPass* corner = nullptr;
    const SectorEnd* sector = nullptr;
    const LapResult* lap = nullptr;

    // The driver has taken the flag. Whether it is too late for a stop is another question: see pit_advice.h
    [[nodiscard]] bool has_finished() const { return frame.signs.has_finished.value_or(false); }
    [[nodiscard]] bool is_on_push_lap() const {
        return qualifying && phase == telemetry::LapPhase::HotLap && !takes_it_easy;
    }
    [[nodiscard]] bool allows(int level, std::string_view category) const {
        return topics.allows(level, category);
    }
    [[nodiscard]] double cooldown_factor() const { return coaching::cooldown_factor(tier); }
};

}
