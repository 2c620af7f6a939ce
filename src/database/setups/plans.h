#pragma once
#include "database/database.h"

class Texts;

namespace database {

struct SetupPlanChange {
    std::string area;
    std::string parameter, direction;  // as the action has them
    double amount = 0;
    std::string description;  // of all issues that ask for it
    std::string recommendation;
    std::uint8_t confidence = 0;
    std::string category;
    std::optional<std::string> held_back = {};  // why the last export did not apply it
    // As the garage shows them, when the newest file tells from where the change starts
    std::optional<float> before = {}, after = {};
    std::string unit = {};  // as in `display_unit` of an applied change
    std::uint8_t decimals = 0;
    // Not told to the pages
    bool is_against_slides = false;
    std::int64_t weighed_at = 0;  // by that export
};
constexpr auto description(Of<SetupPlanChange>) {
    using R = SetupPlanChange;
    return record("SetupPlanChange", field<&R::area>(), field<&R::parameter>(), field<&R::direction>(),
                  field<&R::amount>(), field<&R::description>(), field<&R::recommendation>(),
                  field<&R::confidence>(), field<&R::category>(), field<&R::held_back>(), field<&R::before>(),
                  field<&R::after>(), field<&R::unit>(), field<&R::decimals>());
}

// What the pending issues of a car on a track propose.
struct SetupPlan {
    std::string car_name, car_model, track_name, game;  // the name is that of the last session
    std::string mode;  // export; advisory: no file will come, the driver makes the changes
    std::vector<SetupPlanChange> changes;  // one a lever, the most confident first
    std::uint64_t awaiting_export = 0;     // further levers, whose issues no export has weighed yet
    std::int64_t last_driven_at = 0;
    std::vector<SetupPlanChange> awaiting = {};  // those levers, each as its newest issue has it
};
constexpr auto description(Of<SetupPlan>) {
    using R = SetupPlan;
    return record("SetupPlan", field<&R::car_name>(), field<&R::car_model>(), field<&R::track_name>(),
                  field<&R::game>(), field<&R::mode>(), field<&R::changes>(), field<&R::awaiting_export>(),
                  field<&R::last_driven_at>(), field<&R::awaiting>());
}

// Whether what was found on another setup changes ours, too. `parameter`: as in SetupPlanChange
using HoldsForAnySetup = bool (*)(std::string_view parameter);

// Those with the most changes first. `writes_files`: the driver has not switched the setup files off.
Result<std::vector<SetupPlan>> get_setup_plans(Database& db, const Texts& texts, std::size_t most_changes,
                                               bool writes_files, HoldsForAnySetup holds_for_any);

}
