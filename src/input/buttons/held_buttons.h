#pragma once
#include "settings/sections/ui.h"

#include <map>
#include <optional>
#include <span>
#include <variant>
#include <vector>

namespace input {

using Action = settings::ButtonAction;
using Button = settings::PttButtonBinding;

struct ButtonEvent {
    Button button;
    bool pressed = false;
    // Another name of it, by which older versions have stored it. It counts while nothing is bound to
    // `button`.
    std::optional<Button> old_name{};
};

struct Bindings {
    std::span<const settings::ActionBinding> actions;
    std::span<const settings::OverlayHotkey> hotkeys;

    [[nodiscard]] bool use(const Button& button) const;
};

// Keys by code or by name, unless that is "Unknown", which all nameless keys share.
[[nodiscard]] bool binding_matches(const Button& pressed, const Button& bound);

struct ActionChanged {
    Action action;
    bool held;

    bool operator==(const ActionChanged&) const = default;
};
struct HotkeyPressed {
    std::string overlay_name;

    bool operator==(const HotkeyPressed&) const = default;
};
using Fired = std::variant<ActionChanged, HotkeyPressed>;

// Which actions and hotkeys are held, and so what a press or a release changes.
class HeldButtons {
public:
    std::vector<Fired> on(ButtonEvent event, const Bindings& bindings);  // actions, then hotkeys
    // After the bindings have changed: the release of a button that is no longer bound would never come.
    std::vector<Fired> let_go_of_unbound(const Bindings& bindings);
    [[nodiscard]] bool held(Action action) const { return actions_.contains(action); }

private:
    // With the button that holds it
    std::map<Action, Button> actions_;
    std::map<std::string, Button> hotkeys_;
};

}
