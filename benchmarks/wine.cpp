// A game under Wine: how soon it is read, and what reading it and watching for it cost.
#include "base/numbers.h"
#include "base/text.h"
#include "platform/linux/wine/game_link.h"
#include "platform/read_file.h"
#include "platform/shared_memory.h"

#include <benchmark/benchmark.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>

namespace {

namespace fs = std::filesystem;
using namespace platform;

constexpr std::string_view block_name = "$rFactor2SMMP_Telemetry$";
constexpr std::size_t block_size = 241'680;

// Le Mans Ultimate in a prefix of its own, with its largest block.
class Game {
public:
    // Block file and program must be in the folder before Wine starts. The folder carries the
    // process id, so two runs at once don't share a prefix.
    Game() : folder_(fs::temp_directory_path() / fmt::format("wine-benchmark-{}", getpid())) {
        fs::create_directories(folder_ / "blocks");
        std::ofstream(folder_ / "blocks" / block_name) << std::string(block_size, 'x');
        fs::copy_file(SOURCE_FOLDER "/build/release/wine/game.exe", folder_ / "Le Mans Ultimate.exe");
        // The game stays in the background, and head returns at its first line of output, so the
        // constructor waits for that line and not for the game's end.
        run("$wine/wine64 wineboot -i && { $wine/wine64 'Le Mans Ultimate.exe' publish blocks & } | head -n "
            "1");
    }
    // The second call waits until the wineserver has ended, so that nothing of this prefix still
    // runs when its folder is removed.
    ~Game() {
        run("$wine/wineserver64 -k; $wine/wineserver64 -w");
        fs::remove_all(folder_);
    }

    // Other games under Wine may be running, so only the one with this folder's prefix counts. A
    // single update has to bring its blocks, or this throws.
    [[nodiscard]] std::unique_ptr<wine::GameLink> link() const {
        const std::vector<Process> processes = own_processes();
        for (const wine::RunningGame& game : wine::running_games(processes))
            if (game.prefix == folder_ / "prefix") {
                auto link = std::make_unique<wine::GameLink>(game, std::stop_token());
                link->update(processes, {});
                if (!link->blocks().empty()) return link;
            }
        throw std::runtime_error("the game has no block");
    }

private:
    void run(std::string_view commands) const {
        // The cd comes first because WINEPREFIX is built from $PWD, and link() compares with that
        // same path. Doubled braces are fmt's way to write one; those within the commands pass
        // unchanged.
        const std::string line = fmt::format(
            "cd '{}' && unset DISPLAY && wine=/usr/lib/wine && export WINEPREFIX=$PWD/prefix WINEDEBUG=-all "
            "WINEDLLOVERRIDES=mscoree,mshtml= && {{ {}; }} > /dev/null 2>&1",
            folder_.string(), commands);
        if (std::system(line.c_str()) != 0) std::fputs("Wine has failed\n", stderr);
    }
    fs::path folder_;
};

const Game& game() {
    // Wine starts at the first call, later benchmarks share that game, and it is stopped when the
    // program exits.
    static const Game running;
    return running;
}

double column_of(const fs::path& file, std::size_t column) {
    return number_from<double>(words(read_file(file).value()).at(column)).value();
}

void from_finding_the_game_to_its_first_block(benchmark::State& state) {
    // Starts Wine ahead of the timed loop, or the first iteration would include it.
    game();
    for (auto _ : state) {
        auto link = game().link();
        // Taking the link down isn't part of finding the game, so the clock stands still
        // meanwhile.
        state.PauseTiming();
        link.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(from_finding_the_game_to_its_first_block)->Iterations(10)->Unit(benchmark::kMillisecond);

void a_copy_of_bytes(benchmark::State& state) {
    const auto blocks = std::make_shared<GameBlocks>();
    blocks->set({game().link()->blocks()});
    SharedBlock block(block_name, {"", blocks});
    std::vector<std::byte> bytes(static_cast<std::size_t>(state.range(0)));
    for (auto _ : state) benchmark::DoNotOptimize(block.copy(bytes));
}
BENCHMARK(a_copy_of_bytes)->Arg(800)->Arg(block_size)->Unit(benchmark::kMicrosecond);

void one_look_over_the_processes(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(wine::running_games(own_processes()));
    state.counters["processes"] = static_cast<double>(own_processes().size());
}
BENCHMARK(one_look_over_the_processes)->Unit(benchmark::kMillisecond);

// One round is what a second costs.
void a_round_of_questions(benchmark::State& state) {
    // The link is made before the processes are listed, as the bridge is looked up in that list.
    const auto link = game().link();
    const std::vector<Process> processes = own_processes();
    const fs::path bridge = std::ranges::find(processes, "corvex-bridge.exe", &Process::program)->folder();
    const double nanoseconds_before = column_of(bridge / "schedstat", 0);
    for (auto _ : state) link->update(processes, {});
    const double each =
        (column_of(bridge / "schedstat", 0) - nanoseconds_before) / static_cast<double>(state.iterations());
    // With one round a second, 1e9 ns a round would be a whole core, so 1e7 is one percent:
    // 2,000,000 ns gives 0.2.
    state.counters["bridge_%_of_a_core"] = each / 1e7;
    // Column 1 of statm is resident memory in pages, taken as 4096 bytes: 2,500 pages give 10.24
    // MB.
    state.counters["bridge_MB"] = column_of(bridge / "statm", 1) * 4096 / 1e6;
}
BENCHMARK(a_round_of_questions)->Iterations(200)->Unit(benchmark::kMillisecond);

}
