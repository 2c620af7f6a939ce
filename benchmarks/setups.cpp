/*
 * Measures what setup advice costs, from single calls up to the whole step under load. The small
 * benchmarks prepare their input before the loop and time one operation on it: composing a game's
 * file, loading or asking a baseline table, judging a tick or a lap. The export benchmark fills a
 * store with a season and lets the exporter's own thread read, decide and write, with a counter
 * for each phase. The last one runs the step for 100,000 ticks while another thread competes for
 * its locks. Several benchmarks also compare heap sizes, so their order of allocating and reading
 * the heap matters.
 */
#include "database/driving/lap_samples.h"
#include "driving/coaching_state.h"
#include "driving/live_rows.h"
#include "settings/settings.h"
#include "setups/baselines/baselines.h"
#include "setups/cars/acc_catalogue.h"
#include "setups/drive_of_samples.h"
#include "setups/exporter/car_records.h"
#include "setups/exporter/workbench.h"
#include "setups/formats/ac_evo_file.h"
#include "setups/formats/ac_file.h"
#include "setups/formats/acc_file.h"
#include "setups/formats/carsetup.h"
#include "setups/formats/lmu_file.h"
#include "setups/formats/raceroom_file.h"
#include "setups/formats/setup_file.h"
#include "setups/history/fold.h"
#include "setups/pipeline/pass.h"
#include "setups/pipeline/record.h"
#include "setups/samples.h"
#include "setups/step/setup_step.h"
#include "setups/workshop.h"
#include "simulator/floats.h"
#include "simulator/frames.h"
#include "telemetry/frame_tick.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

using namespace setups;
using names::GameKind;

// From the text of the driver's file to the bytes of ours, without the disk. Goal: under 1 ms.
static void compose(benchmark::State& state,
                    std::string (*bytes)(const ManagedSetup&, const std::string& own)) {
    const ManagedSetup setup = porsche_at_spa();
    // The first call gets an empty text and its result then serves as the driver's own file. Each
    // function passed in therefore has to cope with both an empty text and its own output.
    const std::string own = bytes(setup, "");
    for (auto _ : state) benchmark::DoNotOptimize(bytes(setup, own));
}
static std::string acc(const ManagedSetup& setup, const std::string& own) {
    // Empty means that the driver has no file yet. Any other text is dereferenced without a test,
    // so it has to be one that this function wrote.
    const auto file = own.empty() ? std::nullopt : std::optional(*acc_setup_from_json(own));
    return acc_setup_to_json(compose_acc_setup(setup, race_dry, file, {}));
}
static std::string ac(const ManagedSetup& setup, const std::string& own) {
    // No special case for an empty text here: it has to parse as well, into whatever sections it
    // yields.
    return ac_setup_text(setup.car, compose_ac_setup(setup, race_dry, *parse_setup_sections(own)));
}
// Both arguments go unused, as the baseline is a record and not a text. The time therefore
// includes making up that record and filling a setup from it, beside composing and encoding.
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
    // Static, so that the garage is built once, in the call that compose makes before its loop,
    // and stays out of the timing.
    static const LmuCar car{.name = "ferrari_499p",
                            .model = "ferrari_499p",
                            .garage = std::make_shared<GarageValues>(garage_of_the_499p())};
    const auto file = own.empty() ? std::nullopt : std::optional(*parse_lmu_setup_sections(own));
    return lmu_setup_text(compose_lmu_setup(setup, race_dry, car, file));
}
BENCHMARK_CAPTURE(compose, acc, ::acc)->Iterations(300)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(compose, ac, ::ac)->Iterations(300)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(compose, ac_evo, ::ac_evo)->Iterations(300)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(compose, raceroom, ::raceroom)->Iterations(300)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(compose, lmu, ::lmu)->Iterations(300)->Unit(benchmark::kMicrosecond);

// On the pool, at the start and when the game changes. `kept`: bytes that the table holds afterwards.
static void load_table(benchmark::State& state, GameKind game) {
    for (auto _ : state) {
        // The table has to be alive at the second reading of the heap, because the difference is
        // what it holds. What loading allocates and frees again in between doesn't count.
        const std::size_t before = mallinfo2().uordblks;
        const Baselines table = load_baselines(game);
        // Converted before subtracting: the sizes are unsigned, and a heap that has shrunk would
        // otherwise wrap to a huge number. Each round overwrites the counter, so the last one is
        // shown.
        state.counters["kept"] = static_cast<double>(mallinfo2().uordblks) - static_cast<double>(before);
    }
}
BENCHMARK_CAPTURE(load_table, acc, GameKind::ACC)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(load_table, ac, GameKind::AC)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(load_table, ac_evo, GameKind::ACEvo)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(load_table, raceroom, GameKind::RaceRoom)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(load_table, lmu, GameKind::LMU)->Iterations(3)->Unit(benchmark::kMillisecond);

