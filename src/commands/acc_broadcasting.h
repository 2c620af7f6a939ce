#pragma once
#include "base/page_event.h"
#include "settings/settings_store.h"

#include <filesystem>

namespace commands {

inline constexpr PageEvent<bool> spectator_mode_changed{"spectator-mode-changed"};

struct BroadcastingSync {
    bool found = false;
    std::uint16_t port = 0;  // 0: the file has broadcasting switched off
};
constexpr auto description(Of<BroadcastingSync>) {
    using R = BroadcastingSync;
    return record("BroadcastingSync", field<&R::found>(), field<&R::port>());
}
// Takes port and password from the broadcasting.json below ACC's Documents. With `create`, a missing file is
// written from the settings; one that is there is never changed.
Result<BroadcastingSync> sync_acc_broadcasting(const std::filesystem::path& documents, bool create,
                                               settings::SettingsStore& store);

}
