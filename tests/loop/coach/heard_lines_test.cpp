/*
 * Plays a simulated practice through the coach and the driving step, then works out from the
 * queue's events which categories of lines were spoken. listen() first runs the whole drive and
 * reads the events afterwards. As the voice is free again at once, the length of a sentence cannot
 * crowd out the next one.
 */
#include "base/log.h"
#include "driving/step_in_store.h"
#include "loop/coach/coach.h"
#include "simulator/frames.h"

#include <gmock/gmock.h>

#include <map>

namespace {

// The real driving step and the real queue, with a voice that says every line at once.
struct HeardLines : testing::Test, StepInStore {
    LogCapture log;
    loop::Coach coach{{.profiler = profiler,
                       .queue = queue,
                       .texts = texts,
                       .log = coaching_log,
                       .coaching_state = coaching_state,
                       .speak = [this](const coaching::SpokenLine&) {
                           voice.line_in_flight = false;
                           voice.idle = true;
                       }}};

    HeardLines() {
        config->coaching.levels = settings::first_coaching_levels();
        // The line the test waits for belongs to level 5, which is therefore switched on beside
        // the first levels.
        config->coaching.levels["5"].enabled = true;
        coach.apply(config->coaching);
        phase.reset();
    }

    // The categories of what was said
    std::vector<std::string> listen(const simulator::Drive& practice) {
        step.connected(clock.now());
        // Game time and the clock advance by the same 33 ms, so spans measured on either agree.
        for (double time = 0; time < practice.end(); time += 0.033) {
            const auto tick = next_tick(simulator::frame_of(practice.at(time)));
            coach.serve(*config, tick.phase, seconds_between(connected, clock.now()), clock.now());
            coach.see(tick);
            run(tick);
            clock.advance(std::chrono::milliseconds(33));
        }
        // A played event has the id of its line but no category. That came with the queued event,
        // so it is kept here until the line is played.
        std::map<std::uint64_t, std::string> categories;
        std::vector<std::string> heard;
        while (const auto event = tips.second.try_receive()) {
            if (const auto* queued = std::get_if<coaching::TipQueued>(&*event))
                categories[queued->line_id] = queued->tip.category;
            if (const auto* played = std::get_if<coaching::TipPlayed>(&*event))
                heard.push_back(categories[played->line_id]);
        }
        return heard;
    }
};

// They wait for a straight, behind whatever is said at the line.
TEST_F(HeardLines, a_practice_has_room_for_what_its_laps_tell) {
    const auto heard = listen(simulator::Drive({.kind = simulator::Kind::practice, .cars = 1, .laps = 4}));
    EXPECT_THAT(heard, testing::Contains("level5_flow_state"));
}

}
