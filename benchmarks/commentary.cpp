// What the commentary takes of the loop's 33 ms, and of the seconds between two calls.
#include "ai_coach/language_model/manager.h"
#include "base/log.h"
#include "base/threads.h"
#include "broadcast/commentary/call_queue.h"
#include "broadcast/commentary/colour_line/colour_line.h"
#include "broadcast/commentary/colour_line/prompt.h"
#include "broadcast/commentary/exchange.h"
#include "broadcast/commentary/made_up_field.h"
#include "broadcast/commentary/quiet_spells.h"
#include "broadcast/commentary/race_calls.h"
#include "telemetry/frame/session_codes.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <cstdlib>
#include <numeric>

namespace commentary {
namespace {

overlays::Field sixty_cars() {
    std::vector<std::int32_t> cars(60);
    std::iota(cars.begin(), cars.end(), 0);
    return cars_in_order(cars);
}

// ---- the race's calls -------------------------------------------------------------------------------------

// A race of sixty cars, whose game goes on listing its last hundred events
struct LiveRace {
    // The order of the members matters: `calls` is built with `replay_requests`, which therefore
    // has to be declared before it.
    overlays::Field field = sixty_cars();
    telemetry::TelemetryData frame;
    overlays::Memory memory;
    Guarded<broadcast::ReplayTracker> replay_requests;
    RaceCalls calls{1, replay_requests};
    EventTime now = 0;

