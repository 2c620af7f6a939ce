/*
 * Works out places, lap times and gaps of the field from one row of live values and the session
 * text. A Scene first gathers what the rest needs: the racers, the player's entry and whether a
 * race is under way. In such a race the RaceOrder is stepped before places are asked of it; then
 * come the opponents, the player and last the gaps, which search the places already written. The
 * GapTracker is fed separately by follow_cars and read for the gaps. Without a text there are no
 * racers and the list of opponents stays empty.
 */
#include "telemetry/iracing/standings.h"

#include "base/text.h"
#include "telemetry/iracing/session.h"
#include "telemetry/shared/units.h"

#include <algorithm>
#include <cmath>

namespace telemetry::iracing {
namespace {

// What every figure here is worked out from
struct Scene {
    Scene(const Row& values, const SessionText* session_text);
    [[nodiscard]] const ResultsEntry* results(std::int32_t car) const {
        return text ? text->results(session, car) : nullptr;
    }

    // Row and text are borrowed, and the racers point into the text, so a Scene must not outlive
    // either. Members are initialised in the order they stand here: race needs session, and driver
    // needs player.
    const Row& row;
    const SessionText* text;
    Cars cars;
    std::int32_t session, player;
    bool race, is_under_way;  // from the green light on
    std::vector<const DriverEntry*> racers;
    const DriverEntry* driver;  // the player's; null: not known, or he only watches
};

// Guards the arrays that are indexed by car: a negative index would become a huge std::size_t in
// index_of. Racers and the player's entry are checked with it first.
bool is_a_car(std::int32_t index) { return index >= 0 && index < static_cast<std::int32_t>(most_cars); }
std::size_t index_of(const DriverEntry& driver) { return static_cast<std::size_t>(driver.car_index); }

Scene::Scene(const Row& values, const SessionText* session_text)
    : row(values),
      text(session_text),
      cars(values),
      session(values.whole("SessionNum", -1)),
      player(values.whole("PlayerCarIdx")),
      race(session_text && is_race(session_text->session(session))),
      is_under_way(state_of(values) >= State::racing),
      driver(session_text && is_a_car(player) ? session_text->driver(player) : nullptr) {
    if (driver && !driver->competes()) driver = nullptr;
    if (!text || !text->driver_info) return;
    for (const DriverEntry& each : text->driver_info->drivers)
        if (each.competes() && is_a_car(each.car_index)) racers.push_back(&each);
}

// The live value, or that of the results.
std::optional<std::int32_t> lap_time(float live, const ResultsEntry* results, float ResultsEntry::*time) {
    constexpr float longest = 1800;
    // A live time of 92.5 counts; 0, a negative one, or half an hour and more does not, and the
    // results are asked instead.
    if (live > 0 && live < longest) return whole_milliseconds(live);
    return results ? driven_milliseconds(results->*time) : std::nullopt;
}

struct Places {
    std::optional<std::int32_t> overall, in_class;
};

Places places_on_the_road(const Scene& scene, const DriverEntry& driver, const RaceOrder& order) {
    const std::int32_t place = order.place(index_of(driver));
    if (place == 0) return {};
    // The class place is one more than the number of placed cars of the class in front: with
    // classes A, B, A on places 1 to 3, the third car is second in A.
    const auto ahead = std::ranges::count_if(scene.racers, [&](const DriverEntry* other) {
        const std::int32_t theirs = order.place(index_of(*other));
        return other->class_id == driver.class_id && theirs > 0 && theirs < place;
    });
    return {place, static_cast<std::int32_t>(ahead) + 1};
}

// Until the green light the grid is in the text alone; in other sessions a place is that of the best lap.
Places places_of(const Scene& scene, const DriverEntry& driver, const RaceOrder& order) {
    // `first` is what the source calls the best place: 0 on the grid gives 1, and 1 in the results
    // stays 1. In 64 bits the addition cannot overflow before the result is brought back into
    // range.
    const auto counted = [](std::int32_t position, std::int32_t first) {
        return std::optional(within_32_bits(std::int64_t{position} + 1 - first));
    };
    if (scene.race && scene.is_under_way) return places_on_the_road(scene, driver, order);
    if (scene.race) {
        const GridEntry* entry = scene.text->on_grid(scene.session, driver.car_index);
        return entry ? Places{counted(entry->position, 0), counted(entry->class_position, 0)} : Places();
    }
    const std::size_t car = index_of(driver);
    // Live places come first; what they lack is taken from the results, overall and class place
    // separately.
    Places places{when_positive(scene.cars.position[car]), when_positive(scene.cars.class_position[car])};
    if (const ResultsEntry* results = scene.results(driver.car_index)) {
        if (!places.overall) places.overall = counted(results->position, 1);
        if (!places.in_class) places.in_class = counted(results->class_position, 0);
    }
    return places;
}

// s. The game leaves out whole laps, and moves the time only at the line. Until it has measured one, it shows
// a thousandth of a second a place.
float behind_leader(const Scene& scene, std::size_t car, std::optional<std::size_t> leader) {
    constexpr float not_measured = 0.001F * most_cars;
    const float told = scene.cars.behind_leader[car];
    if (scene.cars.lap[car] <= 2 && told < not_measured) return 0;
    if (!leader || *leader == car || !scene.cars.is_in_the_world(car)) return told;
    const float lap = scene.cars.last_lap[*leader];
    // Comparing this distance with the told time yields the whole laps left out. With laps of 90
    // s, 20 s told and 2.2 laps between the cars, round(2.2 - 0.22) adds 2 laps: 200 s. With 88 s
    // told and 0.02 laps between them, one lap comes off and the result is held at 0.
    const double laps = scene.cars.laps(*leader) - scene.cars.laps(car);
    if (lap <= 0 || !scene.cars.is_in_the_world(*leader)) return told;
    // Who was ahead of the present leader when he last crossed the line seems to be nearly a lap behind.
    return std::max(told + std::round(static_cast<float>(laps) - told / lap) * lap, 0.0F);
}

// Outside races who has gone back to his garage keeps his place.
OpponentData opponent(const Scene& scene, const DriverEntry& driver, const Places& places) {
    const std::size_t car = index_of(driver);
    const ResultsEntry* results = scene.results(driver.car_index);
    const Cars& cars = scene.cars;
    const bool is_out = cars.is_in_the_world(car);
    // Negative laps and fractions are raised to 0. During a race a car that is not in the world is
    // inactive, and fill_gaps then passes it over as a neighbour or leader.
    OpponentData opponent{
        .id = driver.car_index,
        .name = driver.name,
        .lap_number = std::max(cars.lap[car], 0),
        .lap_distance = std::max(cars.lap_fraction[car], 0.0F),
        .is_active = is_out || !scene.race,
        .race_position = places.overall,
        .last_lap_time_ms = lap_time(cars.last_lap[car], results, &ResultsEntry::last_time),
        .best_lap_time_ms = lap_time(cars.best_lap[car], results, &ResultsEntry::fastest_time),
        .current_lap_time_ms = driven_milliseconds(cars.lap_time[car]),
        .pit_status = !is_out                    ? CarLocation::InPitBox
                      : cars.is_on_pit_road[car] ? CarLocation::InPitLane
                                                 : CarLocation::OnTrack,
        .car_number = driver.car_number,
        .class_position = places.in_class,
        .car_class = scene.text->class_of(driver),
        .team_name = driver.team,
        .car_model = driver.short_car};
    // Held within a byte: 300 incidents show as 255. Without a count the field is left alone.
    if (results && results->incidents)
        opponent.incidents = static_cast<std::uint8_t>(std::clamp(*results->incidents, 0, 255));
    return opponent;
}

// Lap times and the watched car are filled in even when the player only watches; the rest needs
// his own entry. Position 0 stands for no place, and fill_gaps relies on that.
void fill_player(SessionOpponents& standings, const Scene& scene, const RaceOrder& order) {
    const Row& row = scene.row;
    const ResultsEntry* results = scene.results(scene.player);
    standings.player_last_lap_time_ms =
        lap_time(row.real("LapLastLapTime"), results, &ResultsEntry::last_time);
    standings.player_best_lap_time_ms =
        lap_time(row.real("LapBestLapTime"), results, &ResultsEntry::fastest_time);
    if (const std::int32_t shown = row.whole("CamCarIdx", scene.player); is_a_car(shown))
        standings.focused_car_id = shown;
    if (!scene.driver) return;
    const Places places = places_of(scene, *scene.driver, order);
    standings.player_position = places.overall.value_or(0);
    standings.player_class_position = places.in_class;
    standings.player_lap = std::max(scene.cars.lap[index_of(*scene.driver)], 0);
    standings.player_name = scene.driver->name;
    standings.player_car_class = scene.text->class_of(*scene.driver);
    if (!trim(scene.driver->car_number).empty()) standings.player_car_number = scene.driver->car_number;
}

// Seconds from one car to another, at the player's speed
std::optional<float> gap(const Scene& scene, std::size_t behind, std::size_t ahead) {
    // Dividing by a crawl or a standstill gives no useful time, hence the lower bound in m/s; ten
    // minutes and more are dropped as well. A distance of 0.01 laps on 7000 m at 50 m/s gives 1.4
    // s.
    constexpr float slowest = 2.8F, longest = 600;
    const auto lap_length = scene.text->track_length();
    const auto laps = static_cast<float>(scene.cars.laps(ahead) - scene.cars.laps(behind));
    const float speed = scene.row.real("Speed");
    if (!lap_length || !(laps > 0) || speed < slowest) return std::nullopt;
    const float seconds = laps * *lap_length / speed;
    return seconds < longest ? std::optional(seconds) : std::nullopt;
}

// Needs the opponents and the player's position in `standings` already, since cars are found by
// their place there.
void fill_gaps(SessionOpponents& standings, const Scene& scene, const RaceOrder& order,
               const GapTracker& passings) {
    if (!scene.race || !scene.is_under_way) return;
    // Finds opponents alone: the player is not in that list, which is why his own place is handled
    // apart below. Nobody on that place, or an inactive car there, gives null.
    const auto at = [&](std::int32_t position) -> std::optional<std::size_t> {
        const auto car =
            std::ranges::find(standings.opponents, std::optional(position), &OpponentData::race_position);
        if (car == standings.opponents.end() || !car->is_active) return std::nullopt;
        return static_cast<std::size_t>(car->id);
    };
    const auto own =
        scene.driver && standings.player_position > 0 ? std::optional(index_of(*scene.driver)) : std::nullopt;
    const auto leader = standings.player_position == 1 ? own : at(1);
    const double now = scene.row.wide_real("SessionTime");
    const auto time_of = [&](std::size_t car) {
        // Behind the flag all slow down: then the game's own time at the line is right, once it is there.
        const bool is_told = order.has_finished(car) && scene.cars.laps_done[car] + 1 >= scene.cars.lap[car];
        // The tracker's gap comes first, but not for the leader himself, nor for a finished car
        // whose last lap is counted: with 20 laps done that holds on lap 21, not yet on lap 22.
        const auto measured = leader && *leader != car && !is_told ? passings.gap(
                                  static_cast<std::uint16_t>(car), static_cast<std::uint16_t>(*leader), now)
                                                                   : std::nullopt;
        if (measured) return std::max(*measured, 0.0F);
        return order.has_old_time(scene.cars, car) ? 0 : behind_leader(scene, car, leader);
    };
    const auto to_front = [&](const OpponentData& car) -> std::optional<std::int32_t> {
        // The leader asks for place 0 and a car without a place for -1, where nobody is found, so
        // both get null. So does a pair with one car on pit road, and a car that has finished.
        const std::int32_t place = car.race_position.value_or(0) - 1;
        const auto front = place == standings.player_position ? own : at(place);
        const auto index = static_cast<std::size_t>(car.id);
        if (!front || scene.cars.is_on_pit_road[*front] || scene.cars.is_on_pit_road[index]
            || order.has_finished(index))
            return std::nullopt;
        return passings.gap_to_front_ms(static_cast<std::uint16_t>(index), static_cast<std::uint16_t>(*front),
                                        now);
    };
    for (OpponentData& car : standings.opponents) {
        car.delta_to_leader_ms = driven_milliseconds(time_of(static_cast<std::size_t>(car.id)));
        car.gap_to_front_ms = to_front(car);
    }
    if (!own) return;

    // By his speed alone, the same gap would be three times as long in a hairpin as on a straight.
    const auto between = [&](std::size_t behind, std::size_t ahead) {
        const auto measured =
            passings.gap(static_cast<std::uint16_t>(behind), static_cast<std::uint16_t>(ahead), now);
        return measured > 0.0F ? measured : gap(scene, behind, ahead);
    };
    standings.gap_to_leader = when_positive(time_of(*own));
    // The car behind is named first, then the one ahead: turned round, the distance would be
    // negative and the estimate null.
    if (const auto ahead = at(standings.player_position - 1)) standings.gap_to_ahead = between(*own, *ahead);
    if (const auto behind = at(standings.player_position + 1))
        standings.gap_to_behind = between(*behind, *own);
}

}

// To be called with successive rows, for standings itself adds nothing to the passings. Cars with
// a negative surface or lap are passed over; as std::uint16_t a lap of -1 would turn into 65535.
void follow_cars(const Row& row, GapTracker& passings) {
    const auto fractions = row.reals("CarIdxLapDistPct");
    const auto laps = row.wholes("CarIdxLap"), surfaces = row.wholes("CarIdxTrackSurface");
    const double now = row.wide_real("SessionTime");
    for (std::uint16_t car = 0; car < most_cars; ++car)
        if (surfaces[car] >= 0 && laps[car] >= 0)
            passings.update(car, fractions[car], static_cast<std::uint16_t>(laps[car]), now);
}

SessionOpponents standings(const Row& row, const SessionText* text, RaceOrder& order,
                           const GapTracker& passings) {
    const Scene scene(row, text);
    // Stepped before places_of and has_finished read the order, so that they see this row and not
    // the previous one. Before the green light it stays untouched.
    if (scene.race && scene.is_under_way) {
        std::vector<std::size_t> racers;
        for (const DriverEntry* racer : scene.racers) racers.push_back(index_of(*racer));
        order.step(scene.cars, racers, state_of(row) > State::racing, !scene.driver,
                   row.wide_real("SessionTime"));
    }
    SessionOpponents standings;
    for (const DriverEntry* racer : scene.racers) {
        if (racer->car_index == scene.player) continue;
        standings.opponents.push_back(opponent(scene, *racer, places_of(scene, *racer, order)));
        if (scene.race) standings.opponents.back().has_finished = order.has_finished(index_of(*racer));
    }
    standings.total_cars = static_cast<std::int32_t>(standings.opponents.size()) + (scene.driver ? 1 : 0);
    fill_player(standings, scene, order);
    fill_gaps(standings, scene, order, passings);
    return standings;
}

}
