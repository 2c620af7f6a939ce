/*
 * Keeps the shown overlays and the stored sets in step while the user changes game or session.
 * Changes are made to the shown set and reach the map only when it is stored, so the map can lag
 * behind what is on screen. A session without a set of its own borrows its game's, and much of the
 * code serves to keep such a loan from turning into a copy. Loading is settled by
 * normalize_active_layout before the other functions are used.
 */
#include "settings/overlay_layouts.h"

#include "base/record/json.h"

namespace settings {
namespace {

// "acc:race" gives "acc". Without a colon find returns npos and substr yields the whole key, so a
// game's key is its own game.
std::string game_of(const std::string& key) { return key.substr(0, key.find(':')); }
bool is_of_session(const std::string& key) { return key.find(':') != std::string::npos; }

// Its own set, or else its game's; null when neither is stored.
const OverlaysConfig* stored_layout(const UIConfig& ui, const std::string& key, const std::string& game) {
    // The order decides: the session's set goes before the game's. The pointer leads into the map
    // and holds only until that entry is erased.
    for (const std::string& candidate : {key, game})
        if (const auto found = ui.overlays_per_game.find(candidate); found != ui.overlays_per_game.end())
            return &found->second;
    return nullptr;
}

// A session is shown that has no set of its own, and nothing was moved since.
bool shows_layout_of_game(const Config& config) {
    const UIConfig& ui = config.ui;
    const std::string key = active_layout_key(config);
    if (!is_of_session(key) || ui.overlays_per_game.contains(key)) return false;
    const auto of_game = ui.overlays_per_game.find(game_of(key));
    return of_game != ui.overlays_per_game.end() && same_record(of_game->second, ui.overlays);
}

}

std::string active_layout_key(const Config& config) {
    const std::string& key = config.ui.active_overlay_layout;
    // An empty key stands for the selected game.
    return key.empty() ? config.telemetry.selected_game : key;
}

std::string layout_key_for(const Config& config, std::string_view game, Session session) {
    std::string key(game);
    if (!session) return key;
    key.append(":").append(*session);
    // The second case is a session that is on screen and was changed but not stored yet: the map
    // does not know "acc:race", still it counts as having its own set.
    const bool has_its_own = config.ui.overlays_per_game.contains(key)
                             || (key == active_layout_key(config) && !shows_layout_of_game(config));
    return has_its_own ? key : std::string(game);
}

void store_active_layout(Config& config) {
    // A borrowed, unchanged set is not stored, or the session would get its own copy and no longer
    // follow later changes to its game's.
    if (!shows_layout_of_game(config))
        config.ui.overlays_per_game[active_layout_key(config)] = config.ui.overlays;
}

bool switch_overlay_layout(Config& config, const std::string& key) {
    if (key == active_layout_key(config)) return false;
    // Must come before ui.overlays is overwritten below, or unsaved moves would be lost.
    store_active_layout(config);
    UIConfig& ui = config.ui;
    // A game seen for the first time starts with the set shown so far. This also ensures that
    // stored_layout finds something, since its result is dereferenced without a test.
    ui.overlays_per_game.try_emplace(game_of(key), ui.overlays);
    ui.overlays = *stored_layout(ui, key, game_of(key));
    ui.active_overlay_layout = key;
    return true;
}

void normalize_active_layout(Config& config) {
    UIConfig& ui = config.ui;
    const std::string& game = config.telemetry.selected_game;
    const std::string active = active_layout_key(config);
    // With "acc" selected, "acc:race" is kept, but a session of another game gives way to "acc".
    const std::string key = game_of(active) == game ? active : game;
    if (const OverlaysConfig* stored = stored_layout(ui, key, game))
        ui.overlays = *stored;
    else
        ui.overlays_per_game[game] = ui.overlays;
    ui.active_overlay_layout = key;
}

bool delete_overlay_layout(Config& config, const std::string& key) {
    if (!is_of_session(key)) return false;
    UIConfig& ui = config.ui;
    const std::string game = game_of(key);
    // Taken before the active key changes below. A shown session counts as removed even if its set
    // was never stored.
    const bool was_shown = key == active_layout_key(config);
    if (was_shown) {
        if (const OverlaysConfig* stored = stored_layout(ui, game, game)) ui.overlays = *stored;
        ui.active_overlay_layout = game;
    }
    return ui.overlays_per_game.erase(key) > 0 || was_shown;
}

}
