#pragma once
#include "base/page_event.h"
#include "settings/settings_store.h"

// What the pages do with the settings: the bodies of the commands get_config, save_config and update_config.
namespace settings {

// With the shown overlays among the stored layouts, as the file has them.
[[nodiscard]] Config get_config(const SettingsStore& store);

// Takes over a whole record, except for what other commands own.
Result<> save_config(SettingsStore& store, Config received);

// Merges an object with any part of the record into it. Answers its top-level keys.
Result<std::vector<std::string>> update_config(SettingsStore& store, const JsonText& updates);

// The overlays alone: the rest of their section holds secrets, and overlay pages are open to a stream.
inline constexpr PageEvent<OverlaysConfig> overlay_settings_update{"overlay-settings-update"};

inline constexpr PageEvent<CoachingConfig> coaching_config_changed{"coaching-config-changed"};
// The sections that differ now. Their values hold secrets: a page that may see them asks for them.
inline constexpr PageEvent<std::vector<std::string>> settings_changed{"settings-changed"};
// Whoever changed it: a page, a button on the wheel, or the program itself. Ends with the handle.
[[nodiscard]] std::shared_ptr<void> tell_pages(SettingsStore& store, Emit emit);

}
