/*
 * Describes the buttons a user can bind and the actions they trigger, along with how each is named
 * in a stored record. A binding pairs one action with a keyboard key, a gamepad button or nothing.
 */
#pragma once
#include "base/record/describe.h"

#include <string>
#include <variant>

namespace settings {

enum class ButtonAction : std::uint8_t {
    push_to_talk,
    toggle_coaching,
    toggle_race_engineer,
    request_race_update,
    toggle_overlays,
    position_overlays,
    toggle_positioning_mode
};
// The names are listed without their enumerators, so their order must be that of the enum; a new
// action goes at the same place in both.
constexpr auto description(Of<ButtonAction>) {
    return enumeration("ButtonAction", "PushToTalk", "ToggleCoaching", "ToggleRaceEngineer",
                       "RequestRaceUpdate", "ToggleOverlays", "PositionOverlays", "TogglePositioningMode");
}

struct KeyboardButton {
    std::uint32_t key_code = 0;  // a virtual-key code of Windows, on every system (key_names.h)
    std::string key_name;

    bool operator==(const KeyboardButton&) const = default;
};
constexpr auto description(Of<KeyboardButton>) {
    return record("Keyboard", field<&KeyboardButton::key_code>(required),
                  field<&KeyboardButton::key_name>(required));
}

struct GamepadButton {
    std::uint32_t device_id = 0;
    std::uint32_t button_id = 0;

    bool operator==(const GamepadButton&) const = default;
};
constexpr auto description(Of<GamepadButton>) {
    return record("Gamepad", field<&GamepadButton::device_id>(required),
                  field<&GamepadButton::button_id>(required));
}

struct NoButton {
    bool operator==(const NoButton&) const = default;
};

using PttButtonBinding = std::variant<KeyboardButton, GamepadButton, NoButton>;
// Here too the order links names to types: the third, NoButton, is stored as "Disabled".
constexpr auto description(Of<PttButtonBinding>) {
    return choice("PttButtonBinding", "Keyboard", "Gamepad", "Disabled");
}

struct ActionBinding {
    ButtonAction action = ButtonAction::push_to_talk;
    // Given explicitly, because a variant by itself starts as its first type, a KeyboardButton
    // with code 0.
    PttButtonBinding button = NoButton{};

    bool operator==(const ActionBinding&) const = default;
};
constexpr auto description(Of<ActionBinding>) {
    return record("ActionBinding", field<&ActionBinding::action>(required),
                  field<&ActionBinding::button>(required));
}

}
