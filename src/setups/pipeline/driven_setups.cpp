/*
 * Ranks the setups that were driven by their pace, and answers from that which one to run, whether
 * the newest one was a step back, and whether an earlier verdict still holds. Sessions on equal
 * lever values are first pooled into a group. Two groups are then compared, either lap by lap in
 * shared bands of fuel and tire age, or by the pace of whole sessions, which needs less detail.
 * The input has to come newest first, since the groups inherit that order and several steps take
 * the front as the latest. Results point into the caller's setups, which must outlive them.
 */
#include "setups/pipeline/driven_setups.h"

#include "setups/formats/ac_file.h"
#include "setups/garages/garage.h"
#include "setups/log_target.h"

#include <fmt/ranges.h>

namespace setups {
namespace {

// With fewer laps than this on either side there is no verdict at all, which is not the same as a
// verdict of "not slower".
constexpr std::size_t laps_to_tell = 5;
// Laps share a band when the fuel divided by this has the same whole part: 30.5 L and 39 L both
// fall into band 3, while 40 L is in band 4.
constexpr double fuel_band_l = 10;

// Another driver, a learner's next evening or a broken car: no few clicks cost so much.
bool is_beyond_any_setup(double pace, double other) {
    // Two percent of the faster time: beside a lap of 100 s, one of 102.5 s is not compared any
    // more.
    return std::fabs(pace - other) > 0.02 * std::min(pace, other);
}

// A column that a snapshot lacks counts as zeros.
using LeverValues = std::array<std::array<std::int32_t, 2>, ranked_levers.size()>;

// The same setup, however often it was driven.
struct Group {
    LeverValues values;
    // In the order of the input, so the newest first. There is at least one, because groups_of
    // adds the member right after it makes the group; newest() relies on that.
    DrivenSetups members;

    [[nodiscard]] const SetupSnapshot& newest() const { return members.front()->snapshot; }
};

// A lever with one slot leaves its second value at zero in all groups, so comparing whole arrays
// stays exact.
LeverValues lever_values(const SetupSnapshot& snapshot, bool with_fast_bump) {
    LeverValues values{};
    for (std::size_t i = 0; i < ranked_levers.size(); ++i) {
        const auto [first, count] = ranked_levers[i].slots;
        // Left at zero for all setups of the call, so that fast bump neither splits a group nor
        // counts as a decided lever.
        if (first >= Slot::bump_fast && first < Slot::rebound_fast && !with_fast_bump) continue;
        for (std::size_t wheel = 0; wheel < count; ++wheel)
            values[i][wheel] = click_at(snapshot, first + wheel).value_or(0);
    }
    return values;
}

// Takes its own copy of the list, as it drops the proposals from it. A group stands where its
// newest member stood, so the first group is that of the newest setup that is no proposal.
std::vector<Group> groups_of(DrivenSetups members) {
    std::erase_if(members, [](const DrivenSetup* setup) { return setup->snapshot.is_proposal; });
    // Setups from before that column still group with the newer ones.
    const bool with_fast_bump = std::ranges::all_of(
        members, [](const DrivenSetup* setup) { return setup->snapshot.bump_fast.has_value(); });
    std::vector<Group> groups;
    for (const DrivenSetup* setup : members) {
        const LeverValues values = lever_values(setup->snapshot, with_fast_bump);
        const auto same = std::ranges::find(groups, values, &Group::values);
        (same == groups.end() ? groups.emplace_back(Group{values, {}}) : *same).members.push_back(setup);
    }
    return groups;
}

// A lever counts as decided as soon as one other group has it elsewhere, even a group that was
// never compared on pace. The snapshot belongs to the caller's setup and not to the group, so the
// result may outlive the groups.
Winner winner_of(const Group& best, const std::vector<Group>& groups, bool is_newest) {
    Winner winner{&best.newest(), {}, is_newest};
    for (const Group& other : groups)
        for (std::size_t i = 0; i < ranked_levers.size(); ++i)
            if (other.values[i] != best.values[i]) winner.decided.set(i);
    return winner;
}

std::string decided_names(const Winner& winner) {
    std::vector<std::string_view> names;
    for (std::size_t i = 0; i < ranked_levers.size(); ++i)
        if (winner.decided[i]) names.push_back(ranked_levers[i].name);
    return fmt::to_string(fmt::join(names, ","));
}

// With any setup a lap takes longer on a hotter track. What is not known speaks against nothing.
bool is_like_heat(std::optional<double> a, std::optional<double> b) {
    // Exactly five degrees apart still counts as alike.
    constexpr double like_degrees = 5;
    return !a || !b || std::fabs(*a - *b) <= like_degrees;
}

bool was_driven(const DrivenSetup* setup) { return !setup->laps.empty(); }

// With any setup he is a tenth faster on one evening than on another. More laps don't show that, only more
// evenings do. The variance that is left, in s².
double form_in(const DrivenSetups& evenings) {
    // Of one evening. Between two evenings it grows by the root of two, to about 0.1 s.
    constexpr double deviation = 0.07;  // s
    const auto driven = std::ranges::count_if(evenings, was_driven);
    // One evening leaves 0.0049 s², four leave about 0.0012. The lower bound of one keeps a group
    // without laps from dividing by zero.
    return std::pow(deviation, 2) / static_cast<double>(std::max<std::ptrdiff_t>(driven, 1));
}

// ---- by the pace of whole sessions

std::optional<double> track_temp_of(const DrivenSetup& setup) {
    std::vector<double> degrees;
    for (const database::LapFuelRow& lap : setup.laps)
        if (lap.track_temp) degrees.push_back(*lap.track_temp);
    return median(std::move(degrees));
}

// Zero stands for a snapshot without any pace; learned_winner drops those before it pools them.
double pace_of(const SetupSnapshot& snapshot) {
    return snapshot.median_lap_time.value_or(snapshot.avg_lap_time.value_or(0));
}

struct PooledPace {
    double mean = 0, laps = 0;
    std::optional<double> spread;

