#pragma once
#include "base/record/describe.h"
#include "telemetry/frame/session_kind.h"
#include "telemetry/frame/told.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace telemetry {

using Wheels = std::array<float, 4>;  // front left, front right, rear left, rear right
using Vec3 = std::array<float, 3>;    // in the world: x, y (up), z

enum class PitLaneRule : std::uint8_t { Closed, LeadLapOnly, Open };
constexpr auto description(Of<PitLaneRule>) {
    return enumeration("PitLaneRule", "Closed", "LeadLapOnly", "Open");
}

enum class CarLocation : std::uint8_t { OnTrack, PitEntry, InPitLane, InPitBox, PitExit };
constexpr auto description(Of<CarLocation>) {
    return enumeration("CarLocation", "OnTrack", "PitEntry", "InPitLane", "InPitBox", "PitExit");
}

enum class BroadcastEventType : std::uint8_t {
    GreenFlag,
    SessionOver,
    Penalty,
    Accident,
    LapCompleted,
    BestSessionLap,
    BestPersonalLap,
    PitEntry,
    PitExit,
    Overtake,
    Battle,
    Unknown
};
constexpr auto description(Of<BroadcastEventType>) {
    return enumeration("BroadcastEventType", "GreenFlag", "SessionOver", "Penalty", "Accident",
                       "LapCompleted", "BestSessionLap", "BestPersonalLap", "PitEntry", "PitExit", "Overtake",
                       "Battle", "Unknown");
}

// What falls from the sky and what lies on the road are two questions, and many games answer only the first.
enum class Rain : std::uint8_t { unknown, none, falls };
enum class Road : std::uint8_t { unknown, dry, damp, wet };

// Rolling, behind a formation lap that always comes first, or from the grid, to which a formation lap leads
// back.
struct RaceStart {
    bool is_rolling = false;
    float green_from = 0.97F;  // of the formation lap: where the leader may get the green light
};

// Absent and zero are different: what a game does not provide is absent. The codes stand in session_codes.h.
struct SessionContext {
    // kind of session as a small code: below 4 a practice kind, 4 to 9 a qualifying kind, 10 and above a race
    // kind
    std::optional<std::uint8_t> session_type;
    // phase of the session, a small code; a session whose session_type is absent and whose session_phase is 2
    // or 3 counts as a race
    std::optional<std::uint8_t> session_phase;
    std::optional<std::uint8_t> track_temp;       // whole °C
    std::optional<std::uint8_t> ambient_temp;     // air temperature, whole °C
    std::optional<float> rain_level;              // current rain as a fraction from 0 (dry) to 1 (heaviest)
    std::optional<float> wetness;                 // track wetness as a fraction from 0 to 1
    std::optional<float> clouds;                  // cloud cover as a fraction from 0 to 1
    std::optional<float> time_remaining_ms;       // time left in the session, ms
    std::optional<std::int32_t> total_race_laps;  // laps of a race run over a lap count
    // forecast rain intensity code in 10 minutes (same scale as rain_intensity)
    std::optional<std::int32_t> rain_in_10min;
    std::optional<std::int32_t> rain_in_30min;  // forecast rain intensity code in 30 minutes
    std::optional<float> time_of_day;           // time of day at the track
    // current rain, a code: 0 no rain, higher values heavier rain
    std::optional<std::int32_t> rain_intensity;
    // track grip or surface state, a code; values above 4 mean a wet surface
    std::optional<std::int32_t> track_grip;
    // track_grip carries the game's surface-state code (and is then the deciding wetness signal)
    bool track_grip_is_surface = false;
    std::optional<std::uint8_t> safety_car_status;         // safety-car or caution state, a code
    std::optional<std::uint8_t> flag_status;               // flag shown to the player, a code
    std::optional<bool> global_yellow;                     // a yellow flag is out anywhere on the track
    std::optional<PitLaneRule> pit_lane;                   // who may use the pit lane
    std::optional<std::int32_t> pit_window_start_seconds;  // s
    std::optional<std::int32_t> pit_window_end_seconds;    // s
    std::optional<std::int32_t> pit_window_start_lap, pit_window_end_lap;  // in place of them; laps done
    std::optional<bool> mandatory_pit_done;  // the mandatory pit stop has been served
    // mandatory pit stops still to serve; values of 250 and above carry no count
    std::optional<std::int32_t> missing_mandatory_pits;
    std::optional<float> session_elapsed_ms;  // time since the session started, ms
    // index of the session within the event (changes when the game moves to the next session)
    std::optional<std::int32_t> session_index;
    std::optional<std::int32_t> penalty_type;             // a code
    std::optional<float> penalty_time_seconds;            // time penalty to serve, s
    std::optional<float> wind_speed;                      // m/s
    std::optional<float> wind_direction;                  // rad
    std::optional<std::int32_t> stint_time_remaining_ms;  // time left in the driver's current stint, ms
    // driving time left for the driver in the whole event, ms
    std::optional<std::int32_t> total_stint_time_remaining_ms;
    // the game's broadcasting connection is up; present only for a game that has such a connection
    std::optional<bool> broadcasting_connected;
    bool session_ending = false;
    std::optional<float> ve_fraction;  // virtual energy left, as a fraction from 0 to 1
    // virtual energy used per lap, as a fraction of the full allowance
    std::optional<float> ve_per_lap;

