// A league's worth of liveries, and the largest bundle that there can be.
#include "base/digest.h"
#include "base/record/json.h"
#include "base/texts.h"
#include "database/store_folder.h"
#include "liveries/community_sync.h"
#include "platform/zip.h"
#include "simulator/http_server.h"

#include <benchmark/benchmark.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <fstream>
#include <random>

namespace {

using simulator::HttpServer;

// A game, a store, and a service that offers the same bundle under so many names.
struct League {
    // The order of the members matters: the service needs the server's port, the collection needs
    // the store, texts and clock, and the sync needs the collection. The server reads the manifest
    // through this when a request comes, so the constructor can fill it after the server has
    // started, as long as nothing syncs before then.
    StoreFolder files;
    Guarded<database::Database> store{database::Database::open(files.files, files.program).value()};
    const Texts texts{1};
    std::string manifest;
    HttpServer server{
        0, [this](const std::string& path) -> HttpServer::Answer {
            // Only the driver's path gets the driver with one community; every other path gets the
            // manifest.
            const std::string driver =
                R"({"verified":true,"communities":[)" + to_json(liveries::Community()) + "]}";
            return {R"({"success":true,"data":)" + (path == "/cxl/driverinfo" ? driver : manifest) + "}"};
        }};
    const account::Service service{fmt::format("http://127.0.0.1:{}", server.port())};
    liveries::Collection collection{{files.path, store, store, texts, files.clock, [] { return "salt"; }}};
    liveries::CommunitySync sync{collection};

    League(int count, std::uint16_t bundle_port, const std::string& checksum) {
        std::filesystem::create_directories(
            files.path / ".steam/steam/steamapps/compatdata/805550/pfx/drive_c/users/steamuser");
        liveries::CommunityManifest offered;
        // The entries differ only in their identifier, livery-0 to livery-499 for a count of 500,
        // and share one address and checksum, so a single bundle serves them all.
        for (int i = 0; i < count; ++i)
            offered.liveries.push_back({.livery_uuid = fmt::format("livery-{}", i),
                                        .car_model = "bmw_m4_gt3",
                                        .bundle_url = fmt::format("http://127.0.0.1:{}/", bundle_port),
                                        .bundle_checksum = checksum});
        manifest = to_json(offered);
    }
    double install_all() { return sync.sync_all_communities({service, {}, texts}).value().total_new; }
};

// Built on the first call and then shared, so either benchmark can run first or alone. The statics
// depend on one another in the order given; the last exists only to install everything once.
League& league_of_500() {
    static const std::string bundle =
        platform::make_zip(
            std::vector<platform::ZipFile>{
                {"decals.json", "{}"}, {"decals.png", "x"}, {"decals_0.dds", "x"}, {"decals_1.dds", "x"}})
            .value();
    static HttpServer bundles{0, [](const std::string&) { return HttpServer::Answer{bundle}; }};
    static League league(500, bundles.port(), sha256_hex(bundle));
    [[maybe_unused]] static const double installed = league.install_all();
    return league;
}

// Reads the file word by word and takes the number after the label: "VmRSS: 51200 kB" gives 51.2.
// A label that is not found gives 0.
double megabytes(std::string_view what) {
    std::ifstream status("/proc/self/status");
    double kilobytes = 0;
    for (std::string word; status >> word;)
        if (word == what) status >> kilobytes;
    return kilobytes / 1e3;
}

// Its server runs in another process, so that only the program's own memory is counted.
void install_100_mib(benchmark::State& state) {
    // Fixed beforehand, since the child opens the server after the fork and has no means here of
    // telling the parent a port.
    constexpr std::uint16_t port = 47'311;
    // 104,757,600 bytes, which leaves 100,000 below 100 MiB for what the zip adds. Random bytes
    // hardly compress, so the bundle stays about as large.
    std::string noise((100 << 20) - 100'000, 0);
    std::ranges::generate(noise, [chance = std::mt19937()]() mutable { return static_cast<char>(chance()); });
    std::string bundle = platform::make_zip(std::vector<platform::ZipFile>{{"decals_0.dds", noise}}).value();
    const std::string checksum = sha256_hex(bundle);
    // Forked before the League starts its own server, since only the calling thread lives on in a
    // child. The child keeps its view of the bundle when the parent gives up its own below.
    const pid_t server = fork();
    if (server == 0) {
        const HttpServer bundles{port, [&](const std::string&) { return HttpServer::Answer{bundle}; }};
        pause();
    }
    // Swapping with an empty string gives the memory back, where clear() would usually keep the
    // capacity; otherwise some 200 MB would already be in the starting figure.
    for (std::string* large : {&noise, &bundle}) std::string().swap(*large);
    League league(1, port, checksum);
    std::ofstream("/proc/self/clear_refs") << 5;  // the peak begins anew
    const double before = megabytes("VmRSS:");
    for (auto _ : state) state.counters["installed"] = league.install_all();
    state.counters["more_MB_at_peak"] = megabytes("VmHWM:") - before;
    // The child sits in pause, so it has to be killed; waitpid then clears away its process entry.
    kill(server, SIGKILL);
    waitpid(server, nullptr, 0);
}
BENCHMARK(install_100_mib)->Iterations(1)->Unit(benchmark::kMillisecond);

void scan_500_liveries(benchmark::State& state) {
    League& league = league_of_500();
    for (auto _ : state)
        state.counters["found"] = static_cast<double>(league.collection.scan_acc_liveries()->valid_count);
}
BENCHMARK(scan_500_liveries)->Iterations(5)->Unit(benchmark::kMillisecond);

void sync_500_that_are_up_to_date(benchmark::State& state) {
    // Fetched before the loop, so the first installation is not timed and each pass meets liveries
    // that are already there.
    League& league = league_of_500();
    for (auto _ : state) state.counters["installed"] = league.install_all();
}
BENCHMARK(sync_500_that_are_up_to_date)->Iterations(5)->Unit(benchmark::kMillisecond);

}
