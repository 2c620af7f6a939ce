/*
 * Chooses one message key for the session and pushes it into the message queue, with a sentence on
 * the track's condition as its suffix. The key depends on which levels and categories are switched
 * on in the settings, on the kind of session and, in practice, on whether the track is known. If
 * nothing at all is switched on, a warning is queued instead. offer() does this once: the first
 * call sets `done_at`, whatever comes of it, and while that holds a value later calls change
 * nothing.
 */
#include "coaching/session_intro.h"

#include "base/log.h"
#include "coaching/trigger.h"

#include <algorithm>
#include <array>
#include <span>

namespace coaching {

namespace {

constexpr std::string_view level_1[] = {"sector_feedback", "brake_analysis", "tire_management",
                                        "fuel_management"};
constexpr std::string_view level_2[] = {"level2_trail_braking", "level2_throttle", "level2_steering",
                                        "level2_coasting",      "level2_gears",    "level2_track_limits"};
constexpr std::string_view level_3[] = {"level3_entry", "level3_apex", "level3_exit"};
constexpr std::string_view level_4[] = {"level4_grip", "level4_tire_balance", "level4_tire_pressure",
                                        "level4_brake_temp"};
constexpr std::string_view level_5[] = {
    "level5_consistency",  "level5_weakness",          "level5_training",  "level5_improvement",
    "level5_gap_analysis", "level5_position_strategy", "level5_defensive", "level5_dirty_air"};
constexpr std::string_view level_6[] = {"level6_pit_strategy", "level6_weather_strategy",
                                        "level6_gap_management", "level6_safety_car",
                                        "level6_undercut_defense"};

// A level without an entry in the settings counts as off, but a feature without an entry inside an
// enabled level counts as on. So an enabled level with an empty category map gives true, and it
// gives false when all the listed features are switched off by name.
bool has_any(const settings::CoachingConfig& config, const char* level,
             std::span<const std::string_view> features) {
    const auto own = config.levels.find(level);
    return own != config.levels.end() && own->second.enabled
           && std::ranges::any_of(features, [&](std::string_view feature) {
                  const auto chosen = own->second.categories.find(std::string(feature));
                  return chosen == own->second.categories.end() || chosen->second;
              });
}

// Empty: the coach has nothing to do.
std::string_view intro_key(const settings::CoachingConfig& config, const telemetry::SessionContext& session,
                           bool knows_track) {
    // The bools add up to the number of levels from 1 to 5 with something switched on. Levels 1, 2
    // and 5 make 3, which is `full`; two of them are still partial. Level 6 is kept apart as
    // `engineer` and does not count towards it.
    const int coaches = has_any(config, "1", level_1) + has_any(config, "2", level_2)
                        + has_any(config, "3", level_3) + has_any(config, "4", level_4)
                        + has_any(config, "5", level_5);
    const bool engineer = has_any(config, "6", level_6), full = coaches >= 3;
    if (coaches == 0 && !engineer) return {};
    if (session.is_race())
        return coaches == 0 ? "sessionintro.race_engineer"
               : engineer   ? "sessionintro.race_both"
                            : "sessionintro.race_coach";
    if (session.kind() == telemetry::SessionKind::qualifying)
        return full ? "sessionintro.quali_full" : "sessionintro.quali_partial";
    // Has to stand before the next test, which matches any practice: on a known track the key is
    // the same whether `full` is true or not.
    if (session.kind() == telemetry::SessionKind::practice && knows_track)
        return "sessionintro.practice_known";
    if (session.kind() == telemetry::SessionKind::practice)
        return full ? "sessionintro.practice_full" : "sessionintro.practice_partial";
    return "sessionintro.generic";
}

std::string conditions_sentence(const Texts& texts, const telemetry::SessionContext& session) {
    // Wet goes first, so the temperatures are neither needed nor told then. When it is dry and one
    // of the two is missing, the sentence is empty and the intro goes out without it.
    if (session.is_wet()) return texts.translate("sessionintro.conditions_wet");
    if (!session.track_temp || !session.ambient_temp) return {};
    return texts.translate("sessionintro.conditions", {{"track", std::to_string(*session.track_temp)},
                                                       {"air", std::to_string(*session.ambient_temp)}});
}

}

SessionIntro::Outcome SessionIntro::offer(const settings::CoachingConfig& config, MessageQueue& queue,
                                          const telemetry::SessionContext& session, bool knows_track,
                                          double now) {
    if (done_at) return Outcome::already_done;
    // Set before the checks below, so coaching that is off at this moment also uses up the intro:
    // switching it on later in the session does not bring it back by itself.
    done_at = now;
    if (!config.enabled) {
        log_info("[SESSION_INTRO] Coaching master switch disabled, skipping intro");
        return Outcome::coaching_off;
    }
    const std::string_view key = intro_key(config, session, knows_track);
    if (key.empty()) {
        log_info("[SESSION_INTRO] Coaching enabled but NO features selected, queuing warning");
        // `nothing_to_do` still leaves a line in the queue, this one. The outcomes that push
        // nothing are `already_done` and `coaching_off`.
        queue.push({.key = "sessionintro.no_features",
                    .priority = Priority::high,
                    .expiry_s = 10,
                    .trigger = Trigger::session_warning,
                    .category = "session_warning"},
                   now);
        return Outcome::nothing_to_do;
    }
    log_info("[SESSION_INTRO] Playing: {}", key);
    // The conditions are translated here, while the intro itself goes in as a key. `queue.texts`
    // must be set by now.
    std::string conditions = conditions_sentence(*queue.texts, session);
    if (!conditions.empty()) log_info("[SESSION_INTRO] Adding conditions: {}", conditions);
    queue.push({.key = std::string(key),
                .expiry_s = 15,
                .trigger = Trigger::session_intro,
                .category = "session_intro",
                .suffix = std::move(conditions)},
               now);
    return Outcome::queued;
}

}