    // Not in the JSON form:
    std::optional<RaceStart> race_start;  // none: the game has both, and does not tell
    std::int32_t laps_after_zero = 0;     // that a race by time goes on for when its clock has reached 0
    bool ends_for_each = false;  // ... and then for each car at its next crossing, wherever the leader is
    bool clocks_events = false;  // the frame's events carry the time of `session_elapsed_ms`
    bool tells_results = false;  // `session_phase` says when the result is final
    bool has_only_led = false;   // in a game that names no kind of session: maybe he is alone
    bool fixed_setup = false;    // only what is in the cockpit can be adjusted

    // Questions that everybody asks of a session, answered once
    [[nodiscard]] std::optional<SessionKind> kind() const;  // none: the game names none
    [[nodiscard]] Rain rain() const;
    [[nodiscard]] Road road() const;  // for who chooses tyres. Who is only careful in the wet asks `is_wet`
    [[nodiscard]] bool is_race() const;
    [[nodiscard]] bool may_be_race() const;  // some games do not tell
    [[nodiscard]] bool is_practice() const;
    [[nodiscard]] bool tells_weather() const;
    [[nodiscard]] bool is_wet() const;  // it rains, or the road is wet
    [[nodiscard]] bool is_raining() const;
    [[nodiscard]] bool is_neutralized() const;  // by a real or a virtual safety car: nobody may overtake
    [[nodiscard]] float wetness_level() const;  // 0 to 1
    [[nodiscard]] std::pair<float, float> track_grip_scales() const;
    [[nodiscard]] bool stint_time_ok(std::optional<float> elapsed_base_ms) const;
    [[nodiscard]] std::optional<std::int32_t> missing_mandatory_pits_count() const;
    [[nodiscard]] std::optional<std::int32_t> laps_remaining(std::int32_t completed_laps) const;
    [[nodiscard]] bool session_finished(std::int32_t current_lap_time_ms) const;
};
constexpr auto description(Of<SessionContext>) {
    using T = SessionContext;
    return record(
        "SessionContext", field<&T::session_type>(), field<&T::session_phase>(), field<&T::track_temp>(),
        field<&T::ambient_temp>(), field<&T::rain_level>(), field<&T::wetness>(), field<&T::clouds>(),
        field<&T::time_remaining_ms>(), field<&T::total_race_laps>(), field<&T::rain_in_10min>(),
        field<&T::rain_in_30min>(), field<&T::time_of_day>(), field<&T::rain_intensity>(),
        field<&T::track_grip>(), field<&T::track_grip_is_surface>(), field<&T::safety_car_status>(),
        field<&T::flag_status>(), field<&T::global_yellow>(), field<&T::pit_lane>(),
        field<&T::pit_window_start_seconds>(), field<&T::pit_window_end_seconds>(),
        field<&T::mandatory_pit_done>(), field<&T::missing_mandatory_pits>(), field<&T::session_elapsed_ms>(),
        field<&T::session_index>(), field<&T::penalty_type>(), field<&T::penalty_time_seconds>(),
        field<&T::wind_speed>(), field<&T::wind_direction>(), field<&T::stint_time_remaining_ms>(),
        field<&T::total_stint_time_remaining_ms>(), field<&T::broadcasting_connected>(),
        field<&T::session_ending>(), field<&T::ve_fraction>(), field<&T::ve_per_lap>());
}

