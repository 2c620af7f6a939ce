/*
 * Answers a request for a race update with a single line. The request arrives as a flag in the
 * shared coaching state; facts gathers what is known, the cooldown drops a second press, and the
 * line carries a callback by which Radio learns that the place was heard.
 */
#include "driving/analyses/radio/race_briefing.h"

#include "base/log.h"
#include "base/texts.h"
#include "driving/analyses/phrases.h"
#include "driving/analyses/radio/radio.h"
#include "driving/coaching_state.h"
#include "driving/tick/analyses.h"

#include <fmt/ranges.h>

#include <string>
#include <vector>

namespace driving {

namespace {

// Empty outside a race or without a place; otherwise the place comes first and unknown gaps are
// left out.
std::vector<std::string> facts(const Tick& tick) {
    const RacePlace& place = tick.place;
    if (!tick.race || place.position < 1) return {};
    std::vector<std::string> facts{fmt::format("P{}", place.position)};
    const auto add_gap = [&](std::string_view key, const std::optional<Neighbour>& car) {
        const auto gap = car ? round_gap_phrase(car->gap) : std::nullopt;
        if (gap) facts.push_back(tick.texts.translate(key, {{"gap", *gap}}));
    };
    add_gap("radio.brief_gap_ahead", place.ahead);
    add_gap("radio.brief_gap_behind", place.behind);
    const std::int32_t laps = tick.frame.session.total_race_laps.value_or(0);
    // An unknown total counts as 0, so no lap passes and the fact is left out.
    if (tick.frame.lap_number > 0 && tick.frame.lap_number <= laps)
        facts.push_back(tick.texts.translate(
            "radio.brief_lap",
            {{"lap", std::to_string(tick.frame.lap_number)}, {"total", std::to_string(laps)}}));
    return facts;
}

}

void RaceBriefing::judge(const Tick& tick, Lines& lines, Analyses& all) {
    if (!tick.coaching_state.race_update_wanted.exchange(false)) return;
    const auto known = facts(tick);
    // The place alone is too little to tell. As this is tested first, such a press does not start
    // the cooldown, and the next one can be answered at once.
    if (known.size() < 2 || !repeated_.start_if_due(tick.now)) {
        log_info("[ACTION] RequestRaceUpdate -> no briefing ({})",
                 known.size() < 2 ? "nothing to tell" : "repeat press");
        return;
    }
    log_info("[ACTION] RequestRaceUpdate -> generated briefing");
    // Starts the radio's long pause, so that its gap call does not follow with the same figures.
    all.get<Radio>().keep_quiet(tick.now);
    lines.add({.key = "radio.briefing",
               .values = {{"body", fmt::format("{}.", fmt::join(known, ". "))}},
               .priority = coaching::Priority::critical,
               .expiry_s = 20},
              Radio::place_told(tick.place.position));
}

}