    // May be called only when there is a spread. The mean takes the place of the median here.
    [[nodiscard]] RobustSpread as_spread() const { return {mean, *spread, static_cast<std::size_t>(laps)}; }
};

// Weighs sessions by their laps: ten laps at 100.0 s and five at 100.6 s give 100.2 s. The group
// needs at least one lap in total, or the division has no meaning.
PooledPace pooled_pace(const Group& group) {
    PooledPace pooled;
    for (const DrivenSetup* setup : group.members) {
        pooled.laps += setup->snapshot.total_laps;
        pooled.mean += setup->snapshot.total_laps * pace_of(setup->snapshot);
    }
    pooled.mean /= pooled.laps;
    double squares = 0;
    for (const DrivenSetup* setup : group.members) {
        const SetupSnapshot& snapshot = setup->snapshot;
        // One session without a spread leaves the whole pool without one, and learned_winner then
        // falls back to a fixed margin.
        if (!snapshot.lap_spread) return pooled;
        // The scatter within a session plus how far that session lies from the pooled mean. In the
        // example above, with a spread of 0.3 s in both, that is 10 * (0.09 + 0.04) + 5 * (0.09 +
        // 0.16) = 2.55, and over 15 laps a spread of about 0.41 s.
        squares += snapshot.total_laps
                   * (std::pow(*snapshot.lap_spread, 2) + std::pow(pace_of(snapshot) - pooled.mean, 2));
    }
    pooled.spread = std::sqrt(squares / pooled.laps);
    return pooled;
}

// Since he was that much slower, or faster, on the very same setup, or came back from a long break, something
// else has changed: the driver, his pedals or the game. What he drove before tells nothing of a setup of
// today.
DrivenSetups driven_as_lately(const DrivenSetups& driven) {
    constexpr double another_pace = 0.01;  // of a lap
    constexpr std::int64_t long_break_s = 28 * 86'400;
    // Whatever was created at this time or before is dropped. The initial value keeps everything.
    std::int64_t incomparable_until = INT64_MIN;
    const DrivenSetup* next = nullptr;
    for (const DrivenSetup* setup : driven) {
        // A setup without laps tells nothing of when he drove, so it must not bridge a break.
        if (setup->laps.empty()) continue;
        if (next && next->snapshot.created_at - setup->snapshot.created_at > long_break_s)
            incomparable_until = std::max(incomparable_until, setup->snapshot.created_at);
        next = setup;
    }
    // A median of fewer than five laps could end the comparable past by chance, so it counts as
    // unknown.
    const auto pace_on = [](const DrivenSetup* setup) {
        std::vector<double> times;
        for (const database::LapFuelRow& lap : setup->laps) times.push_back(lap.lap_time);
        return times.size() < laps_to_tell ? std::nullopt : median(std::move(times));
    };
    for (const Group& group : groups_of(driven)) {
        const DrivenSetup* later = nullptr;
        std::optional<double> pace;
        for (const DrivenSetup* setup : group.members) {
            const SetupSnapshot& earlier = setup->snapshot;
            // Walking back in time, this keeps the pace of the next newer session on the same
            // setup and stores that of this one. Only direct neighbours are compared: a session
            // with too few laps interrupts the chain. In the first round there is no pace from
            // before, so `later` is not read while it is null.
            const auto after = std::exchange(pace, pace_on(setup));
            // A different kind of session or a hotter track would explain the gap by itself. On a
            // lap of 100 s it has to be more than 1 s.
            if (after && pace && later->snapshot.session_type == earlier.session_type
                && is_like_heat(track_temp_of(*later), track_temp_of(*setup))
                && std::fabs(*after - *pace) > another_pace * std::min(*after, *pace))
                incomparable_until = std::max(incomparable_until, earlier.created_at);
            later = setup;
        }
    }
    DrivenSetups lately;
    // The earlier session of such a pair goes as well, since the cutoff is its own time; the later
    // one stays.
    std::ranges::copy_if(driven, std::back_inserter(lately), [=](const DrivenSetup* setup) {
        return setup->snapshot.created_at > incomparable_until;
    });
    return lately;
}

// ---- by laps at the same fuel

// A race has other cars and often harder tires than qualifying, and the end of a long run has older ones than
// a short run with the same fuel: a lap is slower there with any setup.
struct LapBand {
    // A view into the snapshot's text: the setups must outlive the map.
    std::string_view session_type;
    std::int32_t fuel, tire_age;

