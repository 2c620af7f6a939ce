// What windows cost: an event to many of them, and a page's question there and back.
#include "shell/shell.h"

#include "base/record/json.h"

#include <benchmark/benchmark.h>

namespace packed {
extern const shell::AssetSet shell_pages;
}

namespace {

struct Measured {
    double seconds = 0;
};
// Tells from_json which field to read from a page's "measured" call.
constexpr auto description(Of<Measured>) { return record("Measured", field<&Measured::seconds>()); }

// Windows whose pages answer every "tick".
class Windows {
public:
    // Only ever adds windows: a request for fewer than are open leaves the rest in place, and they
    // go on answering. The labels count up from "0".
    static Windows& open(std::int64_t wanted) {
        static Windows& only = *new Windows;  // a process has one shell
        while (only.count_ < wanted) {
            only.shell
                .open({.label = std::to_string(only.count_++),
                       .page = "/benchmark",
                       .kind = shell::WindowSettings::Kind::overlay,
                       .size = {200, 200}})
                .show();
            // Waits for one call of the new page before the next window opens, so no event is sent
            // to a page that hasn't reported yet.
            only.wait_for(1);
        }
        return only;
    }

    // Runs the shell's loop on this thread until answer() has counted down to zero and stopped it.
    void wait_for(std::int64_t answers) {
        missing_ = answers;
        shell.run();
    }

    shell::Shell shell;
    double seconds = 0;  // as a page measured them

private:
    Windows() {
        const auto started = shell.start({.name = "Benchmark",
                                          .identifier = "benchmark.shell",
                                          .pages = &packed::shell_pages,
                                          .call = [this](const shell::PageCall& call) { answer(call); },
                                          .may_call = [](auto, auto) { return true; }});
        if (!started) throw std::runtime_error(started.error().text);
    }
    void answer(const shell::PageCall& call) {
        call.succeed("null");
        // Stored before the count can stop the loop, so the caller finds the value once wait_for
        // returns. A "nothing" call gets its reply but isn't counted, so a page can ask many of
        // them within one wait.
        if (call.command == "measured") seconds = from_json<Measured>(call.arguments)->seconds;
        if (call.command != "nothing" && --missing_ == 0) shell.stop();
    }

    std::int64_t count_ = 0, missing_ = 0;
};

// Time: until the last page has answered. CPU: what the program's own window thread spends.
void event_to_windows(benchmark::State& state) {
    Windows& windows = Windows::open(state.range(1));
    const std::string payload = json_quoted(std::string(static_cast<std::size_t>(state.range(0)), 'x'));
    for (auto _ : state) {
        windows.shell.emit({"tick"}, payload);
        windows.wait_for(state.range(1));
    }
}
// Separate products keep the window counts rising, which matters because windows are never closed.
BENCHMARK(event_to_windows)
    ->ArgNames({"bytes", "windows"})
    ->ArgsProduct({{2'000, 20'000}, {1}})
    ->ArgsProduct({{2'000, 20'000}, {10}})
    ->ArgsProduct({{2'000, 20'000}, {29}})
    ->Unit(benchmark::kMillisecond);

void question_there_and_back(benchmark::State& state) {
    constexpr int times = 200;
    Windows& windows = Windows::open(1);
    for (auto _ : state) {
        // Addressed to "0", the label of the first window, since up to 29 may be open by now.
        windows.shell.emit({"ask"}, std::to_string(times), "0");
        windows.wait_for(1);
        // The page times all 200 questions together: 0.1 s would give 0.5 ms for each.
        state.SetIterationTime(windows.seconds / times);
    }
}
BENCHMARK(question_there_and_back)->UseManualTime()->Unit(benchmark::kMillisecond);

}
