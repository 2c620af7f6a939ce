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

}
