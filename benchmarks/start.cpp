// How long a driver waits for the window. Runs the program itself, which says so in its log.
#include "database/database.h"

#include <benchmark/benchmark.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <memory>

namespace {

namespace fs = std::filesystem;

// The folder exists as long as this object: mkdtemp replaces the six X's in the buffer with a free
// name and creates the folder, which is why the name has to be a writable string. Copying is
// forbidden because the first copy to go would delete the folder under the other.
struct DataFolder {
    fs::path path = [] {
        std::string name = fs::temp_directory_path() / "start-XXXXXX";
        return fs::path(mkdtemp(name.data()));
    }();
    DataFolder() = default;
    DataFolder(const DataFolder&) = delete;
    DataFolder& operator=(const DataFolder&) = delete;
    ~DataFolder() { fs::remove_all(path); }
};

// Milliseconds, or none when it did not appear in time.
std::optional<double> time_to_window(const fs::path& data) {
    // Both XDG variables point at the data folder, so the program finds there what was prepared
    // for it. 2>&1 brings the log into the pipe whichever stream it is written to. The program
    // stays open once its window is shown, so timeout ends it after 5 s; that closes the pipe, and
    // the loop below with it.
    const std::string command = fmt::format(
        "XDG_DATA_HOME='{0}' XDG_RUNTIME_DIR='{0}' timeout 5 '{1}/build/release/corvex_lumora' 2>&1",
        data.string(), SOURCE_FOLDER);
    const std::unique_ptr<FILE, decltype(&pclose)> output(popen(command.c_str(), "r"), pclose);
    std::optional<double> shown;
    std::array<char, 4096> line{};
    while (std::fgets(line.data(), line.size(), output.get())) {
        constexpr std::string_view mark = "Main window shown at ";
        const std::string_view text = line.data();
        // strtod stops at the first character that cannot belong to a number: "Main window shown
        // at 412 ms" gives 412.
        if (const std::size_t at = text.find(mark); at != std::string_view::npos)
            shown = std::strtod(line.data() + at + mark.size(), nullptr);
    }
    return shown;
}

// 2,000 sessions, and a gigabyte of samples
void drive_for_years(const fs::path& data) {
    const fs::path folder = data / "Corvex Durevarudu/Corvex Lumora/data";
    fs::create_directories(folder);
    const SystemClock clock;
    const database::Files files{.main = folder / "corvex_lumora.db", .samples = folder / "telemetry.db"};
    const database::Program program{.clock = &clock, .version = "1.7.0", .polling_rate_hz = 30};
    // Lap i belongs to session i / 20 + 1, so 40,000 laps give each of the 2,000 sessions twenty.
    // Sample i belongs to lap i / 3000 + 38000, which puts 3,000 samples on a lap and reaches from
    // lap 38000 to 40000, the newest ones. The samples are written only if the first script
    // succeeded.
    const bool filled = database::Database::open(files, program)->run_script(R"sql(
            WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 2000)
            INSERT INTO sessions (track_name, car_name, started_at, session_type, game)
                SELECT 'track' || (i % 12), 'car' || (i % 7), 1700000000 + i * 9000, 10, 'acc' FROM n;
            WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 39999)
            INSERT INTO laps (session_id, lap_number, lap_time, completed_at)
                SELECT i / 20 + 1, i % 20 + 1, 100 + i % 7, 1700000000 + i * 450 FROM n;)sql")
                        && database::Database::open_samples(files, program)->run_script(R"sql(
            WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 6000000)
            INSERT INTO telemetry_samples (lap_id, timestamp, distance, speed, brake, throttle, fuel, rpms, world_x,
                                           world_y, world_z)
                SELECT i / 3000 + 38000, i * 0.033, i % 5000, 50.5, 0.1, 0.7, 40.5, 7000.5, 100.5, 3.5, 77.5 FROM n;)sql");
    // Times measured on a half filled store would look like good ones.
    if (!filled) std::abort();
}

void start_to_window(benchmark::State& state) {
    const DataFolder data;
    if (state.range(0) != 0) drive_for_years(data.path);
    for (auto _ : state) {
        const auto shown = time_to_window(data.path);
        if (!shown) return state.SkipWithError("no window within 5 s");
        // The library wants seconds. Manual time is needed because the call itself lasts until the
        // program has ended, long after its window was shown.
        state.SetIterationTime(*shown / 1000);
    }
}
BENCHMARK(start_to_window)
    ->ArgName("years_of_driving")
    ->Arg(0)
    ->Arg(1)
    ->UseManualTime()
    ->Iterations(5)
    ->Unit(benchmark::kMillisecond);

}
