#pragma once
#include "setups/levers.h"

namespace setups {

enum class SetupDirection : std::uint8_t { Increase, Decrease, NoChange };
constexpr auto description(Of<SetupDirection>) {
    return enumeration("SetupDirection", "increase", "decrease", "no_change");
}
// In move keys and the log: "Increase".
[[nodiscard]] constexpr std::string_view direction_name(SetupDirection direction) {
    constexpr std::array names{"Increase", "Decrease", "NoChange"};
    return row_for(names, direction);
}
[[nodiscard]] constexpr int sign_of(SetupDirection direction) {
    constexpr std::array signs{1, -1, 0};
    return row_for(signs, direction);
}
[[nodiscard]] constexpr SetupDirection opposite(SetupDirection direction) {
    using enum SetupDirection;
    constexpr std::array opposites{Decrease, Increase, NoChange};
    return row_for(opposites, direction);
}

// The cure of a finding as data. It is stored as its JSON; a text that does not read is no action.
struct SetupAction {
    SetupParameter parameter = SetupParameter::TcLevel;
    SetupDirection direction = SetupDirection::NoChange;
    float amount = 0;  // clicks, or the lever's own unit

    // +1 towards oversteer, -1 towards understeer.
    [[nodiscard]] constexpr int balance_shift_sign() const {
        return lever(parameter).balance * sign_of(direction);
    }
    bool operator==(const SetupAction&) const = default;
};
constexpr auto description(Of<SetupAction>) {
    using R = SetupAction;
    return record("SetupAction", field<&R::parameter>(required), field<&R::direction>(required),
                  field<&R::amount>(required));
}

[[nodiscard]] constexpr SetupAction increase(SetupParameter parameter, float amount = 1) {
    return {parameter, SetupDirection::Increase, amount};
}
[[nodiscard]] constexpr SetupAction decrease(SetupParameter parameter, float amount = 1) {
    return {parameter, SetupDirection::Decrease, amount};
}

[[nodiscard]] std::string setup_action_to_json(const SetupAction& action);
[[nodiscard]] std::optional<SetupAction> setup_action_from_json(std::string_view json);

}
