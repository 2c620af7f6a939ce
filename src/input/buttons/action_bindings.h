#pragma once
#include "input/buttons/held_buttons.h"
#include "settings/settings_store.h"

// What can be bound, and the bindings as the pages change them. The processor follows the settings.
namespace input {

struct ActionInfo {
    Action action = Action::push_to_talk;
    std::string display_name, description;  // keys of the pages' texts
};
constexpr auto description(Of<ActionInfo>) {
    return record("ActionInfo", field<&ActionInfo::action>(), field<&ActionInfo::display_name>(),
                  field<&ActionInfo::description>());
}
[[nodiscard]] std::vector<ActionInfo> build_action_infos();

[[nodiscard]] Button ptt_button(std::span<const settings::ActionBinding> bindings);

// In place of the action's old button. An action that had this one loses it.
Result<> save_action_binding(settings::SettingsStore& settings, std::string_view action, Button button);
Result<> remove_action_binding(settings::SettingsStore& settings, std::string_view action);

}
