/*
 * Follows cars through the stored looks at the field, to tell where one was, who leads once it
 * stops and whom it has passed. The walks start at the newest look, and a car is matched by driver
 * name, together with its number where one is given. Rows and looks are handed out as pointers
 * into the looks, so a result must not outlive them.
 */
#include "broadcast/commentary/car_history.h"

#include "broadcast/commentary/names.h"
#include "overlays/feeds/field.h"

#include <algorithm>

namespace commentary {

std::vector<CarRecord> car_history(const FieldLooks& looks, std::uint16_t car, std::string_view driver) {
    std::vector<CarRecord> history;
    for (auto look = looks.all().rbegin(); look != looks.all().rend(); ++look) {
        const auto& cars = (*look)->cars;
        const auto found = std::ranges::find_if(
            cars, [&](const StandingsEntry& row) { return row.car_id == car && row.name == driver; });
        // The first look without this pair ends the walk, so an earlier spell of the same car
        // before a gap does not count.
        if (found == cars.end()) break;
        history.push_back({look->get(), &*found});
    }
    std::ranges::reverse(history);
    return history;
}

const StandingsEntry* find_row(const FieldLook& look, std::string_view driver,
                               std::optional<std::uint16_t> car) {
    const auto row = std::ranges::find_if(look.cars, [&](const StandingsEntry& each) {
        return each.name == driver && (!car || each.car_id == *car);
    });
    return row == look.cars.end() ? nullptr : &*row;
}

std::optional<std::uint16_t> place_before(const FieldLooks& looks, EventTime time, std::string_view driver,
                                          std::optional<std::uint16_t> car) {
    for (auto look = looks.all().rbegin(); look != looks.all().rend(); ++look) {
        // A look from after the time has a negative age and is skipped, and one of exactly 10'000
        // still counts.
        const std::int64_t age = std::int64_t{time} - (*look)->at;
        const StandingsEntry* row = age >= 0 && age <= 10'000 ? find_row(**look, driver, car) : nullptr;
        if (row && row->on_track) return row->race_position;
    }
    return std::nullopt;
}

const StandingsEntry* leader_behind_stop(const FieldLooks& looks, EventTime time, std::string_view driver,
                                         std::uint16_t car) {
    const FieldLook* now = looks.near(time);
    // An unknown earlier place is not 1 either, so it also ends in null.
    if (!now || place_before(looks, time, driver, car) != 1) return nullptr;
    const StandingsEntry* next = find_standings_row_by_position(*now, 1);
    return next && next->car_id != car ? next : nullptr;
}

std::ptrdiff_t cars_passed(const StandingsEntry& car, const CarRecord& then, const FieldLooks& looks) {
    // A car that was fifth and is fourth now has passed one that was third and is sixth now: 3 is
    // below 5, and 6 is above 4.
    return std::ranges::count_if(then.field->cars, [&](const StandingsEntry& other) {
        if (other.race_position >= then.car->race_position
            || !overlays::are_of_one_class(car.car_class, other.car_class))
            return false;
        const auto history = car_history(looks, other.car_id, other.name);
        const auto was_off = [&](const CarRecord& look) {
            return look.field->at >= then.field->at && !look.car->on_track;
        };
        // A car with no history is missing from the newest look, and where it stands now cannot be
        // told.
        return !history.empty() && !history.back().car->stands
               && history.back().car->race_position > car.race_position
               && std::ranges::none_of(history, was_off);
    });
}

}
