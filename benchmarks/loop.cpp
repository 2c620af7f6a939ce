#include "base/log.h"
#include "base/record/json.h"
#include "loop/telemetry_loop.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/game_detection.h"

#include <benchmark/benchmark.h>

using telemetry::TelemetryData;

namespace {

TelemetryData race_frame(int cars) {
    TelemetryData frame{.lap_number = 4, .speed = 180};
    frame.track = "Spa-Francorchamps";
    frame.car = "Porsche 992 GT3 R";
    frame.session.session_type = telemetry::session_type::race;
    frame.session.session_phase = telemetry::session_phase::running;
    frame.opponents.player_position = 12;
    frame.opponents.total_cars = cars;
    for (int i = 1; i < cars; ++i) {
        telemetry::OpponentData car{
            .id = i, .name = "Somebody With A Name", .lap_number = 4, .lap_distance = 0.3F};
        car.race_position = i;
        car.world_position = telemetry::Vec3{100, 20, 300};
        car.car_class = "GT3";
        car.team_name = "A Team Of Drivers";
        car.last_lap_time_ms = 138'000;
        frame.opponents.opponents.push_back(car);
    }
    return frame;
}

struct FastReader final : telemetry::TelemetryReader {
    TelemetryData frame = race_frame(60);
    tl::expected<void, telemetry::TelemetryError> connect() override { return {}; }
    tl::expected<TelemetryData, telemetry::TelemetryError> read_frame() override {
        frame.distance += 1;
        return frame;
    }
    void disconnect() override {}
    [[nodiscard]] std::string_view game_name() const override { return "Fast"; }
    [[nodiscard]] telemetry::FeatureFlags feature_flags() const override { return {}; }
};

// One tick with 60 cars and nothing behind the steps: what the loop itself takes of its 33 ms.
void one_tick(benchmark::State& state) {
    const LogCapture quiet;
    ManualClock clock;
    Profiler profiler(clock, 83'000);
    telemetry::GameConnection connection;
    connection.reader.lock()->emplace(
        telemetry::ActiveReader{.reader = std::make_unique<FastReader>(), .game = names::GameKind::ACC});
    Guarded<telemetry::PacketMonitor> monitor;
    Guarded<telemetry::LapPhaseTracker> lap_phase;
    const auto config = std::make_shared<const settings::Config>();
    const Texts texts(1);
    coaching::CoachingLog coaching_log;
    coaching::VoiceLink voice;
    const auto tips = make_channel<coaching::TipEvent>();
    Guarded<coaching::MessageQueue> queue(std::in_place, texts, coaching_log, voice, tips.first);
    BlockingPool pool;
    loop::TelemetryLoop loop({.clock = clock,
                              .profiler = profiler,
                              .connection = connection,
                              .packet_monitor = monitor,
                              .lap_phase = lap_phase,
                              .settings = [&] { return config; },
                              .change_settings = [](auto) {},
                              .emit = [](std::string_view, std::string) {},
                              .connector = loop::Connector(pool, {}),
                              .coach = loop::Coach({.queue = queue,
                                                    .texts = texts,
                                                    .log = coaching_log,
                                                    .speak = [](const coaching::SpokenLine&) {}}),
                              .steps = {},
                              .session = {},
                              .windows = {.hide_all = [] {},
                                          .restore = [] {},
                                          .layout_ready = [](bool) {},
                                          .show_layout = [](const std::string&) {},
                                          .end_positioning = [] {}}});
    for (auto _ : state) {
        loop.tick();
        clock.advance(std::chrono::milliseconds(33));
    }
}
BENCHMARK(one_tick)->Unit(benchmark::kMicrosecond);

void json_of_a_frame(benchmark::State& state) {
    const TelemetryData frame = race_frame(60);
    for (auto _ : state) benchmark::DoNotOptimize(to_json(frame));
}
BENCHMARK(json_of_a_frame)->Unit(benchmark::kMicrosecond);

void which_game_runs(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(telemetry::detect_game());
}
BENCHMARK(which_game_runs)->Unit(benchmark::kMicrosecond);

}
