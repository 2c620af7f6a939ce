// What the program does thirty times a second while the driver races: a whole tick of the real reader, loop,
// driving step and overlays, with 60 cars. Its time depends on who else is on the machine.
// The instructions don't: valgrind counts them, where it is installed. The checksum is of all that the
// windows are sent, so whoever makes the tick cheaper sees that it still says the same.
#include "loop/cockpit.h"
#include "overlays/builder.h"

#include <benchmark/benchmark.h>
#include <fmt/format.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#if __has_include(<valgrind/callgrind.h>)
#include <valgrind/callgrind.h>
#else
#define CALLGRIND_START_INSTRUMENTATION
#define CALLGRIND_STOP_INSTRUMENTATION
#define CALLGRIND_TOGGLE_COLLECT
#define RUNNING_ON_VALGRIND false
#endif

static thread_local std::uint64_t allocations = 0;
extern "C" void* __libc_malloc(std::size_t size);  // glibc's own; whoever allocates ends up here
extern "C" void* malloc(std::size_t size) {
    ++allocations;
    return __libc_malloc(size);
}

namespace {

constexpr double measured_from_s = 200;  // the second lap
constexpr int measured_ticks = 900;

// The eight windows that most drivers have open, or all that there are
std::vector<const overlays::Overlay*> windows(bool all) {
    std::vector<const overlays::Overlay*> open;
    if (all)
        for (const overlays::Overlay& each : overlays::catalogue()) open.push_back(&each);
    else
        for (const char* name : {"delta", "fuel", "tires", "standings", "input_trace", "proximity_radar",
                                 "coaching", "speedometer"})
            open.push_back(overlays::find_overlay(name));
    return open;
}

struct Sent {
    std::uint64_t checksum = 0, messages = 0, bytes = 0;

    void add(std::string_view text) {
        constexpr std::uint64_t prime = 1099511628211U;
        for (const char each : text) checksum = (checksum ^ static_cast<unsigned char>(each)) * prime;
    }
    void take(const overlays::Overlay& overlay, EventName event, std::string_view json) {
        CALLGRIND_TOGGLE_COLLECT;  // this is no work of the program
        for (const std::string_view part : {overlay.key, event.text, json}) add(part);
        ++messages;
        bytes += json.size();
        CALLGRIND_TOGGLE_COLLECT;
    }
};

struct Race {
    Sent sent;
    Snapshot<std::optional<telemetry::SpectatorState>> spectator;
    Snapshot<std::optional<setups::Findings>> setup_findings;
    Guarded<overlays::VirtualSafetyCar> safety_car;
    Snapshot<std::vector<const overlays::Overlay*>> visible;
    overlays::BuilderHooks hooks;
    std::unique_ptr<overlays::Builder> builder;
    Cockpit cockpit{6, [this](CoachedDrive& drive) { return steps(drive); }};
    LockStep game{"acc", {.cars = 60, .laps = 8}};

    explicit Race(bool all_windows) { visible.set(windows(all_windows)); }
    loop::Steps steps(CoachedDrive& drive) {
        builder = std::make_unique<overlays::Builder>(overlays::BuilderParts{
            .clock = drive.clock,
            .texts = drive.texts,
            .coaching_state = drive.coaching_state,
            .spectator = spectator,
            .setup_findings = setup_findings,
            .safety_car = safety_car,
            .hooks = hooks,
            .current_line = [] { return std::nullopt; },
            .emit = [](EventName, const std::string&) {},
            .visible = [this] { return visible.get(); },
            .send = [this](const overlays::Overlay& overlay, EventName event,
                           const std::string& json) { sent.take(overlay, event, json); }});
        loop::Steps steps;
        steps.overlays = builder->step();
        return steps;
    }
    bool begin() {
        int published = 0;
        game.moment_at = [&](double at) { return ++published, game.drive.at(at); };
        if (!game.connect()) return false;
        // However long that took, the race goes on from the same moment, and the game tells of the other cars
        // with the same of its frames.
        constexpr int frames = 6;
        game.time = 5;
        do game.go_on(0);
        while (published % frames != 0);
        game.moment_at = [this](double at) { return game.drive.at(at); };
        cockpit.connect(std::move(*game.active));
        while (game.time < measured_from_s) go_on();
        sent = {};
        return true;
    }
    void go_on() {
        game.go_on(CoachedDrive::tick_s);
        cockpit.tick();
    }
};

// The processor's time of this thread, s
double worked() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}

// This very benchmark once more, with nothing counted but the loop's ticks
std::optional<double> instructions_of_all_ticks(const std::string& benchmark) {
    const char* profile = std::getenv("CALLGRIND_PROFILE");  // a file for callgrind_annotate
    const std::string command = fmt::format(
        "valgrind --tool=callgrind --instr-atstart=no --collect-atstart=no "
        "--callgrind-out-file='{}' '{}' --benchmark_filter={} 2>&1",
        profile ? profile : "/dev/null", std::filesystem::read_symlink("/proc/self/exe").string(), benchmark);
    const std::unique_ptr<FILE, decltype(&pclose)> output(popen(command.c_str(), "r"), pclose);
    std::array<char, 4096> line{};
    while (std::fgets(line.data(), line.size(), output.get())) {
        constexpr std::string_view mark = "Collected : ";
        const std::string_view text = line.data();
        if (const std::size_t at = text.find(mark); at != std::string_view::npos)
            return std::strtod(line.data() + at + mark.size(), nullptr);
    }
    return std::nullopt;
}

void drive(benchmark::State& state) {
    const LogCapture quiet;
    Race race(state.range(0) != 0);
    if (!race.begin()) return state.SkipWithError("no connection to the stand-in");
    double seconds = 0;
    std::uint64_t allocated = 0;
    race.cockpit.run_loop = [&](loop::TelemetryLoop& loop) {
        const double start = worked();
        const std::uint64_t before = allocations;
        CALLGRIND_TOGGLE_COLLECT;
        loop.tick();
        CALLGRIND_TOGGLE_COLLECT;
        allocated += allocations - before;
        seconds = worked() - start;
    };
    CALLGRIND_START_INSTRUMENTATION;
    for (auto _ : state) {
        race.go_on();
        state.SetIterationTime(seconds);
    }
    CALLGRIND_STOP_INSTRUMENTATION;
    state.counters["allocations"] = static_cast<double>(allocated) / measured_ticks;
    state.counters["bytes_sent"] = static_cast<double>(race.sent.bytes) / measured_ticks;
    state.SetLabel(fmt::format("checksum {:x} of {} messages", race.sent.checksum, race.sent.messages));
}

void whole_tick(benchmark::State& state) {
    drive(state);
    if (RUNNING_ON_VALGRIND) return;
    if (const auto instructions = instructions_of_all_ticks(fmt::format("all_windows:{}", state.range(0))))
        state.counters["instructions"] = *instructions / measured_ticks;
    else
        fmt::print("valgrind is not installed: no instructions are counted\n");
}
BENCHMARK(whole_tick)
    ->ArgName("all_windows")
    ->Arg(0)
    ->Arg(1)
    ->UseManualTime()
    ->Iterations(measured_ticks)
    ->Unit(benchmark::kMicrosecond);

}
