#include "app/subsystems/settings.h"

#include "app/edition.h"
#include "app/settings_corrections.h"
#include "commands/main_window.h"
#include "settings/exchange.h"

namespace app {

Settings::Settings(AppState& state)
    : secrets(std::string(display_name(state.edition)), (state.folders.data / "secrets.enc").string()),
      store((state.folders.data / "settings.toml").string(), secrets, state.clock) {
    state.progress.reached("Config loaded");
    if (const auto& unusable = store.unusable_file())
        state.notices.raise({.kind = !unusable->was_moved       ? Notice::Kind::unreadable
                                     : unusable->is_partly_kept ? Notice::Kind::settings_reset
                                                                : Notice::Kind::set_aside,
                             .reason = unusable->reason,
                             .file = unusable->file});
    correct_settings(store, state.edition);
    pages_hear_of_changes = settings::tell_pages(store, state.emit);
    state.modules.offer(store, state.emit);
    state.before_exit.emplace_back([this] { store.save_again(); });
    state.with_windows.emplace_back(
        [this, &state] { commands::show_main_window_anyway(state.windows, store, std::chrono::seconds(5)); });
}

}
