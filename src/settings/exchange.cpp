#include "settings/exchange.h"

#include "base/record/json_tree.h"
#include "settings/log.h"
#include "settings/overlay_layouts.h"

#include <fmt/ranges.h>

namespace settings {
namespace {

// The places of these are set by dragging. Those of the others are taken from the page.
constexpr std::array<std::string_view, 23> dragged_overlays{"session_coach",
                                                            "coaching",
                                                            "delta",
                                                            "pit_weather",
                                                            "tires",
                                                            "standings",
                                                            "weather",
                                                            "stint",
                                                            "pit_strategy",
                                                            "timing_tower",
                                                            "focus_driver",
                                                            "battle_box",
                                                            "race_progress",
                                                            "live_telemetry",
                                                            "broadcast_marquee",
                                                            "pit_tracker",
                                                            "weather_conditions",
                                                            "race_events",
                                                            "driver_comparison",
                                                            "penalty_announcement",
                                                            "race_stats",
                                                            "track_map",
                                                            "replay_indicator"};

void keep_what_others_own(Config& received, const Config& current) {
    received.telemetry.selected_game = current.telemetry.selected_game;
    received.ui.active_overlay_layout = current.ui.active_overlay_layout;
    received.ui.overlays_per_game = current.ui.overlays_per_game;
    received.ui.known_screens = current.ui.known_screens;
    received.ui.layout_editor_x = current.ui.layout_editor_x;
    received.ui.layout_editor_y = current.ui.layout_editor_y;
    for (const std::string_view name : dragged_overlays) {
        received.ui.overlays.find(name)->x = current.ui.overlays.find(name)->x;
        received.ui.overlays.find(name)->y = current.ui.overlays.find(name)->y;
    }
    if (received.ai_coach.model_path.empty()) received.ai_coach = current.ai_coach;
}

// The part of an update under a key, when both are there.
Json* part(Json& updates, const char* key) {
    if (!updates.is_object()) return nullptr;
    const auto found = updates.find(key);
    return found == updates.end() ? nullptr : &*found;
}

std::size_t remove(Json* from, std::initializer_list<const char*> keys) {
    std::size_t removed = 0;
    if (from && from->is_object())
        for (const char* key : keys) removed += from->erase(key);
    return removed;
}

void remove_what_others_own(Json& updates) {
    if (remove(part(updates, "telemetry"), {"selected_game"}) > 0)
        config_log.info("[CONFIG] Stripped selected_game from update_config (use connect_to_game instead)");
    if (Json* ui = part(updates, "ui")) {
        std::size_t places = 0;
        if (Json* overlays = part(*ui, "overlays"); overlays && overlays->is_object())
            for (Json& overlay : *overlays) places += remove(&overlay, {"x", "y"});
        if (places > 0)
            config_log.info(
                "[CONFIG] Stripped {} overlay x/y values from update_config (use update_overlay_position "
                "instead)",
                places);
        remove(ui, {"overlays_per_game", "active_overlay_layout", "layout_editor_x", "layout_editor_y"});
    }
    if (remove(part(updates, "haptic"), {"outputs"}) > 0)
        config_log.info("[CONFIG] Stripped haptic.outputs from update_config (managed via haptic commands)");
}

void merge(Json& value, const Json& updates) {
    if (!value.is_object() || !updates.is_object()) {
        value = updates;
        return;
    }
    for (const auto& [key, update] : updates.items()) merge(value[key], update);
}

// It would never open. One that is stored already hinders no other change.
Result<> check_pit_window(const Config& before, const Config& now) {
    const BroadcastSessionRules &old = before.ui.overlay_server.session_rules,
                                &rules = now.ui.overlay_server.session_rules;
    const auto &opens = rules.pit_window_open_seconds, &closes = rules.pit_window_close_seconds;
    if (opens == old.pit_window_open_seconds && closes == old.pit_window_close_seconds) return {};
    if (opens && closes && *closes <= *opens) return fail("race_control.pit_window.order");
    return {};
}

Result<> merge_into(Config& config, const Json& updates) {
    // Most of a large record, and no part of any update.
    auto layouts = std::move(config.ui.overlays_per_game);
    Json tree = to_json_tree(config);
    merge(tree, updates);
    auto merged = from_json_tree<Config>(tree);
    if (!merged) return fail("Failed to deserialize merged config: {}", merged.error().text);
    TRY(check_pit_window(config, *merged));
    config = std::move(*merged);
    config.ui.overlays_per_game = std::move(layouts);
    return {};
}

}

Config get_config(const SettingsStore& store) {
    Config config = *store.get();
    store_active_layout(config);
    return config;
}

Result<> save_config(SettingsStore& store, Config received) {
    config_log.info("[CONFIG] save_config called - consider using update_config for partial updates");
    return store.change_if_saved([&](Config& config) {
        keep_what_others_own(received, config);
        config = std::move(received);
    });
}

Result<std::vector<std::string>> update_config(SettingsStore& store, const JsonText& text) {
    Json updates = TRY(parse_json(text.text));
    remove_what_others_own(updates);
    std::vector<std::string> keys;
    if (updates.is_object())
        for (const auto& [key, update] : updates.items()) keys.push_back(key);

    TRY(store.change([&](Config& config) -> Result<> {
        TRY(merge_into(config, updates));
        if (!keys.empty()) config_log.info("[CONFIG] Updated sections via merge: {}", fmt::join(keys, ", "));
        return {};
    }));
    return keys;
}

std::shared_ptr<void> tell_pages(SettingsStore& store, Emit emit) {
    return store.subscribe([&store, emit = std::move(emit)](const SettingsChange& change) {
        if (change.has("coaching")) coaching_config_changed.emit(emit, store.get()->coaching);
        settings_changed.emit(emit, {change.sections.begin(), change.sections.end()});
    });
}

}