    // `now` is 0 here, so the hundred events lie at 0 to 99 ms. The step at the end lets the calls
    // take in this first state before anything is timed.
    LiveRace() {
        frame.track = "Spa";
        for (std::int32_t i = 0; i < 100; ++i) add_event(i);
        step(0);
    }
    void add_event(std::int32_t number) {
        frame.broadcast_events.push_back({.event_type = telemetry::BroadcastEventType::LapCompleted,
                                          .time_ms = now + number,
                                          .car_index = number % 60,
                                          .driver_name = driver_of(number % 60)});
    }
    // Moves the race on by that much and looks at it once. All the times handed over come from
    // `now`, so they cannot drift apart: at 1500 ms the connection is 1.5 s old.
    CallsStep step(std::int32_t ms) {
        now += ms;
        return calls.step({.frame = frame,
                           .field = field,
                           .memory = memory,
                           .at = Instant(std::chrono::milliseconds(now)),
                           .since_connected = now / 1000.0,
                           .session = SessionKind::race,
                           .clock = now,
                           .phase = telemetry::session_phase::running,
                           .track = frame.track},
                          {.live = true, .may_start = true});
    }
};

// Goals: 20 us, and 100 us with a look at the field
void find_calls(benchmark::State& state) {
    LiveRace race;
    // With 0 the clock stands still and the same frame is looked at again; with 5000 each round
    // comes five seconds of the race later.
    for (auto _ : state) benchmark::DoNotOptimize(race.step(static_cast<std::int32_t>(state.range(0))));
}
BENCHMARK(find_calls)->ArgName("ms_apart")->Arg(0)->Arg(5000)->Unit(benchmark::kMicrosecond);

void thin_out_200_calls(benchmark::State& state) {
    // The calls are 2 s apart, the last at 398 s, and their places are spread evenly over the lap.
    // Seen from 400 s the oldest is 400 s old, well within the 1000 s allowed, so age alone
    // removes none of them.
    std::vector<CommentaryJob> jobs;
    for (std::uint16_t car = 0; car < 200; ++car)
        jobs.push_back({.what = Accident{.driver = driver_of(car),
                                         .car = car,
                                         .place = TrackPosition{7004.0F, static_cast<float>(car) / 200}},
                        .event_time = car * 2000,
                        .max_age = 1'000'000});
    CallQueue queue;
    queue.enqueue(jobs, nullptr);
    for (auto _ : state) {
        queue.thin_out(400'000);
        benchmark::DoNotOptimize(queue.empty());
    }
}
BENCHMARK(thin_out_200_calls)->Unit(benchmark::kMicrosecond);

// Reports success at once, so no time for speaking gets into the measurement.
struct Unheard : BoothOutput {
    Result<> speak(const BoothLine&) override { return {}; }
};

// Goal: 50 us, for the lead's call, the answer and the last word
void voice_a_call(benchmark::State& state) {
    const Pools pools = *Pools::read();
    const tracks::TrackBriefings briefings = tracks::built_in_track_briefings();
    BoothMemory memory{.picker = LinePicker(pools, 1)};
    Unheard output;
    const SystemClock clock;
    FieldLooks looks;
    // The look has the same time as the overtake below, 500 ms, so the exchange has a field to go
    // with its call.
    looks.record_field_look(500, sixty_cars());
    Exchange exchange{.memory = memory,
                      .output = output,
                      .clock = clock,
                      .knows = {looks, briefings},
                      .banter = settings::BanterLevel::high};
    exchange.newest_looks = [&] { return looks; };
    // Permits every further line, so that the exchange is not cut short after the first call.
    exchange.may_continue = [](bool) { return true; };
    const CommentaryJob pass{.what = Overtake{driver_of(3), driver_of(4), 3, 5, 4}, .event_time = 500};
    for (auto _ : state) benchmark::DoNotOptimize(exchange.run(pass));
}
BENCHMARK(voice_a_call)->Unit(benchmark::kMicrosecond);

// What the race's calls hold after a day, in which every car has driven, passed and stopped
void race_for_24_hours(benchmark::State& state) {
    // Counts what malloc has handed out, before the race is built and again while it still exists.
    // The difference is therefore the whole race, with its field and its frame, and not just
    // `calls`.
    for (auto _ : state) {
        const auto before = mallinfo2().uordblks;
        LiveRace race;
        // 86,400 steps of one second. In every other one the oldest event makes room for a new
        // one, which keeps the list at a hundred, so that growth does not come from the frame's
        // own events.
        for (std::int32_t second = 0; second < 24 * 3600; ++second) {
            if (second % 2 == 0) {
                race.frame.broadcast_events.erase(race.frame.broadcast_events.begin());
                race.add_event(second);
                telemetry::BroadcastEvent& event = race.frame.broadcast_events.back();
                using enum telemetry::BroadcastEventType;
                constexpr std::array kinds{LapCompleted, Overtake, PitEntry,
                                           PitExit,      Accident, BestSessionLap};
                // The six kinds take turns: second 0 is a completed lap, second 2 an overtake, and
                // second 12 a completed lap again.
                event.event_type = kinds[static_cast<std::size_t>(second / 2) % kinds.size()];
                // add_event put its number on top of the time as milliseconds, which late in the
                // day would be more than a minute ahead. The event is to happen now.
                event.time_ms = race.now;
                event.places = {9, 8};
            }
            const CallsStep step = race.step(1000);
            // Ends each turn that was given out as if it had been spoken for four seconds, since
            // there is no booth here to report it.
            if (step.item) race.calls.turn_done(step.turn, std::chrono::seconds(4));
        }
        state.counters["kB"] = static_cast<double>(mallinfo2().uordblks - before) / 1000;
    }
}
BENCHMARK(race_for_24_hours)->Iterations(1)->Unit(benchmark::kMillisecond);

// ---- the second voice -------------------------------------------------------------------------------------

// Goal: 0.5 ms. The patterns are compiled once, before.
void check_a_colour_line(benchmark::State& state) {
    const ColourLineChecks checks = *ColourLineChecks::read();
    const overlays::Field field = sixty_cars();
    FieldLooks looks;
    looks.record_field_look(0, field);
    // The facts cover the first five cars, and the line below is about two drivers and a gap. The
    // line has to pass: a refusal could end the check early, so it is reported as an error and not
    // timed as a success.
    const std::string facts = colour_line_facts(std::span(looks.latest()->cars).first(5));
    const KnownToTheBooth known{car_list(field)};
    for (auto _ : state) {
        auto line = checks.check_colour_line(
            "Commentator: \"DriverB is 5.0 seconds behind DriverA, and chases him with patience and skill.\"",
            facts, known);
        if (!line) state.SkipWithError(line.error().text.c_str());
        benchmark::DoNotOptimize(line);
    }
}
BENCHMARK(check_a_colour_line)->Unit(benchmark::kMicrosecond);

// Goal: 50 us, with all looks of the last 90 s and nothing to tell of any car.
void pick_for_a_quiet_spell(benchmark::State& state) {
    const overlays::Field field = sixty_cars();
    FieldLooks looks;
    // From 0 to 90 s in steps of 5 s: 19 looks of an unchanged field, so no car gains or loses
    // anything between them.
    for (EventTime at = 0; at <= 90'000; at += 5000) looks.record_field_look(at, field);
    const telemetry::TelemetryData frame;
    const overlays::Memory memory;
    RaceFacts facts{.frame = frame, .field = field, .memory = memory, .at = {}};
    facts.session = SessionKind::race;
    facts.phase = 5;
    QuietSpells quiet(1);
    for (auto _ : state) {
        // Each round starts afresh, so that what was picked in the last one has no influence on
        // this one.
        quiet.reset();
        auto found = quiet.pick(90'000, facts, looks, Stewards());
        if (!found) state.SkipWithError("nothing found");
        benchmark::DoNotOptimize(found);
    }
}
BENCHMARK(pick_for_a_quiet_spell)->Unit(benchmark::kMicrosecond);

// Only with a real model, which BENCHMARK_MODEL names. Prints what it wrote.
void write_a_colour_line(benchmark::State& state) {
    const char* file = std::getenv("BENCHMARK_MODEL");
    if (!file) return state.SkipWithError("no BENCHMARK_MODEL");
    // Captures the log for as long as the benchmark runs, which keeps the messages of the model
    // out of the printed lines.
    const LogCapture quiet;
    ai_coach::ModelManager model;
    if (const auto loaded = model.load({.file = file}); !loaded)
        return state.SkipWithError(loaded.error().text.c_str());
    const ColourLineChecks checks = *ColourLineChecks::read();
    const tracks::TrackBriefings briefings = tracks::built_in_track_briefings();
    const SystemClock clock;
    BlockingPool pool;
    Turns turns(clock);
    const auto generate = [&](const ai_coach::Generation& asked) { return model.generate(asked); };
    const ColourWriter writer{checks, briefings, generate, pool, clock};

    const overlays::Field field = sixty_cars();
    FieldLooks looks;
    looks.record_field_look(0, field);
    const auto& cars = looks.latest()->cars;
    const Discussion talk{TopFiveRundown{{cars.begin(), cars.begin() + 5}}, 0, car_list(field), "Spa"};
    for (auto _ : state) {
        // Each line is asked for with a turn of its own. If none comes, the reason is printed in
        // its place and the benchmark goes on.
        const auto line = writer.colour_line(talk, turns.take());
        fmt::print("{}\n", line ? *line : line.error().text);
    }
}
BENCHMARK(write_a_colour_line)->Unit(benchmark::kSecond)->Iterations(10);

}
}
