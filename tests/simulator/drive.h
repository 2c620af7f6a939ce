#pragma once
#include "base/record/describe.h"
#include "lap_plan.h"
#include "player.h"
#include "safety_car.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// A full field that drives a real track, known at every moment. Knows nothing of any simulator, reads no
// clock and is the same for the same plan, so that a test can take its frames as fast as it likes.
namespace simulator {

enum class Kind : std::uint8_t { practice, qualifying, race };
constexpr auto description(Of<Kind>) { return enumeration("Kind", "practice", "qualifying", "race"); }

struct Plan {
    Kind kind = Kind::race;
    int cars = 20;
    int laps = 20;
    std::uint32_t seed = 1;
    // Of the driver of the player's car. None: it keeps to the same speed profile as the others.
    std::optional<Habits> habits = {};
    double players_pace = 1;          // ... but so much slower: 1.3 is soon a lap behind
    std::vector<int> easy_laps = {};  // on which he takes it easy everywhere, whoever drives
    double until_green = 12;          // s, of a race

    // A race begins with all cars coming up to the line at full speed, unless one of these is asked for.
    double on_grid = 10;  // s, before the formation lap, which ends with the green light
    bool formation_lap = false;
    bool standing_start = false;  // and the first lap is timed from the green light
    double green_from = 0.97;     // of the formation lap: where the leader gets it, if that ends on the move
    // It ends with the lap on which its clock reaches 0; `laps` says which one that is.
    bool by_time = false;
    int laps_after_zero = 0;     // it goes on for so many laps more
    bool ends_by_clock = false;  // for each car when it next comes to the line, wherever the leader is

    // Practice and qualifying: how many timed laps there are in each run from the garage, between an out lap
    // and an in lap. None: one run of `laps`, and all are on their way to the line already.
    std::vector<int> runs = {};
    bool garage_before_line = false;
    bool time_trial = false;  // a practice alone, without a garage

    // What befalls cars of a race, by index; not the player's car, if it has a driver: see mishaps.h
    struct Crash {
        int car = 0;
        double laps = 0;               // into the race
        std::optional<double> stands;  // s. None: for good, and it is taken away
    };
    std::vector<Crash> crashes = {};
    std::vector<int> repaired = {};       // on their first lap, at its end
    std::vector<int> brake_at_flag = {};  // right behind the line
    bool has_stops = true;                // else only who is repaired comes in
    int stint = 0;                        // laps, after which each car stops; 0: see stops_of
    int team_mates_stint = 0;             // of the player's car, counting from 1; 0: he drives alone
    std::optional<SafetyCar> safety_car = {};

    [[nodiscard]] int player() const { return std::min(4, cars - 1); }  // his car, by index
};

enum class Place : std::uint8_t { track, pit_entry, pit_lane, box, pit_exit };
enum class TrackFlag : std::uint8_t { none, green, yellow, chequered };
constexpr auto description(Of<TrackFlag>) {
    return enumeration("TrackFlag", "none", "green", "yellow", "chequered");
}

// What the stewards have given him, until it is served, or for good. Each game knows only some of them.
enum class Penalty : std::uint8_t { none, drive_through, stop_and_go, seconds, no_best_lap, disqualified };

// Wheels: front left, front right, rear left, rear right.
using Wheels = std::array<double, 4>;

struct CarState {
    // Where it is. Before its first lap a car comes round to the line with -1 completed laps. Out laps do not
    // count, though some simulators number them: `lines_crossed` does, all but those before a race's first
    // lap.
    int completed_laps = 0, lines_crossed = 0;
    Stage stage = Stage::lap;
    double run_up = 0;  // m to the line behind which the next timed lap begins; on one: 0
    double metres = 0;  // into the lap
    double lap_fraction = 0;
    int sector = 0;  // 0 to 2
    Place place = Place::track;
    int position = 0;  // counting from 1
    int pit_stops = 0;
    bool has_finished = false, has_left = false;
    double finish_time = 0;               // s since the start: it has finished by then
    std::array<double, 3> coordinates{};  // m: x, y (up), z
    std::array<double, 3> velocity{};     // m/s along the same axes
    double direction = 0;                 // rad from the z axis towards the x axis

    // Times, s
    double lap_time = 0;  // so far
    std::optional<double> last_lap, best_lap, last_sector;
    std::optional<double> last_split;  // the lap until the end of the last sector
    std::optional<double> last_round;  // the last lap, or an out lap since
    std::optional<double> to_best;     // behind the best lap at this place; negative: ahead
    std::optional<double> first_lap_end, best_but_first;  // of a race; the first is a moment
    std::array<double, 3> last_lap_sectors{};
    std::array<double, 3> lap_sectors{};  // of this lap, as far as they are done

    // What it does
    double speed = 0;                  // m/s
    double forward = 0, to_right = 0;  // acceleration, m/s²
    double throttle = 0, brake = 0;    // 0 to 1
    double blip = 0;                   // what some games show as throttle for a gear down
    double wheel_angle = 0;            // degrees of the steering wheel, positive to the right
    int gear = 1;                      // from 1; 0: neutral
    double rpm = 0;
    bool tc_works = false, abs_works = false;
    bool on_kerb = false;  // with the left front wheel

    // What it is made of
    double fuel = 0;  // l
    double laps_in_stint = 0;
    Wheels tyre_temp{}, tyre_pressure{}, brake_temp{};  // °C, psi, °C
    double tyre_wear = 0;                               // 0 to 1
    double front_damage = 0;                            // 0 to 1
    double water_temp = 88;                             // °C

