/*
 * Works out what a button event changes, given the bindings of the moment. Each held action or
 * hotkey is kept by its name with the button that holds it, so only a real change fires. `on`
 * takes presses and releases, while `let_go_of_unbound` clears up after the bindings have changed.
 */
#include "input/buttons/held_buttons.h"

#include <algorithm>

namespace input {
namespace {

using settings::ActionBinding;
using settings::OverlayHotkey;

// False when it was so already.
template <class Name>
bool hold(std::map<Name, Button>& held, const Name& name, const ButtonEvent& event) {
    // A press repeated while held adds nothing: press, press, release answers true, false, true.
    return event.pressed ? held.try_emplace(name, event.button).second : held.erase(name) > 0;
}

// Name and button must both still fit: an action that has moved to another key counts as unbound.
template <class Binding, class Name>
bool is_bound(std::span<const Binding> bindings, Name Binding::*name,
              const std::pair<const Name, Button>& held) {
    return std::ranges::any_of(bindings, [&](const Binding& binding) {
        return binding.*name == held.first && binding_matches(held.second, binding.button);
    });
}

}

bool binding_matches(const Button& pressed, const Button& bound) {
    const auto* key = std::get_if<settings::KeyboardButton>(&pressed);
    const auto* bound_key = std::get_if<settings::KeyboardButton>(&bound);
    // Either is enough: code 65 named "A" matches a binding with another code that is also named
    // "A".
    if (key && bound_key)
        return key->key_code == bound_key->key_code
               || (key->key_name == bound_key->key_name && key->key_name != "Unknown");
    return std::holds_alternative<settings::GamepadButton>(pressed) && pressed == bound;
}

bool Bindings::use(const Button& button) const {
    const auto matches = [&](const auto& binding) { return binding_matches(button, binding.button); };
    return std::ranges::any_of(actions, matches) || std::ranges::any_of(hotkeys, matches);
}

std::vector<Fired> HeldButtons::on(ButtonEvent event, const Bindings& bindings) {
    // Swapped before any matching, so that actions and hotkeys see the same button.
    if (event.old_name && !bindings.use(event.button)) event.button = *event.old_name;
    std::vector<Fired> fired;
    for (const auto& [action, button] : bindings.actions)
        if (binding_matches(event.button, button) && hold(actions_, action, event))
            fired.emplace_back(ActionChanged{action, event.pressed});
    // `hold` has to come before the test of `pressed`: a release fires nothing, but must still
    // clear the entry, or the next press would not fire.
    for (const auto& [overlay, button] : bindings.hotkeys)
        if (binding_matches(event.button, button) && hold(hotkeys_, overlay, event) && event.pressed)
            fired.emplace_back(HotkeyPressed{overlay});
    return fired;
}

std::vector<Fired> HeldButtons::let_go_of_unbound(const Bindings& bindings) {
    std::vector<Fired> fired;
    std::erase_if(actions_, [&](const auto& held) {
        if (is_bound(bindings.actions, &ActionBinding::action, held)) return false;
        fired.emplace_back(ActionChanged{held.first, false});
        return true;
    });
    // Dropped without a word, since a hotkey fires on its press alone.
    std::erase_if(hotkeys_, [&](const auto& held) {
        return !is_bound(bindings.hotkeys, &OverlayHotkey::overlay_name, held);
    });
    return fired;
}

}
