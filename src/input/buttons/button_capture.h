#pragma once
#include "base/channel.h"
#include "base/guarded.h"
#include "base/result.h"
#include "input/buttons/held_buttons.h"

namespace input {

// Lends the next press to whoever wants to bind it. There is room for one: a second capture ends both.
class ButtonCapture {
public:
    using Limit = std::chrono::milliseconds;

    // These wait for the driver.
    Result<Button> start_button_capture(Limit limit = std::chrono::seconds(30));
    Result<Button> start_action_capture(std::string_view action, Limit limit = std::chrono::seconds(10));
    void cancel();

    // True: it was captured, and must do nothing else. A Ctrl, Shift or Alt waits for the key that comes with
    // it: a device with keys of its own sends "Ctrl+Shift+F10" for one press.
    bool take(const Button& pressed);
    // It was a press of its own: none came with it.
    void let_go(const Button& released);

private:
    Result<Button> wait_for_press(Limit limit, std::string_view timed_out, std::string_view cancelled);

    struct Waiting {
        Sender<Button> to;
        std::optional<Button> modifier;
    };
    Guarded<std::optional<Waiting>> waiting_;
};

}
