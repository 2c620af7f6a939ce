/*
 * Registers the commands that listen for a button press and those that keep the bindings of
 * actions to buttons. Capturing goes through ButtonCapture alone; saving and removing go through
 * the settings store. The two are not linked here: a binding is stored when save_action_binding is
 * called with it. Reads come from the ai_coach part of the settings.
 */
#include "commands/all.h"
#include "input/buttons/action_bindings.h"
#include "input/buttons/button_capture.h"

namespace commands {
namespace {

using input::ButtonCapture;
using settings::SettingsStore;

struct OfAction {
    std::string action;
};
constexpr auto description(Of<OfAction>) { return record("OfAction", field<&OfAction::action>()); }

struct NewBinding {
    std::string action;
    // Starts as NoButton, so a NewBinding holds a valid value before a request fills it.
    input::Button binding = settings::NoButton{};
};
constexpr auto description(Of<NewBinding>) {
    return record("NewBinding", field<&NewBinding::action>(), field<&NewBinding::binding>());
}

}

void add_buttons(Commands& commands) {
    commands.add(In::pool, "start_button_capture",
                 [](ButtonCapture& capture) { return capture.start_button_capture(); });
    commands.add<OfAction>(In::pool, "start_action_capture",
                           [](const OfAction& asked, ButtonCapture& capture) {
                               return capture.start_action_capture(asked.action);
                           });
    // Takes no action name: it cancels through the same ButtonCapture that both start commands
    // use.
    commands.add(In::order, "cancel_action_capture", [](ButtonCapture& capture) { capture.cancel(); });
    commands.add<NewBinding>(In::settings, "save_action_binding",
                             [](const NewBinding& asked, SettingsStore& store) {
                                 return input::save_action_binding(store, asked.action, asked.binding);
                             });
    commands.add<OfAction>(In::settings, "remove_action_binding",
                           [](const OfAction& asked, SettingsStore& store) {
                               return input::remove_action_binding(store, asked.action);
                           });
    commands.add(In::order, "get_action_bindings",
                 [](const SettingsStore& store) { return store.get()->ai_coach.action_bindings; });
    // Derived from the same list that get_action_bindings returns, so the two agree for the same
    // settings.
    commands.add(In::order, "get_ptt_binding", [](const SettingsStore& store) {
        return input::ptt_button(store.get()->ai_coach.action_bindings);
    });
    commands.add(In::order, "get_available_actions", input::build_action_infos);
}

}
