/*
 * Makes the standings of one frame out of the page's rows of cars. standings walks the rows, sets
 * the player's own aside and collects the others; then fill_player adds what the page says of the
 * player, and fill_gaps looks up his neighbours in the finished list. Laps and headings depend on
 * earlier frames, so the caller must pass the same CarsMemory each time and empty it when a
 * session begins.
 */
#include "telemetry/raceroom/standings.h"

#include "base/numbers.h"
#include "telemetry/shared/units.h"

#include <algorithm>
#include <cmath>

namespace telemetry::raceroom {
namespace {

template <class T>
std::optional<T> when_not_empty(T text) {
    return text.empty() ? std::nullopt : std::optional(std::move(text));
}
// Each counts from the start of the lap.
std::optional<std::int32_t> lap_time(const Vec3& sectors) { return driven_milliseconds(sectors[2]); }
// The page has -1 for a time it does not know. 0 is kept as a time, and NaN fails the comparison
// and gives none.
std::optional<std::int32_t> available_ms(float seconds) {
    return seconds >= 0 ? std::optional(whole_milliseconds(seconds)) : std::nullopt;
}
std::optional<float> seconds(std::optional<std::int32_t> ms) {
    return ms ? std::optional(static_cast<float>(*ms) / 1000) : std::nullopt;
}
// Clamped before the cast, which would turn 300 into 44 instead of 255.
std::uint8_t byte(std::int32_t number) { return static_cast<std::uint8_t>(std::clamp(number, 0, 255)); }

// 1500 m of 6000 m give 0.25. With no usable length the answer is 0, and a distance of -1 becomes
// 0 too.
float lap_fraction(float metres, float layout_length) {
    return layout_length > 0 ? std::clamp(metres / layout_length, 0.0F, 1.0F) : 0;
}

// Fills in what the row alone can tell. Lap number, lap distance and heading need the length of
// the track or earlier frames, and standings sets them afterwards.
OpponentData opponent(Fields entry, const Names& names) {
    OpponentData car{
        .id = entry[driver::slot],
        .name = entry[driver::name],
        .is_active = true,
        .race_position = entry[driver::position],
        .world_position = entry.as_published(driver::world_position),
        .speed = entry[driver::speed] * kmh_of_ms,
        .last_lap_time_ms = lap_time(entry[driver::last_sectors]),
        .best_lap_time_ms = lap_time(entry[driver::best_sectors]),
        .current_lap_time_ms = available_ms(entry[driver::lap_time]),
        .pit_status = entry[driver::is_in_pit_lane] > 0 ? CarLocation::InPitLane : CarLocation::OnTrack,
        .car_number = std::to_string(entry[driver::number]),
        .class_position = entry[driver::class_position],
        .car_class = names.class_name(entry[driver::car_class]),
        .current_sector = sector_index(entry[driver::sector]),
        .gap_to_front_ms = available_ms(entry[driver::gap_to_front]),
        .penalties_seconds = saturated<std::uint8_t>(entry[driver::penalty_time]),
        .tyre_compound_name =
            when_not_empty(tyre_compound_name(entry[driver::tyre_subtype], entry[driver::tyre_type])),
        .lap_valid = entry[driver::lap_is_valid] != 0,
        .team_name = names.team_name(entry[driver::team]),
        .car_model = names.car_name(entry[driver::model]),
        .gap_to_behind_ms = available_ms(entry[driver::gap_to_behind]),
        .has_finished = entry[driver::finish_status] == finished};
    // A negative number is no count, so pit_stops then keeps its default.
    if (const Whole stops = entry[driver::pit_stops]; stops >= 0) car.pit_stops = byte(stops);
    return car;
}

// The number of cars comes from the game and bounds the loops over the rows: -1 becomes 0, and
// nothing beyond the 128 rows of the page is read.
std::size_t driver_count(Fields page) {
    return static_cast<std::size_t>(std::clamp(page[page::cars], 0, static_cast<int>(most_cars)));
}

void fill_player(SessionOpponents& standings, Fields page, const Names& names) {
    // 0 stands for no known position from here on, and fill_gaps stops at it.
    standings.player_position = std::max(page[page::player_position], 0);
    // The name from the player's own row goes first; the page's serves when no row was his or his
    // had no name.
    if (standings.player_name.empty()) standings.player_name = page[page::player_name];
    standings.player_class_position = when_positive(page[page::player_class_position]);
    standings.player_last_lap_time_ms = driven_milliseconds(page[page::last_lap]);
    standings.player_best_lap_time_ms = driven_milliseconds(page[page::best_lap]);
    standings.player_car_class = names.class_name(page[page::player_class]);
    // 0 is a number that a car may bear; only a negative one means none.
    if (const Whole number = page[page::player_number]; number >= 0)
        standings.player_car_number = std::to_string(number);
}

// Needs the complete list of opponents and the position from fill_player, so it runs last.
void fill_gaps(SessionOpponents& standings, Fields page) {
    const std::int32_t position = standings.player_position;
    if (position == 0) return;
    const auto at = [&](std::int32_t place) {
        return std::ranges::find(standings.opponents, std::optional(place), &OpponentData::race_position);
    };
    const auto ahead = at(position - 1), behind = at(position + 1), nobody = standings.opponents.end();
    // The gaps are read from the neighbours' rows. For a player in third place, the second car's
    // gap to behind is his gap ahead, and the fourth car's gap to front is his gap behind: 1500 ms
    // there give 1.5 s here.
    if (ahead != nobody) standings.gap_to_ahead = seconds(ahead->gap_to_behind_ms);
    if (behind != nobody) standings.gap_to_behind = seconds(behind->gap_to_front_ms);
    const float to_leader = page[page::gap_to_leader];
    if (position == 1)
        standings.gap_to_leader = 0;
    else if (to_leader > 0)
        standings.gap_to_leader = to_leader;
}

}

std::optional<float> Headings::of(std::int32_t id, const Vec3& position) {
    constexpr float stands = 0.5F, jumps = 30;  // m from frame to frame
    const auto [x, up, z] = position;
    // A car seen for the first time is entered where it stands, so it has moved 0 m and has no
    // heading yet.
    const auto [found, is_new] = cars_.try_emplace(id, Car{x, z, {}});
    Car& car = found->second;
    const float moved = std::hypot(x - car.x, z - car.z);
    // The angle is 0 along +z and a quarter turn along +x. After a leap of more than 30 m, as when
    // a car is put elsewhere, the old heading stays, for the leap says nothing of where the car
    // points.
    if (moved > stands && moved <= jumps) car.heading = std::atan2(x - car.x, z - car.z);
    // Up to half a metre the old place is kept, so that slow movement adds up: at 0.2 m a frame,
    // the third step makes 0.6 m and gives a heading. Moving the place each time would never get
    // there.
    if (moved > stands) {
        car.x = x;
        car.z = z;
    }
    return car.heading;
}

SessionOpponents standings(Fields page, const Names& names, CarsMemory& memory) {
    const bool before_green = page[page::session_type] == race && page[page::session_phase] < green_flag;
    SessionOpponents standings{.total_cars = std::max(page[page::cars], 0)};
    for (std::size_t i = 0; i < driver_count(page); ++i) {
        const Fields entry = page.row(page::drivers, i);
        const Whole slot = entry[driver::slot];
        // Rows without a car are left out before their slot can become a key in the memory.
        if (entry[driver::finish_status] < 0 || slot < 0) continue;
        const auto fraction = lap_fraction(entry[driver::lap_distance], page[page::layout_length]);
        // Done for the player's row as well, before it is set aside, because his lap is counted
        // the same way. A count of -1 enters as 0.
        const std::int32_t lap = memory.laps[slot].step(std::clamp(entry[driver::completed_laps], 0, 100'000),
                                                        fraction, before_green);
        if (slot == page[page::player_slot]) {
            standings.player_lap = lap;
            standings.focused_car_id = slot;
            standings.player_name = entry[driver::name];  // not the user's while he watches another's car
            continue;
        }
        OpponentData& car = standings.opponents.emplace_back(opponent(entry, names));
        car.lap_number = lap;
        car.lap_distance = fraction;
        car.heading = memory.headings.of(slot, entry[driver::world_position]);
    }
    // In this order: fill_player looks whether the loop has found a name, and fill_gaps needs the
    // position that it sets.
    fill_player(standings, page, names);
    fill_gaps(standings, page);
    return standings;
}

std::optional<Fields> own_row(Fields page) {
    for (std::size_t i = 0; i < driver_count(page); ++i)
        if (const Fields row = page.row(page::drivers, i); row[driver::slot] == page[page::player_slot])
            return row;
    return std::nullopt;
}

// The player's own row says so; where it does not, the engine's speed does.
bool is_engine_running(Fields page) {
    constexpr Whole running = 3;
    if (const auto own = own_row(page); own && (*own)[driver::engine_state] >= 0)
        return (*own)[driver::engine_state] == running;
    // In rad/s, so the limit is at about 10 turns a minute, far below any idling engine.
    return std::fabs(page[page::engine_speed]) > 1;
}

}
