/*
 * Opening the store can fail and answers with a Result, so it comes before a Storage exists; the
 * Storage then takes over the opened store.
 */
#pragma once
#include "app/state.h"
#include "database/open_at_start.h"
#include "driving/live_rows.h"
#include "settings/settings_store.h"

namespace app {

[[nodiscard]] Result<std::unique_ptr<database::Store>> open_store(AppState& state,
                                                                  const settings::SettingsStore& settings);

struct Storage {
    Storage(AppState& state, const settings::SettingsStore& settings,
            std::unique_ptr<database::Store> opened);

    std::unique_ptr<database::Store> store;
    driving::LiveRows live_rows;
    /* Stands last and so is destroyed first: its threads are joined while store and live_rows
       still exist. */
    std::vector<std::jthread> upkeep;
};

}