// What the loop asks
static void baseline_fuel(benchmark::State& state) {
    // Loaded once outside the loop, so that only the lookup is timed.
    const Baselines table = load_baselines(GameKind::ACC);
    for (auto _ : state) benchmark::DoNotOptimize(baseline_fuel_per_lap(table, "porsche_992_gt3_r", "Spa"));
}
BENCHMARK(baseline_fuel)->Iterations(100'000);

static void car_limits(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(param_range_for_car(GameKind::ACC, "porsche_992_gt3_r"));
}
BENCHMARK(car_limits);

// 60 sessions of 15 laps with their samples, 2,000 pending rows and 200 snapshots
static void fill_with_a_season(Workshop& shop) {
    auto samples = database::Database::open_samples(shop.folder.files, shop.folder.program).value();
    telemetry::TelemetryData frame;
    for (int session = 0, rows = 0, snapshots = 0; session < 60; ++session) {
        // One transaction for each session spares a commit for every row. The samples go through a
        // handle of their own and are not part of it.
        auto transaction = shop.db.begin().value();
        shop.begin_session();
        ManagedSetup setup = porsche_at_spa();
        // 12 and 5 share no factor, so each of the 60 sessions has its own pair of wing and bar.
        setup.values.rear_wing = session % 12;
        setup.values.front_arb = session % 5;
        // The bound is a running total, which spreads 200 over 60 sessions without losing the
        // remainders: 3 after the first session, 6 after the second, 10 after the third and
        // exactly 200 after the last. The pending rows below are spread in the same way.
        for (int kind = 0; snapshots < (session + 1) * 200 / 60; ++kind, ++snapshots)
            shop.store_snapshot(setup, kind % 2 == 1, kind < 2 ? practice_dry : race_dry);
        for (int lap = 1; lap <= 15; ++lap) {
            const auto id = shop.drive_lap(lap, 108 + 0.1 * (session % 7) + 0.02 * lap);
            std::vector<database::SampleBatchEntry> batch;
            for (int tick = 0; tick < 300; ++tick) {
                // The frame lives outside all the loops, so time runs on over laps and sessions. A
                // lap covers 300 * 0.3 = 90 s of it, and its fuel falls from 57 on lap 1 to 15 on
                // lap 15. Each sample is a copy, so later changes don't reach it.
                frame.timestamp += 0.3;
                frame.fuel = static_cast<float>(60 - 3 * lap);
                batch.push_back({id, std::make_shared<const telemetry::TelemetryData>(frame)});
            }
            insert_sample_batch(samples, batch).value();
        }
        // Three rows in turn share a parameter and differ in their last value: 0, 5 and 10. A
        // session gets 33 or 34 rows, so the parameters run from 11 to 22.
        for (int row = 0; rows < (session + 1) * 2000 / 60; ++row, ++rows)
            shop.file_row(increase(static_cast<SetupParameter>(11 + row / 3)), "understeer", "telemetry",
                          row % 3 * 5);
        Workshop::must(transaction.commit());
    }
    // One more session, left without laps, so that the export starts in one that has driven
    // nothing yet.
    shop.begin_session();
}

// One export, phase by phase. Goals: 1 s for reading, 10 ms for deciding, 25 ms with the write handle.
static void export_of_a_season(benchmark::State& state) {
    Workshop shop;
    fill_with_a_season(shop);
    const Seat& seat = shop.seat;
    // Runs the work at once and names two counters after the phase. std::clock counts the
    // processor time of the whole process, so other busy threads are in it, and it can exceed the
    // elapsed time.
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
        // Found before the first phase, so its cost appears in none of them.
        const auto path = exported_setup_path(
            {seat.game, *setup_dir_for_game(shop.home, seat.game), seat.car, seat.track}, "Corvex");
        ManagedSetup& setup = bench.setup_of(seat);
        PassContext context{.car = car, .live_session = shop.live};
        // Rows and decision live outside the phases, because each phase hands its result to the
        // next: read fills the rows, decide replaces the initial decision, write stores it.
        std::vector<Row> rows;
        Decision decision{setup};
        timed("read", [&] {
            CarRecords records(bench.db, seat);
            bench.rebuild(setup, seat, practice_dry, car, records);
            rows = records.read_for_pass(context, shop.live);
        });
        timed("decide", [&] { decision = decide(rows, setup, context); });
        timed("write", [&] {
            // All three steps run under one hold of the write handle, which is what the goal of 25
            // ms is about. TRY leaves at the first failure, so the file is built only after the
            // decision and the snapshot have gone into the store.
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
    // Asked for once beforehand, so that what a first request costs doesn't fall into a phase.
    benchmark::DoNotOptimize(Workshop::baselines().of(seat.game));
    for (auto _ : state) {
        // The work refers to locals of this function and writes its counters, so the wait has to
        // follow before anything else touches them.
        shop.exporter.post({.name = "benchmark", .work = export_once});
        shop.wait();
    }
}
// One iteration, because an export records its decision and a snapshot: a second one would start
// from a different store.
BENCHMARK(export_of_a_season)->Iterations(1)->Unit(benchmark::kMillisecond);

// ---- findings

static std::vector<telemetry::TelemetryData> a_lap() {
    auto frames = simulator::lap_as_frames(
        simulator::Drive({.kind = simulator::Kind::practice, .cars = 1, .laps = 2}), 1);
    for (auto& frame : frames) {
        // Slip and travel are derived from the forces, so that they change along the lap. With
        // g_lon = 1 the two axles stand at 31 and 49, moving in opposite directions as under
        // braking or acceleration.
        frame.wheel_slip = by_axle(1.0F, 1 + frame.g_lat);
        frame.suspension_travel = by_axle(40 - 9 * frame.g_lon, 40 + 9 * frame.g_lon);
    }
    return frames;
}

// Ten hours. Goal: a few microseconds, and `grown`, the bytes that it holds more than after one hour, 0.
static void collector_tick(benchmark::State& state) {
    const auto lap = a_lap();
    evidence::Collector collector;
    std::size_t tick = 0, after_an_hour = 0;
    for (auto _ : state) {
        // The frames start over after each lap, but the time must not: it grows by 0.033 s a tick,
        // so that the collector sees ten hours and not one lap again and again.
        collector.see(lap[tick % lap.size()], GameKind::ACC, 0.033 * static_cast<double>(tick));
        // 109,000 * 0.033 s is about an hour. With fewer iterations than that the mark would stay
        // 0 and `grown` would show the whole heap.
        if (++tick == 109'000) after_an_hour = mallinfo2().uordblks;
    }
    state.counters["grown"] = static_cast<double>(mallinfo2().uordblks) - static_cast<double>(after_an_hour);
}
BENCHMARK(collector_tick)->Iterations(1'090'000);

static void slip_threshold_tick(benchmark::State& state) {
    const auto lap = a_lap();
    evidence::SlipBalance before_it;
    EventCounts events;
    // 3,599 ticks go in beforehand, so the timed one is the 3,600th.
    for (std::size_t tick = 0; tick < 3599; ++tick) before_it.see({lap[tick % lap.size()]}, events);
    for (auto _ : state) {
        // A fresh copy for every round keeps each at that same tick. The copying is part of the
        // measured time.
        auto balance = before_it;
        balance.see({lap[0]}, events);
    }
}
BENCHMARK(slip_threshold_tick);

// With five findings. Goal: 0.1 ms.
static void pass_of_the_rules(benchmark::State& state) {
    const Texts texts(1);
    DriveOfSamples drive(texts);
    drive.brakes(760);
    drive.sample.tire_zone_temps[0] = {95, 85, 80};
    drive.every(4, {Event::understeer, Event::unaided_understeer, Event::wheelspin});
    // Shown as a counter so that a change to the rules which alters the number of findings is
    // noticed: the times compare only while it stays the same.
    state.counters["findings"] = static_cast<double>(drive.three_laps().size());
    for (auto _ : state) benchmark::DoNotOptimize(drive.pass());
}
BENCHMARK(pass_of_the_rules)->Iterations(200);

static void window_metrics(benchmark::State& state) {
    const std::vector<SetupMetrics> samples(30, sound_sample());
    for (auto _ : state) benchmark::DoNotOptimize(setup_metrics_from_samples(samples));
}
BENCHMARK(window_metrics);

static void fold_and_save_a_lap(benchmark::State& state) {
    const StoreFolder folder;
    auto db = database::Database::open(folder.files, folder.program).value();
    const Seat seat = seat_of(GameKind::ACC, "porsche_992_gt3_r", "Spa");
    const auto frame = a_lap().back();
    HistoryKeeper history;
    // The keeper and the store live through all rounds, so each adds a lap to what the earlier
    // ones left. The fixed 50 rounds keep two runs comparable.
    for (auto _ : state) history.add_lap(db, seat, 1, {.at_line = frame, .fuel_used = 3});
}
BENCHMARK(fold_and_save_a_lap)->Iterations(50);

// ---- the step

// A race with 60 cars and hot brakes, while the exporter works and another thread holds store and queue at
// random. Microseconds; goals: 5 for a plain tick, 300 for a heavy one, 2000 for one with a pass. `grown`:
// bytes that are held more than after the first of its four sessions.
static void setup_step(benchmark::State& state) {
    constexpr std::uint32_t ticks = 100'000, a_session = ticks / 4;
    Workshop shop;
    const Texts texts(1);
    coaching::CoachingLog log;
    coaching::VoiceLink voice;
    // The queue is built from the texts, log and voice above it, and the step below refers to all
    // of them. Keep the order of declaration, since it also decides what is destroyed first.
    Guarded<coaching::MessageQueue> queue{std::in_place, texts, log, voice, Sender<coaching::TipEvent>()};
    driving::CoachingState coaching_state;
    driving::LiveRows rows;
    Snapshot<std::optional<Findings>> findings;
    GarageSetup in_garage;
    auto config = std::make_shared<const settings::Config>();
    const std::atomic<double> seconds = 0;
    SetupStep engineer({shop.exporter, shop.store.write, queue, texts, rows, coaching_state, findings,
                        in_garage, [](EventName, const std::string&) {}, [&] { return config; }, seconds});
    const telemetry::Step step = engineer.step(), evidence = engineer.evidence_step();
    // Declared after the shop and the queue, so its destructor, which asks it to stop and joins
    // it, runs while both still exist. The generator has its default seed and gives the same
    // pauses in every run.
    const std::jthread others([&](const std::stop_token& stop) {
        for (std::minstd_rand chance; !stop.stop_requested();
             std::this_thread::sleep_for(std::chrono::microseconds(chance() % 2000))) {
            // Both locks are held to the end of the body, for up to 0.5 ms. The loop's own step
            // then sleeps for up to 2 ms without them.
            const auto held = std::pair(shop.store.write.lock(), queue.lock());
            std::this_thread::sleep_for(std::chrono::microseconds(chance() % 500));
        }
    });

    const simulator::Drive race({.cars = 60});
    std::array<std::vector<double>, 3> times;  // plain, heavy, with a pass
    // Room for every tick in each list, so that no push_back allocates inside the loop, where it
    // would disturb the times and count as growth.
    for (auto& kind : times) kind.reserve(ticks);
    std::size_t after_a_session = 0;
    std::uint32_t number = 0;
    for (auto _ : state) {
        const double now = 0.033 * (number % a_session);
        // At ticks 0, 25,000, 50,000 and 75,000 the race starts over from time 0 with a new
        // session. Each lasts 25,000 * 0.033 = 825 s.
        if (number % a_session == 0) rows.session.set(shop.begin_session(10));
        if (number == a_session) after_a_session = mallinfo2().uordblks;
        auto frame = std::make_shared<telemetry::TelemetryData>(simulator::frame_of(race.at(now)));
        frame->brake_temp = simulator::all_wheels(760);
        // The same 33 ms as in `now`, so that the shop's clock and the race agree.
        shop.clock.advance(std::chrono::milliseconds(33));
        const telemetry::FrameTick tick{
            .frame = frame, .settings = config, .at = shop.clock.now(), .now = now, .tick = ++number};
        // Begun after the frame is made, so the cost of simulating 60 cars stays out.
        const Instant began = std::chrono::steady_clock::now();
        step.tick(tick.at);
        step.frame(tick);
        evidence.frame(tick);
        // The number was raised above, so it starts at 1. 305 is 5 * 61 and has to be tested
        // first, or its ticks would count as heavy. Of 100,000 ticks 327 land in the last list and
        // 1,312 in the heavy one.
        times[number % 305 == 0  ? 2
              : number % 61 == 0 ? 1
                                 : 0]
            .push_back(1e6 * seconds_between(began, std::chrono::steady_clock::now()));
    }
    // Lets the exporter finish before the heap is read, so that work under way doesn't look like
    // growth.
    shop.wait();
    state.counters["grown"] =
        static_cast<double>(mallinfo2().uordblks) - static_cast<double>(after_a_session);
    for (std::size_t kind = 0; kind < times.size(); ++kind) {
        const std::string name = std::array{"plain", "heavy", "pass"}[kind];
        std::ranges::sort(times[kind]);
        // Needs at least one entry in each list, so the run has to reach tick 305.
        state.counters[name + "_median"] = times[kind][times[kind].size() / 2];
        state.counters[name + "_p99"] = times[kind][times[kind].size() * 99 / 100];
    }
}
BENCHMARK(setup_step)->Iterations(100'000);
