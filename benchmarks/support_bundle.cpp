// A report after two very talkative days: 300 MB of logs.
#include "account/support_bundle.h"

#include <benchmark/benchmark.h>
#include <sys/resource.h>
#include <unistd.h>

#include <fstream>
#include <random>

namespace {

namespace fs = std::filesystem;

void write_logs(const fs::path& folder) {
    fs::create_directories(folder);
    // The default seed is the same in each run, so the logs are too.
    std::minstd_rand chance;
    for (int run = 0; run < 10; ++run) {
        std::ofstream log(folder / fmt::format("corvex_{}.log", run));
        // Ten files of 30,000,000 bytes, each at most one line longer.
        for (std::size_t line = 0, bytes = 0; bytes < 30'000'000; ++line) {
            const std::string text = fmt::format(
                "[2026-03-14 09:{:02}:{:02} INFO corvex_lumora_lib::driving] Turn {}: {} km/h at the apex, "
                "{} ms lost\n",
                line / 600 % 60, line / 10 % 60, line % 19, 60 + chance() % 200, chance() % 900);
            log << text;
            bytes += text.size();
        }
    }
}

void a_bundle_of_300_mb(benchmark::State& state) {
    const fs::path folder = fs::temp_directory_path() / fmt::format("bundle-benchmark-{}", getpid());
    write_logs(folder / "logs");
    for (auto _ : state) {
        const auto bundle = account::build_support_bundle(folder, std::chrono::system_clock::now());
        state.counters["zip_MB"] = static_cast<double>(bundle.value().zip.size()) / 1e6;
    }
    rusage used{};
    // Linux gives ru_maxrss in kilobytes. It is the highest value since the process began and does
    // not fall again, so it covers the writing of the logs as well.
    getrusage(RUSAGE_SELF, &used);
    state.counters["peak_MB"] = static_cast<double>(used.ru_maxrss) / 1e3;
    fs::remove_all(folder);
}
BENCHMARK(a_bundle_of_300_mb)->Iterations(1)->Unit(benchmark::kSecond);

}
