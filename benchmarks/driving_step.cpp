#include "base/threads.h"
#include "coaching/practice/segment_loop.h"
#include "coaching/segments/cause_analyzer.h"
#include "database/driving/lap_samples.h"
#include "driving/corners/detection.h"
#include "driving/step_in_store.h"
#include "driving/tick/analysis.h"
#include "simulator/frames.h"
#include "telemetry/loop_stage.h"
#include "tracks/track_data.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <ctime>

// What the driving step takes of the 33 ms of a tick: a race of 60 cars, with everything on that the coach
// can say, while another thread keeps using the store and the queue.
namespace {

using namespace std::chrono_literals;
using telemetry::TelemetryData;

constexpr int ticks_of_race = 100'000;

// 5,000 laps in 250 races at Spa
bool store_years(database::Database& store, const std::string& car) {
    return store.run_script(R"sql(
            WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 250)
            INSERT INTO sessions (track_name, car_name, started_at, session_type, game)
                SELECT 'spa', 'car', i * 9000, 10, 'acc' FROM n;
            WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 4999)
            INSERT INTO laps (session_id, lap_number, lap_time, completed_at, start_speed)
                SELECT i / 20 + 1, i % 20 + 1, 138 + i % 7, i * 450, 180 FROM n;)sql")
           && store.run("UPDATE sessions SET car_name = ?1", car);
}

// A lap again and again; each is a little slower than the one before.
struct Race : StepInStore {
    std::vector<TelemetryData> lap =
        simulator::lap_as_frames(simulator::Drive({.kind = simulator::Kind::race, .cars = 60, .laps = 2}), 2);

    explicit Race(std::span<const driving::Analysis> table = driving::analysis_table())
        : StepInStore(tracks::built_in_section_data(), table) {
        for (auto& [number, level] : config->coaching.levels)
            level = {.enabled = true, .intensity = "aggressive"};
        if (!store_years(*store.lock(), lap.front().car)) std::abort();
    }

    telemetry::FrameTick next() {
        const auto length = static_cast<std::uint32_t>(lap.size());
        const auto number = static_cast<std::int32_t>(ticks / length);
        TelemetryData frame = lap[ticks % length];
        frame.lap_number = number + 2;
        frame.last_lap_time_ms = 138'000 + number;
        frame.timestamp = ticks * 0.033;
        for (telemetry::OpponentData& car : frame.opponents.opponents) car.lap_number += number;
        clock.advance(33ms);
        return next_tick(std::move(frame));
    }
};

void report(benchmark::State& state, std::vector<double>& ms, const std::string& what) {
    if (ms.empty()) return;
    std::ranges::sort(ms);
    const auto place = [&](double share) {
        return ms[static_cast<std::size_t>(share * static_cast<double>(ms.size() - 1))];
    };
    state.counters[what + "_median_ms"] = place(0.5);
    state.counters[what + "_p99_ms"] = place(0.99);
    state.counters[what + "_max_ms"] = place(1);
}

void race(benchmark::State& state) {
    const LogCapture quiet;
    Race race;
    const auto neighbour = start_thread("neighbour", [&](const std::stop_token& stop) {
        while (sleep_unless_stopped(stop, 3ms)) {
            race.store.with([](database::Database& db) { benchmark::DoNotOptimize(db.now()); });
            race.queue.with([](coaching::MessageQueue& queue) { queue.situation.wet = false; });
        }
    });
    constexpr auto lap_completion = static_cast<std::size_t>(telemetry::LoopStage::lap_completion);
    std::vector<double> ticks, strategy_ticks, ticks_with_lap;
    std::array<std::vector<double>, Profiler::most_stages> stages;
    for (auto _ : state) {
        const auto tick = race.next();
        const auto before = race.profiler.totals();
        const auto start = std::chrono::steady_clock::now();
        race.run_as_the_loop_does(tick);
        const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
        state.SetIterationTime(time.count());
        race.profiler.begin_stage(0);
        race.wait_for_other_threads();  // as they would be after 33 ms

        const auto after = race.profiler.totals();
        for (std::size_t stage = 1; stage < stages.size(); ++stage)
            if (after[stage].count != before[stage].count)
                stages[stage].push_back(static_cast<double>(after[stage].total_us - before[stage].total_us)
                                        / 1000);
        const bool has_lap = after[lap_completion].count != before[lap_completion].count;
        const bool has_strategy = (tick.tick - 1) % 15 == 7;  // as Cadence::strategy comes on a fast computer
        (has_lap ? ticks_with_lap : has_strategy ? strategy_ticks : ticks).push_back(time.count() * 1000);
        race.queue.lock()->next_message(tick.now);
        while (race.tips.second.try_receive()) {}
    }
    report(state, ticks, "tick");
    report(state, strategy_ticks, "strategy");
    report(state, ticks_with_lap, "with_lap");
    for (std::size_t stage = 1; stage < stages.size(); ++stage)
        report(state, stages[stage], std::string(telemetry::loop_stage_name(stage)));
}
BENCHMARK(race)->UseManualTime()->Iterations(ticks_of_race)->Unit(benchmark::kMillisecond);

