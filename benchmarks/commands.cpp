/*
 * Times how long a command takes from the call of the runner to its answer, once while other
 * commands occupy the pool and once with a very large answer. Both benchmarks fill a `Commands`,
 * move it into a `Runner` and send their question through `ask`, which turns the runner's
 * callbacks into a call that blocks. The occupying commands wait for a shared future that is
 * released after the last measured round.
 */
#include "commands/all.h"
#include "commands/run.h"
#include "names/edition.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <future>

// From a page's call to its answer, as far as the program can see it: the way through the web view is not in
// it.
namespace commands {
namespace {

struct Sample {
    double t = 0;
    float d = 0, x = 0, y = 0, z = 0, speed = 0, throttle = 0, brake = 0, tc = 0, abs = 0;
    std::int32_t gear = 0;
};
constexpr auto description(Of<Sample>) {
    using S = Sample;
    return record("Sample", field<&S::t>(), field<&S::d>(), field<&S::x>(), field<&S::y>(), field<&S::z>(),
                  field<&S::speed>(), field<&S::throttle>(), field<&S::brake>(), field<&S::tc>(),
                  field<&S::abs>(), field<&S::gear>());
}

// A lap of the Nordschleife: eight minutes, 30 samples a second.
std::vector<Sample> long_lap() {
    // 15,000 samples at 30 a second are 500 s, and 1.4 m between them make a lap of about 21 km.
    std::vector<Sample> lap(15'000);
    for (std::size_t i = 0; i < lap.size(); ++i) {
        const auto at = static_cast<float>(i);
        lap[i] = {.t = static_cast<double>(i) / 30.0,
                  .d = at * 1.4F,
                  .x = 1000 * std::sin(at / 900),
                  .y = 30 * std::sin(at / 400),
                  .z = 1000 * std::cos(at / 900),
                  .speed = 150 + 50 * std::sin(at / 70),
                  .throttle = std::abs(std::sin(at / 70)),
                  .gear = 4};
    }
    return lap;
}

// A refusal goes into the same promise as a success, so the wait ends either way. It also means
// that a refused command is timed like an answered one.
std::string ask(Runner& runner, const char* command) {
    std::promise<std::string> answer;
    const auto keep = [&](std::string json) { answer.set_value(std::move(json)); };
    runner.run({.window = "main", .command = command, .arguments = "{}", .succeed = keep, .refuse = keep});
    return answer.get_future().get();
}

void answer_while_others_run(benchmark::State& state) {
    const SystemClock clock;
    Commands commands;
    add_program(commands);
    const auto edition = names::Edition::coaching;
    std::promise<void> release;
    // Shared, because up to ten commands wait for the one release at the same time.
    const std::shared_future<void> released = release.get_future().share();
    commands.add(In::pool, "slow", [released] { released.wait(); });
    Runner runner(
        std::move(commands), Modules(edition), [](const auto& work) { work(); }, clock);
    for (std::int64_t i = 0; i < state.range(0); ++i)
        runner.run({.command = "slow",
                    .arguments = "{}",
                    .succeed = [](const auto&) {},
                    .refuse = [](const auto&) {}});
    for (auto _ : state) benchmark::DoNotOptimize(ask(runner, "get_app_mode"));
    release.set_value();
}
// The answer may be made on another thread, whose work the CPU time of this one would not show.
BENCHMARK(answer_while_others_run)->Arg(0)->Arg(10)->UseRealTime()->Unit(benchmark::kMicrosecond);

void answer_with_a_long_lap(benchmark::State& state) {
    const SystemClock clock;
    Commands commands;
    commands.add(In::pool, "lap", [lap = long_lap()]() -> const std::vector<Sample>& { return lap; });
    Runner runner(
        std::move(commands), Modules(), [](const auto& work) { work(); }, clock);
    std::size_t bytes = 0;
    for (auto _ : state) bytes = ask(runner, "lap").size();
    state.counters["bytes"] = static_cast<double>(bytes);
}
BENCHMARK(answer_with_a_long_lap)->UseRealTime()->Unit(benchmark::kMillisecond);

}
}
