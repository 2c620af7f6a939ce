/*
 * Lends a single press to a caller that wants to bind it. The caller's thread parks the sending
 * end of a channel in `waiting_` and blocks on the receiving end. Another thread offers it presses
 * through `take` and releases through `let_go`, and whichever of them answers empties the slot.
 * `cancel` empties it without an answer, which ends the wait as well.
 */
#include "input/buttons/button_capture.h"

#include "base/record/json.h"
#include "input/buttons/log.h"

namespace input {
namespace {

bool is_modifier(const Button& button) {
    constexpr std::uint32_t first = 0xA0, last = 0xA5;  // left and right Shift, Ctrl and Alt
    const auto* key = std::get_if<settings::KeyboardButton>(&button);
    // Both ends count: 0xA0 and 0xA5 are modifiers, 0xA6 is not. A gamepad button gives no key and
    // so is none.
    return key && key->key_code >= first && key->key_code <= last;
}

}

Result<Button> ButtonCapture::start_button_capture(Limit limit) {
    log_info("Starting button capture mode...");
    const Button button =
        TRY(wait_for_press(limit, "Button capture timed out after 30 seconds", "No button captured"));
    log_info("Button captured: {}", to_json(button));
    return button;
}

Result<Button> ButtonCapture::start_action_capture(std::string_view action, Limit limit) {
    log_info("[INPUT] Starting action capture for: {}", action);
    const Button button = TRY(wait_for_press(limit, "No button detected within 10 seconds",
                                             "Button capture was cancelled before a button arrived"));
    log_info("[INPUT] Action capture complete: {}", to_json(button));
    return button;
}

void ButtonCapture::cancel() {
    input_log.info("Disabling button capture mode");
    waiting_.lock()->reset();
}

bool ButtonCapture::take(const Button& pressed) {
    const auto waiting = waiting_.lock();
    if (!*waiting) return false;
    if (is_modifier(pressed)) {
        // Only the first modifier is kept. Of Ctrl, Shift, F10 it remembers Ctrl, swallows Shift
        // and sends F10 below; letting go of Shift alone ends nothing.
        if (!(*waiting)->modifier) (*waiting)->modifier = pressed;
        return true;
    }
    return std::exchange(*waiting, std::nullopt)->to.send(pressed);
}

void ButtonCapture::let_go(const Button& released) {
    const auto waiting = waiting_.lock();
    if (*waiting && (*waiting)->modifier == released)
        std::exchange(*waiting, std::nullopt)->to.send(released);
}

Result<Button> ButtonCapture::wait_for_press(Limit limit, std::string_view timed_out,
                                             std::string_view cancelled) {
    auto [sender, presses] = make_channel<Button>();
    *waiting_.lock() = Waiting{std::move(sender), {}};
    input_log.info("Enabling button capture mode...");
    const auto button = presses.receive_for(limit);
    // Must be asked before `cancel()`, which drops the sender: after that a timeout would look
    // like a cancellation.
    const bool was_cancelled = presses.ended();
    cancel();
    if (!button) return fail("{}", was_cancelled ? cancelled : timed_out);
    return *button;
}

}