struct OpponentData {
    std::int32_t id = 0;                        // the game's id of the car, unique in the session
    std::string name;                           // driver name
    std::int32_t lap_number = 0;                // the car's lap counter
    float lap_distance = 0;                     // position along the lap as a fraction from 0 to 1
    bool is_active = false;                     // the car is active in the session
    std::optional<std::int32_t> race_position;  // overall position, counting from 1
    std::optional<Vec3> world_position;         // position in world coordinates, m, in the order x, y (up), z
    std::optional<float> heading;               // heading (yaw), rad
    std::optional<float> speed;                 // speed in km/h
    std::optional<std::int32_t> last_lap_time_ms;     // ms
    std::optional<std::int32_t> best_lap_time_ms;     // ms
    std::optional<std::int32_t> current_lap_time_ms;  // time so far in the current lap, ms
    std::optional<std::int32_t> delta_to_leader_ms;   // time behind the leader, ms
    std::optional<std::int32_t> laps_behind_leader;
    std::optional<CarLocation> pit_status;       // where the car is with respect to the pit lane
    std::optional<std::uint8_t> pit_stops;       // pit stops made
    std::optional<std::string> car_number;       // race number
    std::optional<std::int32_t> class_position;  // position within the class, counting from 1
    std::optional<std::string> car_class;
    std::optional<std::int32_t> current_sector;
    std::optional<std::int32_t> gap_to_front_ms;    // gap to the car in front of it, ms
    std::optional<std::uint8_t> penalties_seconds;  // time penalties collected, s
    std::optional<std::string> tyre_compound_name;  // tyre compound fitted
    std::optional<bool> lap_valid;
    std::optional<std::string> team_name;
    std::optional<std::string> car_model;
    std::optional<std::uint8_t> incidents;         // incident count
    std::optional<std::int32_t> gap_to_behind_ms;  // gap to the car behind it, ms
    std::optional<float> gap_to_player_seconds;    // s
    std::optional<std::int32_t> live_delta_ms;     // ms

    // Not in the JSON form: it has taken the flag. None: the game tells it of no car.
    std::optional<bool> has_finished;

    // Where a game does not tell, it is on the track and drives. Some games call the whole pit lane the way
    // to the box, or from it.
    [[nodiscard]] bool is_on_track() const;  // neither in the pits nor on its way in or out
    [[nodiscard]] bool stands() const;       // wherever that is
    [[nodiscard]] bool stands_on_track() const { return is_on_track() && stands(); }
    [[nodiscard]] bool drives() const { return is_on_track() && !stands(); }
};
constexpr auto description(Of<OpponentData>) {
    using T = OpponentData;
    return record("OpponentData", field<&T::id>(), field<&T::name>(), field<&T::lap_number>(),
                  field<&T::lap_distance>(), field<&T::is_active>(), field<&T::race_position>(),
                  field<&T::world_position>(), field<&T::heading>(), field<&T::speed>(),
                  field<&T::last_lap_time_ms>(), field<&T::best_lap_time_ms>(),
                  field<&T::current_lap_time_ms>(), field<&T::delta_to_leader_ms>(),
                  field<&T::laps_behind_leader>(), field<&T::pit_status>(), field<&T::pit_stops>(),
                  field<&T::car_number>(), field<&T::class_position>(), field<&T::car_class>(),
                  field<&T::current_sector>(), field<&T::gap_to_front_ms>(), field<&T::penalties_seconds>(),
                  field<&T::tyre_compound_name>(), field<&T::lap_valid>(), field<&T::team_name>(),
                  field<&T::car_model>(), field<&T::incidents>(), field<&T::gap_to_behind_ms>(),
                  field<&T::gap_to_player_seconds>(), field<&T::live_delta_ms>());
}

