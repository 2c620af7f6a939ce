#pragma once
#include "base/page_event.h"
#include "settings/settings_store.h"

#include <filesystem>

namespace commands {

inline constexpr PageEvent<bool> spectator_mode_changed{"spectator-mode-changed"};

struct BroadcastingSync {
    bool found = false, is_readable = true;
    std::uint16_t port = 0;  // 0: the file has broadcasting switched off
    std::string file;        // where it lies, or belongs
};
constexpr auto description(Of<BroadcastingSync>) {
    using R = BroadcastingSync;
    return record("BroadcastingSync", field<&R::found>(), field<&R::is_readable>(), field<&R::port>(),
                  field<&R::file>());
}
// Takes port and password from the broadcasting.json below ACC's Documents. With `create`, a missing file is
// written from the settings; one that is there is never changed.
Result<BroadcastingSync> sync_acc_broadcasting(const std::filesystem::path& documents, bool create,
                                               settings::SettingsStore& store);
Result<BroadcastingSync> sync_acc_broadcasting(bool create, settings::SettingsStore& store);

}