    auto operator<=>(const LapBand&) const = default;
};
using Laps = std::vector<database::LapFuelRow>;
using LapsByBand = std::map<LapBand, Laps>;

// Tires of 0 to 7 laps share a band, then those of 8 to 15. A lap with unknown fuel goes into band
// 0, with the nearly empty tanks.
void add_laps(LapsByBand& bands, std::string_view session_type, std::span<const database::LapFuelRow> laps) {
    constexpr std::int32_t tire_age_band_laps = 8;
    for (const database::LapFuelRow& lap : laps) {
        const auto fuel = saturated<std::int32_t>(std::floor(lap.fuel.value_or(0) / fuel_band_l));
        bands[{session_type, fuel, lap.laps_since_pits / tire_age_band_laps}].push_back(lap);
    }
}

LapsByBand laps_by_band(const DrivenSetups& setups) {
    LapsByBand bands;
    for (const DrivenSetup* setup : setups) add_laps(bands, setup->snapshot.session_type, setup->laps);
    return bands;
}

// Keeps a lap when at least one lap of the other side was driven in like heat; it need not match
// all of them.
std::vector<double> times_in_like_heat(const Laps& laps, const Laps& others) {
    std::vector<double> times;
    for (const database::LapFuelRow& lap : laps)
        if (std::ranges::any_of(others, [&](const database::LapFuelRow& other) {
                return is_like_heat(lap.track_temp, other.track_temp);
            }))
            times.push_back(lap.lap_time);
    return times;
}

// Each lap counts by how far it lies from the middle of its band. None: too few laps in shared bands.
std::optional<Duel> at_matching_fuel(const LapsByBand& a, const LapsByBand& b) {
    std::vector<double> middles, of_a, of_b;
    for (const auto& [band, laps] : a) {
        const auto other = b.find(band);
        if (other == b.end()) continue;
        const auto times = times_in_like_heat(laps, other->second),
                   others = times_in_like_heat(other->second, laps);
        // Likeness of heat works both ways: if no lap of one side has a partner, none of the other
        // has. So one check is enough for both medians below.
        if (times.empty()) continue;
        // Taking the middle of both medians removes what fuel and tires cost. With medians of 90.0
        // and 90.4 s the middle is 90.2 s and the sides lie around -0.2 and +0.2 s, just as they
        // would in a heavier band at 92.0 and 92.4 s. So laps of different bands can be pooled.
        const double middle = middles.emplace_back((*median(times) + *median(others)) / 2);
        for (const double time : times) of_a.push_back(time - middle);
        for (const double time : others) of_b.push_back(time - middle);
    }
    // Added back to both sides alike, which leaves their gap as it is but makes lap times of the
    // offsets again, as the two percent limit and the log need them. Without a shared band there
    // is none.
    const auto typical = median(middles);
    if (!typical) return std::nullopt;
    for (double& time : of_a) time += *typical;
    for (double& time : of_b) time += *typical;
    const auto spread_a = robust_spread(std::move(of_a)), spread_b = robust_spread(std::move(of_b));
    // Asked only for whether there are enough laps on both sides, not for who is slower.
    if (!spread_a || !spread_b || !runs_meaningfully_slower(*spread_a, *spread_b).has_value()
        || is_beyond_any_setup(spread_a->median, spread_b->median))
        return std::nullopt;
    // The form stays at zero here; Ranking fills it in from the evenings of both groups.
    return Duel{*spread_a, *spread_b};
}

// Every setup against every other one.
struct Ranking {
    // The duels and the two latest groups are pointers into `groups`, so that vector must not
    // change after this. A pair is compared once, in the order of the groups, and so the lookups
    // below have to try it both ways round.
    explicit Ranking(const DrivenSetups& driven) : groups(groups_of(driven)) {
        std::vector<LapsByBand> laps;
        for (const Group& group : groups) laps.push_back(laps_by_band(group.members));
        for (std::size_t a = 0; a < groups.size(); ++a)
            for (std::size_t b = a + 1; b < groups.size(); ++b)
                if (auto duel = at_matching_fuel(laps[a], laps[b])) {
                    duel->form = form_in(groups[a].members) + form_in(groups[b].members);
                    duels.push_back({&groups[a], &groups[b], *duel});
                }
        // By the newest session with laps, which may differ from the order of the groups: a setup
        // that was exported last but not driven must not pass for the last one. Groups without
        // laps go to the end.
        const auto driven_at = [](const Group& group) {
            const auto newest = std::ranges::find_if(group.members, was_driven);
            return newest == group.members.end() ? INT64_MIN : (*newest)->snapshot.created_at;
        };
        std::vector<const Group*> by_age;
        for (const Group& group : groups) by_age.push_back(&group);
        std::ranges::sort(by_age, std::greater(), [&](const Group* group) { return driven_at(*group); });
        if (!by_age.empty()) last = by_age[0];
        if (by_age.size() > 1) before_last = by_age[1];
    }

