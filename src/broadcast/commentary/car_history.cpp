#include "broadcast/commentary/car_history.h"

#include <algorithm>

namespace commentary {

std::vector<CarRecord> car_history(const FieldLooks& looks, std::uint16_t car, std::string_view driver) {
    std::vector<CarRecord> history;
    for (auto look = looks.all().rbegin(); look != looks.all().rend(); ++look) {
        const auto& cars = (*look)->cars;
        const auto found = std::ranges::find_if(
            cars, [&](const StandingsEntry& row) { return row.car_id == car && row.name == driver; });
        if (found == cars.end()) break;
        history.push_back({look->get(), &*found});
    }
    std::ranges::reverse(history);
    return history;
}

}
