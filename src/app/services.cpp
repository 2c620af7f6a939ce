/*
 * Builds the AppState step by step and hands it to the caller as its owner. Settings come early,
 * as what is read from them after their correction steers the database, the voice language and the
 * ACC hook; the database comes before the corner data, which is initialised through it. A database
 * that cannot be opened ends the start with an error, whereas missing track briefings or an
 * unreachable game are logged and the start goes on.
 */
#include "app/services.h"

#include "ai_coach/gpu_choice.h"
#include "app/app_context.h"
#include "app/live_coaching.h"
#include "app/settings_corrections.h"
#include "base/log.h"
#include "database/upkeep/workers.h"
#include "platform/folders.h"
#include "settings/exchange.h"
#include "telemetry/lmu/rest/rest_side.h"
#include "tracks/builtin_tracks.h"

#include <random>

namespace app {
namespace {

// A game that runs already is there from the first tick. Otherwise the loop tries again and again.
void connect_selected_game(AppState& state) {
    const settings::TelemetryConfig config = state.settings->get()->telemetry;
    // This guard lives to the end of the function, so whoever wants last_error waits while the
    // reader is being created. The reader's lock is taken inside it, an order that other code
    // holding both has to keep.
    const auto why_not = state.game.last_error.lock();
    if (config.spectator_mode) {
        log_info("SPECTATOR MODE enabled - will use Broadcasting API only (no shared memory)");
        log_info("Deferring spectator mode connection to avoid blocking startup...");
        *why_not = "Spectator mode connection deferred - will connect when polling starts";
        // No reader is created on this path; the text stored above tells why.
        return;
    }
    // A name that is not a known game falls back to ACC instead of failing the start.
    const auto game = names::game_id_from_str(config.selected_game).value_or(names::GameKind::ACC);
    auto reader = telemetry::create_telemetry_reader(game, state.game.options(config), state.clock);
    if (reader) {
        log_info("Successfully connected to {}", reader->reader->game_name());
        *state.game.reader.lock() = std::move(*reader);
    } else {
        *why_not = reader.error().text();
        log_info("Could not connect to {}: {}", names::game(game).display_name, **why_not);
    }
}

}

// One paragraph a subsystem, in the order in which they need each other. A new one gets its members in
// state.h, its lines here, and hands on just what each module takes.
Result<std::unique_ptr<AppState>> start_services(const AppFolders& folders, names::Edition edition,
                                                 const LogFiles& logs, const Progress& progress) {
    // Lambdas below capture references to what this object owns; it sits on the heap, so they stay
    // valid when the pointer is handed to the caller.
    std::unique_ptr<AppState> state(new AppState{.edition = edition, .folders = folders});
    const Clock& clock = state->clock;

    ai_coach::choose_language_model_gpu();

    // Made before the settings, which are given a reference to it.
    state->secrets = std::make_unique<platform::SystemSecretStore>(std::string(display_name(edition)),
                                                                   (folders.data / "secrets.enc").string());
    state->settings = std::make_unique<settings::SettingsStore>((folders.data / "settings.toml").string(),
                                                                *state->secrets, clock);
    progress.reached("Config loaded");
    // Corrected before the pages' listener is attached and before `config` is taken, so the steps
    // below work with corrected values.
    correct_settings(*state->settings, edition);
    state->pages_hear_of_settings = settings::tell_pages(*state->settings, state->windows.emitter());
    const auto config = state->settings->get();

    state->store = TRY(database::open_at_start({.folder = folders.data.string(),
                                                .selected_game = config->telemetry.selected_game,
                                                .program = {.clock = &clock,
                                                            .version = std::string(product_version),
                                                            .polling_rate_hz = 1000.0F / 33},
                                                .program_started = progress.start()}));
    // Tells the upkeep whether a live session is present at the moment of asking, not at the
    // start.
    state->store_upkeep = database::start_upkeep(*state->store, config->database, [&rows = state->live_rows] {
        return rows.session.get().has_value();
    });

    state->texts = std::make_unique<Texts>(std::random_device()());
    state->texts->set_language(config->audio.voice_language);

    if (logs.coaching)
        state->coaching_log = std::make_unique<coaching::CoachingLog>(logs.coaching->string(), clock);
    else
        state->coaching_log = std::make_unique<coaching::CoachingLog>();

    start_coaching_queue(*state);

    tracks::init_corner_data(*state->store->write.lock());
    progress.reached("Corner data initialized");
    state->tracks = std::make_unique<tracks::TrackData>();
    if (state->tracks->briefings.empty())
        log_info("[STARTUP] Failed to initialize track briefings: Failed to load track briefings");
    else
        progress.reached("Track briefings initialized");

    state->game.lmu_rest = std::make_shared<telemetry::lmu::RestSide>(
        telemetry::lmu::RestSide::Settings{.bias_points_file = folders.data / "lmu_brake_bias_points.json"},
        clock);
    connect_selected_game(*state);
    progress.reached("Telemetry reader initialized");
    state->packet_monitor.lock()->log_target();

    state->acc = std::make_unique<lan_servers::AccInstallation>(platform::home_folder().value_or("/"));
    state->acc_hook = std::make_unique<lan_servers::AccHook>(
        *state->acc,
        lan_servers::AccHookFiles{.shipped = platform::program_file().parent_path() / "resources/acc/hid.dll",
                                  .installed = folders.data / "installed_acc_hooks.txt"});
    // Runs on the pool, so the start does not wait for it. `wanted` is a copy from the start,
    // while the hook is a reference into what `state` owns.
    state->pool.run("acc-hook", [&hook = *state->acc_hook, wanted = config->lan_servers.enabled] {
        hook.keep_current(wanted);
    });
    return state;
}

}
