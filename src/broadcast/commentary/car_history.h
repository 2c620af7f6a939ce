#pragma once
#include "broadcast/commentary/field_looks.h"

namespace commentary {

struct CarRecord {
    const FieldLook* field = nullptr;
    const StandingsEntry* car = nullptr;
};

// The car in every look since it came into the field, oldest first. It points into the looks.
[[nodiscard]] std::vector<CarRecord> car_history(const FieldLooks& looks, std::uint16_t car,
                                                 std::string_view driver);

// Null: not listed then
[[nodiscard]] const StandingsEntry* find_row(const FieldLook& look, std::string_view driver,
                                             std::optional<std::uint16_t> car);

// Where a car was last seen on track, at most ten seconds before
[[nodiscard]] std::optional<std::uint16_t> place_before(const FieldLooks& looks, EventTime time,
                                                        std::string_view driver,
                                                        std::optional<std::uint16_t> car);

// Who has the lead, now that this car has given it up to stop. Null: it did not lead, or nobody has passed it
// yet, and the next one may come in as well.
[[nodiscard]] const StandingsEntry* leader_behind_stop(const FieldLooks& looks, EventTime time,
                                                       std::string_view driver, std::uint16_t car);

// Those of its class who were ahead of it and are behind it now, without a stop and not broken down
[[nodiscard]] std::ptrdiff_t cars_passed(const StandingsEntry& car, const CarRecord& then,
                                         const FieldLooks& looks);

}
