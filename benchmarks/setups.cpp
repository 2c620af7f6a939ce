#include "setups/baselines/baselines.h"
#include "setups/cars/acc_catalogue.h"
#include "setups/formats/ac_evo_file.h"
#include "setups/formats/ac_file.h"
#include "setups/formats/acc_file.h"
#include "setups/formats/carsetup.h"
#include "setups/formats/lmu_file.h"
#include "setups/formats/raceroom_file.h"
#include "setups/samples.h"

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
