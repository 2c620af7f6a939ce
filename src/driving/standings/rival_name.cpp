#include "driving/standings/rival_name.h"

#include "base/text.h"

#include <algorithm>

namespace driving {

bool is_placeholder(std::string_view name) {
    for (const std::string_view word : {"Car", "Driver", "Player"}) {
        if (!name.starts_with(word)) continue;
        std::string_view number = name.substr(word.size());
        number.remove_prefix(std::min(number.find_first_not_of(' '), number.size()));
        if (number.starts_with('#')) number.remove_prefix(1);
        if (number.empty()) return word == "Player";
        return std::ranges::all_of(number, [](char c) { return c >= '0' && c <= '9'; });
    }
    return false;
}

std::optional<std::string> rival_name(const telemetry::OpponentData& car) {
    constexpr std::size_t longest = 15;  // characters
    if (!car.car_number.value_or("").empty()) return "#" + *car.car_number;
    if (car.name.empty() || is_placeholder(car.name)) return std::nullopt;
    if (character_count(car.name) <= longest) return car.name;
    // It is spoken: "Barrichello", and of "Evil-Noodle_[NRT]" what stands before his team.
    const std::string_view name = car.name;
    const std::string_view own = trim(name.substr(0, name.find_first_of("[(")));
    const std::string_view last = own.substr(own.find_last_of(' ') + 1);
    return std::string(last.empty() ? name : last.substr(0, last.find_last_not_of('_') + 1));
}

}
