/*
 * Runs the work with the game's web interface as named background tasks. A visit starts a poller
 * and, for a driver, a garage fetch as well; both tasks use the same garage. Failed attempts to
 * connect lead instead to the look into a frozen garage, and what that finds goes to the setup
 * export.
 */
#include "telemetry/lmu/rest/rest_side.h"

#include "settings/settings.h"
#include "telemetry/lmu/garage/before_the_race.h"
#include "telemetry/lmu/garage/fetch.h"
#include "telemetry/lmu/rest/live_poller.h"
#include "telemetry/lmu/rest/log_target.h"

namespace telemetry::lmu {

RestSide::RestSide(Settings settings, const Clock& clock)
    : garage(settings.bias_points_file), settings_(std::move(settings)), clock_(clock) {}

// Members are destroyed in reverse order, so the pool goes first, while the garage, the exchange
// and the stop source that its tasks refer to still exist.
RestSide::~RestSide() { stop_.request_stop(); }

void RestSide::follow(const GarageVisit& visit, bool is_spectator) {
    // Done before the poller starts, so that values of an earlier car or session are gone and the
    // state already bears the new generation.
    live.state.with([&](LiveState& state) { state = {.generation = visit.generation}; });
    const RestClient client(settings_.port);
    tasks_.run("lmu-live-poller", [this, client, visit, is_spectator] {
        LivePoller(client, garage, live, clock_, visit, is_spectator).run(stop_.get_token());
    });
    if (is_spectator) return;
    tasks_.run("lmu-garage-fetch", [this, client, visit] {
        run_garage_fetch(client, garage, visit);
        const auto car = garage.loaded(visit.car);
        if (car && car->folder && settings_.note_model) settings_.note_model(*car);
    });
}

void RestSide::after_attempt(names::GameKind game, const settings::Config& settings,
                             std::optional<TelemetryError::Kind> failure) {
    if (game != names::GameKind::LMU) return;
    if (!failure) return race_garages_.see_live();
    // Scene::of gives this kind for blocks without cars. Other failures change nothing here.
    if (*failure == TelemetryError::Kind::GameNotRunning)
        look_into_garage(settings.setup_engineer.auto_apply_enabled && !settings.telemetry.spectator_mode);
}

void RestSide::look_into_garage(bool may_export) {
    if (may_export && race_garages_.see_frozen(clock_.now())) {
        rest_target.info(
            "[LMU_API] CVX-5829: LMU shared memory is frozen, polling sessions/GetGameState every {}s for a "
            "loaded garage",
            RaceGaragePoller::interval.count());
        tasks_.run("lmu-race-garage", [this] {
            RaceGaragePoller(RestClient(settings_.port), garage, race_garages_, clock_)
                .run(stop_.get_token());
        });
    }
    // Asked for even when the export is off: a garage found before that is then logged and
    // dropped.
    const auto race = race_garages_.take();
    if (!race) return;
    if (!may_export) {
        rest_target.info("[SETUP] CVX-5829: pre-race garage export for {} dropped, auto-export is off",
                         race->livery);
        return;
    }
    // The task gets a copy of its own, since the local one ends with this function.
    tasks_.run("lmu-race-setup", [this, race = *race] {
        if (settings_.export_race_setup && !settings_.export_race_setup(race))
            race_garages_.export_failed(race);
    });
}

}