    // By the usual two standard errors. The texts are views into the snapshots, one for each
    // loser.
    [[nodiscard]] std::vector<std::string_view> beaten_by(const Group& group) const {  // their sessions
        std::vector<std::string_view> sessions;
        for (const auto& [a, b, duel] : duels)
            if ((a == &group && duel.a_wins()) || (b == &group && duel.b_wins()))
                sessions.emplace_back((a == &group ? b : a)->newest().session_id);
        return sessions;
    }
    // A pair without a duel counts as not beaten, in either direction.
    [[nodiscard]] bool has_beaten(const Group& winner, const Group& loser, double standard_errors = 2) const {
        return std::ranges::any_of(duels, [&](const Pair& pair) {
            return (pair.a == &winner && pair.b == &loser && pair.duel.a_wins(standard_errors))
                   || (pair.b == &winner && pair.a == &loser && pair.duel.b_wins(standard_errors));
        });
    }
    // Among many old setups one is always faster by chance: the more there are, the further it has to lie
    // ahead. The one that the last has replaced is no such pick.
    [[nodiscard]] bool has_clearly_beaten_last(const Group& group) const {
        // At least one, so that the logarithm below doesn't become negative.
        const auto others = static_cast<double>(std::max<std::size_t>(groups.size(), 2) - 1);
        // Two groups need 2 standard errors, ten need the root of 4 + 2 * ln 9, about 2.9.
        return has_beaten(group, *last, &group == before_last ? 2 : std::sqrt(4 + 2 * std::log(others)));
    }
    // To have beaten some other is not enough, it has to be the last one.
    [[nodiscard]] const Group* best() const {
        // The last setup has to have beaten some other one, an older one has to have beaten the
        // last, and nobody may have beaten either. If several pass, the one with the newest member
        // is returned, as the groups are in that order.
        for (const Group& group : groups) {
            const auto beats_it = [&](const Group& other) { return has_beaten(other, group); };
            if ((&group == last ? !beaten_by(group).empty() : has_clearly_beaten_last(group))
                && std::ranges::none_of(groups, beats_it))
                return &group;
        }
        return nullptr;
    }

