#pragma once
#include "app/app_folders.h"
#include "base/clock.h"
#include "base/guarded.h"
#include "base/texts.h"
#include "coaching/coaching_log.h"
#include "database/open_at_start.h"
#include "names/edition.h"
#include "platform/secret_store.h"
#include "settings/settings_store.h"
#include "shell/shell.h"
#include "tracks/track_data.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <thread>
#include <vector>

namespace app {

// Everything that runs, made in this order by start_services. Only src/app sees it whole: each module is
// handed just what it needs, by reference. It lives until the process ends.
struct AppState {
    names::Edition edition;
    AppFolders folders;
    SystemClock clock;
    shell::Shell windows;
    std::atomic<bool> shutdown_requested = false;

    std::unique_ptr<platform::SecretStore> secrets;
    std::unique_ptr<settings::SettingsStore> settings;

    std::unique_ptr<database::Store> store;
    Guarded<std::optional<std::int64_t>> session_id;  // of the session being recorded
    std::vector<std::jthread> store_upkeep;

    std::unique_ptr<Texts> texts;
    std::unique_ptr<coaching::CoachingLog> coaching_log;
    std::unique_ptr<tracks::TrackData> tracks;
};

}
