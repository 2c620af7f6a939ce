/*
 * Runs the whole path from a button event to a fired action, with real threads. Events are sent
 * into a queue, the processor matches them with the bindings in the settings store, and a callback
 * collects what fires. A capture takes the next press for itself, so that the user can choose a
 * button. Since the work happens on other threads, the tests wait for a state or a log line with
 * eventually before they go on; a plain check right after sending would race with the processor.
 */
#include "input/buttons/input_processor.h"

#include "base/log.h"
#include "base/record/json.h"
#include "input/buttons/action_bindings.h"
#include "input/buttons/monitors.h"
#include "input/eventually.h"
#include "platform/virtual_controller.h"
#include "settings/temporary_settings.h"

#include <gmock/gmock.h>

#include <future>

namespace input {
namespace {

using namespace std::chrono_literals;
using settings::KeyboardButton;

const Button f9 = KeyboardButton{0x78, "F9"}, f10 = KeyboardButton{0x79, "F10"};

struct Processor : testing::Test, settings::TemporarySettings {
    LogCapture log;
    std::unique_ptr<settings::SettingsStore> store = start();
    // Guarded because the processor fills it from another thread while the test reads it.
    Guarded<std::vector<Fired>> done;
    // Declared last so that it is destroyed first: its callback writes to the list above, which
    // must still exist then.
    InputProcessor processor{*store, [this](const Fired& fired) { done.lock()->push_back(fired); }};