    struct Pair {
        const Group *a, *b;
        Duel duel;
    };
    std::vector<Group> groups;
    std::vector<Pair> duels;
    const Group *last = nullptr, *before_last = nullptr;  // that were driven
};

// Files with the same cold pressures can't be told apart by them. Who has stayed on the old one slides as
// before.
bool slides_otherwise(const DrivenSetups& some, const DrivenSetups& others) {
    struct Slid {
        double under = 0, over = 0, laps = 0;

        // Above zero the rear slides more often than the front. Both values divide by the laps, so
        // they are asked only after the check for zero laps.
        [[nodiscard]] double lean() const { return (over - under) / laps; }
        // The squared standard error of the lean, as for counts of chance events, whose variance
        // is about their number.
        [[nodiscard]] double chance_squared() const { return (over + under) / (laps * laps); }
    };
    const auto slid_on = [](const DrivenSetups& setups) {
        Slid sum;
        for (const DrivenSetup* setup : setups) {
            const database::Slides& slides = setup->snapshot.slides;
            sum.under += slides.understeer[0];
            sum.over += slides.oversteer[0];
            sum.laps += slides.laps;
        }
        return sum;
    };
    const Slid a = slid_on(some), b = slid_on(others);
    // Without slides on one side nothing speaks for the same file, so they count as different.
    if (a.laps == 0 || b.laps == 0) return true;
    // With 30 oversteers and 10 understeers in 20 laps against the reverse, the leans are 1 and
    // -1. Their gap of 2 exceeds 3 * sqrt(0.1 + 0.1), about 1.34, so they slide otherwise.
    return std::fabs(a.lean() - b.lean()) > 3 * std::sqrt(a.chance_squared() + b.chance_squared());
}

}

double min_detectable_difference(const RobustSpread& a, const RobustSpread& b, double standard_errors,
                                 double form) {
    // A driver scatters alike with either setup, and a few laps show little of it.
    const auto laps = [](const RobustSpread& of) {
        return static_cast<double>(std::max<std::size_t>(of.count, 1));
    };
    // One common variance, in which the side with more laps weighs more, so that a few laps that
    // happen to be even don't feign certainty.
    const double variance =
        (laps(a) * std::pow(a.spread, 2) + laps(b) * std::pow(b.spread, 2)) / (laps(a) + laps(b));
    // Ten laps on each side with spreads of 0.3 s give 2 * sqrt(0.009 + 0.009), about 0.27 s; with
    // one evening each as form it is about 0.33 s. Even laps without any scatter need a gap of 0.1
    // s.
    return std::max(standard_errors * std::sqrt(variance / laps(a) + variance / laps(b) + form), 0.1);
}

std::optional<bool> runs_meaningfully_slower(const RobustSpread& best, const RobustSpread& current,
                                             double standard_errors, double form) {
    if (best.count < laps_to_tell || current.count < laps_to_tell) return std::nullopt;
    // False also when the current one is the faster: it says nothing of the other direction, which
    // has to be asked with the sides swapped.
    return current.median - best.median > min_detectable_difference(best, current, standard_errors, form);
}

std::optional<Duel> at_matching_fuel(std::span<const database::LapFuelRow> a,
                                     std::span<const database::LapFuelRow> b) {
    LapsByBand of_a, of_b;
    // All laps are of one session, so an empty type puts them under the same kind.
    add_laps(of_a, {}, a);
    add_laps(of_b, {}, b);
    return at_matching_fuel(of_a, of_b);
}

std::optional<Winner> learned_winner(const DrivenSetups& all, VariantKey variant) {
    constexpr double margin_without_spread = 0.3;
    DrivenSetups driven = driven_as_lately(all);
    // Written as a negation so that a pace that is not a number is dropped, too.
    std::erase_if(driven, [&](const DrivenSetup* setup) {
        const SetupSnapshot& snapshot = setup->snapshot;
        return snapshot.is_proposal || snapshot.session_type != name_of(variant.session)
               || !(pace_of(snapshot) > 0 && snapshot.total_laps > 0);
    });
    // From the newest session that is left. If its heat is unknown, no session is dropped for its
    // heat.
    const auto today = driven.empty() ? std::nullopt : track_temp_of(*driven.front());
    std::erase_if(driven,
                  [&](const DrivenSetup* setup) { return !is_like_heat(track_temp_of(*setup), today); });
    std::vector<Group> groups = groups_of(driven);
    // The laps of all sessions in a group count together: two sessions of three laps pass.
    std::erase_if(groups, [](const Group& group) { return pooled_pace(group).laps < laps_to_tell; });
    // The first group is still that of the newest setup here; the others are measured against its
    // pace.
    const double last = groups.empty() ? 0 : pooled_pace(groups.front()).mean;
    std::erase_if(groups,
                  [=](const Group& group) { return is_beyond_any_setup(pooled_pace(group).mean, last); });
    if (groups.size() < 2) {
        pipeline_log.info(
            "[SETUP] CVX-3984: no learned setup for '{}' - {} distinct setup(s) with >= {} laps, need 2",
            variant.text(), groups.size(), laps_to_tell);
        return std::nullopt;
    }
    // Has to be taken before the sort puts the fastest group first. It points to the caller's
    // snapshot, so the sort doesn't move it.
    const SetupSnapshot* newest = &groups.front().newest();
    // Stable, so that of two groups with the same mean the newer stays ahead.
    std::ranges::stable_sort(groups, {}, [](const Group& group) { return pooled_pace(group).mean; });
    const PooledPace best = pooled_pace(groups[0]), next = pooled_pace(groups[1]);
    const bool have_spreads = best.spread && next.spread;
    const double gap = next.mean - best.mean;
    const double form = form_in(groups[0].members) + form_in(groups[1].members);
    const double margin = have_spreads
                              ? min_detectable_difference(best.as_spread(), next.as_spread(), 2, form)
                              : margin_without_spread;
    // Without spreads a gap of exactly 0.3 s is enough; the tiny allowance is for rounding, as the
    // difference of two such times may come out just below it. With spreads the gap has to exceed
    // the margin.
    if (!(have_spreads ? gap > margin : gap >= margin - 1e-9)) {
        pipeline_log.info(
            "[SETUP] CVX-3984: no learned setup for '{}' - best {:.3f}s beats runner-up {:.3f}s by only "
            "{:.3f}s, "
            "need more than {:.3f}s (CVX-5956)",
            variant.text(), best.mean, next.mean, gap, margin);
        return std::nullopt;
    }
    const Winner winner = winner_of(groups[0], groups, &groups[0].newest() == newest);
    pipeline_log.info(
        "[SETUP] CVX-3984: '{}' learned from {} recorded setups - winner averaged {:.3f}s, {:.3f}s clear of "
        "the "
        "runner-up (session={} laps={} margin={:.3f}) - decided [{}]",
        variant.text(), groups.size(), best.mean, gap, winner.snapshot->session_id, best.laps, margin,
        decided_names(winner));
    return winner;
}

// Takes setups of all kinds of session; the variant only names them in the log. Laps of different
// kinds still don't meet, as the kind is part of their band.
std::optional<Winner> fuel_matched_setup(const DrivenSetups& all, VariantKey variant) {
    const DrivenSetups driven = driven_as_lately(all);
    const Ranking ranking(driven);
    for (const auto& [a, b, duel] : ranking.duels)
        pipeline_log.info(
            "[SETUP] CVX-5985: '{}' sessions {} vs {} at matching fuel: {:.3f}s over {} laps vs {:.3f}s over "
            "{} "
            "laps",
            variant.text(), a->newest().session_id, b->newest().session_id, duel.a.median, duel.a.count,
            duel.b.median, duel.b.count);
    const Group* best = ranking.best();
    if (!best) {
        pipeline_log.info(
            "[SETUP] CVX-5985: no fuel-matched winner for '{}' ({} setups, {} pair(s) with {} laps a side in "
            "a "
            "shared {} L fuel band), falling back to the within-variant ranking",
            variant.text(), ranking.groups.size(), ranking.duels.size(), laps_to_tell, fuel_band_l);
        return std::nullopt;
    }
    const Winner winner = winner_of(*best, ranking.groups, best == ranking.last);
    const auto beaten = ranking.beaten_by(*best);
    pipeline_log.info(
        "[SETUP] CVX-5985: '{}' runs the sheet of session {} ({} type), faster at matching fuel than {} "
        "other "
        "setup(s) [sessions {}] - decided [{}]",
        variant.text(), winner.snapshot->session_id, winner.snapshot->session_type, beaten.size(),
        fmt::join(beaten, ","), decided_names(winner));
    return winner;
}

bool has_gone_far_for_nothing(const DrivenSetups& driven, const ManagedSetup& now, const Garage& garage) {
    constexpr std::int32_t far = 4;
    constexpr std::int64_t long_break_s = 28 * 86'400;
    const auto clicks_since = [&](const DrivenSetup* setup, Slot slot) {
        // From raw values to clicks: from 4 to 10 with a click size of 2 is 3 clicks.
        return (click_at(now.values, slot) - *click_at(setup->snapshot, slot)) / click_size(now, slot);
    };
    // Moves in opposite directions add up: front bar +2, rear bar -1 and wing +1 make 4 clicks,
    // which is far.
    const auto clicks_from = [&](const DrivenSetup* setup) {
        return std::abs(clicks_since(setup, Slot::arb_front)) + std::abs(clicks_since(setup, Slot::arb_rear))
               + std::abs(clicks_since(setup, Slot::rear_wing));
    };
    DrivenSetups near, before;
    const SetupSnapshot* next = nullptr;
    for (const DrivenSetup* setup : driven) {
        if (!was_driven(setup)) continue;
        // After a long break he is slower on any setup.
        if (next && next->created_at - setup->snapshot.created_at > long_break_s) break;
        next = &setup->snapshot;
        // `near` is the unbroken run of latest sessions around today's balance. Once a far one has
        // come up, older sessions that are near again go into neither list, since they were driven
        // before the move.
        if (clicks_from(setup) >= far)
            before.push_back(setup);
        else if (before.empty())
            near.push_back(setup);
    }
    // Slides are counted while he is on our file.
    const auto was_seen_on_it = [](const DrivenSetup* setup) { return setup->snapshot.slides.laps > 0; };
    // Here the near laps are known to be from the new balance, so the suspicion that he stayed on
    // an old file falls away. One near session without counted slides is enough to go on to the
    // comparison of pace.
    if (garage.shows_loaded_file() && std::ranges::all_of(near, was_seen_on_it)
        && (garage.tells_clicks || slides_otherwise(near, before)))
        return false;
    const auto duel = at_matching_fuel(laps_by_band(near), laps_by_band(before));
    // Too few comparable laps are no reason to say so; with enough of them, the near side has to
    // be clearly faster to refute it.
    return duel && !duel->a_wins();
}

std::optional<Regression> find_regression(const DrivenSetups& all, VariantKey variant) {
    const DrivenSetups driven = driven_as_lately(all);
    const auto was_driven_in_such = [&](const DrivenSetup* setup) {
        return was_driven(setup) && setup->snapshot.session_type == name_of(variant.session);
    };
    // The newest session of this kind with laps, not simply the newest setup.
    const auto newest = std::ranges::find_if(driven, was_driven_in_such);
    if (newest == driven.end()) return std::nullopt;
    constexpr double beyond_chance = 4;  // standard errors
    // Small steps show only when they have added up. After a session of another kind the next file goes back,
    // too, but the changes are offered again unless it was beyond all chance.
    const Ranking ranking(driven);
    // Null when nothing but proposals was left to group.
    if (!ranking.last) return std::nullopt;
    // Asks for the same lever values, not for the same session: the last drive may have been of
    // another kind on this very setup.
    const bool was_driven_last = std::ranges::count(ranking.last->members, *newest) > 0;
    if (const Group* best = ranking.best()) {
        const bool is_sure = ranking.has_beaten(*best, *ranking.last, beyond_chance);
        // If the last setup is itself the best there is nothing to go back to.
        if (best == ranking.last || !(was_driven_last || is_sure)) return std::nullopt;
        // Both groups have a member with laps: a duel needs laps on both sides, and the newest
        // session has some.
        return Regression{*std::ranges::find_if(ranking.last->members, was_driven),
                          *std::ranges::find_if(best->members, was_driven), is_sure};
    }
    if (!was_driven_last) return std::nullopt;
    // The next file goes back as well when only the pace of whole sessions speaks for an older one.
    const auto winner = learned_winner(driven, variant);
    if (!winner || winner->is_newest) return std::nullopt;
    const auto snapshot_of = [](const DrivenSetup* setup) { return &setup->snapshot; };
    // Compares addresses, which works because the winner points into one of these very setups. The
    // result doesn't claim to be beyond chance.
    return Regression{*newest, *std::ranges::find(driven, winner->snapshot, snapshot_of)};
}

bool is_still_slower(const DrivenSetups& driven, std::int64_t taken_back_at) {
    const auto groups = groups_of(driven);
    const auto is_later = [=](const DrivenSetup* setup) {
        return setup->snapshot.created_at >= taken_back_at;
    };
    const Group *slower = nullptr, *faster = nullptr;  // as it was driven last before, and first afterwards
    std::int64_t before = INT64_MIN, after = INT64_MAX;
    for (const Group& group : groups)
        for (const DrivenSetup* setup : group.members) {
            const std::int64_t at = setup->snapshot.created_at;
            if (!was_driven(setup)) continue;
            // Ends with the first session since the change was taken back, and the line below with
            // the last one before it, whatever the order of the groups.
            if (is_later(setup) && at < after) faster = &group, after = at;
            if (!is_later(setup) && at > before) slower = &group, before = at;
        }
    if (!slower || !faster || slower == faster) return true;  // nobody knows better yet
    // Uses all laps of both groups, from before and after that time, so the verdict gains weight
    // with further sessions.
    const auto duel = at_matching_fuel(laps_by_band(slower->members), laps_by_band(faster->members));
    // One standard error is enough to uphold the verdict, and so are too few laps to compare.
    return !duel || runs_meaningfully_slower(duel->b, duel->a, 1) == true;
}

std::int64_t end_of_run(std::span<const database::TimelineLap> laps, std::int64_t exported_at) {
    constexpr double longest_gap_s = 5;
    // Searches from the end, so the laps have to be in the order in which they were driven.
    const auto last_before = std::find_if(laps.rbegin(), laps.rend(), [&](const database::TimelineLap& lap) {
        return lap.completed_at && *lap.completed_at <= exported_at;
    });
    bool has_driven = last_before != laps.rend();
    std::int64_t end = has_driven ? *last_before->completed_at : exported_at;
    // The base of the reverse iterator is the lap right after the one found, or the first lap if
    // none was.
    for (auto lap = last_before.base(); lap != laps.end(); ++lap) {
        if (!lap->completed_at || !lap->lap_time || lap->visited_pit_lane) break;
        // What is left after the lap time is the pause before the lap. If the lap before ended at
        // 1000, one of 90 s that ends at 1092 follows on, and one that ends at 1100 doesn't. The
        // first lap of all has no lap before it to be measured against.
        if (has_driven && static_cast<double>(*lap->completed_at - end) - *lap->lap_time > longest_gap_s)
            break;
        end = *lap->completed_at;
        has_driven = true;
    }
    // If no lap goes on past the export, the end found is that of an earlier lap, and the time of
    // the export counts.
    return std::max(exported_at, end);
}

}
