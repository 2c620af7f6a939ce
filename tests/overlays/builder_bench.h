/*
 * Sets a builder up with all that it reads and catches all that it sends. A test writes into the
 * frame and the shared state, run() turns them into ticks, and the results lie in three places:
 * the stream's latest JSON, the events, and one text for each message to a window. feed() reads
 * one entry of the stream back into its type.
 */
#pragma once
#include "base/texts.h"
#include "driving/coaching_state.h"
#include "overlays/builder.h"
#include "settings/settings.h"
#include "telemetry/story/drive_story.h"

#include <map>

namespace overlays {

// The real builder, with a frame that the test writes and everything that leaves it.
struct BuilderBench {
    ManualClock clock;
    Texts texts{1};
    driving::CoachingState state;
    Snapshot<std::optional<telemetry::SpectatorState>> spectator;
    Snapshot<std::optional<setups::Findings>> setup_findings;
    Guarded<VirtualSafetyCar> safety_car;
    Snapshot<std::vector<const Overlay*>> visible;
    std::optional<coaching::CoachingMessage> line;
    telemetry::TelemetryData frame;
    telemetry::DriveStory story;
    telemetry::FrameTick tick{.settings = std::make_shared<const settings::Config>()};

    std::string streamed;
    std::vector<std::string> events, sent;
    BuilderHooks hooks{.stream_listens = [] { return true; },
                       .stream = [this](std::string json) { streamed = std::move(json); }};
    // Stands after the members that it is built from, because members are initialized in the order
    // of their declaration.
    Builder builder{{.clock = clock,
                     .texts = texts,
                     .coaching_state = state,
                     .spectator = spectator,
                     .setup_findings = setup_findings,
                     .safety_car = safety_car,
                     .hooks = hooks,
                     .current_line = [this] { return line; },
                     .emit = [this](EventName, std::string json) { events.push_back(std::move(json)); },
                     .visible = [this] { return visible.get(); },
                     .send =
                         [this](const Overlay& overlay, EventName event, const std::string& json) {
                             sent.push_back(std::string(overlay.key) + " " + std::string(event.text) + " "
                                            + json);
                         }}};

    void run(int ticks = 1) {
        for (; ticks > 0; --ticks) {
            clock.advance(std::chrono::milliseconds(33));
            tick.at = clock.now();
            // Each tick gets a copy of its own, so a test may go on writing into the frame without
            // changing what was read before. The story sees the copy first, as the builder needs
            // the events of the same tick.
            const auto read = std::make_shared<telemetry::TelemetryData>(frame);
            tick.events = story.step(*read, tick.at, tick.spectator);
            tick.frame = read;
            ++tick.tick;
            builder.build_overlay_data(tick);
        }
    }

    // Car 7 becomes "Driver 7" with the number 107 and laps of 100 s. The reference is good only
    // until the next car is added, since the vector may move.
    Car& add_car(std::int32_t id, std::int32_t position) {
        Car& car = frame.opponents.opponents.emplace_back();
        car.id = id;
        car.name = "Driver " + std::to_string(id);
        car.car_number = std::to_string(id + 100);
        car.is_active = true;
        car.race_position = position;
        car.last_lap_time_ms = car.best_lap_time_ms = 100'000;
        return car;
    }

    template <class Data>
    [[nodiscard]] std::optional<Data> feed(const std::string& name) const {
        // A name that is not in the stream throws here, while a feed that is null gives an empty
        // optional.
        const auto feeds = from_json<std::map<std::string, JsonText>>(streamed).value();
        return from_json<std::optional<Data>>(feeds.at(name).text).value();
    }
};

}
