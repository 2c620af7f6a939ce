#pragma once
#include "names/games.h"
#include "telemetry/frame/telemetry_data.h"

#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace overlays {

using Car = telemetry::OpponentData;

inline constexpr std::int32_t own_car_id = -1;  // where the games give the driver's car none

// Every placed car once, the driver's own among them, with names that are fit to show.
struct Field {
    std::vector<Car> cars;  // by position
    std::optional<std::int32_t> focused_id;
    bool on_best_laps = false;  // practice and qualifying
    bool is_result = false;     // of the race, by the game itself
    // Of a race that goes on for a while once its time is up; the leader's number
    std::optional<std::int32_t> last_lap = {};
    std::set<std::int32_t> disqualified = {};  // by the stewards, their ids
    std::vector<std::int32_t> given_up = {};   // places that they have by the game, and lose
    // Once somebody is home, by the place that the game gives: who has finished may leave, and keeps his
    std::map<std::int32_t, std::int32_t> kept_places = {};
    std::optional<std::int32_t> own_id = {};  // of the driver's car, where it is not listed like all others

    [[nodiscard]] const Car* focused() const;
    [[nodiscard]] const Car* at(std::int32_t position) const;
    [[nodiscard]] bool is_focused(const Car& car) const { return car.id == focused_id; }
    // One that the game tells of now
    [[nodiscard]] std::int32_t place(std::int32_t by_game) const;
    [[nodiscard]] std::int32_t without_disqualified(std::int32_t place) const;
    // To the car in front of it, ms
    [[nodiscard]] std::optional<std::int32_t> interval(const Car& car) const;
};

// `finished`: those who are home already, the winner first
[[nodiscard]] Field field_of(const telemetry::TelemetryData& frame,
                             const telemetry::SessionOpponents& standings, bool spectator,
                             const std::vector<Car>& finished);

// Who is disqualified comes last, and the others move up.
void follow_stewards(Field& field, const std::set<std::int32_t>& disqualified,
                     const std::vector<Car>& finished);

// Two cars by their classes, or nothing tells them apart
[[nodiscard]] bool are_of_one_class(const std::optional<std::string>& one,
                                    const std::optional<std::string>& other);

// Games tell only the name of who was passed. Of two who share it, he is the one next to the passer.
[[nodiscard]] const Car* find_passed(const Field& field, std::string_view name, std::int32_t passer);

// With his number where another has the same name: "Ann Lee #7"
[[nodiscard]] std::string name_among(const Field& field, const Car& car);

// Two entries of one car, maybe under another id
[[nodiscard]] bool is_same_car(const Car& a, const Car& b);

// Him among those who are home, also if he has left and come back, or a team-mate has taken over his car.
// Games give the id of who has left to the next who joins.
[[nodiscard]] const Car* find_home(const std::vector<Car>& finished, const Car& car);

[[nodiscard]] constexpr bool is_plausible_lap_time_ms(std::int32_t ms) { return ms >= 1 && ms <= 1'200'000; }
[[nodiscard]] std::optional<std::int32_t> plausible(std::optional<std::int32_t> lap_time_ms);
[[nodiscard]] std::optional<std::string> lap_time_text(std::optional<std::int32_t> ms);  // "1:23.205"
[[nodiscard]] std::string format_hms(std::int32_t ms);                                   // "01:02:05"
[[nodiscard]] std::string shown_name(std::string_view name);
[[nodiscard]] std::optional<std::string> manufacturer_of(const Car& car);
// The game's own word stays where it names a class that we do not know.
[[nodiscard]] std::optional<std::string> class_of(names::GameKind game, const Car& car);

}
