/*
 * Works out who is close to whom, and whether they fight, for the focus driver, the battle box,
 * the comparison of two drivers and the driver bar. Places and intervals come from the Field,
 * where a car's interval is its gap to the one in front. battle_box and MainFight depend on
 * earlier ticks, so the Builder runs them on every tick and the feeds only hand out the results;
 * the other two keep nothing and are built when asked for. Places are read without a test, so each
 * car of the field must have one.
 */
#include "overlays/feeds/battles.h"

#include "driving/standings/race_place.h"
#include "telemetry/frame/class_that_counts.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace overlays {
namespace {

// 1,500 ms still counts. A negative gap would, too, so the callers drop those first.
bool is_fight(std::int32_t gap_ms) { return gap_ms <= 1500; }

// What the one behind has won with his last lap, if both have driven theirs
std::optional<std::int32_t> gain_on(const Car& front, const Car& back) {
    constexpr std::int32_t most_by_driving = 5'000;  // ms; by more, one of them has stopped
    const auto theirs = plausible(front.last_lap_time_ms), own = plausible(back.last_lap_time_ms);
    // Positive when the one behind was faster: 91,200 ahead and 90,900 behind give 300. A missing
    // time is 0 only to let the sum go through; the return below then answers none.
    const std::int32_t gain = theirs.value_or(0) - own.value_or(0);
    return theirs && own && std::abs(gain) <= most_by_driving ? std::optional(gain) : std::nullopt;
}

// A chase goes on for laps: in any few seconds it wins him hundredths. A race's first lap tells who started
// ahead.
std::string_view trend_of_laps(const Car& front, const Car& back) {
    constexpr std::int32_t tells = 200;  // ms
    // Until both have a lap_number of 3 or more the gain counts as 0, which reads as stable; so
    // does a gain that is not known.
    const std::int32_t gain =
        std::min(front.lap_number, back.lap_number) > 2 ? gain_on(front, back).value_or(0) : 0;
    // 300 is closing, -250 extending, 150 stable; the limit of 200 itself already tells.
    return gain >= tells ? "closing" : gain <= -tells ? "extending" : "stable";
}

ComparedDriver compared(const Car& car) {
    return {*car.race_position,
            car.name,
            car.car_number,
            manufacturer_of(car),
            plausible(car.last_lap_time_ms),
            plausible(car.best_lap_time_ms)};
}

// Left as it is by default, it says that nobody is near.
struct Neighbours {
    std::optional<float> ahead, behind;
    bool on_best_laps = false;
};

// Only the driving step knows how far apart two cars are on the road, and only it has what a game tells of
// the driver alone. Behind the flag that goes on, and he stays as he has finished. Among several classes his
// neighbours are those of his own, as his place is, whoever drives between them.
Neighbours gaps_of_driver(const Field& field, const telemetry::SessionOpponents& standings) {
    const Car* own = field.focused();
    const driving::RacePlace counted{.car_class = class_that_counts(standings)};
    const bool is_alone = own && field.cars.size() == 1;
    const bool is_home = own && own->has_finished == true;
    // The standings' own gaps serve while he still races, laps rather than best times decide and
    // no class counts. They also serve when his is the only car in the field, which then has no
    // neighbour to offer.
    if ((!field.on_best_laps && !is_home && counted.car_class.empty()) || is_alone)
        return {standings.gap_to_ahead, standings.gap_to_behind};
    const auto place = own ? counted.of(*own) : std::nullopt;
    // Without a place there is nothing to count the neighbours from.
    if (!place) return {};
    const auto gap = [&](std::int32_t places) -> std::optional<float> {
        // In place 4 this looks for 3 and 5. The leader looks for 0, which no car holds, and gets
        // no gap ahead.
        const auto car = std::ranges::find(field.cars, std::optional(*place + places),
                                           [&](const Car& other) { return counted.of(other); });
        return car != field.cars.end() && car->gap_to_player_seconds
                   ? std::optional(std::fabs(*car->gap_to_player_seconds))
                   : std::nullopt;
    };
    return {gap(-1), gap(1), field.on_best_laps};
}

}

std::optional<FocusDriverData> focus_driver(const Moment& now) {
    const Car* car = now.field.focused();
    if (!car) return std::nullopt;
    return FocusDriverData{*car->race_position,
                           car->id,
                           car->name,
                           car->car_number,
                           car->team_name,
                           car->car_model,
                           manufacturer_of(*car),
                           lap_time_text(car->last_lap_time_ms),
                           lap_time_text(car->best_lap_time_ms)};
}

