#pragma once
#include "settings/settings.h"

// The overlays stand differently for each game, and for a game's practice, qualifying and race where the user
// moved something there. `ui.overlays` is the set that is shown. The others are stored under a layout key: a
// game ("acc"), or a game and a kind of session ("acc:race"). A session without a set of its own shows its
// game's.
//
// These functions only change the record: whoever calls them saves it and tells the windows.
namespace settings {

using Session = std::optional<std::string_view>;  // "practice", "qualifying", "race"

// The key of the set that is shown.
[[nodiscard]] std::string active_layout_key(const Config& config);
// The key for that session: its own only when it has a set of its own.
[[nodiscard]] std::string layout_key_for(const Config& config, std::string_view game, Session session = {});

// Puts the shown set among the stored ones.
void store_active_layout(Config& config);
// False: it was shown already.
bool switch_overlay_layout(Config& config, const std::string& key);
// Once after loading: the selected game decides what is shown.
void normalize_active_layout(Config& config);
// Of a session; a game keeps its set. False: there was nothing to remove.
bool delete_overlay_layout(Config& config, const std::string& key);

}
