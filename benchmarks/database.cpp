#include "database/database.h"

#include "base/threads.h"
#include "database/driving/sessions_and_laps.h"
#include "database/store_folder.h"
#include "database/upkeep/workers.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <atomic>
#include <thread>

// What the store costs the loop, which has 33 ms for a tick, and what the start waits for.
namespace database {
namespace {

using Milliseconds = std::chrono::duration<double, std::milli>;

template <class Work>
double milliseconds_of(const Work& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return Milliseconds(std::chrono::steady_clock::now() - start).count();
}

// The middle, the slowest in a hundred and the slowest of all, each beside its share of a tick.
void report(benchmark::State& state, std::vector<double>& times) {
    std::ranges::sort(times);
    const auto place = [&](double share) {
        return times[static_cast<std::size_t>(share * static_cast<double>(times.size() - 1))];
    };
    state.counters["middle_ms"] = place(0.5);
    state.counters["slow_1%_ms"] = place(0.99);
    state.counters["worst_ms"] = place(1);
    state.counters["middle_%_of_tick"] = place(0.5) / 0.33;
    state.counters["worst_%_of_tick"] = place(1) / 0.33;
}

// 500 sessions of 20 laps
void drive_for_years(Database& db) {
    const auto done = db.run_script(R"sql(
        WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 500)
        INSERT INTO sessions (track_name, car_name, started_at, session_type, game)
            SELECT 'track' || (i % 12), 'car' || (i % 7), i * 9000, 10, 'acc' FROM n;
        WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 9999)
        INSERT INTO laps (session_id, lap_number, lap_time, sector_1_time, sector_2_time, sector_3_time, completed_at)
            SELECT i / 20 + 1, i % 20 + 1, 100 + i % 7, 30, 31, 39 + i % 7, i * 450 FROM n;)sql");
    if (!done) std::abort();
}

void open_a_current_file(benchmark::State& state) {
    const StoreFolder folder;
    {
        Database db = Database::open(folder.files, folder.program).value();
        drive_for_years(db);
    }
    std::vector<double> times;
    for (auto _ : state)
        times.push_back(
            milliseconds_of([&] { benchmark::DoNotOptimize(Database::open(folder.files, folder.program)); }));
    report(state, times);
}
BENCHMARK(open_a_current_file)->Unit(benchmark::kMillisecond)->Iterations(50);

void make_a_new_file(benchmark::State& state) {
    std::vector<double> times;
    for (auto _ : state) {
        const StoreFolder folder;
        times.push_back(
            milliseconds_of([&] { benchmark::DoNotOptimize(Database::open(folder.files, folder.program)); }));
    }
    report(state, times);
}
BENCHMARK(make_a_new_file)->Unit(benchmark::kMillisecond)->Iterations(20);

void complete_a_lap(benchmark::State& state) {
    const StoreFolder folder;
    Database db = Database::open(folder.files, folder.program).value();
    drive_for_years(db);
    std::vector<double> times;
    std::int64_t lap = 0;
    for (auto _ : state)
        times.push_back(
            milliseconds_of([&] { benchmark::DoNotOptimize(complete_lap(db, ++lap, {.lap_time = 100})); }));
    report(state, times);
}
BENCHMARK(complete_a_lap)->Unit(benchmark::kMillisecond)->Iterations(5000);

// One second of driving: ten frames, each with so many opponents. The logs are folded by another thread
// meanwhile, as by upkeep, but far more often.
void store_a_second_of_frames(benchmark::State& state) {
    const StoreFolder folder;
    Database samples = Database::open_samples(folder.files, folder.program).value();
    Database own = Database::open_for_maintenance(folder.files, folder.program).value();
    std::jthread upkeep([&](const std::stop_token& stop) {
        while (sleep_unless_stopped(stop, std::chrono::milliseconds(200)))
            benchmark::DoNotOptimize(fold_logs(own, true));
    });
    const std::vector<double> frame(56, 1.5);
    const std::vector<double> opponent(9, 2.5);
    const std::string insert_frame =
        fmt::format("INSERT INTO telemetry_samples VALUES (NULL, {})", marks(frame.size()));
    const std::string insert_opponent =
        fmt::format("INSERT INTO opponent_samples VALUES (NULL, {})", marks(opponent.size()));
    auto frames = samples.prepare(Sql::assembled(insert_frame)).value();
    auto opponents = samples.prepare(Sql::assembled(insert_opponent)).value();

    std::vector<double> times;
    for (auto _ : state)
        times.push_back(milliseconds_of([&] {
            auto transaction = samples.begin().value();
            for (int i = 0; i < 10; ++i) {
                benchmark::DoNotOptimize(frames.run(frame));
                for (int car = 0; car < state.range(0); ++car)
                    benchmark::DoNotOptimize(opponents.run(opponent));
            }
            benchmark::DoNotOptimize(transaction.commit());
        }));
    report(state, times);
}
BENCHMARK(store_a_second_of_frames)
    ->Unit(benchmark::kMillisecond)
    ->Arg(0)
    ->Arg(20)
    ->Arg(60)
    ->Iterations(3600);

}
}