struct SpokenPosition {
    std::int32_t position, field;  // 0: not known
};

struct SessionOpponents {
    // the other cars of the session, in the order the reader lists them
    std::vector<OpponentData> opponents;
    std::int32_t player_position = 0;    // the player's overall position, counting from 1; 0 when unknown
    Told<std::int32_t> total_cars;       // in the session, the player's included
    std::optional<float> gap_to_ahead;   // s
    std::optional<float> gap_to_behind;  // s
    std::optional<float> gap_to_leader;  // s
    std::optional<std::int32_t> focused_car_id;  // id of the car the game's camera follows (spectating)
    std::string player_name;                     // the player's driver name; empty when unknown
    std::optional<std::int32_t> player_last_lap_time_ms;  // ms
    std::optional<std::int32_t> player_best_lap_time_ms;  // ms
    // the player's position within the class, counting from 1
    std::optional<std::int32_t> player_class_position;
    std::optional<std::string> player_car_class;
    std::optional<std::int32_t> spoken_position;   // the position to announce to the driver
    std::optional<std::string> player_car_number;  // the player's race number
    std::optional<std::int32_t> car_ahead_id;
    std::optional<std::int32_t> car_behind_id;

    // Not in the JSON form: the player's lap as `lap_number` counts those of the others, for places on the
    // road. It turns together with his place on the lap, also at a race's first crossing, which ends no lap.
    // None: the frame's.
    std::optional<std::int32_t> player_lap;
    bool is_result =
        false;  // the game's own, of a race: penalties may have turned the order of the line round

    // The position to tell the driver, and among how many: of the class where there is one.
    [[nodiscard]] SpokenPosition spoken_position_and_field() const;
};
constexpr auto description(Of<SessionOpponents>) {
    using T = SessionOpponents;
    return record("SessionOpponents", field<&T::opponents>(), field<&T::player_position>(),
                  field<&T::total_cars>(), field<&T::gap_to_ahead>(), field<&T::gap_to_behind>(),
                  field<&T::gap_to_leader>(), field<&T::focused_car_id>(), field<&T::player_name>(),
                  field<&T::player_last_lap_time_ms>(), field<&T::player_best_lap_time_ms>(),
                  field<&T::player_class_position>(), field<&T::player_car_class>(),
                  field<&T::spoken_position>(), field<&T::player_car_number>(), field<&T::car_ahead_id>(),
                  field<&T::car_behind_id>());
}

struct BroadcastEvent {
    BroadcastEventType event_type = BroadcastEventType::Unknown;  // kind of event
    std::string message;                                          // the game's own text of the event
    std::int32_t time_ms = 0;                                     // session time of the event, ms
    std::int32_t car_index = 0;                                   // id of the car concerned
    std::optional<std::string> driver_name;                       // driver concerned
    std::optional<std::string> driver2_name;  // second driver concerned, for events between two cars
    std::optional<std::string> detail;        // further detail of the event

    // Not in the JSON form: what `detail` words
    struct Places {
        std::int32_t from = 0, to = 0;
    };
    std::optional<Places> places;             // of an overtake
    std::optional<std::int32_t> lap_time_ms;  // of the best lap
    bool is_disqualification = false;
};
constexpr auto description(Of<BroadcastEvent>) {
    using T = BroadcastEvent;
    return record("BroadcastEvent", field<&T::event_type>(), field<&T::message>(), field<&T::time_ms>(),
                  field<&T::car_index>(), field<&T::driver_name>(), field<&T::driver2_name>(),
                  field<&T::detail>());
}

}
