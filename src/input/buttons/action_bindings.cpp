#include "input/buttons/action_bindings.h"

#include "settings/key_names.h"

#include <algorithm>

namespace input {
namespace {

using settings::ActionBinding;

// In the order of the actions
constexpr std::array<std::string_view, 7> key_words{
    "push_to_talk",    "toggle_coaching",   "toggle_race_engineer",   "request_race_update",
    "toggle_overlays", "position_overlays", "toggle_positioning_mode"};
static_assert(key_words.size() == records::type_of<Action>.names.size());

Result<> rebind(settings::SettingsStore& settings, std::string_view name,
                const std::optional<Button>& button) {
    const auto action = named<Action>(name);
    if (!action) return fail("Unknown action: {}", name);
    const bool moves = button && !std::holds_alternative<settings::NoButton>(*button);
    return settings.change([&](settings::Config& config) {
        auto& bindings = config.ai_coach.action_bindings;
        std::erase_if(bindings, [&](const ActionBinding& binding) {
            return binding.action == action || (moves && binding.button == *button);
        });
        if (button) bindings.push_back({*action, *button});
        config.ai_coach.ptt_button = ptt_button(bindings);
    });
}

}

std::vector<ActionInfo> build_action_infos() {
    std::vector<ActionInfo> infos;
    for (const std::string_view word : key_words)
        infos.push_back({static_cast<Action>(infos.size()), fmt::format("btnaction.{}.name", word),
                         fmt::format("btnaction.{}.desc", word)});
    return infos;
}

Button ptt_button(std::span<const ActionBinding> bindings) {
    const auto first = std::ranges::find(bindings, Action::push_to_talk, &ActionBinding::action);
    return first == bindings.end() ? settings::NoButton{} : first->button;
}

Result<> save_action_binding(settings::SettingsStore& settings, std::string_view action, Button button) {
    if (auto* key = std::get_if<settings::KeyboardButton>(&button); key && key->key_code == 0)
        key->key_code = settings::key_code_from_name(key->key_name).value_or(0);
    return rebind(settings, action, button);
}

Result<> remove_action_binding(settings::SettingsStore& settings, std::string_view action) {
    return rebind(settings, action, std::nullopt);
}

}
