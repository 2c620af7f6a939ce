/*
 * Connects to a game, hands out the latest frame and tells which games run. A switch goes from
 * switch_game to replace_reader, which saves the choice, closes the old reader, opens the new one
 * and puts it in the shared slot. The replacing lock is held throughout, while the slot itself is
 * locked only for short steps. Reading a frame does not touch the slot: it works on a copy of the
 * last frame and fills in figures from the coaching state and the overlays.
 */
#include "commands/game_connection.h"

#include "base/log.h"
#include "base/threads.h"
#include "commands/all.h"
#include "database/driving/session_history.h"
#include "database/open_at_start.h"
#include "driving/analyses/strategy/reach.h"
#include "driving/coaching_state.h"
#include "overlays/builder.h"
#include "settings/overlay_layouts.h"
#include "telemetry/frame/class_that_counts.h"
#include "telemetry/game_detection.h"

#include <algorithm>

namespace commands {

using telemetry::TelemetryData;

namespace {

struct ConnectToGame {
    std::string game_id;
};
constexpr auto description(Of<ConnectToGame>) {
    return record("ConnectToGame", field<&ConnectToGame::game_id>("gameId"));
}

struct FrameChoice {
    // Empty counts as no: the other cars are left out only on an explicit true.
    std::optional<bool> without_cars;  // the other cars are nine tenths of a frame
};
constexpr auto description(Of<FrameChoice>) {
    return record("FrameChoice", field<&FrameChoice::without_cars>("withoutCars"));
}

// Stores the chosen game and its overlay layout. Choosing the same game again does nothing, not
// even the selected call. A failed save is only logged, and the connection goes on.
void select_game(const GameSwitch& parts, std::string_view id) {
    const std::string before = parts.settings.get()->telemetry.selected_game;
    if (before == id) return;
    log_info("Saving game selection to config: {} -> {}", before, id);
    // The layout is switched before selected_game is overwritten, so both layout calls still find
    // the old game in the configuration.
    const auto saved = parts.settings.change([&](settings::Config& config) {
        settings::switch_overlay_layout(config, settings::layout_key_for(config, id));
        config.telemetry.selected_game = id;
    });
    if (saved)
        log_info("Game selection saved to config file");
    else
        log_info("Failed to save game selection to config file: {}", saved.error().text);
    parts.selected();
}

// Leaves the slot empty, and does nothing if it already was. It works on the bare slot, so the
// caller must hold its lock.
void disconnect(std::optional<telemetry::ActiveReader>& slot) {
    if (!slot) return;
    log_info("Disconnecting from {} before reconnecting...", slot->reader->game_name());
    slot->reader->disconnect();
    slot.reset();
}

// The order matters: the choice is saved first so that the options are made from the new settings,
// and the old reader is closed before the new one opens. If connecting fails, the slot stays empty
// and the new game stays selected.
Result<> replace_reader(const GameSwitch& parts, const names::Game& game) {
    select_game(parts, game.id);
    // The lock lasts for this statement only, so the slot is free for others while the new
    // connection is being made.
    disconnect(*parts.connection.reader.lock());
    parts.connection.last_frame.set(telemetry::LastFrame{});  // the old game's
    const telemetry::ReaderOptions options = parts.connection.options(parts.settings.get()->telemetry);
    log_info("Connecting to {} (spectator_mode: {}, port: {})", game.id, options.spectator_mode,
             options.acc_broadcasting_port);
    auto reader = parts.connect(game.kind, options);
    // Noted for success too: an empty value replaces the error kind of an earlier attempt.
    parts.connection.note_attempt(reader ? std::nullopt : std::optional(reader.error().kind));
    if (!reader) return fail("Failed to connect to {}: {}", game.id, reader.error().text());
    parts.connection.reader.with([&](auto& slot) { slot = std::move(*reader); });
    log_info("Successfully connected to {}", game.id);
    return {};
}

// The frame that the loop has read last. Asking for it costs the loop nothing.
std::optional<TelemetryData> latest_frame(const FrameChoice& choice,
                                          const telemetry::GameConnection& connection,
                                          const driving::CoachingState& coaching_state,
                                          const overlays::Builder& overlays, const Clock& clock) {
    const auto last = connection.last_frame.get();
    // Older than one second counts as no frame; exactly one second still passes.
    if (!last->frame || clock.now() - last->at > std::chrono::seconds(1)) return std::nullopt;
    // A copy, because the changes below are meant for this answer only and the stored frame is
    // shared.
    TelemetryData frame = *last->frame;
    frame.timestamp = last->session_seconds;
    // As the overlays and the engineer tell it
    frame.delta_to_best_ms = overlays.delta_ms().value_or(0);
    // Null when the game does not tell its fuel; the reach is then asked for without litres, and
    // no reach is shown as 0 laps.
    const float* fuel = frame.fuel.if_told();
    const auto litres = fuel ? std::optional(*fuel) : std::nullopt;
    const auto reach = driving::shown_reach(*coaching_state.fuel.get(), litres, frame);
    frame.fuel_estimated_laps = reach ? reach->laps : 0;
    // Must come before the cars are cleared below, since the class is worked out from them;
    // afterwards the position would be judged on an empty field.
    if (telemetry::class_that_counts(frame.opponents).empty()) frame.opponents.player_class_position.reset();
    if (choice.without_cars == true) frame.opponents.opponents.clear();
    return frame;
}

// Whether the chosen game runs and is not heard, since its telemetry is still switched off in its menus
Result<bool> is_telemetry_off(const GameSwitch& parts, database::Store& store) {
    const auto game = names::game_id_from_str(parts.settings.get()->telemetry.selected_game);
    // An unknown selection or a connected reader settles it as false, before the database and the
    // running games are looked at.
    if (!game || parts.connection.reader.lock()->has_value()) return false;
    const std::vector<std::string> driven = TRY(store.read.with(database::get_user_games));
    // Whether the driver has used this game before is part of the judgement, so the history is
    // read first; if that fails, its error is the answer.
    const bool was_driven = std::ranges::find(driven, names::game(*game).id) != driven.end();
    const platform::BlockSource blocks = parts.connection.options({}).block_source();
    return telemetry::is_telemetry_off(*game, telemetry::look_for_games(blocks), was_driven);
}

// Whether another program receives what the chosen game sends
bool is_telemetry_port_taken(const telemetry::GameConnection& connection) { return connection.is_port_taken; }

// More than one, when the last game was left open
std::vector<std::string> get_running_games(const telemetry::GameConnection& connection) {
    std::vector<std::string> ids;
    for (const names::GameKind game :
         telemetry::running_games(telemetry::look_for_games(connection.options({}).block_source())))
        ids.emplace_back(names::game(game).id);
    return ids;
}

// Of several running games, the first in the order of get_running_games is taken; none gives an
// empty answer.
std::optional<std::string> detect_running_game(const telemetry::GameConnection& connection) {
    const auto running = get_running_games(connection);
    return running.empty() ? std::nullopt : std::optional(running.front());
}

}

// Both the connect command and the reload of ACC broadcasting come through here. An unknown id is
// refused before the lock is taken, so it disturbs no running connection.
Result<> switch_game(const GameSwitch& parts, std::string_view id) {
    log_info("Manual game selection: {}", id);
    const auto game = names::game_id_from_str(id);
    if (!game) return fail("Unknown game type: {}", id);
    // Held until the function returns, so two switches cannot interleave either.
    const auto replacing = parts.connection.replacing.lock();  // the loop does not try meanwhile
    Result<> done;
    // There are two ways to fail: an error that replace_reader returns ends up in done, while an
    // exception comes back as text in thrown and takes precedence.
    const auto thrown = contain("game-connect", [&] { done = replace_reader(parts, names::game(*game)); });
    return thrown ? fail("Game connect task failed: {}", *thrown) : done;
}

// Applies a new port or password by connecting to ACC again. Without an ACC connection this is a
// success with nothing to do, as the options are read afresh at each connection.
Result<> reload_acc_broadcasting(const GameSwitch& parts) {
    log_info("Reloading ACC broadcasting with new configuration (port/password)");
    // Only the yes or no leaves the lock, which is free again before switch_game locks the same
    // slot.
    const bool connected = parts.connection.reader.with(
        [](const auto& slot) { return slot && slot->game == names::GameKind::ACC; });
    if (!connected) {
        log_info("Not connected to ACC - new configuration will be used on next connection");
        return {};
    }
    log_info("ACC is connected - reconnecting with new broadcasting configuration");
    return switch_game(parts, names::game(names::GameKind::ACC).id);
}

// Commands that connect or search for running games go to the pool; the two under In::order only
// read what is already at hand.
void add_game_connection(Commands& commands) {
    commands.add<ConnectToGame>(In::pool, "connect_to_game",
                                [](const ConnectToGame& given, const GameSwitch& parts) {
                                    return switch_game(parts, given.game_id);
                                });
    commands.add(In::pool, "reload_acc_broadcasting", reload_acc_broadcasting);
    commands.add<FrameChoice>(In::order, "get_telemetry", latest_frame);
    commands.add(In::pool, "detect_running_game", detect_running_game);
    commands.add(In::pool, "get_running_games", get_running_games);
    commands.add(In::pool, "is_telemetry_off", is_telemetry_off);
    commands.add(In::order, "is_telemetry_port_taken", is_telemetry_port_taken);
}

}
