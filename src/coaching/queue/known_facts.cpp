/*
 * Decides whether a coaching line would only repeat, or go against, what the driver has heard
 * lately. A line becomes a Told record: a hash of its key, what it says, the figures it names and
 * the time. tell() keeps one record per key; the queries build such a record for the candidate and
 * hold it against those kept. Two constant tables drive the answer: one says how long a fact stays
 * known and which change of its figure is news, the other which stance shuts out which later one.
 */
#include "coaching/queue/known_facts.h"

#include "coaching/queue/spoken_memory.h"

#include <algorithm>
#include <functional>
#include <limits>
#include <span>

namespace coaching {

namespace {

using enum Fact;
using enum Stance;

// No finite change reaches infinity, so a row ignores a direction left at this value: laps_to_go
// has 1 for less and nothing for more, so only a falling count is news.
constexpr float never_news = std::numeric_limits<float>::infinity();

struct FactRow {
    Fact fact;
    double known_for_s;
    // The figure that goes with it: how much less or more is news
    std::array<std::string_view, 3> names{};
    float news_if_less = never_news, news_if_more = never_news;
    // It happens again, or goes on: what the same analysis says next is news.
    bool goes_on = false;
};
constexpr std::array facts{
    FactRow{car_ahead, 120, {"gap_ahead", "ahead", "gap"}, 0.45F},
    FactRow{car_behind, 120, {"gap_behind", "behind", "gap"}, 0.45F},
    FactRow{place, 60, {"pos"}, 1, 1},
    FactRow{laps_to_go, 180, {"laps"}, 1},
    FactRow{fuel_to_save, 900, {"save"}, never_news, 0.15F, true},
    FactRow{lap_time, 60},
    FactRow{sector_lost, 20},
    FactRow{work_to_do, 300},
    FactRow{.fact = in_flow, .known_for_s = 300, .goes_on = true},
    FactRow{.fact = lap_lost, .known_for_s = 30, .goes_on = true},
    FactRow{.fact = off_track, .known_for_s = 30, .goes_on = true},
    FactRow{.fact = contact, .known_for_s = 30, .goes_on = true},
    FactRow{tires_warm, 300},
    FactRow{tires_cold, 120},
    FactRow{may_push, 600},
    FactRow{push_now, 30},
    FactRow{greasy, 120},
    FactRow{damp, 300},
    FactRow{wet, 120},
    FactRow{drying, 600},
    FactRow{cleaner, 600},
    FactRow{slicks_in_wet, 120},
    FactRow{wets_in_dry, 300},
    FactRow{box_now, 60},
    FactRow{.fact = must_stop, .known_for_s = 900, .goes_on = true},
    FactRow{stop_lap, 900},
    FactRow{more, 0},
};
// is_known() uses one index for a row, its bit and its figure. So row 3 has to hold the fact with
// the value 8, and the rows that name a figure have to come first.
static_assert(std::ranges::all_of(facts, [](const FactRow& row) {
    const auto place = static_cast<std::size_t>(&row - facts.data());
    return row.fact == static_cast<Fact>(1U << place)
           && row.names.front().empty() == (place >= facts_with_figure);
}));

// Who has heard the one is not told the other for a while.
struct RulesOut {
    Stance told, then;
    double for_s;
};
// Each row works one way: improve shuts out flow for 120 seconds, but flow doesn't shut out
// improve. Stances that exclude each other, such as attack and hold, need two rows.
constexpr std::array contradictions{
    RulesOut{attack, hold, 90},
    RulesOut{hold | defend, attack, 90},
    RulesOut{attack | tow, steady, 120},
    RulesOut{come_in, attack | hold | duel, 90},
    RulesOut{change_tires, attack, 150},  // nobody takes risks for a place on the wrong ones
    RulesOut{come_in | change_tires, save_fuel, 120},
    RulesOut{improve, flow, 120},
    RulesOut{miss_apex, hit_apexes, 300},
    RulesOut{come_in, flow, 180},
    RulesOut{change_tires, flow, 300},
};

std::string_view topic(const Says& says) { return says.line.substr(0, says.line.find('.')); }

using Memory = std::span<const Told>;

bool is_news(const FactRow& fact, std::size_t figure, const Told& line, const Told& told) {
    if (figure >= facts_with_figure || !line.figures[figure] || !told.figures[figure]) return false;
    const float change = *line.figures[figure] - *told.figures[figure];
    return change <= -fact.news_if_less || change >= fact.news_if_more;
}

// Who has told it last
const Told* teller(const FactRow& fact, const Told& line, Memory memory) {
    // A line's own earlier telling doesn't count. For a fact that goes on, records of the same
    // topic are passed over too, so an older one of another topic may be found instead.
    const auto tells_it = [&](const Told& told) {
        return told.key != line.key && share(told.tells, fact.fact)
               && !(fact.goes_on && topic(*told.says) == topic(*line.says));
    };
    const auto found = std::find_if(memory.rbegin(), memory.rend(), tells_it);  // the newest
    return found == memory.rend() ? nullptr : &*found;
}

bool is_known(const Told& line, Memory memory) {
    // No figure is told twice in a breath, whatever else there is to say.
    constexpr double breath_s = 10;
    if (share(line.says->tells, Fact::more)) return false;
    bool knows_all = true;
    for (std::size_t i = 0; i < facts.size(); ++i) {
        const FactRow& fact = facts[i];
        if (!share(line.says->tells, fact.fact)) continue;
        const Told* told = teller(fact, line, memory);
        const double passed = told && !is_news(fact, i, line, *told) ? age(told->at, line.at) : -never;
        // A figure heard 4 seconds ago without news since makes the whole line known, even if its
        // other facts are new.
        if (i < facts_with_figure && passed < breath_s) return true;
        // A duration given for the line itself replaces the table's for each fact it tells.
        const double known_for_s = line.says->known_for_s > 0 ? line.says->known_for_s : fact.known_for_s;
        knows_all = knows_all && passed < known_for_s;
    }
    return knows_all;
}

// Who has heard that he needs other tires doesn't know that his fuel ends.
bool asks_for_more(const Told& line, const Told& told) {
    return share(line.says->stance, come_in) && !share(told.says->stance, come_in);
}

bool is_ruled_out(const Told& line, Memory memory) {
    return std::ranges::any_of(contradictions, [&](const RulesOut& rule) {
        return share(line.says->stance, rule.then) && std::ranges::any_of(memory, [&](const Told& told) {
                   return told.key != line.key && share(told.says->stance, rule.told)
                          && !asks_for_more(line, told) && age(told.at, line.at) < rule.for_s;
               });
    });
}

bool is_covered(const Told& line, Memory memory) {
    return line.says && (is_known(line, memory) || is_ruled_out(line, memory));
}

}

Told::Told(const CoachingMessage& line, double now)
    : key(std::hash<std::string_view>()(line.key)), says(what_it_says(line.key)), at(now) {
    if (!says) return;
    tells = says->tells;
    // Names are tried in order and the first that yields a figure stays. A plain `gap` fills both
    // car rows; the facts that the line tells decide which one is read.
    for (std::size_t i = 0; i < facts_with_figure; ++i)
        for (const std::string_view name : facts[i].names) {
            const auto value = std::ranges::find(line.values, name, &NamedValue::name);
            if (figures[i] || value == line.values.end()) continue;
            figures[i] = value->figure;
        }
}

// Lines without `says` are never stored, so the other methods may dereference it in each record.
// Erasing before appending moves a repeated line to the end, where teller() looks first.
void KnownFacts::tell(const CoachingMessage& line, double now) {
    const Told told(line, now);
    if (!told.says) return;
    std::erase_if(told_, [&](const Told& before) { return before.key == told.key; });
    told_.push_back(told);
}

// Whole records go, so other facts that such a line told are forgotten with it.
void KnownFacts::forget_stop() {
    std::erase_if(
        told_, [](const Told& told) { return share(told.says->stance, come_in | change_tires | save_fuel); });
}

// Clears the bit in the record's own copy only. The stance is read from `says`, so what the line
// ruled out stays ruled out.
void KnownFacts::forget(Fact fact) {
    for (Told& told : told_)
        told.tells =
            static_cast<Fact>(static_cast<std::uint32_t>(told.tells) & ~static_cast<std::uint32_t>(fact));
}

bool KnownFacts::has_been_told(const CoachingMessage& line, double now) const {
    const Told told(line, now);
    return told.says && is_known(told, told_);
}

bool KnownFacts::is_told_or_ruled_out(const CoachingMessage& line, double now) const {
    return is_covered(Told(line, now), told_);
}

// The null test does for this single record what tell() does for stored ones: is_covered() reads
// `says` of what was told without asking.
bool covers(const CoachingMessage& told, const CoachingMessage& line, double now) {
    const Told before(told, now);
    return before.says && is_covered(Told(line, now), {&before, 1});
}

}