    // What no plan has in it: see mishaps.h
    Penalty penalty = Penalty::none;
    bool lap_is_lost = false;  // beside the track
    bool is_off_road = false;  // with all wheels
};

// What the driver or the server has chosen. Of the first four only Assetto Corsa Competizione tells, of the
// energy only Le Mans Ultimate.
struct Choices {
    double tc = 4, tyre_set = 1;
    double bias = 78;    // as the game reports it; it shows 57 % in its usual car
    double cold = 24.4;  // psi
    double rain = 0;     // 0 to 5
    // On the road, as much as such a rain leaves there in the end. None: it is there as soon as it falls.
    std::optional<double> water = {};
    double wets = 0;       // 1: on rain tyres
    double air = 22;       // °C; 0: the game tells no temperatures yet
    double energy = 0.98;  // with which each stint begins, as a share

    [[nodiscard]] double on_road() const { return water.value_or(rain); }
};
// A road is wet within two minutes, and takes much longer to dry.
[[nodiscard]] double water_after(double seconds, double water, double rain);

struct Moment {
    double time = 0;       // s since the start
    double time_left = 0;  // s; of a race by time also below 0
    Kind kind = Kind::race;
    int laps = 0;
    bool by_time = false;  // a race, and not by laps
    int laps_after_zero = 0;
    bool standing_start = false;
    bool is_time_trial = false;
    double until_start = 0;  // s
    double started_at = 0;   // s: the green light
    bool has_started = false, is_over = false;
    bool is_stopped = false;  // by a red flag; it goes on later
    TrackFlag flag = TrackFlag::none;
    Caution caution = Caution::none;
    int player = 0;              // index of the driver's own car, or of the one in the picture
    bool is_watched = false;     // somebody only watches
    std::vector<CarState> cars;  // by index
    Choices choices = {};
    // In the player's car. How Le Mans Ultimate and iRacing tell it is known; the others take no notice.
    bool team_mate_drives = false;
    // s, where it has a limit. Only Assetto Corsa Competizione tells it.
    std::optional<double> stint_left = {};

    // Seen from above with x to the right, z points up here, and down in some games.
    [[nodiscard]] Moment with_z_down() const;
    // The car loses its connection: it is heard no more, and all behind it move up.
    void leave(std::size_t car);
    // The driver has rain tyres, which run cooler and at a higher pressure.
    void fit_wets();
};

// What really happened, for a test to compare with.
struct Happening {
    enum class What : std::uint8_t { lap, sector, pass, pit_stop, flag, best_lap, accident, penalty };

    What what = What::lap;
    double at = 0;                        // s since the start
    std::optional<int> car, lap, sector;  // lap and sector counting from 1
    std::optional<int> time_ms;           // of the lap or sector; `best_lap`: the best of all
    std::optional<int> passed_car, position;
    std::optional<TrackFlag> flag;
};
constexpr auto description(Of<Happening::What>) {
    return enumeration("What", "lap", "sector", "pass", "pit_stop", "flag", "best_lap", "accident",
                       "penalty");
}
constexpr auto description(Of<Happening>) {
    using T = Happening;
    return record("Happening", field<&T::what>(), field<&T::at>(), field<&T::car>(), field<&T::lap>(),
                  field<&T::sector>(), field<&T::time_ms>(), field<&T::passed_car>(), field<&T::position>(),
                  field<&T::flag>());
}

struct Driver {
    std::string first_name, last_name;
    int number;  // on the car

    [[nodiscard]] std::string name() const { return first_name + " " + last_name; }
};
[[nodiscard]] Driver driver_of(int car);
// Who sits in it now
[[nodiscard]] Driver driver_in(const Moment& moment, int car);
// In all drives of this process, chosen before the first of them.
void share_name(int car, int with);

class Drive {
public:
    explicit Drive(const Plan& plan);

    [[nodiscard]] Moment at(double time) const;
    [[nodiscard]] double end() const { return end_; }
    [[nodiscard]] const std::vector<Happening>& happenings() const { return happenings_; }  // by time
    // Of the player's driver, in their order
    [[nodiscard]] const std::vector<Pass>& passes() const { return passes_; }

private:
    struct Car : CarPlan {
        double finish = 0;
        std::size_t last = 0;  // index of the lap that ends with it
    };

    [[nodiscard]] Moment planned(double time) const;
    void finish_race();
    void brake_behind_line(Car& car);
    [[nodiscard]] double time_of(const Plan::Crash& crash) const;
    [[nodiscard]] double seconds_beyond_time() const;
    void note_happenings();
    void note_laps(std::size_t car);
    void note_passes();
    void note_best_laps();
    void hold_up(const SafetyCar& safety_car);
    [[nodiscard]] CarState state_of(const Car& car, double time) const;
    void fill_stint(CarState& state, const Car& car, const Lap& lap, double time) const;
    static void fill_times(CarState& state, const Car& car, const Lap& lap);
    [[nodiscard]] std::vector<int> positions(double time) const;
    [[nodiscard]] TrackFlag flag_at(double time) const;

    Plan plan_;
    std::vector<Car> cars_;
    double start_ = 0, first_finish_ = 0, end_ = 0;
    std::vector<Happening> happenings_, flags_;
    std::vector<Pass> passes_;
};

}
