/*
 * Builds the opponents and the figures of the player's or the watched car for one frame. Cars that
 * are gone are left out first; then the rows of the standings page are joined, classes ranked and
 * gaps filled in. The order matters: the join can supply a class that the ranking needs, and the
 * gap behind is looked up among the opponents already built. Laps and distances come from
 * RoadPositions, which has to be stepped with the same scene beforehand.
 */
#include "telemetry/lmu/standings.h"

#include "base/text.h"
#include "telemetry/lmu/conversions.h"
#include "telemetry/shared/units.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace telemetry::lmu {
namespace {

// Only the leader may be no time behind the leader; for anybody else the game does not know it yet.
std::optional<double> behind_leader(const Fields& car) {
    const double seconds = car[scoring::behind_leader];
    return car[scoring::place] == 1 || seconds > 0 ? std::optional(seconds) : std::nullopt;
}

std::optional<float> gap_between(const Fields& player, const Fields& other) {
    const auto own = behind_leader(player), theirs = behind_leader(other);
    // Two equal times do not tell who is ahead, so they give no gap.
    if (!own || !theirs || *own == *theirs) return std::nullopt;
    // Positive for a car ahead, negative for one behind: with 12.5 s for the player, 10 s gives
    // 2.5 and 15 s gives -2.5.
    return only_finite(static_cast<float>(*own - *theirs));
}

OpponentData opponent_of(const Scene& scene, const RoadPositions& road, const Fields& car) {
    const auto motion = scene.motion_of(car[scoring::id]);
    // Lap number and distance are taken from one place, so that a car crossing the line does not
    // show the new lap with the old distance.
    const RoadPositions::Place place = road.of(car[scoring::id]);
    const auto milliseconds = [&](Field<double> field) { return whole_milliseconds(car[field]); };
    OpponentData opponent{
        .id = car[scoring::id],
        .name = car[scoring::driver],
        .lap_number = place.lap,
        .lap_distance = lap_fraction(place.metres, scene.session[scoring::lap_length]).value_or(0),
        .is_active = true,
        .race_position = car[scoring::place],
        .world_position = floats(motion ? (*motion)[motion::position] : car[scoring::position]),
        .heading = heading_of(car[scoring::orientation]),
        .speed = kmh(car[scoring::velocity]),
        .last_lap_time_ms = driven_milliseconds(car[scoring::last_lap]),
        .best_lap_time_ms = driven_milliseconds(car[scoring::best_lap]),
        .current_lap_time_ms = scene.lap_time(car),
        .delta_to_leader_ms = milliseconds(scoring::behind_leader),
        .laps_behind_leader = car[scoring::laps_behind_leader],
        .pit_status = is_in_box(car)               ? CarLocation::InPitBox
                      : car[scoring::in_pits] == 1 ? CarLocation::InPitLane
                                                   : CarLocation::OnTrack,
        .pit_stops = static_cast<std::uint8_t>(car[scoring::pit_stops]),
        .car_class = if_any(car[scoring::car_class]),
        .current_sector = sector_index(car[scoring::sector]),
        .gap_to_front_ms = milliseconds(scoring::behind_next),
        .lap_valid = car[scoring::counting] == 2,
        .car_model = if_any(car[scoring::vehicle]),
        .gap_to_player_seconds = gap_between(scene.standing, car)};
    // The compound is read from the motion block, so a car that is missing there has none.
    if (motion) opponent.tyre_compound_name = if_any(std::string(trim((*motion)[motion::compound])));
    // At the start of a session the standings may still hold the finishes of the last one;
    // finishes_count is false until that is over.
    opponent.has_finished = scene.finishes_count && car[scoring::finish] == finished;
    return opponent;
}

// Who stands in his garage keeps his place, but in a race he has given up.
std::vector<OpponentData> other_cars(const Scene& scene, const RoadPositions& road) {
    std::vector<OpponentData> opponents;
    for (std::size_t i = 0; i < scene.cars(); ++i) {
        const Fields car = scene.standing_of(i);
        // A finish code above `finished` removes a car in any session, while one that has finished
        // stays. The garage removes a car only in a race.
        const bool is_gone =
            car[scoring::finish] > finished || (scene.is_race() && car[scoring::in_garage] == 1);
        // Only a player is left out as the car itself. A watched car stays in the list, and
        // rank_classes finds it there again.
        if (is_gone || (scene.has_player && i == scene.car)) continue;
        opponents.push_back(opponent_of(scene, road, car));
    }
    return opponents;
}

// Fills in what only the game's own page knows. Answers how many cars it does not list.
std::size_t join(std::vector<OpponentData>& opponents, const StandingRows& rows) {
    std::size_t unmatched = 0;
    // An empty page says nothing about its cars, so none of them counts as unmatched.
    if (rows.empty()) return unmatched;
    for (OpponentData& opponent : opponents) {
        const StandingRow* row = find_standings_row(rows, opponent.id, opponent.name);
        if (!row) {
            ++unmatched;
            continue;
        }
        opponent.car_number = row->car_number;
        opponent.team_name = row->team;
        // The class from the blocks goes first; the page's only fills a blank.
        if (!opponent.car_class) opponent.car_class = row->car_class;
    }
    return unmatched;
}

// Numbers the cars of each class by their places.
void rank_classes(SessionOpponents& block, const Scene& scene) {
    // Points into the opponents and the block: views of their class names and the address where
    // the rank goes. The list of opponents must not grow or be reordered until the ranks are
    // written.
    struct Entry {
        std::string_view car_class;
        std::int32_t place;
        std::optional<std::int32_t>* rank;
    };
    std::vector<Entry> entries;
    for (OpponentData& opponent : block.opponents)
        if (opponent.car_class)
            entries.push_back({*opponent.car_class, *opponent.race_position, &opponent.class_position});
    // The player is not among the opponents and needs an entry of his own, or those behind him in
    // his class would rank one too high. Without a class or a place he gets none.
    if (scene.has_player && block.player_car_class && block.player_position != 0)
        entries.push_back({*block.player_car_class, block.player_position, &block.player_class_position});
    // Sorting by class and then place puts each class in one run. Overall places 1 and 4 in one
    // class and 3 in another become 1 and 2, and 1. Equal places keep the order of the list, with
    // the player last.
    std::ranges::stable_sort(entries, {},
                             [](const Entry& entry) { return std::tuple(entry.car_class, entry.place); });
    std::int32_t rank = 0;
    for (std::size_t i = 0; i < entries.size(); ++i) {
        const bool begins_class = i == 0 || entries[i].car_class != entries[i - 1].car_class;
        rank = begins_class ? 1 : rank + 1;
        *entries[i].rank = rank;
    }
    // A watched car has been ranked as an opponent, so its rank is copied from there. If it was
    // left out as gone, the class position stays at its default.
    if (scene.has_player) return;
    const auto watched = std::ranges::find(block.opponents, scene.standing[scoring::id], &OpponentData::id);
    if (watched != block.opponents.end()) block.player_class_position = watched->class_position;
}

void fill_gaps(SessionOpponents& block, const Fields& car) {
    // The leader has nobody ahead, so this gap keeps its default, whereas the gap to the leader
    // below becomes 0.
    if (block.player_position > 1)
        block.gap_to_ahead = only_finite(static_cast<float>(car[scoring::behind_next]));
    block.gap_to_leader =
        block.player_position >= 2 ? only_finite(static_cast<float>(car[scoring::behind_leader])) : 0;
    // Looks for the next overall place, whatever the class. If that car was left out, or either
    // time behind the leader is unknown, the gap keeps its default.
    const auto behind =
        std::ranges::find(block.opponents, block.player_position + 1, &OpponentData::race_position);
    if (behind != block.opponents.end() && behind->gap_to_player_seconds)
        block.gap_to_behind = std::fabs(*behind->gap_to_player_seconds);
}

}

Standings standings(const Scene& scene, const RoadPositions& road, const StandingRows& rows) {
    const Fields& car = scene.standing;
    Standings result;
    SessionOpponents& block = result.opponents;
    block.opponents = other_cars(scene, road);
    result.unmatched = join(block.opponents, rows);
    block.player_position = car[scoring::place];
    block.player_lap = road.of(car[scoring::id]).lap;
    // The player was left out of the list and is added back; a watched car is already in it.
    block.total_cars = static_cast<std::int32_t>(block.opponents.size()) + (scene.has_player ? 1 : 0);
    block.focused_car_id = scene.watched;
    block.player_name = car[scoring::driver];
    block.player_last_lap_time_ms = driven_milliseconds(car[scoring::last_lap]);
    block.player_best_lap_time_ms = driven_milliseconds(car[scoring::best_lap]);
    block.player_car_class = if_any(car[scoring::car_class]);
    // Searched for apart from the join, which sees only the opponents.
    if (const StandingRow* row = find_standings_row(rows, car[scoring::id], block.player_name))
        block.player_car_number = row->car_number;
    // Needs the place and class of the car set above, and the joined classes of the others.
    rank_classes(block, scene);
    fill_gaps(block, car);
    return result;
}

}
