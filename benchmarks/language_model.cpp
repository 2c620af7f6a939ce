// With the stand-in model, unless BENCHMARK_MODEL names a real one: only that says how fast answers are.
#include "ai_coach/answers/prompts.h"
#include "ai_coach/language_model/manager.h"
#include "ai_coach/models/download.h"
#include "ai_coach/models/extract_zip.h"
#include "base/log.h"
#include "base/random.h"
#include "base/threads.h"
#include "platform/folders.h"
#include "platform/replace_file.h"
#include "platform/zip.h"
#include "simulator/http_server.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <algorithm>
#include <cstdlib>

namespace {

using namespace ai_coach;
using namespace std::chrono_literals;
namespace fs = std::filesystem;

// Turns a failed step into an exception, so that a benchmark does not go on to time work that
// never happened.
void must(const Result<>& done) {
    if (!done) throw std::runtime_error(done.error().text);
}

// Owns a folder with a random suffix, so runs side by side do not share files. Copying is deleted
// because the copy's destructor would remove the folder under the original. The benchmarks declare
// it first, so it outlives the models and servers that use it.
struct Scratch {
    const LogCapture quiet;
    const fs::path folder = fs::temp_directory_path() / ("models-" + random_hex(4));

    Scratch() { fs::create_directories(folder); }
    Scratch(const Scratch&) = delete;
    Scratch& operator=(const Scratch&) = delete;
    ~Scratch() { fs::remove_all(folder); }

    // Any value of the variable wins, even an empty one. Otherwise a program beside the benchmark
    // writes the model into the folder; the quotes keep paths with spaces whole for the shell. If
    // that program does not exit with 0, the path returned is empty.
    [[nodiscard]] fs::path model() const {
        if (const char* real = std::getenv("BENCHMARK_MODEL")) return real;
        const fs::path writer = platform::program_file().parent_path() / "stand-in-model",
                       file = folder / "stand-in.gguf";
        return std::system(
                   fmt::format("'{}' '{}' ' Push now' endless", writer.string(), file.string()).c_str())
                       == 0
                   ? file
                   : "";
    }
};

// Fills many sections of the summary, one line serving for them all, to get a long prompt. Only
// last_lap can differ between calls, so two prompts with the same lap are alike.
std::string full_prompt(float last_lap = 138.482F) {
    const std::string section = "- Turn 5: braking 12 m early, 4 km/h slow at the apex, 0.18 s lost";
    const SessionSummary session{.last_lap = last_lap,
                                 .personal_best = 138,
                                 .sectors = std::array<SessionSummary::Sector, 3>{},
                                 .fuel = SessionSummary::Fuel{},
                                 .tyres = SessionSummary::Tyres{},
                                 .technique = section,
                                 .top_corners = section,
                                 .recent_coaching = std::vector(5, section)};
    return build_session_summary_prompt(session, "de").value();
}

void build_and_tokenise_the_prompt(benchmark::State& state) {
    const Scratch scratch;
    const auto model = platform::load_llama_model(scratch.model(), false).value();
    // Building the text is timed along with splitting it into tokens; loading the model is not.
    for (auto _ : state)
        state.counters["tokens"] = static_cast<double>(model->tokenize(full_prompt(), false).size());
}
BENCHMARK(build_and_tokenise_the_prompt)->Unit(benchmark::kMillisecond);

// The full prompt without a reply, and a reply to a short one.
void generate(benchmark::State& state, const std::string& system_prompt, std::size_t reply) {
    const Scratch scratch;
    const fs::path file = scratch.model();
    // Loads the model once just to count the prompt's tokens, in a temporary that is gone before
    // the manager loads its own. The sum is what one iteration is credited with: the whole reply
    // length plus the system prompt, without the question or the run number.
    const std::size_t tokens =
        reply + platform::load_llama_model(file, false).value()->tokenize(system_prompt, false).size();
    ModelManager manager;
    must(manager.load({.file = file, .force_cpu = true}));
    int run = 0;  // at the beginning of the prompt, which is read anew then
    for (auto _ : state)
        manager.generate({"Tell me all about braking.", reply, fmt::format("{} {}", ++run, system_prompt)})
            .value();
    state.SetItemsProcessed(state.iterations() * static_cast<std::int64_t>(tokens));
}
// A reply length of 0 leaves the reading of the prompt as the work. CPU time is taken for the
// whole process, so threads that compute for the model count too, while the rate of items follows
// real time.
BENCHMARK_CAPTURE(generate, prompt, full_prompt(), 0)
    ->UseRealTime()
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);
// The system prompt is empty but for the run number, so nearly all the work is the 120 tokens of
// the reply.
BENCHMARK_CAPTURE(generate, reply, "", 120)
    ->UseRealTime()
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);

