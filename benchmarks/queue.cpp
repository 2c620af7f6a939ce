// How long the loop holds the queue's lock, after a race of two hours.
#include "base/log.h"
#include "coaching/queue/coach.h"

#include <benchmark/benchmark.h>

#include <memory>

namespace {

using namespace coaching;

// Plays a race with one offered line per second, so that whatever the queue remembers has grown to
// its size in a long race. 7200 seconds make 72 laps of 100 seconds.
std::unique_ptr<Coach> after_a_long_race(int seconds) {
    auto coach = std::make_unique<Coach>();
    Situation& car = coach->queue.situation;
    car.driving = car.race = true;
    car.lap_length_m = 5000;
    int number = 0;
    for (int second = 0; second < seconds; ++second) {
        // The car covers 50 m a second on a lap of 5000 m: at second 250 it is on lap 2 at 2500 m.
        car.distance_m = second % 100 * 50;
        coach->queue.set_lap(second / 100);
        const int corner = ++number % 20;
        coach->offer({.priority = static_cast<Priority>(number % 4),
                      .category = fmt::format("subject{}:T{}", number % 60, corner),
                      .corner_label = fmt::format("Corner {}", corner),
                      .text = fmt::format("Something about corner {} that takes a while to say.", number)});
        // Together with the 0.033 below this makes one second for each turn.
        coach->now += 0.967;
        coach->drive_until(coach->now + 0.033);
        // Tips are taken out at once, or they would pile up in the channel over the whole race.
        while (coach->tips.second.try_receive()) {}
    }
    return coach;
}

// As full as it gets: everything that waits, and everything that the segment loop has told.
void fill(Coach& coach) {
    // Writes past the queue's public methods into its core, after clearing what the race left
    // there, so that the content is the same for each benchmark.
    QueueCore& queue = core_of(coach.queue);
    queue.clear();
    queue.situation.driver_busy = true;  // nothing held may go
    coach.voice.idle = false;            // the line being spoken goes on
    for (int i = 0; i < 5; ++i) {
        CoachingMessage waiting =
            line(fmt::format("Waiting line {}.", i), Priority::medium, fmt::format("w{}", i));
        waiting.prepared = true;
        waiting.enqueued_at = coach.now;
        // So long a limit that no line expires while the benchmark runs.
        waiting.wait_limit_s = 1e9;
        waiting.fingerprint = fingerprint(waiting.text);
        if (i >= 2) {  // feedback that waits for its straight
            waiting.key = "loop.feedback.better";
            waiting.segment_loop = LoopLine{.on_straight = true,
                                            .deadline = LapPlace{1, 4000},
                                            .deadline_segment = 80,
                                            .hold = LapPlace{1, 3000},
                                            .deferral = Deferral::straight};
        }
        queue.waiting.push_back(waiting);
        // All five lines wait in the queue, but only the first three are also held, so each of the
        // two held lists gets 3, the last of them feedback.
        if (i >= 3) continue;
        queue.corner_held.push_back(waiting);
        queue.budget_held.push_back(waiting);
    }
    // The current line is a copy of the first waiting one, so the queue has to be filled by now.
    queue.current = CurrentLine{.line = queue.waiting.front(), .started_at = coach.now, .handed_over = true};
    queue.segment_loop.times = std::make_shared<ReferenceTimes>(
        ReferenceTimes{.points = {{0, 0}, {5000, 100}}, .lap_length_m = 5000});
    queue.segment_loop.foci = 200;
    std::vector<PlannedCorner> corners;
    // A corner every 50 m, from 0 to 4950 m, each marked as heard, so the lookups have 100 entries
    // to deal with.
    for (std::int16_t segment = 0; segment < 100; ++segment) {
        corners.push_back(
            {.segment = segment, .lap_epoch = 1, .approach = {1, 50.0 * segment}, .speech_s = 2});
        queue.segment_loop.memory.heard[segment] = 0;
    }
    queue.open_corner_plan(std::move(corners));
}

void next_message(benchmark::State& state) {
    const LogCapture log;
    const auto coach = after_a_long_race(7200);
    fill(*coach);
    // Time has to move between calls, but so little that the situation stays the same: a million
    // calls make a tenth of a second.
    for (auto _ : state) benchmark::DoNotOptimize(coach->queue.next_message(coach->now += 1e-7));
}
BENCHMARK(next_message);

// Nobody speaks, and all that waits is asked on every tick whether this is its moment.
void next_message_in_silence(benchmark::State& state) {
    const LogCapture log;
    const auto coach = after_a_long_race(7200);
    fill(*coach);
    QueueCore& queue = core_of(coach->queue);
    // Undoes the part of fill() that keeps the queue silent: no line is being spoken and the voice
    // is idle, so each call has to look at the waiting lines themselves.
    queue.current.reset();
    coach->voice.idle = true;
    queue.situation.frame_at = coach->now;
    // At 10 m of lap 1 the feedback is far from its place, as it is held until 3000 m.
    queue.situation.distance_m = 10;
    queue.segment_loop.lap_epoch = 1;
    queue.budget_held.clear();
    queue.waiting.assign(5, queue.waiting.back());
    queue.dynamic.assign(4, line("A module has something to say, but no time for it.", Priority::low));
    for (CoachingMessage& waiting : queue.dynamic) waiting.wait_limit_s = 1e9;
    for (auto _ : state) benchmark::DoNotOptimize(queue.next_message(coach->now += 1e-7));
    // The 5 waiting and 4 dynamic lines must all still be there. Had one been spoken, later calls
    // would have measured a shorter queue.
    if (queue.waiting.size() + queue.dynamic.size() != 9) state.SkipWithError("something was said");
}
BENCHMARK(next_message_in_silence);

// A line that passes most gates, and is refused by one of the last.
void push(benchmark::State& state) {
    const LogCapture log;
    const auto coach = after_a_long_race(7200);
    fill(*coach);
    // fill() marks the driver as busy; that is taken back here so that it isn't the reason for the
    // refusal.
    coach->queue.situation.driver_busy = false;
    const CoachingMessage offered{.key = "weather.rain_start_light",
                                  .priority = Priority::high,
                                  .category = "weather",
                                  .corner_label = "Corner 3",
                                  .fingerprint = 1};
    for (auto _ : state) {
        benchmark::DoNotOptimize(coach->queue.push(offered, coach->now));
        // The channel is emptied outside the timing, so it stays small without its cost being
        // counted as the push.
        state.PauseTiming();
        while (coach->tips.second.try_receive()) {}
        state.ResumeTiming();
    }
}
BENCHMARK(push);

}
