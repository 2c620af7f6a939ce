#include "database/driving/lap_samples.h"
#include "setups/baselines/baselines.h"
#include "setups/cars/acc_catalogue.h"
#include "setups/exporter/car_records.h"
#include "setups/exporter/workbench.h"
#include "setups/formats/ac_evo_file.h"
#include "setups/formats/ac_file.h"
#include "setups/formats/acc_file.h"
#include "setups/formats/carsetup.h"
#include "setups/formats/lmu_file.h"
#include "setups/formats/raceroom_file.h"
#include "setups/formats/setup_file.h"
#include "setups/pipeline/pass.h"
#include "setups/pipeline/record.h"
#include "setups/samples.h"
#include "setups/workshop.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

using namespace setups;
using names::GameKind;

// From the text of the driver's file to the bytes of ours, without the disk. Goal: under 1 ms.
static void compose(benchmark::State& state,
                    std::string (*bytes)(const ManagedSetup&, const std::string& own)) {
    const ManagedSetup setup = porsche_at_spa();
    const std::string own = bytes(setup, "");
    for (auto _ : state) benchmark::DoNotOptimize(bytes(setup, own));
}
static std::string acc(const ManagedSetup& setup, const std::string& own) {
    const auto file = own.empty() ? std::nullopt : std::optional(*acc_setup_from_json(own));
    return acc_setup_to_json(compose_acc_setup(setup, race_dry, file, {}));
}
static std::string ac(const ManagedSetup& setup, const std::string& own) {
    return ac_setup_text(setup.car, compose_ac_setup(setup, race_dry, *parse_setup_sections(own)));
}
static std::string ac_evo(const ManagedSetup&, const std::string&) {
    const AcEvoSetup baseline = made_up_evo_setup();
    ManagedSetup setup = filled_setup(baseline.car_name);
    fill_setup_from_record(setup, baseline, {});
    return encode_evo_carsetup(compose_ac_evo_setup(setup, race_dry, baseline, {}));
}
static std::string raceroom(const ManagedSetup& setup, const std::string& own) {
    return compose_raceroom_setup(setup, race_dry, *parse_setup_sections(own)).sections_text();
}
static std::string lmu(const ManagedSetup& setup, const std::string& own) {
    static const LmuCar car{.name = "ferrari_499p",
                            .model = "ferrari_499p",
                            .garage = std::make_shared<GarageValues>(garage_of_the_499p())};
    const auto file = own.empty() ? std::nullopt : std::optional(*parse_lmu_setup_sections(own));
    return lmu_setup_text(compose_lmu_setup(setup, race_dry, car, file));
}
BENCHMARK_CAPTURE(compose, acc, acc)->Iterations(300)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(compose, ac, ac)->Iterations(300)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(compose, ac_evo, ac_evo)->Iterations(300)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(compose, raceroom, raceroom)->Iterations(300)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(compose, lmu, lmu)->Iterations(300)->Unit(benchmark::kMicrosecond);

// On the pool, at the start and when the game changes. `kept`: bytes that the table holds afterwards.
static void load_table(benchmark::State& state, GameKind game) {
    for (auto _ : state) {
        const std::size_t before = mallinfo2().uordblks;
        const Baselines table = load_baselines(game);
        state.counters["kept"] = static_cast<double>(mallinfo2().uordblks) - static_cast<double>(before);
    }
}
BENCHMARK_CAPTURE(load_table, acc, GameKind::ACC)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(load_table, ac, GameKind::AC)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(load_table, ac_evo, GameKind::ACEvo)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(load_table, raceroom, GameKind::RaceRoom)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(load_table, lmu, GameKind::LMU)->Iterations(3)->Unit(benchmark::kMillisecond);

