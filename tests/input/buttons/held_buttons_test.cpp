/*
 * Checks how a button event becomes the list of things it fires. HeldButtons remembers what is
 * down, while the bindings are handed in anew with each call, so a test can change them between a
 * press and its release. Presses, repeats, releases and changed bindings are fed in one after the
 * other, and the returned list is compared including its order. The rule for whether two buttons
 * are the same is tested on its own first.
 */
#include "input/buttons/held_buttons.h"

#include <gmock/gmock.h>

namespace input {
namespace {

using settings::GamepadButton;
using settings::KeyboardButton;
using Firing = std::vector<Fired>;

const Button f9 = KeyboardButton{0x78, "F9"}, ctrl = KeyboardButton{0xA2, "ControlLeft"};

TEST(HeldButtons, what_matches) {
    // For keys an equal code is enough, whatever the name, and an equal name will do when the
    // bound code is 0. Names are case-sensitive, and "Unknown" identifies nothing: 0x7D and 0x7C
    // share it and still differ. A gamepad button 0x78 is not the key 0x78, and NoButton does not
    // even match itself.
    const struct {
        Button pressed, bound;
        bool matches;
    } cases[]{{f9, KeyboardButton{0, "F9"}, true},
              {f9, KeyboardButton{0x78, "stale"}, true},
              {f9, KeyboardButton{0, "f9"}, false},
              {KeyboardButton{0x7C, "Unknown"}, KeyboardButton{0x7C, "Unknown"}, true},
              {KeyboardButton{0x7D, "Unknown"}, KeyboardButton{0x7C, "Unknown"}, false},
              {GamepadButton{7, 3}, GamepadButton{7, 3}, true},
              {GamepadButton{7, 3}, GamepadButton{8, 3}, false},
              {GamepadButton{7, 0x78}, f9, false},
              {settings::NoButton{}, settings::NoButton{}, false}};
    // The pointer difference prints the index of the failing row.
    for (const auto& each : cases)
        EXPECT_EQ(binding_matches(each.pressed, each.bound), each.matches) << &each - cases;
}

TEST(HeldButtons, one_press_fires_all_that_it_is_bound_to_once) {
    const std::vector<settings::ActionBinding> actions{
        {Action::toggle_coaching, f9}, {Action::position_overlays, ctrl}, {Action::push_to_talk, f9}};
    const std::vector<settings::OverlayHotkey> hotkeys{{"fuel", f9}};
    const Bindings bindings{actions, hotkeys};
    HeldButtons buttons;
    // The second round must give the same results as the first, which shows that the release left
    // nothing behind.
    for (int time = 0; time < 2; ++time) {
        // Actions come first, in the order of their bindings, then the hotkeys.
        EXPECT_EQ(buttons.on({f9, true}, bindings),
                  (Firing{ActionChanged{Action::toggle_coaching, true},
                          ActionChanged{Action::push_to_talk, true}, HotkeyPressed{"fuel"}}));
        EXPECT_EQ(buttons.on({f9, true}, bindings), Firing()) << "a repeat";
        EXPECT_EQ(buttons.on({ctrl, false}, bindings), Firing()) << "was never held";
        EXPECT_TRUE(buttons.held(Action::push_to_talk));
        // A hotkey fires on the press alone, so the release reports just the two actions.
        EXPECT_EQ(buttons.on({f9, false}, bindings), (Firing{ActionChanged{Action::toggle_coaching, false},
                                                             ActionChanged{Action::push_to_talk, false}}));
        EXPECT_FALSE(buttons.held(Action::push_to_talk));
    }
}

TEST(HeldButtons, an_old_name_counts_while_nothing_is_bound_to_the_new_one) {
    const Button pad = KeyboardButton{0x61, "Kp1"}, end = KeyboardButton{0x23, "End"};
    const std::vector<settings::ActionBinding> actions{{Action::push_to_talk, end},
                                                       {Action::toggle_overlays, pad}};
    // The same key, Kp1, is pressed in each row, with or without "End" as its old name. Bound to
    // End alone, it fires push-to-talk only if the old name comes along. In the last row both keys
    // are bound, and the binding of Kp1 wins, so push-to-talk stays quiet.
    const struct {
        std::span<const settings::ActionBinding> bound;
        std::optional<Button> old_name;
        std::optional<Action> fires;
    } cases[]{{std::span(actions).first(1), end, Action::push_to_talk},
              {std::span(actions).first(1), {}, {}},
              {std::span(actions).last(1), end, Action::toggle_overlays},
              {actions, end, Action::toggle_overlays}};
    for (const auto& each : cases) {
        HeldButtons buttons;
        for (const bool pressed : {true, false})
            EXPECT_EQ(buttons.on({pad, pressed, each.old_name}, {each.bound, {}}),
                      (each.fires ? Firing{ActionChanged{*each.fires, pressed}} : Firing()))
                << &each - cases;
    }
}

TEST(HeldButtons, new_bindings_let_go_of_only_what_has_lost_its_button) {
    std::vector<settings::ActionBinding> actions{{Action::push_to_talk, f9},
                                                 {Action::position_overlays, ctrl}};
    const std::vector<settings::OverlayHotkey> hotkeys{{"fuel", f9}, {"delta", ctrl}};
    HeldButtons buttons;
    for (const Button& button : {f9, ctrl}) buttons.on({button, true}, {actions, hotkeys});

    // Position_overlays moves to a gamepad button and the "delta" hotkey is dropped while
    // ControlLeft is still down. Only the action is reported as released, since a hotkey has no
    // release to tell.
    actions[1].button = GamepadButton{1, 1};
    EXPECT_EQ(buttons.let_go_of_unbound({actions, std::span(hotkeys).first(1)}),
              (Firing{ActionChanged{Action::position_overlays, false}}));
    EXPECT_TRUE(buttons.held(Action::push_to_talk));
    // F9 kept its binding and still counts as down, so this is a repeat. ControlLeft was let go
    // of, so its next press is a new one; it fires "delta" alone, because the action now sits on
    // the gamepad.
    EXPECT_EQ(buttons.on({f9, true}, {actions, hotkeys}), Firing());
    EXPECT_EQ(buttons.on({ctrl, true}, {actions, hotkeys}), Firing{HotkeyPressed{"delta"}});
}

}
}
