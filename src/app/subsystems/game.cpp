#include "app/subsystems/game.h"

#include "base/log.h"
#include "settings/exchange.h"
#include "telemetry/lmu/rest/rest_side.h"

namespace app {

namespace {

constexpr std::uint64_t late_tick_us = 83'000;

// A game that runs already is there from the first tick. Otherwise the loop tries again and again.
void connect_selected_game(telemetry::GameConnection& connection, const settings::TelemetryConfig& config,
                           const Clock& clock) {
    const auto why_not = connection.last_error.lock();
    if (config.spectator_mode) {
        log_info("SPECTATOR MODE enabled - will use Broadcasting API only (no shared memory)");
        log_info("Deferring spectator mode connection to avoid blocking startup...");
        *why_not = "Spectator mode connection deferred - will connect when polling starts";
        return;
    }
    const auto game = names::game_id_from_str(config.selected_game).value_or(names::GameKind::ACC);
    auto reader = telemetry::create_telemetry_reader(game, connection.options(config), clock);
    if (reader) {
        log_info("Successfully connected to {}", reader->reader->game_name());
        *connection.reader.lock() = std::move(*reader);
    } else {
        *why_not = reader.error().text();
        log_info("Could not connect to {}: {}", names::game(game).display_name, **why_not);
    }
}

}

Game::Game(AppState& state, settings::SettingsStore& settings, Storage& storage)
    : game_switch{.connection = connection, .settings = settings}, profiler(state.clock, late_tick_us) {
    game_switch.connect = [&state](names::GameKind game, const telemetry::ReaderOptions& options) {
        return telemetry::create_telemetry_reader(game, options, state.clock);
    };
    game_switch.selected = [&settings, &storage] {
        const auto config = settings.get();
        storage.store->read.lock()->set_active_game(config->telemetry.selected_game);
    };
    connection.game_blocks = wine.blocks();
    connection.lmu_rest = std::make_shared<telemetry::lmu::RestSide>(
        telemetry::lmu::RestSide::Settings{.bias_points_file =
                                               state.folders.data / "lmu_brake_bias_points.json"},
        state.clock);
    connect_selected_game(connection, settings.get()->telemetry, state.clock);
    state.progress.reached("Telemetry reader initialized");
    packet_monitor.lock()->log_target();
    state.modules.offer(connection, game_switch, packet_monitor);
}

}
