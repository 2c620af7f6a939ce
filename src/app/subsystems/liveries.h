#pragma once
#include "app/subsystems/storage.h"
#include "liveries/community_sync.h"

namespace app {

struct Liveries {
    Liveries(AppState& state, const settings::SettingsStore& settings, Storage& storage, const Texts& texts);

    liveries::Collection collection;
    liveries::CommunitySync sync{collection};
};

}
