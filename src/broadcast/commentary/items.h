#pragma once
#include "base/clock.h"
#include "telemetry/frame/session_kind.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

// What the booth can be asked to talk about. A race event is found by the event selector, waits in the call
// queue, and is voiced by the booth as one exchange of up to three lines.
namespace commentary {

// Milliseconds on the session's clock. Before a race has one, a running count far below zero.
using EventTime = std::int32_t;

// A car of the field, as the simulator names it
struct CarEntry {
    std::string car_number, driver;
    std::uint16_t car = 0;
};
struct GridEntry {
    std::uint16_t position = 0;
    std::string car_number, driver;
    std::uint16_t car = 0;
};
using CarList = std::shared_ptr<const std::vector<CarEntry>>;  // of one tick, in race order

struct WeatherRecord {
    std::optional<std::int16_t> track_temperature, air_temperature;  // °C
    std::optional<std::uint8_t> rain, clouds;                        // 0 to 10
    std::optional<bool> wet_track, rain_within_10_minutes, rain_within_30_minutes;
};

struct TrackPosition {
    std::optional<float> track_length;  // m
    float lap_fraction = 0;
};

enum class PenaltyCode : std::uint8_t {
    drive_through,
    stop_go_10,
    stop_go_20,
    stop_go_30,
    time,
    disqualified
};

struct RaceStart {
    std::optional<CarEntry> pole;
    std::vector<CarEntry> front_row;
    std::optional<WeatherRecord> weather = {};  // of a wet one, unless the formation lap's call has told it
};
struct RaceFinish {
    std::vector<CarEntry> classification;
    std::optional<CarEntry> winner;  // unless his own call was heard
    std::optional<CarEntry> fastest_lap;
    std::vector<CarEntry> retired = {};  // whose stop on the track was seen
};
struct FinishingOrder {
    std::vector<GridEntry> finishers;
    bool at_the_line = false;  // told as they come home, not with the result
};
struct Overtake {
    std::string driver;
    std::optional<std::string> passed;
    std::uint16_t car = 0, from = 0, to = 0;
    bool is_inherited = false;  // the other has spun, crashed or broken down: nobody has beaten him
};
struct BatchedOvertakes {
    std::vector<Overtake> overtakes;
    std::uint8_t window_s = 0;
};
struct Accident {
    std::string driver;
    std::optional<std::string> other, detail;
    std::uint16_t car = 0;
    bool stopped = false;  // seen standing, rather than reported
    std::optional<TrackPosition> place;
    bool drives_again = false;  // since he stood
};
struct FastestLap {
    std::string driver;
    std::optional<std::string> lap_time;
    std::uint16_t car = 0;
    std::optional<CarEntry> beaten = {};  // who was the fastest until then, whether it was called or not
};
struct PitEntry {
    std::string driver;
    std::uint16_t car = 0;
    std::optional<PenaltyCode> penalty;  // that is served with this stop
};
struct PitExit {
    std::string driver;
    std::uint16_t car = 0;
    std::optional<PenaltyCode> penalty;
};
struct StartingGrid {
    std::vector<GridEntry> grid;
};
struct FormationLap {
    WeatherRecord weather;
};
struct LeaderOnCamera {
    std::string driver;
    std::uint16_t car = 0;
};
struct TrackCut {
    std::string driver;
    std::uint16_t car = 0;
};
struct Penalty {
    std::string driver;
    std::uint16_t car = 0;
    std::optional<PenaltyCode> code;  // absent: the simulator's own message
    bool moves_finishers = false;     // a disqualification behind the flag
};
struct PenaltyWithdrawn {
    std::string driver;
    std::uint16_t car = 0;
};
struct LastLap {  // of the race: the leader has begun it
    std::string driver;
    std::uint16_t car = 0;
    bool is_neutralized = false;
};
struct Finisher {
    std::string driver;
    std::uint16_t car = 0, position = 0;
    bool is_provisional = false;  // a penalty may still change it
    bool has_moved_up = false;    // somebody ahead of him is disqualified
};
struct SessionStart {
    std::optional<std::string> track;
    WeatherRecord weather;
};
struct GridWalk {
    std::string driver, car_number;
    std::uint16_t car = 0, position = 0;
    bool stands = false;
};
struct SafetyCar {
    std::string driver;  // who leads
    std::uint16_t car = 0;
    bool is_virtual = false;
    bool is_out = false;    // else the race goes on
    bool comes_in = false;  // at the end of this lap
};
enum class RainChange : std::uint8_t { begins, gets_heavier, ends };
struct Rain {
    RainChange change = {};
};
struct QualifyingResult {
    std::vector<GridEntry> grid;  // its first places, from pole on
};

using Happening =
    std::variant<RaceStart, RaceFinish, FinishingOrder, Overtake, BatchedOvertakes, Accident, FastestLap,
                 PitEntry, PitExit, StartingGrid, FormationLap, LeaderOnCamera, TrackCut, Penalty, LastLap,
                 Finisher, SessionStart, GridWalk, SafetyCar, Rain, QualifyingResult, PenaltyWithdrawn>;

using telemetry::SessionKind;

struct CommentaryJob {
    Happening what;
    EventTime event_time = 0;
    std::int32_t max_age = 0;  // ms after the event
    std::int32_t held = 0;     // ms that it waited because the booth was busy
    std::optional<std::uint16_t> position = {};
    std::optional<std::uint8_t> session_phase = {};
    SessionKind session = SessionKind::race;
    CarList cars = {};  // the field in the tick of the event
};

// A car in a look at the field, which is taken every five seconds
struct StandingsEntry {
    std::string name, car_number;
    std::optional<std::string> car_class;
    std::optional<std::uint32_t> gap_ms;  // to the car one place ahead
    std::uint16_t car_id = 0, race_position = 0;
    bool on_track = false, stands = false, shares_name = false;
};
struct FieldLook {
    EventTime at = 0;
    std::vector<StandingsEntry> cars;  // by position
    bool is_neutralized = false;       // nobody may pass, and the gaps say nothing
};

// What there is to say when nothing happens
struct PositionsGained {
    StandingsEntry car;
    std::uint16_t from = 0;
};
struct ClosingIn {  // or right behind him all the time
    StandingsEntry chasing, ahead;
    std::uint32_t old_gap_ms = 0;
};
struct TopFiveRundown {  // the language model makes a sentence of it, else the lead tells who leads
    std::vector<StandingsEntry> cars;
    bool leader_is_new = false;                         // then the lead tells it, also with a model
    std::optional<StandingsEntry> stopped_leader = {};  // who has left it to him, in the pits
    bool stop_was_called = false;                       // as he drove in
    bool is_inherited = false;                          // as in Overtake
};
struct EvergreenTopic {
    std::uint8_t number = 0;
};
struct TimeToGo {
    std::string left;  // "20 minutes", "five laps"
};
struct Discussion {
    std::variant<PositionsGained, ClosingIn, TopFiveRundown, EvergreenTopic, TimeToGo> pick;
    EventTime at = 0;
    CarList cars = {};
    std::string track = {};  // as the game calls it
};

struct Replay {
    CommentaryJob job;  // what it shows
    EventTime at = 0;
    std::optional<Instant> deadline;  // when the game goes back to the race
};

using BoothItem = std::variant<CommentaryJob, Replay, Discussion>;

struct CarRef {
    std::uint16_t car = 0;
    std::string driver;
};

[[nodiscard]] std::string_view commentary_job_kind_name(const Happening& what);  // "pit_entry"
[[nodiscard]] std::string_view item_name(const BoothItem& item);  // also "replay", "discussion"
[[nodiscard]] EventTime item_event_time(const BoothItem& item);
// The one car that it is about
[[nodiscard]] std::optional<CarRef> race_event_driver_ref(const Happening& what);

}
