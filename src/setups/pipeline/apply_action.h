#pragma once
#include "setups/cars/known_car.h"
#include "setups/managed_setup.h"
#include "setups/pipeline/applied_change.h"
#include "setups/pipeline/refusals.h"
#include "setups/setup_action.h"

// The one place where a correction meets the limits of the car.
namespace setups {

struct Refused {
    SkipReason reason;
    std::string why = {};
};

// A refusal leaves the setup as it was. TC, ABS and brake bias are only worked out, never written.
[[nodiscard]] tl::expected<AppliedChange, Refused> apply_setup_action(ManagedSetup& setup, VariantKey variant,
                                                                      const SetupAction& action,
                                                                      const KnownCar& car);

[[nodiscard]] tl::expected<void, Refused> file_can_carry(const ManagedSetup& setup, SetupParameter parameter,
                                                         const KnownCar& car);

// For whoever only plans: a bar that cannot go softer is helped by stiffening the other one.
class AntiRollBars {
public:
    AntiRollBars(const SetupValues& values, const KnownCar& car);

    [[nodiscard]] SetupAction effective(const SetupAction& action) const;
    // False for every other lever.
    [[nodiscard]] bool has_room(const SetupAction& action) const;

private:
    struct Bar {
        std::int32_t click, lowest, highest;
    };
    [[nodiscard]] const Bar& bar(SetupParameter which) const {
        return which == SetupParameter::FrontArb ? front_ : rear_;
    }
    Bar front_, rear_;
};

// One click of TC, ABS or a duct is hardly felt, so a serious finding asks for three.
[[nodiscard]] SetupAction scaled_by_severity(SetupAction action, std::string_view severity);

}
