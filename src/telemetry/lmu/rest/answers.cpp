#include "telemetry/lmu/rest/answers.h"

#include "base/numbers.h"
#include "base/text.h"
#include "telemetry/shared/log_text.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <numeric>
#include <utility>

// parse_json has limited the depth of every tree that comes here, so that it can be walked by recursion.
namespace telemetry::lmu {
namespace {

const Json& member(const Json& object, std::string_view key) {
    static const Json nothing;
    if (!object.is_object()) return nothing;
    const auto found = object.find(key);
    return found == object.end() ? nothing : *found;
}

std::optional<float> number(const Json& value) {
    return value.is_number() ? std::optional(value.get<float>()) : std::nullopt;
}
std::optional<float> fraction(const Json& value) {
    const auto found = number(value);
    return found && *found >= 0 && *found <= 1 ? found : std::nullopt;
}
template <std::integral T>
std::optional<T> whole_number(const Json& value) {
    if (!value.is_number_integer()) return std::nullopt;
    const bool fits = value.is_number_unsigned() ? std::in_range<T>(value.get<std::uint64_t>())
                                                 : std::in_range<T>(value.get<std::int64_t>());
    return fits ? std::optional(value.get<T>()) : std::nullopt;
}

// Depth first, until `visit` answers true
bool walk(const Json& tree, const std::function<bool(const Json&)>& visit) {
    if (visit(tree)) return true;
    return tree.is_structured()
           && std::ranges::any_of(tree, [&](const Json& child) { return walk(child, visit); });
}

std::optional<Wheels> four(const Json& list, std::optional<float> (*read)(const Json&)) {
    if (!list.is_array() || list.size() != 4) return std::nullopt;
    Wheels wheels{};
    for (std::size_t i = 0; i < wheels.size(); ++i) {
        const auto value = read(list[i]);
        if (!value) return std::nullopt;
        wheels[i] = *value;
    }
    return wheels;
}

// A list in the order of the frame, or an object that names the wheels in one of two ways
std::optional<Wheels> each_wheel(const Json& value) {
    constexpr std::array<std::pair<std::string_view, std::string_view>, 4> names{
        {{"fl", "frontleft"}, {"fr", "frontright"}, {"rl", "rearleft"}, {"rr", "rearright"}}};
    if (!value.is_object()) return four(value, fraction);
    Json list = Json::array({nullptr, nullptr, nullptr, nullptr});
    for (const auto& [key, element] : value.items())
        for (std::size_t i = 0; i < names.size(); ++i)
            if (const std::string name = lower_ascii(key); name == names[i].first || name == names[i].second)
                list[i] = element;
    return four(list, fraction);
}

std::optional<StandingRow> standing_row(const Json& row) {
    if (!row.is_object()) return std::nullopt;
    const auto energy = number(member(row, "veFraction"));
    return StandingRow{.slot = whole_number<std::uint32_t>(member(row, "slotID")),
                       .is_player = member(row, "player") == true,
                       .driver = json_first_text(row, {"driverName"}),
                       .car_number = json_first_text(row, {"carNumber"}),
                       .car_class = json_first_text(row, {"carClass"}),
                       .team = json_first_text(row, {"fullTeamName", "teamName"}),
                       .energy = energy && *energy > 0 && *energy <= 1 ? energy : std::nullopt};
}

}

std::optional<std::string> GarageSummary::livery() const {
    return car && car->displayProperties ? car->displayProperties->displayName : std::nullopt;
}

std::optional<std::string> GarageSummary::install_folder() const {
    if (!car || !car->vehFile) return std::nullopt;
    const std::string path = replace_all(*car->vehFile, "\\", "/");
    bool is_next = false;
    for (const std::string_view part : split(path, '/')) {
        if (part.empty()) continue;
        if (is_next) return std::string(part);
        is_next = equal_ignoring_ascii_case(part, "vehicles");
    }
    return std::nullopt;
}

std::optional<std::string> json_first_text(const Json& object, std::initializer_list<const char*> keys) {
    for (const char* key : keys) {
        const Json& value = member(object, key);
        if (value.is_number()) return value.dump();
        if (!value.is_string()) continue;
        if (const auto text = trim(value.get_ref<const std::string&>()); !text.empty())
            return std::string(text);
    }
    return std::nullopt;
}

std::string format_setup_json_value(const Json& value) {
    if (value.is_number()) return fmt::format("{:.3f}", value.get<double>());
    if (!value.is_array()) return value.dump();
    std::string text;
    for (const Json& element : value) text += (text.empty() ? "" : ",") + format_setup_json_value(element);
    return "[" + text + "]";
}

StandingRows standing_rows(const Json& standings) {
    const Json* list = &standings;
    if (standings.is_object())
        for (const Json& each : standings)
            if (each.is_array() && !list->is_array()) list = &each;
    StandingRows rows;
    if (list->is_array())
        for (const Json& each : *list)
            if (auto row = standing_row(each)) rows.push_back(std::move(*row));
    return rows;
}

VehicleCondition vehicle_condition(const Json& answer) {
    VehicleCondition condition{.tyres = each_wheel(member(answer, "tireCondition")),
                               .brakes = each_wheel(member(answer, "brakeCondition")),
                               .suspension_damage = each_wheel(member(answer, "suspensionDamage"))};
    for (const char* key : {"brakeCondition", "suspensionDamage", "vehicleDamage"})
        if (answer.is_object() && answer.contains(key))
            condition.text += fmt::format("{}{}={}", condition.text.empty() ? "" : " ", key,
                                          format_setup_json_value(answer[key]));
    return condition;
}

std::optional<Wheels> disc_thickness(const Json& brake_info) {
    const auto thickness = [](const Json& value) {
        constexpr float thickest = 0.2F;
        const auto metres = number(value);
        return metres && *metres > 0 && *metres < thickest ? metres : std::nullopt;
    };
    std::optional<Wheels> found;
    walk(brake_info, [&](const Json& value) { return (found = four(value, thickness)).has_value(); });
    return found;
}

namespace {

bool offers_energy(const Json& entry) {
    return entry.is_object() && std::ranges::any_of(entry, [](const Json& value) {
               if (!value.is_string()) return false;
               const auto text = trim(value.get_ref<const std::string&>());
               constexpr std::string_view name = "virtual energy";
               return equal_ignoring_ascii_case(text.substr(0, name.size()), name);
           });
}

struct EnergyOffer {
    float percent = 0, laps = 0;
};

// "62% 5.0 laps"
EnergyOffer largest_offer(std::string_view text) {
    EnergyOffer largest;
    const auto parts = words(text);
    for (std::size_t i = 0; i + 2 < parts.size(); ++i) {
        if (!parts[i].ends_with('%') || !lower_ascii(parts[i + 2]).starts_with("lap")) continue;
        const auto percent = number_from<float>(parts[i].substr(0, parts[i].size() - 1));
        const auto laps = number_from<float>(parts[i + 1]);
        if (percent > largest.percent && laps > 0.0F) largest = {*percent, *laps};
    }
    return largest;
}

}

std::optional<float> energy_in_pit_menu(const Json& pit_menu) {
    const Json* entry = nullptr;
    walk(pit_menu, [&](const Json& value) {
        if (offers_energy(value)) entry = &value;
        return entry != nullptr;
    });
    EnergyOffer largest;
    if (entry)
        walk(*entry, [&](const Json& value) {
            if (!value.is_string()) return false;
            const EnergyOffer offer = largest_offer(value.get_ref<const std::string&>());
            if (offer.percent > largest.percent) largest = offer;
            return false;
        });
    return largest.percent > 0 ? std::optional(largest.percent / 100 / largest.laps) : std::nullopt;
}

std::optional<float> energy_used(const Json& usage, const std::string& driver) {
    struct Lap {
        std::uint32_t number, stint;
        bool in_pits;
        double energy_left;
    };
    constexpr std::ptrdiff_t looked_back = 5;  // laps
    std::vector<Lap> laps;
    const Json& list = member(usage, driver);
    if (!list.is_array()) return std::nullopt;
    for (const Json& each : list) {
        const auto lap = whole_number<std::uint32_t>(member(each, "lap"));
        const Json& energy = member(each, "ve");
        if (lap && energy.is_number())
            laps.push_back({*lap, whole_number<std::uint32_t>(member(each, "stint")).value_or(0),
                            member(each, "pit") == true, energy.get<double>()});
    }
    std::ranges::stable_sort(laps, {}, &Lap::number);

    std::vector<double> used;
    for (std::size_t i = 1; i < laps.size(); ++i) {
        const Lap &a = laps[i - 1], &b = laps[i];
        if (b.number - a.number == 1 && a.stint == b.stint && !a.in_pits && !b.in_pits
            && a.energy_left > b.energy_left)
            used.push_back(a.energy_left - b.energy_left);
    }
    if (used.empty()) return std::nullopt;
    const auto count = std::min(std::ssize(used), looked_back);
    const double mean = std::accumulate(used.end() - count, used.end(), 0.0) / static_cast<double>(count);
    return mean < 1 ? std::optional(static_cast<float>(mean)) : std::nullopt;
}

namespace {

std::int32_t sky_of(const Json& value) {
    struct Sky {
        std::string_view words;
        std::int32_t code;
    };
    constexpr std::array skies{Sky{"storm", 5}, Sky{"heavy rain", 4}, Sky{"light rain", 2}, Sky{"drizzle", 1},
                               Sky{"rain", 3}};
    const std::string text = lower_ascii(json_first_text(value, {"stringValue"}).value_or(""));
    const auto* sky = std::ranges::find_if(
        skies, [&](const Sky& each) { return text.find(each.words) != std::string::npos; });
    return sky == skies.end() ? 0 : sky->code;
}

std::string weather_text(const Json& answer) {
    int nodes = 0;
    std::optional<float> rain, coldest, warmest;
    const auto reading = [](const Json& value) {
        const auto current = number(member(value, "currentValue"));
        return current ? current : number(member(value, "value"));
    };
    walk(answer, [&](const Json& node) {
        const auto chance = reading(member(node, "WNV_RAIN_CHANCE"));
        const auto temperature = reading(member(node, "WNV_TEMPERATURE"));
        if (!chance) return false;
        ++nodes;
        rain = std::max(*chance, rain.value_or(*chance));
        if (temperature) {
            coldest = std::min(*temperature, coldest.value_or(*temperature));
            warmest = std::max(*temperature, warmest.value_or(*temperature));
        }
        return false;
    });
    return fmt::format("{} nodes, max rain chance {}, temperature {}..{}", nodes, option_text(rain),
                       option_text(coldest), option_text(warmest));
}

}

WeatherReport weather_report(const Json& answer) {
    constexpr std::array kinds{"PRACTICE", "QUALIFY", "RACE"};
    constexpr std::array nodes{"START", "NODE_25", "NODE_50", "NODE_75", "FINISH"};
    WeatherReport report{.table = {}, .text = weather_text(answer)};
    for (std::size_t kind = 0; kind < kinds.size(); ++kind)
        for (std::size_t i = 0; i < nodes.size(); ++i) {
            const Json& node = member(member(answer, kinds[kind]), nodes[i]);
            const auto chance = number(member(member(node, "WNV_RAIN_CHANCE"), "currentValue"));
            if (!chance) continue;
            report.table[kind][i] = {.rain_chance = std::clamp(*chance, 0.0F, 100.0F),
                                     .sky = sky_of(member(node, "WNV_SKY"))};
        }
    return report;
}

GarageValues garage_values(const Json& car_setup_overview) {
    GarageValues values;
    const Json& list = member(member(car_setup_overview, "carSetup"), "garageValues");
    if (!list.is_object()) return values;
    for (const auto& [name, value] : list.items()) {
        const auto min = whole_number<std::int32_t>(member(value, "minValue"));
        const auto end = whole_number<std::int32_t>(member(value, "maxValue"));  // one past the last click
        const auto current = whole_number<std::int32_t>(member(value, "value"));
        if (!min || !end || !current) continue;
        const std::string text = json_first_text(value, {"stringValue"}).value_or("");
        const std::int32_t max =
            std::max(*end == std::numeric_limits<std::int32_t>::min() ? *end : *end - 1, *min);
        // Two positions are a switch that the game sets itself.
        const bool is_adjustable = std::int64_t{max} - *min >= 2 && member(value, "available") != false
                                   && text != "Fixed" && text != "Non-adjustable";
        values[name] = {
            .text = text, .min = *min, .max = max, .current = *current, .is_fixed = !is_adjustable};
    }
    return values;
}

}
