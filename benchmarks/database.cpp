#include "database/database.h"

#include "base/threads.h"
#include "database/driving/lap_samples.h"
#include "database/driving/personal_bests.h"
#include "database/driving/reference_laps.h"
#include "database/driving/session_history.h"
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

// A benchmark measures nothing that failed.
template <class T>
void check(const Result<T>& done) {
    if (!done) std::abort();
    benchmark::DoNotOptimize(done);
}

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
    check(db.run_script(R"sql(
        WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 500)
        INSERT INTO sessions (track_name, car_name, started_at, session_type, game)
            SELECT 'track' || (i % 12), 'car' || (i % 7), i * 9000, 10, 'acc' FROM n;
        WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 9999)
        INSERT INTO laps (session_id, lap_number, lap_time, sector_1_time, sector_2_time, sector_3_time, completed_at)
            SELECT i / 20 + 1, i % 20 + 1, 100 + i % 7, 30, 31, 39 + i % 7, i * 450 FROM n;)sql"));
}

// A second of driving with so many opponents
std::vector<SampleBatchEntry> second_of_frames(std::int64_t lap, std::int64_t opponents) {
    telemetry::TelemetryData frame{.speed = 180, .player_world_position = telemetry::Vec3{1, 2, 3}};
    for (std::int32_t id = 0; id < opponents; ++id)
        frame.opponents.opponents.push_back({.id = id,
                                             .name = "A. Driver",
                                             .is_active = true,
                                             .world_position = telemetry::Vec3{4.5F, 5.5F, 6.5F},
                                             .heading = 1.5F,
                                             .speed = 180.5F,
                                             .car_number = "46"});
    std::vector<SampleBatchEntry> frames;
    for (int i = 0; i < 10; ++i) {
        frame.timestamp += 0.1;
        frame.distance += 5;
        frames.push_back({lap, std::make_shared<const telemetry::TelemetryData>(frame)});
    }
    return frames;
}

// The files of years, and the lap that was driven last with its samples
struct Years {
    StoreFolder folder;
    Database db = Database::open(folder.files, folder.program).value();
    Database samples = Database::open_samples(folder.files, folder.program).value();
    std::int64_t session = 500, lap = 10'000;

    Years() {
        drive_for_years(db);
        check(db.attach_samples());
        for (std::int64_t each = 9'000; each <= lap; ++each)
            for (int second = 0; second < (each == lap ? 90 : 1); ++second)
                check(insert_sample_batch(samples, second_of_frames(each, 20)));
    }
};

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

// All that the end of a lap writes, and the start of the next.
void end_a_lap(benchmark::State& state) {
    Years years;
    Database& db = years.db;
    std::vector<double> times;
    double lap_time = 200;
    for (auto _ : state)
        times.push_back(milliseconds_of([&] {
            lap_time -= 0.01;
            for (std::int32_t sector = 0; sector < 3; ++sector)
                check(update_lap_sector(db, years.lap, {.index = sector, .time_ms = 60'000}));
            check(complete_lap(db, years.lap, {.lap_time = lap_time}));
            check(record_lap_conditions(db, years.lap, {.track_grip_min = 1, .track_grip_max = 2}));
            check(set_lap_valid(db, years.lap, true));
            reconcile_lap_sectors(db, years.lap, lap_time);
            check(set_session_type_if_unset(db, years.session, 10));
            check(set_total_race_laps_if_unset(db, years.session, 30));
            check(update_personal_best(db, {.track = {"track1"},
                                            .car = {"car1"},
                                            .lap_id = years.lap,
                                            .lap_time = lap_time,
                                            .sectors = {60, 60, 60},
                                            .session_type = std::uint8_t{10}}));
            check(get_session_stats(db, years.session));
            years.lap = create_lap(db, {.session_id = years.session, .car = {"car1"}}).value();
        }));
    report(state, times);
}
BENCHMARK(end_a_lap)->Unit(benchmark::kMillisecond)->Iterations(2000);

// What the loop reads of a lap, and what other threads ask of the whole file.
template <class Read>
void read_years(benchmark::State& state, const Read& read) {
    Years years;
    std::vector<double> times;
    for (auto _ : state) times.push_back(milliseconds_of([&] { check(read(years)); }));
    report(state, times);
}
void read_a_lap(benchmark::State& state) {
    read_years(state, [](Years& years) { return get_lap_samples(years.db, years.lap); });
}
void find_references(benchmark::State& state) {
    read_years(state, [](Years& years) {
        return find_reference_laps(years.db, {.track = {"track1"}, .car = {"car1"}});
    });
}
void list_all_sessions(benchmark::State& state) {
    read_years(state, [](Years& years) { return list_sessions(years.db, {.without_tips = true}); });
}
BENCHMARK(read_a_lap)->Unit(benchmark::kMillisecond)->Iterations(200);
BENCHMARK(find_references)->Unit(benchmark::kMillisecond)->Iterations(200);
BENCHMARK(list_all_sessions)->Unit(benchmark::kMillisecond)->Iterations(100);

// The logs are folded by another thread meanwhile, as by upkeep, but far more often.
void store_a_second_of_frames(benchmark::State& state) {
    const StoreFolder folder;
    Database samples = Database::open_samples(folder.files, folder.program).value();
    Database own = Database::open_for_maintenance(folder.files, folder.program).value();
    std::jthread upkeep([&](const std::stop_token& stop) {
        while (sleep_unless_stopped(stop, std::chrono::milliseconds(200)))
            benchmark::DoNotOptimize(checkpoint(own, true));
    });
    const auto frames = second_of_frames(1, state.range(0));
    std::vector<double> times;
    for (auto _ : state)
        times.push_back(milliseconds_of([&] { check(insert_sample_batch(samples, frames)); }));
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
