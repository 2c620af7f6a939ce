/*
 * Measures what one tick of sending costs the thread that sends, with a number of connected
 * clients of which some never read. The same frame, a race of 60 cars with 100 events, is sent in
 * each iteration, and its feeds go out as JSON text made beforehand. The sender's processor time
 * is the reported time; the server thread's time and the growth of the heap are read before and
 * after the loop and become counters. Clients that read are drained after each tick, outside the
 * measured part.
 */
#include "broadcast/studio.h"
#include "simulator/frames.h"
#include "simulator/tcp_client.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <filesystem>
#include <fstream>
#include <list>

namespace {

using telemetry::TelemetryData;

TelemetryData race_of_60() {
    const simulator::Drive drive({.cars = 60});
    TelemetryData frame = simulator::frame_of(drive.at(300));
    for (int event = 0; event < 100; ++event)
        frame.broadcast_events.push_back({telemetry::BroadcastEventType::Overtake, "Marco Bellini P12→P11",
                                          1000 * event, event % 60, "Marco Bellini", "Lena Hartmann",
                                          "P12→P11"});
    return frame;
}

// Processor time, in ms
double time_of_thread(std::string_view name) {
    // The first number in schedstat is the time that the thread has spent on a processor, in
    // nanoseconds. The first thread of that name is taken, and without one the answer is 0.
    for (const auto& task : std::filesystem::directory_iterator("/proc/self/task")) {
        std::string comm;
        double ns = 0;
        std::ifstream(task.path() / "comm") >> comm;
        if (comm == name && std::ifstream(task.path() / "schedstat") >> ns) return ns / 1e6;
    }
    return 0;
}

// Large blocks are mapped apart from the heap and counted in hblkhd, so uordblks alone would miss
// them.
double megabytes_in_use() { return static_cast<double>(mallinfo2().uordblks + mallinfo2().hblkhd) / 1e6; }

// The time is the loop's own share of a tick. Arguments: the clients, and how many of them do not read.
void one_tick(benchmark::State& state) {
    broadcast::Studio studio;
    studio.server.start_overlay_server();
    // The stalled ones are filled first: {30, 5} gives 5 stalled clients and 25 readers.
    std::list<simulator::TcpClient> readers, stalled;
    for (int client = 0; client < state.range(0); ++client)
        (client < state.range(1) ? stalled : readers).emplace_back(studio.port()).join_stream();

    const auto frame = std::make_shared<const TelemetryData>(race_of_60());
    const std::string feeds = to_json(*frame);  // all feeds of such a race are about as long
    // A WebSocket header from a server has 2 bytes, and 2 more for a length of 16 bits or 8 more
    // for one of 64 bits: 4 or 10.
    const std::size_t framing = feeds.size() > 65'500 ? 10 : 4;
    const std::size_t bytes =
        2 * (broadcast::build_telemetry_ws_message(names::GameKind::ACC, *frame).size() + framing) + 3;
    const double memory_before = megabytes_in_use(), time_before = time_of_thread("stream-server");
    for (auto _ : state) {
        // send_feeds takes the text away, so each tick needs a copy, made before the clock is
        // read.
        std::string made = feeds;
        timespec from{}, to{};
        // This clock stands still while other threads work, so the server's share is not in it.
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &from);
        studio.server.send_frame(names::GameKind::ACC, frame);
        studio.server.send_feeds(std::move(made));
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &to);
        state.SetIterationTime(static_cast<double>(to.tv_sec - from.tv_sec)
                               + static_cast<double>(to.tv_nsec - from.tv_nsec) / 1e9);
        for (const auto& reader : readers)
            if (!reader.skip(bytes)) return state.SkipWithError("a client missed a message");
    }
    state.counters["server_ms"] =
        (time_of_thread("stream-server") - time_before) / static_cast<double>(state.iterations());
    state.counters["message_KB"] = static_cast<double>(feeds.size()) / 1000;
    state.counters["grown_MB"] = megabytes_in_use() - memory_before;
}
BENCHMARK(one_tick)
    ->Args({1, 0})
    ->Args({10, 0})
    ->Args({30, 0})
    ->Args({30, 5})
    ->Iterations(1000)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

}
