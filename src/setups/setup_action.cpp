#include "setups/setup_action.h"

#include "base/record/json.h"

namespace setups {

std::string setup_action_to_json(const SetupAction& action) { return to_json(action); }

std::optional<SetupAction> setup_action_from_json(std::string_view json) {
    const auto action = from_json<SetupAction>(json);
    return action ? std::optional(*action) : std::nullopt;
}

}
