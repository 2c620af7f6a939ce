/*
 * Brings the stored settings into a state that this start can work with. The corrections do not
 * depend on each other, and each tests before it writes, so settings already in order cause no
 * store.correct and no log line.
 */
#include "app/settings_corrections.h"

#include "base/log.h"
#include "base/random.h"
#include "settings/settings_store.h"

#include <algorithm>
#include <span>

namespace app {
namespace {

using settings::Config;

// Older versions had no scale for the first four overlays.
constexpr std::size_t overlays_without_scale = 4;

}

void correct_settings(settings::SettingsStore& store, names::Edition edition) {
    if (store.get()->livery.id_salt.empty()) {
        log_info("[STARTUP] Generated per-install livery ID salt (CVX-2801)");
        store.correct("the livery ID salt", [](Config& config) { config.livery.id_salt = random_hex(32); });
    }

    const bool spectates = edition == names::Edition::broadcast;
    // The edition decides, not the stored value: after a broadcast run the flag is true, and the
    // next coaching start turns it back to false.
    if (const bool was = store.get()->telemetry.spectator_mode; was != spectates) {
        log_info("[STARTUP] Forcing spectator_mode={} for {} app (was {})", spectates,
                 spectates ? "Broadcast" : "Lumora", was);
        store.correct("the spectator_mode fix",
                      [spectates](Config& config) { config.telemetry.spectator_mode = spectates; });
    }

    if (store.get()->ui.always_display_overlays) {
        log_info("[STARTUP] Forcing always_display_overlays=false at startup");
        store.correct("the always_display_overlays reset",
                      [](Config& config) { config.ui.always_display_overlays = false; });
    }

    // 0 stands for a missing scale. One such overlay among the first four starts the migration,
    // which sets it to 1 and leaves a scale of 1.5 beside it alone.
    const auto has_no_scale = [](const settings::OverlayConfig& overlay) { return overlay.scale == 0; };
    if (std::ranges::any_of(std::span(store.get()->ui.overlays.all).first(overlays_without_scale),
                            has_no_scale)) {
        log_info("Migrating config to include scale fields");
        store.correct("the overlay scale migration", [&](Config& config) {
            for (auto& overlay : std::span(config.ui.overlays.all).first(overlays_without_scale))
                if (has_no_scale(overlay)) overlay.scale = 1;
        });
    }
}

}
