#pragma once
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

// What the lines tell the driver: one table in says.cpp. known_facts.h makes use of it.
namespace coaching {

enum class Fact : std::uint32_t {
    // With a figure
    car_ahead = 1 << 0,
    car_behind = 1 << 1,
    place = 1 << 2,
    laps_to_go = 1 << 3,
    fuel_to_save = 1 << 4,
    // His driving
    lap_time = 1 << 5,
    sector_lost = 1 << 6,
    work_to_do = 1 << 7,
    in_flow = 1 << 8,
    lap_lost = 1 << 9,
    off_track = 1 << 10,
    contact = 1 << 11,
    // Tires and weather
    tires_warm = 1 << 12,
    tires_cold = 1 << 13,
    may_push = 1 << 14,
    push_now = 1 << 15,
    greasy = 1 << 16,
    damp = 1 << 17,
    wet = 1 << 18,
    drying = 1 << 19,
    cleaner = 1 << 20,
    slicks_in_wet = 1 << 21,
    wets_in_dry = 1 << 22,
    // The stop
    box_now = 1 << 23,
    must_stop = 1 << 24,
    stop_lap = 1 << 25,

    more = 1 << 26,  // ... that no other line tells: it is always news
};
constexpr std::size_t facts_with_figure = 5;

// What he is asked to do, or does
enum class Stance : std::uint32_t {
    none = 0,
    attack = 1 << 0,
    hold = 1 << 1,    // his place
    steady = 1 << 2,  // at this pace
    defend = 1 << 3,  // now
    duel = 1 << 4,    // anything else about the cars around him
    tow = 1 << 5,     // is in it
    come_in = 1 << 6,
    save_fuel = 1 << 7,  // or plan a stop for it
    change_tires = 1 << 8,
    improve = 1 << 9,  // something that has gone wrong
    flow = 1 << 10,
    miss_apex = 1 << 11,
    hit_apexes = 1 << 12,
};

template <class Flags>
concept FactFlags = std::same_as<Flags, Fact> || std::same_as<Flags, Stance>;
constexpr auto operator|(FactFlags auto a, decltype(a) b) {
    return static_cast<decltype(a)>(static_cast<std::uint32_t>(a) | static_cast<std::uint32_t>(b));
}
constexpr bool share(FactFlags auto a, decltype(a) b) {
    return (static_cast<std::uint32_t>(a) & static_cast<std::uint32_t>(b)) != 0;
}

struct Says {
    std::string_view line;  // its text's key; with a '*' behind it, all that begin so
    Fact tells = Fact::more;
    Stance stance = Stance::none;
    double known_for_s = 0;  // 0: as long as its facts
};
// Null: nothing that another line tells, too
[[nodiscard]] const Says* what_it_says(std::string_view key);
[[nodiscard]] bool tells(std::string_view key, Fact fact);
[[nodiscard]] std::span<const Says> says_table();

}
