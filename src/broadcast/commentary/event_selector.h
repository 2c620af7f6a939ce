#pragma once
#include "broadcast/commentary/race_watch.h"
#include "broadcast/commentary/stewards.h"

namespace commentary {

// Decides what deserves a call: of the simulator's reports, of the stewards' room, of the picture, and of the
// race's course from the grid to the result. One for each session.
class EventSelector {
public:
    // What only those know who have watched the ticks before
    struct Reports {
        bool result_is_final;
        const std::vector<std::uint16_t>& track_cuts;
        const Stewards& stewards;
    };

    // The jobs of one tick. `before_start` is the clock while a race has none yet.
    std::vector<CommentaryJob> select_commentary_events(const RaceFacts& facts, const Reports& reports,
                                                        EventTime before_start);
    void selector_finisher_delivered(std::uint16_t car, std::uint16_t position);
    void new_session();  // the simulator may still list the events of the last one

private:
    struct Tick;
    struct Report;  // a simulator's event that names a car and its driver
    using Event = telemetry::BroadcastEvent;

    // The steps, in their order
    void follow_camera(const Tick& tick);
    void save_grid(Tick& tick);
    void note_best_laps(const overlays::Field& field);
    void stewards_penalties(Tick& tick, const std::vector<Stewards::Penalty>& penalties);
    void withdrawn_penalties(Tick& tick, const std::set<std::uint16_t>& cars);
    void safety_car(Tick& tick);
    void rain(Tick& tick);
    void simulator_events(Tick& tick);
    void leader_on_camera(Tick& tick);
    void track_cuts(Tick& tick, const std::vector<std::uint16_t>& cuts);
    void stopped_cars(Tick& tick);
    void last_lap(Tick& tick, const Stewards& stewards);
    void finishers(Tick& tick, const Reports& reports);
    void start_and_finish(Tick& tick, const Reports& reports, EventTime before_start);

    std::vector<const Event*> new_events(const RaceFacts& facts);
    void games_penalty(Tick& tick, const Report& report);
    void accident(Tick& tick, const Report& report);
    void fastest_lap(Tick& tick, const Report& report);
    void overtake(Tick& tick, const Report& report);
    void pit_entry(Tick& tick, const Report& report);
    void pit_exit(Tick& tick, const Report& report);
    [[nodiscard]] overlays::Car as_on_best_lap(overlays::Car car) const;  // with the name of who drove it
    [[nodiscard]] std::optional<PenaltyCode> stewards_penalty_of(std::uint16_t car) const;

    void grid_calls(Tick& tick, EventTime now);
    void grid_read_out(Tick& tick, EventTime now);
    void formation_lap(Tick& tick, EventTime now);
    void grid_walk(Tick& tick, EventTime now);
    void race_start(Tick& tick, EventTime now);
    void result(Tick& tick, const Reports& reports, EventTime now);
    void finishing_order(Tick& tick, std::vector<GridEntry> order, EventTime now);
    void qualifying_result(Tick& tick, const Reports& reports, EventTime now);
    void session_start(Tick& tick, EventTime now);

    struct CarMemory {
        std::optional<EventTime> stewards_penalty, games_penalty, track_cut, accident;
        std::optional<PenaltyCode> penalty_at_pit_entry;
        std::optional<std::uint16_t> called_home;  // in this place
        std::optional<double> stopped_at;          // on the track, last, in laps
        bool finish_seen = false, finish_queued = false, walked = false;
    };
    struct Camera {
        std::uint16_t car = 0;
        Instant since;
        bool always_led = false, leader_called = false;
        std::optional<Instant> since_green = {};
    };
    struct SafetyCarCalls {
        struct State {
            std::uint8_t code = 0;  // telemetry::safety_car
            bool comes_in = false;
            bool operator==(const State&) const = default;
        };
        State seen, called;
        Instant since;
        bool had_pit_rule = false;
    };
    enum class Rainfall : std::uint8_t { none, some, heavy };
    struct RainCalls {
        std::optional<Rainfall> known;   // to the viewers
        std::optional<RainChange> news;  // for them, if it lasts
        Instant since;
        std::optional<Instant> turned_at;  // by the last call, from dry to wet or back
        std::optional<Instant> heavy_at;   // when last
    };
    struct Session {
        std::optional<EventTime> latest;    // newest session time
        std::optional<EventTime> green_at;  // of a race
        std::optional<std::uint8_t> phase;  // of the tick before
        CarList grid;
        std::map<std::uint16_t, CarMemory> cars;
        std::optional<std::map<std::uint16_t, PenaltyCode>> penalties;  // the stewards', as last seen
        std::optional<std::pair<EventTime, CarEntry>> fastest_lap;
        std::optional<CarEntry> fastest_since_first_lap;
        std::optional<std::string> fastest_lap_time;                             // to a tenth
        std::map<std::pair<std::int32_t, std::int32_t>, std::string> best_laps;  // drivers, by car and ms
        std::vector<CarEntry> stopped;                                           // on the track, at some time
        SafetyCarCalls safety_car;
        RainCalls rain;

        std::optional<Camera> camera;
        std::optional<EventTime> leader_called_at;
        std::optional<Instant> walked_at, grid_call_at;

        bool grid_read_out = false, formation_called = false, withheld_logged = false;
        bool race_started = false, start_called = false, seen_green = false, last_lap_called = false;
        std::optional<std::uint16_t> winner_called;
        std::set<std::int32_t> disqualified;  // as the field's places count them
        bool result_called = false, knows_stopped_cars = false;
    };

    Session session_;
    using Mark = std::tuple<telemetry::BroadcastEventType, EventTime, std::int32_t>;  // kind, time, car
    std::vector<Mark> listed_;  // by the last tick that had events
};

}
