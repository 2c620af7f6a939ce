/*
 * Gathers the driver's faults by track, kind and corner and works out which kinds cost the most
 * time. note() and forget() change the sums, lap_done() counts the laps they are spread over, and
 * after such changes rank() renews the top weakness that publish() hands out. judge() limits the
 * estimates to the gain that the driver's own laps have shown and speaks of the first one at most
 * every fifth lap. The state is kept per track, and names of corners must be known before a
 * ranking looks them up.
 */
#include "driving/analyses/laps/weaknesses.h"

#include "base/log.h"
#include "base/texts.h"
#include "driving/analyses/laps/optimal_lap.h"
#include "driving/corners/corner_scores.h"
#include "driving/driving_snapshot.h"
#include "driving/laps/lap_result.h"
#include "driving/tick/analyses.h"
#include "driving/tick/race_moment.h"
#include "tracks/corner_position.h"

#include <algorithm>

namespace driving {

using coaching::CoachingMessage;

namespace {

constexpr std::size_t most = 3;  // weaknesses, and places of each

// The losses are negated, so that sorting upwards puts the costliest first and, among equals, the
// lower corner number. Corner 0 is left out, as note() stores no name for it; a missing name for
// any other would make at() throw.
std::vector<std::string> costliest(const auto& places, const auto& names) {
    std::vector<std::pair<double, std::uint8_t>> sorted;
    sorted.reserve(places.size());
    for (const auto& [corner, sum] : places)
        if (corner > 0) sorted.emplace_back(-sum.loss, corner);
    std::ranges::sort(sorted);
    std::vector<std::string> found;
    for (const auto& [loss, corner] : sorted)
        if (found.size() < most) found.push_back(names.at(corner));
    return found;
}

double gain_of(const std::vector<Weakness>& weaknesses) {
    double all = 0;
    for (const Weakness& weakness : weaknesses) all += weakness.loss;
    return all;
}

}

// Sums a kind over its places and spreads the loss over the laps. 18 s in 4 laps would be 4.5 s a
// lap: that is reported as 3 s and marked as a lower bound. Severity is the mean per fault, where
// the 1 avoids a division by zero if no fault is left.
Weakness Weaknesses::per_lap(std::string_view kind, const Places& places, const Seen& seen) {
    constexpr double believable = 3;  // s a lap
    Sum all;
    for (const auto& [place, sum] : places) {
        all.faults += sum.faults;
        all.severity += sum.severity;
        all.loss += sum.loss;
    }
    const double each_lap = all.loss / static_cast<double>(seen.laps);
    return {.kind = kind,
            .faults = all.faults,
            .severity = all.severity / static_cast<float>(std::max<std::size_t>(all.faults, 1)),
            .loss = std::min(each_lap, believable),
            .is_at_least = each_lap > believable,
            .places = costliest(places, seen.names)};
}

// The name goes in before the ranking, which needs it. A fault at corner 0 counts towards its
// kind, but without a place.
void Weaknesses::note(const std::string& track, const Fault& fault) {
    Seen& seen = tracks_[track];
    if (fault.corner > 0) seen.names[fault.corner] = fault.place;
    Sum& sum = seen.kinds[fault.kind][fault.corner];
    ++sum.faults;
    sum.severity += fault.severity;
    sum.loss += fault.loss;
    rank(track);
}

void Weaknesses::forget(const std::string& track, std::string_view kind, std::uint8_t corner) {
    // Ranks again only if something was erased. Names and laps stay as they are.
    if (tracks_[track].kinds[kind].erase(corner) > 0) rank(track);
}

// As the corner coach and the session's report measure them
void Weaknesses::follow_corners(const Tick& tick) {
    Seen& seen = tracks_[tick.track.key];
    if (tick.corners)
        for (const names::CornerDefinition& corner : tick.corners->corners)
            seen.names[corner.corner_number] =
                tracks::corner_label(tick.texts, corner, tick.coaching.corner_naming);
    const auto worst = tick.corner_scores ? tick.corner_scores->worst_three().front() : std::nullopt;
    // Takes only a corner whose name is known, since worst() looks it up with at(). If there is
    // none, the earlier one stays.
    if (worst && seen.names.contains(worst->corner)) seen.costliest_corner = worst->corner;
}

void Weaknesses::lap_done(const Tick& tick) {
    // Once set it stays set, and was_told() then says yes to any line.
    is_coached_ |= tick.is_coached;
    follow_corners(tick);
    // Counted before ranking, so that the losses are spread over this lap too.
    ++tracks_[tick.track.key].laps;
    rank(tick.track.key);
}

// Makes a new object each time instead of changing the old one, so a snapshot that holds the old
// one is not altered. The gain comes from the latest judge() on this track.
void Weaknesses::rank(const std::string& track) {
    Seen& seen = tracks_[track];
    auto ranked = worst(track, seen.shown_gain);
    const bool has_one = !ranked.empty() && ranked.front().is_worth_a_word();
    seen.top = has_one ? std::make_shared<const Weakness>(std::move(ranked.front())) : nullptr;
}

void Weaknesses::publish(const Tick& tick, DrivingSnapshot& snapshot) const {
    if (const auto seen = tracks_.find(tick.track.key); seen != tracks_.end())
        snapshot.top_weakness = seen->second.top;
}

std::vector<Weakness> Weaknesses::worst(const std::string& track, std::optional<double> shown_gain) const {
    const auto seen = tracks_.find(track);
    if (seen == tracks_.end()) return {};
    constexpr std::size_t fewest = 3;  // faults
    std::vector<Weakness> worst;
    for (const auto& [kind, places] : seen->second.kinds)
        if (Weakness weakness = per_lap(kind, places, seen->second); weakness.faults >= fewest)
            worst.push_back(std::move(weakness));
    // Stable, so kinds of equal impact keep the order in which they are stored.
    std::ranges::stable_sort(worst, std::greater(), &Weakness::impact);
    worst.resize(std::min(worst.size(), most));
    const std::uint8_t costliest_corner = seen->second.costliest_corner;
    // Minor means that its costliest place is not the corner that costs the most overall. Names
    // are compared, not numbers; without such a corner or without places nothing is minor.
    for (Weakness& weakness : worst)
        weakness.is_minor = costliest_corner > 0 && !weakness.places.empty()
                            && weakness.places.front() != seen->second.names.at(costliest_corner);

    const double promised = gain_of(worst);
    if (!shown_gain || *shown_gain >= promised) return worst;
    for (Weakness& weakness : worst) {
        // Shares the shown gain out in proportion: if 2.0 s are promised and 0.5 s shown, a loss
        // of 1.2 s becomes 0.3 s. The figure no longer comes from the cap, so it is not a lower
        // bound any more.
        weakness.loss *= *shown_gain / promised;
        weakness.is_at_least = false;
    }
    return worst;
}

std::optional<CoachingMessage> weakness_line(const std::vector<Weakness>& worst, const Texts& texts) {
    // "Your biggest loss" is nothing else than what the corner coach works on.
    if (worst.empty() || !worst.front().is_worth_a_word() || worst.front().is_minor) return std::nullopt;
    const Weakness& first = worst.front();
    std::string time = fmt::format("{:.1f}s", first.loss);
    if (first.is_at_least) time = texts.translate("weakness.time_floor", {{"t", time}});
    return CoachingMessage{
        .key = "weakness.coaching",
        .values = {{"name", texts.translate(fmt::format("weakness.name.{}", first.kind))},
                   {"time", std::move(time)},
                   {"loc", first.places.empty()
                               ? std::string()
                               : texts.translate("weakness.loc_one", {{"a", first.places.front()}})}},
        .expiry_s = 10,
        .category = "weakness"};
}

// The time changes from lap to lap and is ignored; the name and the place must both be among the
// values told. Before anything was told the answer is no, unless the driver is coached.
bool Weaknesses::was_told(const CoachingMessage& line) const {
    const auto is_of_the_moment = [](const NamedValue& value) { return value.name == "time"; };
    const auto is_known = [&](const NamedValue& value) {
        return is_of_the_moment(value) || std::ranges::count(told_, value) > 0;
    };
    return is_coached_ || (!told_.empty() && std::ranges::all_of(line.values, is_known));
}

void Weaknesses::judge(const Tick& tick, Lines& lines, Analyses& all) {
    constexpr int every = 5;  // laps
    const LapResult& lap = *tick.lap;
    const auto best = lap.best_before ? std::optional(lap.best_before->best_lap_time) : std::nullopt;
    const auto shown_gain = all.get<OptimalLap>().shown_gain(best);
    // Stored before the early return below, so that the published weakness follows the shown gain
    // on laps without a line too.
    tracks_[tick.track.key].shown_gain = shown_gain;
    rank(tick.track.key);
    // Laps 5, 10, 15 and so on. The first check keeps out lap 0, which the remainder alone would
    // let through. The cooldown is merely asked here and starts once there is a line, so a lap
    // with nothing to say does not use it up.
    if (lap.driven.lap_number < every || lap.driven.lap_number % every != 0 || is_last_lap(tick)
        || !rest_.is_due(tick.now, tick.cooldown_factor()))
        return;
    follow_corners(tick);
    // Ranked without a limit here, to log how far the raw estimate exceeds the shown gain.
    if (const double promised = gain_of(worst(tick.track.key, {})); shown_gain && *shown_gain < promised)
        log_info(
            "[WEAKNESS] CVX-3874: top-3 estimate of {:.1f}s on {} exceeds the {:.1f}s the driver has "
            "demonstrated. Scaling the reported gains by {:.2f}.",
            promised, tick.track.key, *shown_gain, *shown_gain / promised);
    auto line = weakness_line(worst(tick.track.key, shown_gain), tick.texts);
    if (!line) return;
    rest_.start(tick.now);
    // The values are copied before the line is moved away on the next line.
    WhenHeard knows = [values = line->values](Weaknesses& self) { self.tell(values); };
    lines.add(std::move(*line), std::move(knows));
}

}
