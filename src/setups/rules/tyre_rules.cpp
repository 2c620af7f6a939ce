#include "driving/readings/tyre_temperatures.h"
#include "setups/garages/garage.h"
#include "setups/rules/rules.h"

namespace setups::rules {
namespace {

struct Bounds {
    float target, hot, critical, hot_side;
};

Bounds bounds_of(const Window& window) {
    auto bands = driving::tyre_temperatures_of(window.car.car_class, window.car.tyre_temps);
    if (is_rain_tyre(window.compound_class) && !window.car.tyre_temps) {
        bands.hot = window.compound_class == CompoundClass::wet ? 65 : 75;
        bands.critical = bands.hot + 5;
    }
    const float target = bands.hot - 10;
    const float works_up_to = acc_tire_window(window).value_or(TyreWindow{}).high;
    const float hot = std::max(bands.hot, works_up_to);
    return {target, hot, bands.critical + (hot - bands.hot), std::max(target + 5, works_up_to)};
}

IssueList hot_axle(const Window& window, std::size_t axle, const Bounds& bounds) {
    const float temp = axle_mean(window.tire_temps, axle);
    if (!(temp > bounds.hot)) return {};
    const std::string key = fmt::format("tire_hot_{}", axle_words[axle]);
    return {{.kind = std::array{Kind::overheating_front, Kind::overheating_rear}[axle],
             .category = Category::tire_balance,
             .severity = high_if(temp > bounds.critical),
             .confidence = 75,
             .affected_area = std::string(axle_titles[axle]),
             .description =
                 window.describe(key, {{"temp", decimals(temp, 0)}, {"target", decimals(bounds.target, 0)}}),
             .recommendation = window.advise(key),
             .evidence = {{std::array{"front_temp", "rear_temp"}[axle], temp}, {"target", bounds.target}}}};
}

IssueList hot_side(const Window& window, const Bounds& bounds) {
    const auto& temps = window.tire_temps;
    const float left = (temps[0] + temps[2]) / 2, right = (temps[1] + temps[3]) / 2;
    const float imbalance = std::fabs(left - right), hotter = std::max(left, right);
    if (!(imbalance > 8 && hotter > bounds.hot_side)) return {};
    const NamedValue side{"side",
                          window.texts.translate(left > right ? "setup.side.left" : "setup.side.right")};
    return {{.kind = Kind::overheating_left_right,
             .category = Category::tire_balance,
             .severity = high_if(imbalance > 12),
             .confidence = static_cast<std::uint8_t>(std::clamp(6 * imbalance, 40.0F, 90.0F)),
             .affected_area = left > right ? "Left" : "Right",
             .description = window.describe("tire_hot_side", {side,
                                                              {"diff", decimals(imbalance, 0)},
                                                              {"hot", decimals(hotter, 0)},
                                                              {"cold", decimals(std::min(left, right), 0)}}),
             .recommendation = window.advise("tire_hot_side", {side}),
             .evidence = {{"left_avg", left}, {"right_avg", right}, {"imbalance", imbalance}}}};
}

}

std::optional<TyreWindow> acc_tire_window(const Window& window) {
    const bool gt3 = window.car.car_class == names::CarClass::gt3,
               gt4 = window.car.car_class == names::CarClass::gt4;
    if (!garage_or_none(window.car.game).has_usual_tyres || !(gt3 || gt4)) return std::nullopt;
    if (is_rain_tyre(window.compound_class)) return TyreWindow{16, 80};
    return gt3 ? TyreWindow{65, 96} : TyreWindow{62, 104};
}

float tyres_too_hot_above(const Window& window) { return bounds_of(window).hot; }

IssueList tyre_temperatures(const Window& window) {
    const Bounds bounds = bounds_of(window);
    IssueList issues;
    for (const std::size_t axle : both_axles) issues += hot_axle(window, axle, bounds);
    issues += hot_side(window, bounds);
    return issues;
}

}