// What the loop asks
static void baseline_tc(benchmark::State& state) {
    const Baselines table = load_baselines(GameKind::ACC);
    for (auto _ : state) benchmark::DoNotOptimize(baseline_tc_level(table, "porsche_992_gt3_r", "Spa"));
}
BENCHMARK(baseline_tc)->Iterations(100'000);

static void car_limits(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(param_range_for_car(GameKind::ACC, "porsche_992_gt3_r"));
}
BENCHMARK(car_limits);

// 60 sessions of 15 laps with their samples, 2,000 pending rows and 200 snapshots
static void fill_with_a_season(Workshop& shop) {
    auto samples = database::Database::open_samples(shop.folder.files, shop.folder.program).value();
    telemetry::TelemetryData frame;
    for (int session = 0, rows = 0, snapshots = 0; session < 60; ++session) {
        auto transaction = shop.db.begin().value();
        shop.begin_session();
        ManagedSetup setup = porsche_at_spa();
        setup.values.rear_wing = session % 12;
        setup.values.front_arb = session % 5;
        for (int kind = 0; snapshots < (session + 1) * 200 / 60; ++kind, ++snapshots)
            shop.store_snapshot(setup, kind % 2 == 1, kind < 2 ? practice_dry : race_dry);
        for (int lap = 1; lap <= 15; ++lap) {
            const auto id = shop.drive_lap(lap, 108 + 0.1 * (session % 7) + 0.02 * lap);
            std::vector<database::SampleBatchEntry> batch;
            for (int tick = 0; tick < 300; ++tick) {
                frame.timestamp += 0.3;
                frame.fuel = static_cast<float>(60 - 3 * lap);
                batch.push_back({id, std::make_shared<const telemetry::TelemetryData>(frame)});
            }
            insert_sample_batch(samples, batch).value();
        }
        for (int row = 0; rows < (session + 1) * 2000 / 60; ++row, ++rows)
            shop.file_row(increase(static_cast<SetupParameter>(11 + row / 3)), "understeer", "telemetry",
                          row % 3 * 5);
        Workshop::must(transaction.commit());
    }
    shop.begin_session();
}

// One export, phase by phase. Goals: 1 s for reading, 10 ms for deciding, 25 ms with the write handle.
static void export_of_a_season(benchmark::State& state) {
    Workshop shop;
    fill_with_a_season(shop);
    const Seat& seat = shop.seat;
    const auto timed = [&](const char* phase, auto work) {
        const auto start = std::chrono::steady_clock::now();
        const std::clock_t processor = std::clock();
        work();
        state.counters[fmt::format("{}_cpu_ms", phase)] =
            1000.0 * static_cast<double>(std::clock() - processor) / CLOCKS_PER_SEC;
        state.counters[fmt::format("{}_ms", phase)] =
            1000 * seconds_between(start, std::chrono::steady_clock::now());
    };
    const auto export_once = [&](Workbench& bench) {
        const KnownCar car = bench.car_of(seat);
        const auto path = exported_setup_path(
            {seat.game, *setup_dir_for_game(shop.home, seat.game), seat.car, seat.track}, "Corvex");
        ManagedSetup& setup = bench.setup_of(seat);
        PassContext context{.car = car, .live_session = shop.live};
        std::vector<Row> rows;
        Decision decision{setup};
        timed("read", [&] {
            CarRecords records(bench.db, seat);
            bench.rebuild(setup, seat, practice_dry, car, records);
            rows = records.read_for_pass(context, shop.live);
        });
        timed("decide", [&] { decision = decide(rows, setup, context); });
        timed("write", [&] {
            Workshop::must(bench.writer.write([&](database::Database& db) -> Result<> {
                TRY(record_decision(db, decision, context));
                TRY(insert_setup_snapshot(
                    db, snapshot_of_export(decision.setup, decision.changes, practice_dry, car)));
                TRY(build_setup_file(bench.files, *path, {seat.game, decision.setup, practice_dry}));
                return {};
            }));
        });
        state.counters["rows"] = static_cast<double>(rows.size());
    };
    benchmark::DoNotOptimize(Workshop::baselines().of(seat.game));
    for (auto _ : state) {
        shop.exporter.post({.name = "benchmark", .work = export_once});
        shop.wait();
    }
}
BENCHMARK(export_of_a_season)->Iterations(1)->Unit(benchmark::kMillisecond);