std::optional<BattleBoxData> battle_box(const Moment& now, GapTrendWindows& trends) {
    const Car* focused = now.field.focused();
    if (!focused) return std::nullopt;
    const auto neighbour = [&](std::int32_t places) -> std::optional<BattleEntry> {
        const Car* car = now.field.at(*focused->race_position + places);
        // The interval belongs to the one behind: the focused car's own for the place ahead, the
        // other's for the place after.
        const auto interval = car ? now.field.interval(places < 0 ? *focused : *car) : std::nullopt;
        // An empty optional compares as less than 0, so this drops a missing interval as well as a
        // negative one.
        if (!(interval >= 0)) return std::nullopt;
        const float gap = static_cast<float>(*interval) / 1000;
        const bool is_over = now.field.on_best_laps || focused->has_finished == true;  // nobody fights
        std::string_view trend =
            is_over ? "" : trends.battle_gap_trend(focused->id, car->id, gap, now.tick.at);
        // The short window saw no change, so the last laps decide. The front car goes first, or
        // closing and extending would change places.
        if (trend == "stable")
            trend = places < 0 ? trend_of_laps(*car, *focused) : trend_of_laps(*focused, *car);
        return BattleEntry{.position = *car->race_position,
                           .name = car->name,
                           .car_number = car->car_number,
                           .gap = gap,
                           .gap_trend = std::string(trend),
                           .is_fight = !trend.empty() && is_fight(*interval)};
    };
    // focus_driver cannot be empty here: it asks for the same focused car that was tested above.
    return BattleBoxData{*focus_driver(now), neighbour(-1), neighbour(1)};
}

// Picks the pair of neighbouring places most worth showing and stays with it long enough to be
// read. shown_ and since_ carry the choice from tick to tick, so it must run steadily, not only
// when the feed is asked for.
std::optional<DriverComparisonData> MainFight::driver_comparison(const Moment& now) {
    constexpr std::int32_t widest = 60'000, place_is_worth = 200;  // ms
    constexpr std::chrono::seconds until_read{10};
    struct Pair {
        const Car *front, *back;
        std::int32_t gap_ms;
        [[nodiscard]] bool are_rivals() const { return are_of_one_class(front->car_class, back->car_class); }
        [[nodiscard]] bool fights() const { return are_rivals() && is_fight(gap_ms); }
        [[nodiscard]] auto rank() const {
            // Lower is better, and false sorts before true: rivals of one class first, then
            // fights, then the sum. A gap of 1,300 ms behind the leader gives 1,500 and beats 900
            // ms behind fifth place, which gives 1,900.
            return std::tuple(!are_rivals(), !fights(), gap_ms + place_is_worth * *front->race_position);
        }
        // The lower id comes first, so a pair that swaps places remains the same pair and keeps
        // its time on screen.
        [[nodiscard]] std::pair<std::int32_t, std::int32_t> ids() const {
            return std::minmax(front->id, back->id);
        }
    };
    std::optional<Pair> best, before;
    for (const Car& car : now.field.cars) {
        // For the leader this asks for place 0, and the car is skipped when there is none.
        const Car* ahead = now.field.at(*car.race_position - 1);
        const bool are_home = ahead && car.has_finished == true && ahead->has_finished == true;
        if (!ahead || are_home || car.name.empty() || ahead->name.empty() || !car.drives()
            || !ahead->drives())
            continue;
        const auto interval = now.field.interval(car);
        // The lower bound also keeps out a missing interval, which would pass the upper one.
        if (!(interval >= 0 && interval <= widest)) continue;
        const Pair pair{ahead, &car, *interval};
        if (!best || pair.rank() < best->rank()) best = pair;
        if (pair.ids() == shown_) before = pair;
    }
    if (!best) return std::nullopt;
    // The pair on screen is held for 10 seconds against a better one, but only while it still
    // fights.
    if (before && before->fights() && now.tick.at - since_ < until_read) best = before;
    // The time starts anew only when the pair changes. A tick without any pair returns earlier and
    // leaves both fields alone.
    if (std::exchange(shown_, best->ids()) != best->ids()) since_ = now.tick.at;
    DriverComparisonData data{.front = compared(*best->front),
                              .back = compared(*best->back),
                              .gap_ms = best->gap_ms,
                              .gain_ms = gain_on(*best->front, *best->back),
                              .is_fight = best->fights()};
    return data;
}

std::optional<DriverBarData> driver_bar(const Moment& now, std::optional<std::int32_t> delta_ms) {
    const telemetry::SessionOpponents& standings =
        now.driving.at ? now.driving.standings : now.frame.opponents;
    // On the way to the start nobody races: see field_of.
    const auto [ahead, behind, on_best_laps] =
        now.frame.before_race_start() ? Neighbours() : gaps_of_driver(now.field, standings);
    const Car* own = now.field.focused();
    const bool is_home = own && own->has_finished == true;
    // Class place and class name are given only where the standings count by class; otherwise both
    // stay empty.
    const bool in_class = own && !class_that_counts(standings).empty();
    // The lap behind the flag is none of the race.
    const std::int32_t lap = now.frame.lap_number, laps = now.frame.session.total_race_laps.value_or(0);
    // Once home he keeps the place of the field, and the lap stops at the race's length: lap 21 of
    // 20 shows as 20. Without a known length the lap is shown as it is.
    return DriverBarData{.position = is_home ? *own->race_position : standings.player_position,
                         .total_cars = standings.total_cars,
                         .lap_number = is_home && laps > 0 ? std::min(lap, laps) : lap,
                         .gap_ahead = ahead,
                         .gap_behind = behind,
                         .last_lap_ms = plausible(now.frame.last_lap_time_ms),
                         .best_lap_ms = plausible(standings.player_best_lap_time_ms),
                         .delta_ms = delta_ms.value_or(0),
                         .on_best_laps = on_best_laps,
                         .class_position = in_class ? own->class_position : std::nullopt,
                         .car_class = in_class ? class_of(now.tick.game, *own) : std::nullopt};
}

}
