/*
 * Owns the connection to the game and keeps it on the game that is really driven. The constructor
 * prepares the connection, tries the selected game once, and leaves further attempts to the loop.
 * After the windows are there, a thread looks at the running programs every three seconds and
 * switches when StartedGame names another game. That thread also takes over ACC's broadcast port
 * and password when ACC appears. Cars reported by LMU's REST side are noted in the database, and a
 * flag tells the driving step when this has found laps.
 */
#include "app/subsystems/game.h"

#include "base/log.h"
#include "commands/acc_broadcasting.h"
#include "database/driving/car_models.h"
#include "loop/events.h"
#include "platform/processes.h"
#include "settings/exchange.h"
#include "telemetry/forza/track_ordinals.h"
#include "telemetry/game_detection.h"
#include "telemetry/lmu/rest/rest_side.h"
#include "telemetry/started_game.h"

#include <algorithm>
#include <tuple>
#include <utility>

namespace app {

namespace {

constexpr std::uint64_t late_tick_us = 83'000;

names::GameKind selected_game(const settings::TelemetryConfig& config) {
    // An id that is not known counts as ACC.
    return names::game_id_from_str(config.selected_game).value_or(names::GameKind::ACC);
}

// A game that runs already is there from the first tick. Otherwise the loop tries again and again.
void connect_selected_game(telemetry::GameConnection& connection, const settings::TelemetryConfig& config,
                           const Clock& clock) {
    // Nothing is opened here for a spectator, so the reader stays empty until the loop connects.
    if (config.spectator_mode) {
        log_info("SPECTATOR MODE enabled - will use Broadcasting API only (no shared memory)");
        log_info("Deferring spectator mode connection to avoid blocking startup...");
        return;
    }
    const names::GameKind game = selected_game(config);
    auto reader = telemetry::create_telemetry_reader(game, connection.options(config), clock);
    if (reader) {
        log_info("Successfully connected to {}", reader->reader->game_name());
        *connection.reader.lock() = std::move(*reader);
    } else {
        log_info("Could not connect to {}: {}", names::game(game).display_name, reader.error().text());
    }
}

// The game reads that file when it starts, and then refuses who has another port or password.
void take_over_acc_broadcasting(const commands::GameSwitch& parts) {
    // A copy, taken before the sync may change the settings, so that old and new values can be
    // compared below.
    const auto before = parts.settings.get()->telemetry;
    const auto synced = commands::sync_acc_broadcasting(false, parts.settings);
    if (!synced) return log_info("The settings of ACC's broadcast were not found: {}", synced.error().text);
    const auto now = parts.settings.get()->telemetry;
    if (std::tie(before.acc_broadcasting_port, before.acc_broadcasting_password)
        == std::tie(now.acc_broadcasting_port, now.acc_broadcasting_password))
        return;
    log_info("Port and password of ACC's broadcast taken from {}", synced->file);
    if (const auto done = reload_acc_broadcasting(parts); !done) log_info("{}", done.error().text);
}

// Strictly above 5: a frame at exactly 5 does not count as driven.
bool is_driven(const telemetry::TelemetryData& frame) { return frame.speed > 5 && frame.may_be_driven(); }

// Looks into a game that is not the chosen one, for as long as its first frames may take.
bool is_other_driven(const commands::GameSwitch& parts, names::GameKind game, const Clock& clock,
                     const std::stop_token& stop) {
    constexpr std::chrono::milliseconds between_frames{33}, limit{2000};
    telemetry::ReaderOptions options = parts.connection.options(parts.settings.get()->telemetry);
    if (options.spectator_mode) return false;  // who watches drives nowhere
    // The look into another game goes without the REST side, which belongs to the real connection.
    options.lmu_rest = {};
    auto other = parts.connect(game, options);
    if (!other) return false;
    bool is_moving = false;
    // Reads about every 33 ms for at most two seconds, some 60 frames, and ends at the first one
    // that is driven. A game that stands in its menus therefore costs the full two seconds.
    for (const Instant end = clock.now() + limit; !is_moving && clock.now() < end;) {
        const auto frame = telemetry::telemetry_read_frame(*other, clock.now());
        is_moving = frame && is_driven(*frame);
        // A stop leaves the loop but not the function, so the reader is still disconnected below.
        if (!sleep_unless_stopped(stop, between_frames)) break;
    }
    other->reader->disconnect();
    return is_moving;
}

// A game in full screen hides our window with its button for another game.
void follow_started_games(const commands::GameSwitch& parts, const Clock& clock,
                          const std::stop_token& stop) {
    constexpr std::chrono::seconds between_looks{3}, between_frames{2};
    telemetry::StartedGame started;
    KnownFailures known;
    bool acc_runs = false;
    const auto look = [&] {
        const auto open = telemetry::open_games(platform::programs_of_this_account());
        // True only on the look where ACC turns up. Since acc_runs starts as false, an ACC that
        // was already running counts as new on the first look, and one that is closed and started
        // again counts once more.
        const bool acc_ran = std::exchange(acc_runs, std::ranges::count(open, names::GameKind::ACC) > 0);
        if (acc_runs && !acc_ran) take_over_acc_broadcasting(parts);
        const auto last = parts.connection.last_frame.get();
        const Instant now = clock.now();
        const names::GameKind chosen = selected_game(parts.settings.get()->telemetry);
        // A frame from 1.5 seconds ago still means the chosen game is heard; one from two seconds
        // ago does not. It also guards the frame that is dereferenced for is_driven below.
        const bool is_heard = last->frame && now - last->at < between_frames;
        const auto game = started.step(
            {.open = open,
             .chosen = chosen,
             .is_heard = is_heard,
             .is_driven = is_heard && is_driven(*last->frame),
             .is_other_driven =
                 [&](names::GameKind other) { return is_other_driven(parts, other, clock, stop); }},
            now);
        // The step may have spent seconds looking into another game. If the driver chose a game by
        // hand meanwhile, that choice stands and the result is dropped.
        const bool is_chosen_anew = selected_game(parts.settings.get()->telemetry) != chosen;  // by hand
        if (!game || is_chosen_anew) return;
        log_info("The driver has gone over to {}", names::game(*game).display_name);
        if (const auto switched = switch_game(parts, names::game(*game).id); !switched)
            log_info("{}", switched.error().text);  // the loop goes on trying
    };
    // The first look comes at once, the next ones three seconds after the one before has ended. A
    // stop ends the wait early.
    do contain("game-choice", look, &known);
    while (sleep_unless_stopped(stop, between_looks));
}

// Two series may drive one model with another engine.
void note_model(database::Store& store, std::atomic<bool>& has_found_laps,
                const telemetry::lmu::LoadedCar& car) {
    // Folder and class together name the model, so one folder in two classes gives two models.
    const std::string model = fmt::format("{} {}", *car.folder, car.scoring_class.value_or(""));
    const auto done =
        store.write.with([&](auto& db) { return database::remember_car_model(db, {car.name}, model); });
    if (!done) return log_info("The model of {} could not be stored: {}", car.name, done.error().text);
    // Raised only when the database says so, and never lowered here: the driving step clears it
    // when it reads it.
    if (*done) has_found_laps = true;
}

}

Game::Game(AppState& state, settings::SettingsStore& settings, Storage& storage)
    : game_switch{.connection = connection, .settings = settings}, profiler(state.clock, late_tick_us) {
    game_switch.connect = [&state](names::GameKind game, const telemetry::ReaderOptions& options) {
        return telemetry::create_telemetry_reader(game, options, state.clock);
    };
    // Runs once another game is selected: the reading side of the store turns to that game, and
    // the pages hear that it is not connected yet.
    game_switch.selected = [&state, &settings, &storage] {
        const std::string game = settings.get()->telemetry.selected_game;
        storage.store->read.lock()->set_active_game(game);
        loop::connection_status_changed.emit(state.emit, {.connected = false, .game_id = game});
    };
    // The blocks, the REST side and the callback are set before connect_selected_game, which takes
    // its reader options from this connection.
    connection.game_blocks = wine.blocks();
    connection.lmu_rest = std::make_shared<telemetry::lmu::RestSide>(
        telemetry::lmu::RestSide::Settings{
            .bias_points_file = state.folders.data / "lmu_brake_bias_points.json",
            .note_model = std::bind_front(note_model, std::ref(*storage.store), std::ref(has_found_laps))},
        state.clock);
    // The bound copy of the pointer keeps the REST side alive as long as the callback.
    connection.after_attempt = std::bind_front(&telemetry::lmu::RestSide::after_attempt, connection.lmu_rest);
    telemetry::forza::keep_confirmed_tracks(state.folders.data / "forza_tracks.json");
    connect_selected_game(connection, settings.get()->telemetry, state.clock);
    state.progress.reached("Telemetry reader initialized");
    packet_monitor.lock()->log_target();
    state.modules.offer(connection, game_switch, packet_monitor);
    // ACC would stay without its own display, which a reader that only watches has hidden.
    state.before_exit.emplace_back([this, &settings] {
        if (!settings.get()->telemetry.spectator_mode) return;
        // Waits at most a second for the reader, so a loop that is stuck in it cannot hold up the
        // exit. Without the lock, or without a reader, nothing is disconnected.
        const auto slot = connection.reader.try_lock_for(std::chrono::seconds(1));
        if (slot && *slot) (*slot)->reader->disconnect();
    });
    // The thread starts only when the main window is there, so no switch of game comes from it
    // before that.
    state.with_windows.emplace_back([this, &state] {
        choice = start_thread("game-choice", [this, &state](const std::stop_token& stop) {
            follow_started_games(game_switch, state.clock, stop);
        });
    });
}

}
