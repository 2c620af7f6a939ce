#include "setups/value_display.h"

#include "base/texts.h"
#include "setups/cars/ac_evo_limits.h"
#include "setups/cars/acc_catalogue.h"
#include "setups/log_target.h"

namespace setups {
namespace {

using names::GameKind;

constexpr ValueDisplay without_unit{.unit = ""},
    tenths_of_a_degree{.unit = "deg", .scale = 0.1F, .decimals = 1};

ValueDisplay in_acc(std::string_view car, std::string_view label) {
    const AccCar* known = acc_car_catalogue(car);
    const auto scaled = [](std::string_view unit, const std::optional<ShownScale>& scale) {
        return scale ? ValueDisplay{unit, scale->per_click, scale->base} : ValueDisplay();
    };
    if (known && label == "diff_preload") return scaled("nm", known->display.diff_preload);
    if (known && label == "ride_height_front") return scaled("mm", known->display.ride_height_front);
    if (known && label == "ride_height_rear") return scaled("mm", known->display.ride_height_rear);
    return {};
}

ValueDisplay in_ac(std::string_view label) {
    if (label == "diff_preload") return {.unit = "pct", .part = "diff_power"};
    if (label.starts_with("camber_")) return tenths_of_a_degree;
    return label.starts_with("toe_") ? without_unit : ValueDisplay();
}

ValueDisplay in_ac_evo(std::string_view car, std::string_view label) {
    if (label == "diff_preload") return {"nm"};
    if (label == "rear_wing" || label == "splitter") return {"deg"};
    if (label.starts_with("ride_height_")) return {"mm"};
    if (label.starts_with("camber_")) return tenths_of_a_degree;
    if (label.starts_with("toe_")) return {.unit = "deg", .scale = 0.01F, .decimals = 2};
    // Without the car's table these are no clicks, but the values of its file.
    const RawCarLimits& limits = evo_setup_limits_table().of(car);
    const auto in_clicks_if_known = [&](EvoSetting setting, std::size_t rear) {
        return ac_param_value_to_click(setting, label.ends_with("_rear") ? rear : 0, 0) ? ValueDisplay()
                                                                                        : without_unit;
    };
    if (label.starts_with("arb_")) return in_clicks_if_known(limits.arbs, 1);
    if (label.starts_with("wheel_rate_")) return in_clicks_if_known(limits.wheel_rate, 2);
    if (label.starts_with("bump_slow_")) return in_clicks_if_known(limits.slow_bump, 2);
    if (label.starts_with("bump_fast_")) return in_clicks_if_known(limits.fast_bump, 2);
    return {};
}

}

ValueDisplay setup_value_display(std::optional<GameKind> game, std::string_view car, std::string_view label,
                                 const std::optional<std::array<float, 2>>& range) {
    if (label.starts_with("pressure_")) return {.unit = "psi", .decimals = 1};
    if (label == "brake_bias") return {.unit = "pct", .decimals = 1};
    if (!game) return without_unit;
    if (game == GameKind::ACC) return in_acc(car, label);
    if (game == GameKind::AC) return in_ac(label);
    // We count how far a duct is open, and the garage how much of it is blanked.
    if (game == GameKind::LMU && label.starts_with("brake_duct_") && range && (*range)[1] > 0)
        return {.unit = "blanking", .scale = -100 / (*range)[1], .offset = 100};
    return game == GameKind::ACEvo ? in_ac_evo(car, label) : ValueDisplay();
}

Result<std::vector<database::AppliedSetupIssue>> get_applied_setup_changes(database::Database& db,
                                                                           const Texts& texts,
                                                                           std::int64_t limit) {
    auto changes = database::list_applied_setup_issues(db, limit);
    if (!changes) {
        setup_log.info("[SETUP] get_applied_setup_changes failed: {}", changes.error().text);
        return changes;
    }
    for (database::AppliedSetupIssue& change : *changes) {
        const std::string key = "setup.issue." + change.issue_type, title = texts.translate(key);
        change.issue_title = title == key ? change.affected_area : title;
        const ValueDisplay display =
            setup_value_display(names::game_id_from_str(change.game.value_or("")), change.car_name,
                                change.applied_parameter.value_or(""), change.applied_range);
        change.display_scale = display.scale;
        change.display_offset = display.offset;
        change.display_unit = display.unit;
        change.display_decimals = display.decimals;
        change.display_part = display.part;
    }
    return changes;
}

}
