// The video settings of Assetto Corsa EVO, at the very end of a log of 200 MB.
#include "performance/graphics/ac_evo_log.h"

#include <benchmark/benchmark.h>
#include <sys/resource.h>
#include <unistd.h>

#include <fstream>

namespace {

namespace fs = std::filesystem;

void a_log_of_200_mb(benchmark::State& state) {
    const fs::path file = fs::temp_directory_path() / fmt::format("log-benchmark-{}.txt", getpid());
    const std::string start = "[2026-03-14 09:30:05.123] [rendering] [info] ";
    {
        std::ofstream log(file);
        for (int line = 0; line % 1000 != 0 || log.tellp() < 200'000'000; ++line)
            log << start << "Video texture " << line << " streamed\n";
        log << start << "Video Settings\n" << start << "\"msaa\": \"MSAA_4x\"\n";
    }
    for (auto _ : state)
        state.counters["settings"] =
            static_cast<double>(performance::read_video_settings(file).value().value().size());
    rusage used{};
    getrusage(RUSAGE_SELF, &used);
    state.counters["peak_MB"] = static_cast<double>(used.ru_maxrss) / 1e3;
    fs::remove(file);
}
BENCHMARK(a_log_of_200_mb)->Iterations(3)->Unit(benchmark::kMillisecond);

}
