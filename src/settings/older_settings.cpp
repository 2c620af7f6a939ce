/*
 * Rewrites a loaded configuration in place, one small step for each thing that was once stored
 * differently. Each step first looks for the mark of the old form and leaves the rest alone, so a
 * second run over the same record changes nothing more. Most changes are logged with the old
 * value, which is why the message comes before the assignment. The port check at the end stands
 * apart and is not called by the other steps.
 */
#include "settings/older_settings.h"

#include "settings/key_names.h"
#include "settings/log.h"

namespace settings {
namespace {

void bind_push_to_talk(AICoachConfig& coach) {
    // Only an empty list takes over the old button, so bindings that exist are not doubled. The
    // old field keeps its value, and repair_keys later treats both copies.
    if (!coach.action_bindings.empty() || std::holds_alternative<NoButton>(coach.ptt_button)) return;
    config_log.info("[CONFIG] Migrating legacy ptt_button to action_bindings");
    coach.action_bindings.push_back({ButtonAction::push_to_talk, coach.ptt_button});
}

void remove_old_categories(CoachingConfig& coaching) {
    // Only level "1" is searched for these categories; erasing one that is absent does nothing.
    const auto level = coaching.levels.find("1");
    if (level == coaching.levels.end()) return;
    for (const char* category : {"sector_comparison", "fuel", "tire_temp"})
        level->second.categories.erase(category);
}

// The pages show each level, and nobody could switch a missing one.
void add_missing_levels(CoachingConfig& coaching) { coaching.levels.merge(first_coaching_levels()); }

// The code follows from the name: older versions stored codes of their own.
void repair_key(PttButtonBinding& button) {
    // Gamepad buttons and NoButton have no key name to go by and stay as they are.
    auto* const key = std::get_if<KeyboardButton>(&button);
    if (!key) return;
    const auto code = key_code_from_name(key->key_name);
    // A name that gives no code leaves the binding unchanged. It is reported only from 256
    // upwards, beyond the codes in the key table.
    if (!code && key->key_code >= 256)
        config_log.info("[CONFIG] Keyboard binding '{}' (legacy code {}) cannot be migrated; rebind it",
                        key->key_name, key->key_code);
    // A stored "KeyA" with code 30 gets past this line and becomes 65 (0x41); with 65 already
    // there, nothing is written or logged.
    if (!code || *code == key->key_code) return;
    config_log.info("[CONFIG] Migrating keyboard binding '{}' from legacy code {} to virtual-key {}",
                    key->key_name, key->key_code, *code);
    key->key_code = *code;
}

void repair_keys(Config& config) {
    repair_key(config.ai_coach.ptt_button);
    for (ActionBinding& binding : config.ai_coach.action_bindings) repair_key(binding.button);
    for (OverlayHotkey& hotkey : config.ui.overlay_hotkeys) repair_key(hotkey.button);
}

bool is_model_size(std::string_view size) { return size == "1B" || size == "3B"; }

void choose_model(AICoachConfig& coach) {
    if (!is_model_size(coach.model_size)) {
        // "Q8" becomes "3B", and every other unknown size becomes "1B". The path is replaced along
        // with it, so that size and file agree.
        const std::string size = coach.model_size == "Q8" ? "3B" : "1B";
        config_log.info("[CONFIG] Migrating legacy ai_coach.model_size '{}' -> {}", coach.model_size, size);
        coach.model_size = size;
        coach.model_path = llm_model_path(size);
    }
    // Reached with a valid size in any case. After the step above the path already contains this
    // folder, so this concerns a good size whose path points elsewhere.
    if (coach.model_path.find("models/llama-3.2/") == std::string::npos) {
        config_log.info("[CONFIG] Repointing stale ai_coach.model_path to Llama 3.2 {}", coach.model_size);
        coach.model_path = llm_model_path(coach.model_size);
    }
}

void choose_model(CommentaryConfig& commentary) {
    // There is no path to keep in step here, and every unknown size becomes "3B".
    if (is_model_size(commentary.model_size)) return;
    config_log.info("[CONFIG] Migrating legacy commentary.model_size '{}' -> 3B", commentary.model_size);
    commentary.model_size = "3B";
}

// The voices of the former speech engine had names like "en_GB-alan".
void replace_voice(std::string& voice, std::string_view key, std::string_view shown = "M13") {
    // The underscore is the only mark of an old name: "en_GB-alan" is replaced, "M2" stays. The
    // argument shown changes just the log text, not what is stored.
    if (voice.find('_') == std::string::npos) return;
    config_log.info("[CONFIG] Migrating legacy {} '{}' -> {}", key, voice, shown);
    voice = "M13";
}

}

void bring_up_to_date(Config& config) {
    bind_push_to_talk(config.ai_coach);
    remove_old_categories(config.coaching);
    add_missing_levels(config.coaching);
    repair_keys(config);
    choose_model(config.ai_coach);
    choose_model(config.commentary);
    replace_voice(config.audio.voice_pack, "audio.voice_pack", "M13 (Tev)");
    replace_voice(config.ai_coach.tts_voice, "ai_coach.tts_voice");
    replace_voice(config.commentary.voice, "commentary.voice");
}

std::uint16_t clamp_udp_port(std::uint16_t port, std::uint16_t otherwise, std::string_view key) {
    // The type already ends at 65535, so only the lower bound is tested: 1024 is kept, 1023 is
    // replaced. The substitute is returned unchecked.
    if (port >= 1024) return port;
    config_log.info("[CONFIG] {} = {} is outside the valid range (1024-65535); using default {}", key, port,
                    otherwise);
    return otherwise;
}

}
