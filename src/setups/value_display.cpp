#include "setups/value_display.h"

#include "base/texts.h"
#include "database/setups/advice.h"
#include "setups/garages/garage.h"
#include "setups/log_target.h"
#include "setups/pipeline/applied_change.h"

namespace setups {
namespace {

// He turns it in the car, or does not: no setup has it.
bool was_only_told(const database::AppliedSetupIssue& change) {
    const auto moved = std::ranges::find(levers, change.applied_parameter.value_or(""), &Lever::label);
    return moved != levers.end() && is_in_car_lever(static_cast<SetupParameter>(moved - levers.begin()))
           && !change.applied_filed.value_or(false);
}

}

ValueDisplay setup_value_display(std::optional<names::GameKind> game, std::string_view car,
                                 std::string_view label, const std::optional<std::array<float, 2>>& range) {
    if (label.starts_with("pressure_")) return {.unit = "psi", .decimals = 1};
    if (label == "brake_bias") return {.unit = "pct", .decimals = 1};
    if (!game) return without_unit;
    const Garage* garage = garage_of(*game);
    return garage && garage->display ? garage->display(car, label, range) : ValueDisplay();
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
        change.description = database::advice_in_todays_language(texts, change.description);
        change.recommendation = database::advice_in_todays_language(texts, change.recommendation);
        const ValueDisplay display =
            setup_value_display(names::game_id_from_str(change.game.value_or("")), change.car_name,
                                change.applied_parameter.value_or(""), change.applied_range);
        change.display_scale = display.scale;
        change.display_offset = display.offset;
        change.display_unit = display.unit;
        change.display_decimals = display.decimals;
        change.display_part = display.part;
        if (was_only_told(change)) change.applied_to_setup.reset();
    }
    return changes;
}

}
