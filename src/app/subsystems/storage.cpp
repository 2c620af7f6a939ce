#include "app/subsystems/storage.h"

#include "app/app_context.h"
#include "database/upkeep/workers.h"

namespace app {

Result<std::unique_ptr<database::Store>> open_store(AppState& state,
                                                    const settings::SettingsStore& settings) {
    return database::open_at_start(
        {.folder = state.folders.data,
         .selected_game = settings.get()->telemetry.selected_game,
         .program = {.clock = &state.clock,
                     .version = std::string(product_version),
                     .polling_rate_hz = 1000.0F / 33},
         .program_started = state.progress.start(),
         .was_set_aside = [&state](const std::string& file, const std::string& reason) {
             state.notices.raise({.kind = Notice::Kind::set_aside, .reason = reason, .file = file});
         }});
}

Storage::Storage(AppState& state, const settings::SettingsStore& settings,
                 std::unique_ptr<database::Store> opened)
    : store(std::move(opened)) {
    upkeep = database::start_upkeep(
        *store, [&settings] { return settings.get()->database; },
        [this] { return live_rows.session.get().has_value(); });
    state.modules.offer(*store, live_rows);
}

}
