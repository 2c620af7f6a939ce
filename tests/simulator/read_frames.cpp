// Connects to a simulator as the program does and prints every frame as a line of JSON, and the log on
// standard error:
//     read-frames --game acc [--frames 100] [--spectator yes] [--folder /dev/shm --port 9000 --password x]
#include "arguments.h"
#include "base/log.h"
#include "base/record/json.h"
#include "telemetry/lmu/rest/rest_side.h"
#include "telemetry/reader/active_reader.h"

#include <unistd.h>

#include <thread>

using namespace std::chrono_literals;

int main(int count, char** words) {
    simulator::Arguments arguments({words, static_cast<std::size_t>(count)});
    const std::string id = arguments.text("--game", "acc");
    auto frames = arguments.number("--frames", std::numeric_limits<std::int64_t>::max());
    telemetry::ReaderOptions options;
    options.spectator_mode = arguments.text("--spectator", "no") == "yes";
    options.shared_memory_folder = arguments.text("--folder", options.shared_memory_folder);
    options.acc_broadcasting_port = arguments.number("--port", options.acc_broadcasting_port);
    options.acc_broadcasting_password = arguments.text("--password", "");
    start_log(arguments.text("--log", "/dev/null"));
    arguments.done();
    const auto game = names::game_id_from_str(id);
    if (!game) simulator::Arguments::refuse(id);

    // A pipe takes a frame in pieces, and a line of the log would get between them.
    std::FILE* const output = fdopen(dup(fileno(stdout)), "w");
    dup2(fileno(stderr), fileno(stdout));
    const SystemClock clock;
    options.lmu_rest =
        std::make_shared<telemetry::lmu::RestSide>(telemetry::lmu::RestSide::Settings{}, clock);
    while (frames > 0) {
        auto active = telemetry::create_telemetry_reader(*game, options, clock);
        if (!active) {
            log_info("{}", active.error().text());
            std::this_thread::sleep_for(1s);
            continue;
        }
        for (Instant last = clock.now(); frames > 0 && clock.now() - last < 5s;
             std::this_thread::sleep_for(33ms)) {
            const auto frame = telemetry_read_frame(*active, clock.now());
            if (!frame) continue;
            std::fprintf(output, "%s\n", to_json(*frame).c_str());
            std::fflush(output);
            last = clock.now();
            --frames;
        }
        active->reader->disconnect();
    }
}
