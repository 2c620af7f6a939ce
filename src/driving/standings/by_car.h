#pragma once
#include "driving/standings/rival_name.h"

#include <cstdint>
#include <map>
#include <optional>
#include <string>

namespace driving {

// What is remembered of each of the other cars. A game gives the id of one that has left to the next that
// joins, who begins anew; another driver in the car with the same number is a team-mate.
template <class Memory>
class ByCar {
public:
    Memory& operator[](const telemetry::OpponentData& car) {
        Entry& entry = cars_[car.id];
        if (car.name != entry.name && !car.name.empty() && !is_placeholder(car.name)) {
            const bool is_same_car = entry.name.empty() || (entry.number && entry.number == car.car_number);
            if (!is_same_car) entry = {};
            entry.name = car.name;
        }
        if (!entry.number && car.car_number && !car.car_number->empty()) entry.number = car.car_number;
        return entry.memory;
    }
    [[nodiscard]] const Memory* find(std::int32_t id) const {
        const auto found = cars_.find(id);
        return found != cars_.end() ? &found->second.memory : nullptr;
    }
    // The last one that was no placeholder; empty: none yet
    [[nodiscard]] const std::string& name_of(std::int32_t id) const { return cars_.at(id).name; }

private:
    struct Entry {
        std::string name;
        std::optional<std::string> number;
        Memory memory;
    };
    std::map<std::int32_t, Entry> cars_;  // by id
};

}
