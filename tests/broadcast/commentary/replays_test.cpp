/*
 * Checks which replays the commentary introduces once they start to play, and for how long. SetUp
 * fills in the candidates; a test then records a pending request, reports a playing replay through
 * update and reads the outcome from take. The clock moves only by hand, so the seconds left until
 * a deadline can be compared exactly.
 */
#include "broadcast/commentary/replays.h"

#include "broadcast/commentary/race_facts.h"

#include <gtest/gtest.h>

namespace commentary {
namespace {

using namespace std::chrono_literals;

// The director asks for 1 s to 5 s of the session, in which car 3 crashes at 3 s.
struct StartingReplay : testing::Test {
    ManualClock clock;
    Guarded<broadcast::ReplayTracker> requests;
    Replays replays;
    telemetry::TelemetryData frame;
    overlays::Memory memory;
    overlays::Field field;

    void SetUp() override {
        const CommentaryJob jobs[] = {
            {.what = Accident{.driver = "Ann Lee", .car = 3}, .event_time = 3000},
            {.what = Overtake{.driver = "Bea Ray", .car = 4, .from = 5, .to = 5}, .event_time = 3000},
            {.what = PitEntry{.driver = "Ann Lee", .car = 3}, .event_time = 3000}};
        // The same jobs go in twice, and car 3 has a pit entry at the very time of its accident.
        // Neither may keep the crash from being introduced.
        replays.add_replay_candidates(jobs);
        replays.add_replay_candidates(jobs);
    }
    void request(std::int32_t car, std::optional<std::int32_t> event_time) {
        requests.lock()->record_pending_replay({.requested_at = clock.now(),
                                                .start_ms = 1000,
                                                .end_ms = 5000,
                                                .event_time_ms = event_time,
                                                .car_index = car});
    }
    bool update(bool playing, std::optional<std::pair<float, float>> times = {}) {
        RaceFacts facts{.frame = frame, .field = field, .memory = memory, .at = clock.now()};
        facts.replay_is_playing = playing;
        facts.replay_times = times;
        return replays.on_replay_update(facts, requests);
    }
    // The introduction of a replay that starts so, as seconds that are left for it
    std::optional<double> introduced(std::optional<std::pair<float, float>> times) {
        // A start has to be reported even if nothing gets introduced. The update(false) below ends
        // the replay, so that the next call counts as a new start.
        EXPECT_TRUE(update(true, times));
        const auto replay = replays.take();
        update(false);
        return replay ? std::optional(seconds_between(clock.now(), *replay->deadline)) : std::nullopt;
    }
};

TEST_F(StartingReplay, is_introduced_when_it_shows_what_was_asked_for) {
    const float nan = std::numeric_limits<float>::quiet_NaN(),
                infinite = std::numeric_limits<float>::infinity();
    // A replay may start up to 500 ms outside the requested 1000 to 5000: 500 and 5500 pass, 499.9
    // and 5501 do not. The second number is the time left in ms: 4000 gives 4.0 s, and 90'000 is
    // cut to 60 s.
    const std::pair<std::optional<std::pair<float, float>>, std::optional<double>> cases[] = {
        {{{500, 4000}}, 4.0},
        {{{499.9F, 4000}}, {}},
        {{{5500, 90'000}}, 60.0},
        {{{5501, 4000}}, {}},
        {{}, {}},
        {{{nan, 4000}}, {}},
        {{{1000, nan}}, {}},
        {{{1000, infinite}}, {}},
        {{{1000, 0}}, {}}};
    for (const auto& [times, left] : cases) {
        request(3, 3000);
        EXPECT_EQ(introduced(times), left);
    }
    // Fitting times are not enough: without an event time the request leads to no candidate.
    request(3, {});
    EXPECT_FALSE(introduced({{1000, 4000}}));
    request(4, 3000);  // has gained no place
    EXPECT_FALSE(introduced({{1000, 4000}}));
    request(3, 3000);
    clock.advance(1500ms);  // by then the game has dropped the request
    EXPECT_FALSE(introduced({{1000, 4000}}));
}

TEST_F(StartingReplay, is_noticed_in_the_next_tick_when_a_request_is_being_written) {
    request(3, 3000);
    {
        const auto writing = requests.lock();
        // While the tracker is locked, the update returns false instead of waiting, and the start
        // stays open for the next call. The repeat after that returns false because the replay is
        // already known.
        EXPECT_FALSE(update(true, {{1000, 4000}}));
    }
    EXPECT_TRUE(update(true, {{1000, 4000}}));
    EXPECT_FALSE(update(true, {{1000, 4000}}));
    EXPECT_TRUE(update(false));
    EXPECT_FALSE(replays.take());  // over, and never introduced
}

}
}