// A lap later, in the same session
void second_question(benchmark::State& state) {
    const Scratch scratch;
    ModelManager manager;
    must(manager.load({.file = scratch.model(), .force_cpu = true}));
    float last_lap = 138;
    // Each call adds 0.1 to the lap: 138.1 in the untimed call, 138.2 in the first timed one. The
    // prompt therefore stays the same up to the place where the lap stands, unlike in generate,
    // where it differs from its first characters.
    const auto ask = [&] { manager.generate({"Why am I slow?", 40, full_prompt(last_lap += 0.1F)}).value(); };
    // Not timed, so that every measured question follows one that the manager has already
    // answered.
    ask();
    for (auto _ : state) ask();
}
BENCHMARK(second_question)->UseRealTime()->Unit(benchmark::kMillisecond);

// How late a thread that keeps the loop's time wakes up, without and with replies being made.
void tick_beside_replies(benchmark::State& state) {
    const Scratch scratch;
    ModelManager manager;
    must(manager.load({.file = scratch.model(), .force_cpu = true}));
    // With the argument 0 the thread ends at once. With 1 it looks for a stop only between
    // replies, so leaving the benchmark waits for the reply in progress. It is declared after the
    // manager, and so is joined before the manager is destroyed.
    const std::jthread replies = start_thread("replies", [&](const std::stop_token& stop) {
        while (state.range(0) && !stop.stop_requested())
            manager.generate({"Why?", 120, full_prompt()}).value();
    });
    std::vector<double> late;
    for (auto _ : state) {
        // Counted anew from the present on every pass, so one late waking does not add to the
        // next.
        const Instant due = std::chrono::steady_clock::now() + 33ms;
        std::this_thread::sleep_until(due);
        late.push_back(seconds_between(due, std::chrono::steady_clock::now()) * 1e6);
    }
    // The percentiles are read by position: with the 100 iterations set below, places 50 and 95 of
    // the sorted values. An empty list would have no such places, so at least one iteration is
    // needed.
    std::ranges::sort(late);
    state.counters["late_median_us"] = late[late.size() / 2];
    state.counters["late_p95_us"] = late[late.size() * 95 / 100];
}
BENCHMARK(tick_beside_replies)->Arg(0)->Arg(1)->Iterations(100)->Unit(benchmark::kMillisecond);

// 32 MiB, or 33,554,432 bytes.
constexpr std::int64_t file_size = 32 << 20;

void download_from_this_machine(benchmark::State& state) {
    const Scratch scratch;
    const std::string content(file_size, 'x');
    const simulator::HttpServer server(
        0, [&](const std::string&) { return simulator::HttpServer::Answer{content}; });
    // The limit equals the size exactly, so the largest permitted file is what gets downloaded.
    // Every iteration writes to the same path, which is why replacing is asked for.
    const Download download{.url = fmt::format("http://127.0.0.1:{}/model", server.port()),
                            .most_bytes = file_size,
                            .digest_kind = Digest::Kind::sha256,
                            .digest = sha256_hex(content),
                            .replaces = true};
    // Sums the bytes in use inside the arena and those in blocks mapped separately; glibc usually
    // maps large buffers, which the first figure alone would miss.
    const auto heap = [] { return static_cast<double>(mallinfo2().uordblks + mallinfo2().hblkhd); };
    double at_first_byte = 0, grown = 0;  // the server, in this process, holds its whole answer by then
    for (auto _ : state) {
        must(download_model(download, scratch.folder / "model", [&](std::uint64_t received, std::uint64_t) {
            // The baseline is taken again while no more than 16 KiB have arrived, in each
            // iteration; grown keeps the largest rise over all of them.
            if (received <= 16'384) at_first_byte = heap();
            grown = std::max(grown, heap() - at_first_byte);
        }));
    }
    state.counters["peak_growth_kb"] = grown / 1024;
    state.SetBytesProcessed(state.iterations() * file_size);
}
BENCHMARK(download_from_this_machine)->Unit(benchmark::kMillisecond);

void unpack(benchmark::State& state) {
    const Scratch scratch;
    // Half of file_size, as each random byte is counted on to give two hex digits. Such digits
    // shrink to about half at best, so the unpacking has real work, which a run of one letter
    // would not give.
    const std::string content = random_hex(file_size / 2);
    must(platform::replace_file(scratch.folder / "model.zip",
                                *platform::make_zip(std::array{platform::ZipFile{"model", content}})));
    for (auto _ : state) must(extract_zip(scratch.folder / "model.zip", scratch.folder));
    state.SetBytesProcessed(state.iterations() * file_size);
}
BENCHMARK(unpack)->Unit(benchmark::kMillisecond);

void hash(benchmark::State& state, Digest::Kind kind) {
    const Scratch scratch;
    must(platform::replace_file(scratch.folder / "model", std::string(file_size, 'x')));
    // The time includes reading the file as well as hashing it. DoNotOptimize keeps the otherwise
    // unused digest from being dropped.
    for (auto _ : state) benchmark::DoNotOptimize(file_digest(scratch.folder / "model", kind));
    state.SetBytesProcessed(state.iterations() * file_size);
}
BENCHMARK_CAPTURE(hash, sha256, Digest::Kind::sha256)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(hash, md5, Digest::Kind::md5)->Unit(benchmark::kMillisecond);

}