// The table once more, each row with a stopwatch around what it does on track
constexpr std::size_t most_rows = 96;
std::array<double, most_rows> row_ms;  // in this tick

template <std::size_t row, auto call, class... Arguments>
void timed(Arguments... arguments) {
    const auto start = std::chrono::steady_clock::now();
    (driving::analysis_table()[row].*call)(arguments...);
    row_ms[row] +=
        std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

template <std::size_t row>
void time_row(std::vector<driving::Analysis>& table) {
    using driving::Analysis;
    if (row >= table.size()) return;
    if (table[row].observe) table[row].observe = timed<row, &Analysis::observe>;
    if (table[row].watch) table[row].watch = timed<row, &Analysis::watch>;
    if (table[row].judge) table[row].judge = timed<row, &Analysis::judge>;
}

void analyses(benchmark::State& state) {
    using enum driving::Cadence;
    std::vector table(driving::analysis_table().begin(), driving::analysis_table().end());
    if (table.size() > most_rows) std::abort();
    [&]<std::size_t... row>(std::index_sequence<row...>) { (time_row<row>(table), ...); }
    (std::make_index_sequence<most_rows>());
    Race race(table);
    std::vector<std::vector<double>> rows(table.size(), std::vector<double>(ticks_of_race));
    std::vector<double> technique(ticks_of_race);
    for (auto _ : state) {
        const std::size_t number = race.ticks;
        const LogCapture quiet;  // which keeps what it hears, so one for each tick
        row_ms = {};
        race.run(race.next());
        for (std::size_t row = 0; row < table.size(); ++row) {
            rows[row][number] = row_ms[row];
            if (table[row].gate.level == 2
                || (table[row].cadence >= technique_0 && table[row].cadence <= technique_2))
                technique[number] += row_ms[row];
        }
        race.queue.lock()->next_message(seconds_between(race.connected, race.clock.now()));
        while (race.tips.second.try_receive()) {}
        if ((number + 1) % 25'000 == 0)
            state.counters["heap_mb_at_" + std::to_string(number + 1)] =
                static_cast<double>(mallinfo2().uordblks) / 1e6;
    }
    report(state, technique, "technique");
    for (std::vector<double>& ms : rows) std::ranges::sort(ms);
    const auto slowest =
        std::ranges::max_element(rows, {}, [](const auto& ms) { return ms[ms.size() * 99 / 100]; });
    report(state, *slowest, std::string(table[static_cast<std::size_t>(slowest - rows.begin())].name));
}
BENCHMARK(analyses)->Iterations(ticks_of_race)->Unit(benchmark::kMillisecond);

// The tick that opens a session's row and asks for its references, and the one that takes them
void first_ticks_of_a_session(benchmark::State& state) {
    const LogCapture quiet;
    Race race;
    std::array<std::vector<double>, 2> ms;
    for (auto _ : state) {
        race.step.reset(telemetry::SessionBreak::disconnected);
        race.step.keep_rows(race.clock.now());
        for (std::vector<double>& of_tick : ms) {
            const auto tick = race.next();
            const Instant start = race.watch.now();
            race.run_as_the_loop_does(tick);
            of_tick.push_back(seconds_between(start, race.watch.now()) * 1000);
            race.wait_for_other_threads();
        }
        state.SetIterationTime(ms[0].back() / 1000);
    }
    report(state, ms[0], "first");
    report(state, ms[1], "second");
}
BENCHMARK(first_ticks_of_a_session)->UseManualTime()->Iterations(100)->Unit(benchmark::kMillisecond);

// ---- the corner coach alone, with a focus in every corner -------------------------------------------------

// Laps of 18,000 samples. The driver brakes 15 m too early for each corner, and is slower for it.
void corner_coach(benchmark::State& state) {
    constexpr int samples = 18'000;
    constexpr double length_m = 20'000, tick_s = 0.033;
    const LogCapture quiet;
    StepInStore parts;
    const double apart_m = length_m / static_cast<double>(state.range(0));
    std::vector<coaching::TimingCorner> corners;
    for (double from = 0; from < length_m; from += apart_m)
        corners.push_back({fmt::format("Turn {}", corners.size() + 1),
                           static_cast<std::uint8_t>(corners.size() + 1), from + apart_m - 70,
                           from + apart_m - 40, from + apart_m - 10});
    TelemetryData frame{.is_valid_lap = true, .player_world_position = telemetry::Vec3()};
    frame.session.session_type = 0;
    const auto move_on = [&](int sample, double early_m, double step_s) {
        frame.timestamp += step_s;
        (*frame.player_world_position)[0] = frame.distance = static_cast<float>(sample * length_m / samples);
        const double to_go_m = apart_m - std::fmod(frame.distance, apart_m);
        frame.brake = to_go_m < 80 + early_m && to_go_m > 45 ? 0.8F : 0;
        return coaching::telemetry_point_snapshot(frame);
    };
    coaching::SegmentTimer timer;
    timer.set_layout(corners, length_m);
    std::vector<coaching::TelemetryPoint> best;
    for (int sample = 0; sample <= samples; ++sample) best.push_back(move_on(sample, 0, 0.03));
    coaching::StoredReference stored{
        length_m,
        {1, 540, measure_lap(best, {best.front().time_s, best.back().time_s}, timer.segments(), 540)}};
    stored.best.merge(*stored.reference.measured, 0);
    timer.take(stored);
    coaching::SegmentLoop loop(nullptr, parts.clock);
    loop.adopt_segments(timer.segments(), [](std::uint8_t number) { return number; });
    coaching::CauseAnalyzer causes;
    coaching::AllowedTopics topics(parts.config->coaching);
    const coaching::TechniqueLog technique;
    const auto queue = parts.queue.lock();
    queue->apply_settings(parts.config->coaching);

    std::vector<double> mid_lap, replanning, lap_end;
    int sample = 0;
    for (auto _ : state) {
        const coaching::TelemetryPoint point = move_on(sample % samples, 15, tick_s);
        const void* plan = queue->segment_loop.plan.data();
        const std::clock_t start = std::clock();
        timer.add(point);
        if (sample++ % samples == 0) timer.lap_ended(sample / samples, samples * tick_s);
        const auto timing = timer.time_finished_lap();
        if (timing) {
            log_lap_segments(*timing);
            causes.analyze_lap(*timing, {});
        }
        loop.step({frame,
                   parts.game,
                   parts.config->coaching,
                   topics,
                   timer,
                   technique,
                   {},
                   *queue,
                   frame.timestamp,
                   true});
        const double ms = 1000.0 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
        (timing ? lap_end : plan != queue->segment_loop.plan.data() ? replanning : mid_lap).push_back(ms);
        queue->next_message(frame.timestamp);
    }
    report(state, mid_lap, "mid_lap");
    report(state, replanning, "replanning");
    report(state, lap_end, "lap_end");
}
BENCHMARK(corner_coach)->Arg(40)->Arg(100)->Iterations(6 * 18'000)->Unit(benchmark::kMillisecond);

// ---- what a completed lap may read, in a store of 5,000 laps ----------------------------------------------

struct Years {
    StoreFolder folder;
    database::Database store = database::Database::open(folder.files, folder.program).value();

    Years() {
        auto samples = database::Database::open_samples(folder.files, folder.program).value();
        const bool done = store.attach_samples() && store_years(store, "car");
        if (!done) std::abort();
        const simulator::Drive drive({.kind = simulator::Kind::practice, .cars = 1, .laps = 2});
        std::vector<database::SampleBatchEntry> batch;
        for (const TelemetryData& frame : simulator::lap_as_frames(drive, 2))
            if (batch.size() < 1400) batch.push_back({5000, std::make_shared<const TelemetryData>(frame)});
        if (!insert_sample_batch(samples, batch)) std::abort();
    }
};
Years& years() {
    static Years years;
    return years;
}

void samples_of_a_lap(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(get_lap_samples(years().store, 5000));
}
BENCHMARK(samples_of_a_lap)->Unit(benchmark::kMillisecond);

void laps_of_a_session(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(get_session_laps(years().store, 250));
}
BENCHMARK(laps_of_a_session)->Unit(benchmark::kMillisecond);

// Once a session
void stops_of_all_sessions(benchmark::State& state) {
    for (auto _ : state)
        benchmark::DoNotOptimize(estimate_pit_lane_loss(years().store, {"spa"}, {"car"}, "acc"));
}
BENCHMARK(stops_of_all_sessions)->Unit(benchmark::kMillisecond);

void corners_of_a_lap(benchmark::State& state) {
    const LogCapture quiet;
    const auto lap = get_lap_samples(years().store, 5000).value();
    for (auto _ : state) benchmark::DoNotOptimize(driving::detect_corners(lap));
}
BENCHMARK(corners_of_a_lap)->Unit(benchmark::kMillisecond);

void reference_line_of_a_lap(benchmark::State& state) {
    const auto lap = get_lap_samples(years().store, 5000).value();
    for (auto _ : state) benchmark::DoNotOptimize(coaching::ReferenceTrace::build(lap, 7004, 5000));
}
BENCHMARK(reference_line_of_a_lap)->Unit(benchmark::kMillisecond);

}
