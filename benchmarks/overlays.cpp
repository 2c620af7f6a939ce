// What the overlays' feeds take of the loop's 33 ms. Goal: 1 ms on average, 3 ms at most.
#include "overlays/builder_bench.h"
#include "telemetry/frame/session_codes.h"

#include <benchmark/benchmark.h>

#include <algorithm>

namespace overlays {
namespace {

void build_a_tick(benchmark::State& state) {
    BuilderBench bench;
    const auto cars = static_cast<std::int32_t>(state.range(0));
    // The flag is copied into the hook, so the hook doesn't depend on the benchmark's state.
    bench.hooks.stream_listens = [all = state.range(1) != 0] { return all; };
    bench.frame.session.session_type = telemetry::session_type::race;
    bench.frame.opponents.player_position = 1;
    bench.frame.speed = 180;
    // The player holds position 1, so the others follow from 2 on: with 20 cars, ids 1 to 19 get 2
    // to 20. With one car there are no others.
    for (std::int32_t id = 1; id < cars; ++id) {
        Car& car = bench.add_car(id, id + 1);
        car.world_position = telemetry::Vec3{static_cast<float>(id) * 31.7F, 2, 17.3F};
        car.delta_to_leader_ms = id * 700;
        car.speed = 180;
        car.car_class = "GT3";
        car.car_model = "Porsche 992 GT3 R";
    }
    bench.run(200);  // the traces are full
    std::vector<double> times;
    for (auto _ : state) {
        const auto start = std::chrono::steady_clock::now();
        bench.run();
        times.push_back(Seconds(std::chrono::steady_clock::now() - start).count() * 1000);
    }
    // The percentile needs sorted times: of 3000 ticks it is the one at index 2970, with 29 slower
    // ones behind it.
    std::ranges::sort(times);
    state.counters["p99_ms"] = times[times.size() * 99 / 100];
}
BENCHMARK(build_a_tick)
    ->ArgNames({"cars", "all_feeds"})
    ->ArgsProduct({{1, 20, 60}, {0, 1}})
    ->Iterations(3000)
    ->Unit(benchmark::kMillisecond);

}
}
