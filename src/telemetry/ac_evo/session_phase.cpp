/*
 * Answers questions about the session from the names the game gives its phases and from its
 * waiting flag: whether the start is still ahead, whether the finish is past, whether overlays
 * should hide and what type of session it is. Names are trimmed and lower-cased before they are
 * compared, so the words listed here must be in lower case. Nothing is remembered between calls.
 */
#include "telemetry/ac_evo/session_phase.h"

#include "base/text.h"
#include "telemetry/frame/session_codes.h"

#include <algorithm>

namespace telemetry::ac_evo {
namespace {

std::string plain(std::string_view name) { return lower(trim(name)); }

constexpr std::string_view warm_up = "warm";  // "Warmup", "Warm-up"

// Looks for a known word anywhere in the name. The first row that fits wins, so "Practice Race" is
// a race.
std::optional<std::uint8_t> type_named(std::string_view name) {
    struct Word {
        std::string_view word;
        std::uint8_t type;
    };
    using namespace session_type;
    constexpr std::array<Word, 8> words{{{"quali", qualifying},
                                         {warm_up, practice},
                                         {"race", race},
                                         {"practice", practice},
                                         {"time attack", practice},
                                         {"hotstint", practice},
                                         {"hot stint", practice},
                                         {"cruise", practice}}};
    const std::string text = plain(name);
    const auto* found = std::ranges::find_if(
        words, [&](const Word& each) { return text.find(each.word) != std::string::npos; });
    return found == words.end() ? std::nullopt : std::optional(found->type);
}

// Online the phase's name says when a session has ended.
bool names_its_end(const Page& statics) { return !is_filled(statics) || statics[statics::is_online] != 0; }

}

bool is_before_start(std::string_view phase) {
    constexpr std::array<std::string_view, 4> waiting{"waiting_for_players", "waiting_for_ai",
                                                      "waiting_for_pitbox", "waiting_for_start"};
    const std::string name = plain(phase);
    return name.starts_with("start_") || std::ranges::find(waiting, name) != waiting.end();
}

bool is_ending(std::string_view phase) {
    const std::string name = plain(phase);
    return name == "ended" || name.starts_with("overtime");
}

// Online, or while the statics are not filled, the phase must name the end. Offline any phase that
// is not before the start will do, as long as the waiting flag is set.
bool is_after_finish(const Pages& pages) {
    const std::string phase = pages.graphics[graphics::phase];
    return pages.graphics[graphics::is_waiting] != 0
           && (names_its_end(pages.statics) ? is_ending(phase) : !is_before_start(phase));
}

bool hides_overlays(const Pages& pages, bool has_driven_on) {
    const bool before_start = is_before_start(pages.graphics[graphics::phase]);
    // Offline the overlays go at once; online they stay until the player has driven on.
    if (is_after_finish(pages)) return !names_its_end(pages.statics) || has_driven_on || before_start;
    return pages.graphics[graphics::is_waiting] != 0 && before_start;
}

// Asks the phase's name first, then the session's name, then its index. A warm-up may belong to a
// race, so phase "Warmup" in a session named "Race" gives race.
std::optional<std::uint8_t> type_of_session(const Pages& pages) {
    constexpr std::int32_t race_index = 1;
    const std::string phase = pages.graphics[graphics::phase];
    const bool may_be_of_race = plain(phase).starts_with(warm_up);  // the session's name tells
    if (const auto type = type_named(phase); type && !may_be_of_race) return type;
    if (!is_filled(pages.statics)) return std::nullopt;
    if (const auto type = type_named(pages.statics[statics::session_name])) return type;
    return pages.statics[statics::session_index] == race_index ? session_type::race : session_type::practice;
}

}