    void bind(std::string_view action, const Button& button) {
        ASSERT_TRUE(save_action_binding(*store, action, button));
    }
    void tap(const Button& button) {
        processor.send({button, true});
        processor.send({button, false});
    }
    bool talks(bool held) {
        return eventually([&] { return processor.held(Action::push_to_talk) == held; });
    }
    std::future<Result<Button>> capture() {
        // The capture runs on its own thread, so its log line is awaited before returning.
        // Otherwise a press sent by the test could arrive before the capture is open and fire its
        // action. Comparing with the earlier count keeps the line of a previous capture from
        // passing for this one.
        const std::size_t before = log.count("Enabling button capture");
        auto captured = std::async([this] { return processor.capture.start_action_capture("any", 60s); });
        EXPECT_TRUE(eventually([&] { return log.count("Enabling button capture") > before; }));
        return captured;
    }
};

TEST_F(Processor, a_captured_press_fires_nothing_and_a_release_during_the_capture_ends_push_to_talk) {
    bind("PushToTalk", f9);
    bind("ToggleCoaching", f10);
    processor.send({f9, true});
    ASSERT_TRUE(talks(true));
    // F9 is already down when the capture opens. Its release must end push-to-talk without being
    // taken for the captured button.
    auto captured = capture();
    processor.send({f9, false});
    ASSERT_TRUE(talks(false));
    tap(f10);
    EXPECT_EQ(captured.get(), f10);
    processor.send({f10, true});
    // The whole list is compared, so had the captured tap of F10 fired anything, it would stand
    // between the release of push-to-talk and the last press.
    ASSERT_TRUE(eventually([&] { return done.lock()->size() == 3; }));
    EXPECT_EQ(*done.lock(), (std::vector<Fired>{ActionChanged{Action::push_to_talk, true},
                                                ActionChanged{Action::push_to_talk, false},
                                                ActionChanged{Action::toggle_coaching, true}}));
}

TEST_F(Processor, a_key_that_comes_with_others_is_captured_and_ctrl_alone_too) {
    const Button ctrl = KeyboardButton{0xA2, "ControlLeft"}, shift = KeyboardButton{0xA0, "ShiftLeft"};
    auto captured = capture();
    // A modifier that goes down first does not settle the capture, since another key may follow:
    // Ctrl, Shift and F10 give F10. When Ctrl comes and goes alone, it is the answer itself.
    for (const Button& down : {ctrl, shift, f10}) processor.send({down, true});
    for (const Button& up : {f10, shift, ctrl}) processor.send({up, false});
    EXPECT_EQ(captured.get(), f10);
    captured = capture();
    tap(ctrl);
    EXPECT_EQ(captured.get(), ctrl);
}

TEST_F(Processor, a_capture_that_gets_no_press_says_why_and_lends_no_more) {
    // The wait of 1 ms makes the capture run out almost at once; the two kinds of capture have
    // different texts for it.
    EXPECT_EQ(processor.capture.start_button_capture(1ms).error().text,
              "Button capture timed out after 30 seconds");
    EXPECT_EQ(processor.capture.start_action_capture("any", 1ms).error().text,
              "No button detected within 10 seconds");
    auto cancelled = capture();
    processor.capture.cancel();
    EXPECT_EQ(cancelled.get().error().text, "Button capture was cancelled before a button arrived");
    auto first = capture();
    // A second capture does not queue behind the first: both end without a button.
    EXPECT_EQ(processor.capture.start_button_capture().error().text, "No button captured") << "ends both";
    EXPECT_FALSE(first.get());

    // After all these failed captures a press must go to the bindings again.
    bind("PushToTalk", f9);
    processor.send({f9, true});
    EXPECT_TRUE(talks(true));
}

TEST_F(Processor, it_follows_the_settings_whoever_changes_them) {
    ASSERT_TRUE(store->change([](settings::Config& c) {
        c.ai_coach.action_bindings = {{Action::push_to_talk, f9}};
    }));
    processor.send({f9, true});
    ASSERT_TRUE(talks(true));
    // Push-to-talk ends although F9 was never released, because its binding is gone.
    ASSERT_TRUE(store->change([](settings::Config& c) { c.ai_coach.action_bindings.clear(); }));
    EXPECT_TRUE(talks(false));
}

TEST_F(Processor, only_bound_keys_reach_the_log) {
    bind("PushToTalk", f9);
    tap(KeyboardButton{0x58, "KeyX"});
    tap(f9);
    tap(f9);
    // The release of the second tap is the last event sent, so once it is logged the earlier ones,
    // KeyX included, have been dealt with. Two taps of F9 give one "first press" line; 120 is 0x78
    // in decimal.
    ASSERT_TRUE(eventually([&] { return log.count("[INPUT] Action PushToTalk -> false") == 2; }));
    EXPECT_EQ(log.count("first press of bound key F9 (120)"), 1);
    EXPECT_FALSE(log.has("KeyX"));
}

TEST_F(Processor, an_action_that_waits_or_throws_holds_up_no_push_to_talk) {
    bind("PushToTalk", f9);
    bind("ToggleCoaching", f10);
    std::promise<void> disk;
    std::atomic<int> carried_out = 0;
    // The callback blocks until the promise is kept, like an action stuck on a slow disk, and then
    // throws on its first call.
    InputProcessor slow(*store, [&, written = disk.get_future().share()](const Fired&) {
        written.wait();
        if (++carried_out == 1) throw std::runtime_error("disk on fire");
    });
    slow.send({f10, true});
    slow.send({f9, true});
    // The F10 action is still blocked here, so the held state has to be updated without waiting
    // for callbacks.
    EXPECT_TRUE(eventually([&] { return slow.held(Action::push_to_talk); }));
    disk.set_value();
    // Reaching 2 shows that the exception of the first call did not stop the calls after it.
    EXPECT_TRUE(eventually([&] { return carried_out == 2; }));
}

TEST_F(Processor, nothing_stays_held_after_a_storm_of_keys_captures_and_new_bindings) {
    {
        // Both threads live in the inner block. Leaving it requests their stop and joins them, so
        // no capture or rebinding is under way when the final check begins.
        const std::jthread binding([&](const std::stop_token& stop) {
            for (bool first = true; !stop.stop_requested(); first = !first)
                bind("PushToTalk", first ? f9 : f10);
        });
        const std::jthread capturing([&](const std::stop_token& stop) {
            while (!stop.stop_requested()) std::ignore = processor.capture.start_button_capture(1ms);
        });
        // Every third tap is F9 and the others are F10, so whichever key is bound at the moment,
        // some taps hit it and some bindings change between a press and its release.
        for (int i = 0; i < 5000; ++i) tap(i % 3 == 0 ? f9 : f10);
    }
    const Button last = KeyboardButton{0x7A, "F11"};
    bind("ToggleOverlays", last);
    // Once this key is seen as held, the events queued before it have been worked through, and
    // only then does the check of push-to-talk mean anything.
    ASSERT_TRUE(eventually([&] {  // a full queue drops the press
        processor.send({last, true});
        return processor.held(Action::toggle_overlays);
    }));
    EXPECT_FALSE(processor.held(Action::push_to_talk));
}

TEST_F(Processor, unplugging_the_wheel_ends_push_to_talk_and_plugged_in_again_it_works) {
    // An optional, so that reset unplugs the wheel and emplace plugs it in again.
    std::optional<VirtualController> wheel(std::in_place, "Wheel", 1, 8);
    const std::jthread monitor = start_gamepad_monitor(processor, [](auto) {});
    ASSERT_TRUE(eventually([&] { return log.has("Gamepad connected: Wheel"); }));
    // The button is learned through a capture instead of being written down, because the test does
    // not know which device id the monitor gives the wheel.
    auto captured = capture();
    wheel->set_button(3, true);
    const Button button = captured.get().value();
    EXPECT_EQ(std::get<settings::GamepadButton>(button).button_id, 3);
    bind("PushToTalk", button);

    // The wheel was connected once before the loop, so round 1 waits for 1 disconnection and 2
    // connections, round 2 for 2 and 3. The second round is the telling one: push-to-talk is known
    // to be held when the wheel goes, and no release is ever sent.
    for (std::size_t time = 1; time <= 2; ++time) {
        wheel.reset();
        ASSERT_TRUE(eventually([&] { return log.count("Gamepad disconnected") == time; }));
        ASSERT_TRUE(talks(false));
        wheel.emplace("Wheel", 1, 8);
        ASSERT_TRUE(eventually([&] { return log.count("Gamepad connected") == time + 1; }));
        wheel->set_button(3, true);
        ASSERT_TRUE(talks(true));
    }
    EXPECT_TRUE(log.has("[INPUT] Action PushToTalk -> false"));
}

TEST_F(Processor, a_saved_button_moves_from_its_old_action) {
    // Reads through a newly started store, so it shows what was saved and not just what is in
    // memory.
    const auto saved = [&] { return to_json(start()->get()->ai_coach.action_bindings); };
    // Given by name only, with code 0; what is stored must still equal the full F9.
    bind("PushToTalk", KeyboardButton{0, "F9"});
    EXPECT_EQ(store->get()->ai_coach.ptt_button, f9);
    bind("ToggleOverlays", settings::NoButton{});
    bind("ToggleCoaching", settings::NoButton{});
    bind("ToggleCoaching", f9);
    // Giving F9 to ToggleCoaching removed the PushToTalk entry. Two actions could be without a
    // button at the same time, so NoButton is not moved from one to the other like a real button.
    EXPECT_EQ(saved(),
              R"([{"action":"ToggleOverlays","button":"Disabled"},)"
              R"({"action":"ToggleCoaching","button":{"Keyboard":{"key_code":120,"key_name":"F9"}}}])");
    EXPECT_EQ(save_action_binding(*store, "pushtotalk", f9).error().text, "Unknown action: pushtotalk");
    for (const char* action : {"ToggleOverlays", "ToggleCoaching"})
        EXPECT_TRUE(remove_action_binding(*store, action));
    EXPECT_EQ(saved(), "[]") << "and no old push-to-talk button comes back";
}

}
}
