#pragma once
#include "base/result.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <stop_token>
#include <string_view>

namespace platform {

// How the log says that it has begun, or why it cannot: each system by the name of its own way.
extern const std::string_view keys_are_watched, keys_are_not_watched;

struct Key {
    std::uint32_t code = 0;  // the virtual-key code of Windows
    // What Windows calls a key of the numeric pad without NumLock: the 1 is End then.
    std::optional<std::uint32_t> without_num_lock{};
};

struct KeyWatcher {
    std::function<void()> watching = [] {};                 // from now on no key is missed
    std::function<void(const Key& key, bool pressed)> key;  // a held one does not repeat
};

// Tells of every key, whichever window has the focus, and takes none away from it. Under Wayland that holds
// while an X11 window has the focus. Returns when it is asked to stop; fails without a display or when that
// goes away.
//
// This sees all that is typed, passwords too: what it tells belongs in no log and no report.
[[nodiscard]] Result<> watch_keys(const std::stop_token& stop, const KeyWatcher& watcher);

}
