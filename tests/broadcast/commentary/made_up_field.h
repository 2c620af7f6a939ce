/*
 * Makes fields of cars for the tests, in which names, places and gaps follow from the ids and
 * their order alone.
 */
#pragma once
#include "broadcast/commentary/field_looks.h"
#include "overlays/feeds/field.h"

#include <fmt/format.h>

namespace commentary {

// Counts on like the columns of a spreadsheet: car 25 is DriverZ, and car 28 is driver_of(0) with
// a C behind it, DriverAC.
inline std::string driver_of(std::int32_t car) {
    const auto letter = static_cast<char>('A' + car % 26);
    return car < 26 ? fmt::format("Driver{}", letter) : driver_of(car / 26 - 1) + letter;
}

// Cars that run in this order, five seconds apart. Their drivers are called DriverA (car 0), DriverB, ...
inline overlays::Field cars_in_order(std::span<const std::int32_t> cars) {
    overlays::Field field;
    // The size is read before the car is added, so the first one gets place 1.
    for (const std::int32_t car : cars)
        field.cars.push_back({.id = car,
                              .name = driver_of(car),
                              .is_active = true,
                              .race_position = static_cast<std::int32_t>(field.cars.size() + 1),
                              .pit_status = telemetry::CarLocation::OnTrack,
                              .gap_to_front_ms = 5000});
    return field;
}
inline overlays::Field cars_in_order(std::initializer_list<std::int32_t> cars) {
    return cars_in_order(std::span(cars.begin(), cars.size()));
}

}
