#pragma once
#include "base/contain.h"
#include "telemetry/step.h"

#include <array>
#include <bitset>
#include <optional>
#include <string>
#include <string_view>

namespace loop {

using telemetry::SessionBreak;
using telemetry::Step;

// The steps, in the order in which they get a frame. One that nobody fills in does nothing.
struct Steps {
    Step haptics, stream;  // as soon as it was read
    Step state_of_mind;    // five times a second
    Step setup;            // the car's setup, in the garage and on track
    Step overlays;         // the feeds of the overlay windows, and the booth of a broadcast, which reads them
    // These get no frame while the data stands still.
    Step setup_evidence;  // what the driving says about the setup
    Step driving;         // laps, corners, analyses and their lines
};

// Calls the steps, each contained by itself and under its name.
class StepRunner {
public:
    using Which = Step Steps::*;
    static constexpr std::array<std::pair<std::string_view, Which>, 7> all{
        {{"haptics step", &Steps::haptics},
         {"stream step", &Steps::stream},
         {"focus step", &Steps::state_of_mind},
         {"setup step", &Steps::setup},
         {"overlays step", &Steps::overlays},
         {"setup evidence step", &Steps::setup_evidence},
         {"driving step", &Steps::driving}}};
    static_assert(sizeof(Steps) == all.size() * sizeof(Step), "every step has its row");
    using Done = std::bitset<all.size()>;

    explicit StepRunner(Steps steps) : steps_(std::move(steps)) {}

    template <class Hook, class... Arguments>
    void call(Which which, Hook Step::*hook, const Arguments&... arguments) {
        for (const auto& [name, step] : all)
            if (step == which && steps_.*step.*hook)
                contain(
                    name, [&] { (steps_.*which.*hook)(arguments...); }, &known_);
    }

    template <class Hook, class... Arguments>
    void call_all(Hook Step::*hook, const Arguments&... arguments) {
        for (const auto& row : all) call(row.second, hook, arguments...);
    }

    // Asks those that are not `done` yet. True when all are. A step that throws is not asked again.
    template <class Hook, class... Arguments>
    [[nodiscard]] bool ask_all(Done& done, Hook Step::*hook, const Arguments&... arguments) {
        for (std::size_t row = 0; row < all.size(); ++row) {
            if (done[row]) continue;
            done[row] = true;
            if (const Hook& ask = steps_.*all[row].second.*hook)
                contain(
                    all[row].first, [&] { done[row] = ask(arguments...); }, &known_);
        }
        return done.all();
    }

private:
    Steps steps_;
    KnownFailures known_;
};

// The overlay windows, as far as the loop speaks with them. Only queues; nothing here waits for a window.
struct OverlayWindows {
    std::function<void()> hide_all = [] {};
    std::function<void()> restore = [] {};
    std::function<void()> restore_after_pause = [] {};  // what the driver has hidden himself stays so
    std::function<void(bool ready)> layout_ready = [](bool) {};
    // "practice", "qualifying", "race" or none: told also while the driver arranges another layout
    std::function<void(std::optional<std::string> kind)> live_session =
        [](const std::optional<std::string>&) {};
    // That of the live session; then it says that the layout is ready.
    std::function<void(std::string key)> show_layout = [](const std::string&) {};
};

}
