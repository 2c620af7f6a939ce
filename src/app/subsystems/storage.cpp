#include "app/subsystems/storage.h"

#include "app/app_context.h"
#include "database/upkeep/workers.h"

namespace app {
namespace {

Notice::Kind kind_of_notice(database::Recovered recovered) {
    switch (recovered) {
        case database::Recovered::everything: return Notice::Kind::recovered;
        case database::Recovered::part: return Notice::Kind::partly_recovered;
        default: return Notice::Kind::set_aside;
    }
}

}

Result<std::unique_ptr<database::Store>> open_store(AppState& state,
                                                    const settings::SettingsStore& settings) {
    const auto tell = [&state](const database::SetAside& aside) {
        state.notices.raise(
            {.kind = kind_of_notice(aside.recovered), .reason = aside.reason, .file = aside.file});
    };
    return database::open_at_start({.folder = state.folders.data,
                                    .selected_game = settings.get()->telemetry.selected_game,
                                    .program = {.clock = &state.clock,
                                                .version = std::string(product_version),
                                                .polling_rate_hz = 1000.0F / 33},
                                    .program_started = state.progress.start(),
                                    .was_set_aside = tell});
}

Storage::Storage(AppState& state, const settings::SettingsStore& settings,
                 std::unique_ptr<database::Store> opened)
    : store(std::move(opened)) {
    upkeep = database::start_upkeep(
        *store, [&settings] { return settings.get()->database; },
        [this] { return live_rows.session.get().has_value(); });
    // A slow disk may take longer: the process can end in the middle of it, and the logs stay.
    state.before_exit.emplace_back([this, &state] {
        state.pool.run("fold logs", [this] { database::fold_logs(*store); })
            .wait_for(std::chrono::seconds(2));
    });
    state.modules.offer(*store, live_rows);
}

}
