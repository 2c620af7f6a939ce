#pragma once
#include "base/statistics.h"
#include "database/driving/sessions_and_laps.h"
#include "database/setups/lap_fuel.h"
#include "setups/pipeline/chassis.h"

#include <bitset>
#include <span>

// Which of the setups that were driven is the fastest, beyond what chance explains.
namespace setups {

struct Garage;

// With the same bars and wing
[[nodiscard]] inline bool is_balanced_as(const SetupSnapshot& snapshot, const SetupValues& values) {
    return snapshot.arb_front == values.front_arb && snapshot.arb_rear == values.rear_arb
           && snapshot.rear_wing == values.rear_wing;
}

// The smallest gap between two medians that their spreads do not explain. Who asks again with every lap wants
// more standard errors than who asks once. `form`: the variance that more laps don't make smaller, in s².
[[nodiscard]] double min_detectable_difference(const RobustSpread& a, const RobustSpread& b,
                                               double standard_errors = 2, double form = 0);
// None: too few laps to tell.
[[nodiscard]] std::optional<bool> runs_meaningfully_slower(const RobustSpread& best,
                                                           const RobustSpread& current,
                                                           double standard_errors = 2, double form = 0);

// The pace of two setups in the laps that can be compared.
struct Duel {
    RobustSpread a, b;
    double form = 0;

    [[nodiscard]] double gap() const { return std::fabs(a.median - b.median); }
    [[nodiscard]] bool a_wins(double standard_errors = 2) const {
        return runs_meaningfully_slower(a, b, standard_errors, form) == true;
    }
    [[nodiscard]] bool b_wins(double standard_errors = 2) const {
        return runs_meaningfully_slower(b, a, standard_errors, form) == true;
    }
};
// Of laps of one session: those with the same fuel on board, on tires of a like age and a track as hot.
// None: too few.
[[nodiscard]] std::optional<Duel> at_matching_fuel(std::span<const database::LapFuelRow> a,
                                                   std::span<const database::LapFuelRow> b);

// By these two setups are told apart.
struct RankedLever {
    std::string_view name;
    SlotRun slots;
};
// clang-format off
inline constexpr std::array<RankedLever, 23> ranked_levers{{
    {"rear_wing", {Slot::rear_wing}},                {"splitter", {Slot::front_splitter}},
    {"arb_front", {Slot::arb_front}},                {"arb_rear", {Slot::arb_rear}},
    {"brake_duct_front", {Slot::brake_duct_front}},  {"brake_duct_rear", {Slot::brake_duct_rear}},
    {"diff_preload", {Slot::diff_preload}},
    {"camber_fl", {Slot::camber}},                   {"camber_fr", {Slot::camber + 1}},
    {"camber_rl", {Slot::camber + 2}},               {"camber_rr", {Slot::camber + 3}},
    {"toe_front", {Slot::toe, 2}},                   {"toe_rear", {Slot::toe + 2, 2}},
    {"wheel_rate_front", {Slot::wheel_rate, 2}},     {"wheel_rate_rear", {Slot::wheel_rate + 2, 2}},
    {"ride_height_front", {Slot::ride_height}},      {"ride_height_rear", {Slot::ride_height + 2}},
    {"bump_slow_front", {Slot::bump_slow, 2}},       {"bump_slow_rear", {Slot::bump_slow + 2, 2}},
    {"rebound_slow_front", {Slot::rebound_slow, 2}}, {"rebound_slow_rear", {Slot::rebound_slow + 2, 2}},
    {"bump_fast_front", {Slot::bump_fast, 2}},       {"bump_fast_rear", {Slot::bump_fast + 2, 2}},
}};
// clang-format on

// The pace of its snapshot and its clean laps are only those that were driven on it: not those after a
// mid-session file was loaded.
struct DrivenSetup {
    SetupSnapshot snapshot;
    std::vector<database::LapFuelRow> laps = {};
    std::optional<std::int64_t> replaced_at = {};  // by a mid-session file
};
using DrivenSetups = std::vector<const DrivenSetup*>;  // of one weather, the newest first, with the proposals

struct Winner {
    const SetupSnapshot* snapshot;
    std::bitset<ranked_levers.size()> decided;  // on the other levers all setups agree
    bool is_newest = false;                     // of those that were compared
};

// By the pace of the sessions of this variant, on a track as hot as in the last one.
[[nodiscard]] std::optional<Winner> learned_winner(const DrivenSetups& driven, VariantKey variant);
// By laps with the same fuel on board, in sessions of one kind, on tires of a like age and a track as hot. A
// setup that won in another kind of session counts, too.
[[nodiscard]] std::optional<Winner> fuel_matched_setup(const DrivenSetups& driven, VariantKey variant);

// Whether the bars and the wing have gone four clicks from a setup that was no slower. Where the game does
// not show which file is loaded, perhaps none of them was.
[[nodiscard]] bool has_gone_far_for_nothing(const DrivenSetups& driven, const ManagedSetup& now,
                                            const Garage& garage);

struct Regression {
    const DrivenSetup *newest, *before;
    bool is_beyond_chance = false;  // among the many comparisons of a season
};
// When the newest setup of this variant was clearly slower than the best one before it; or when the last one
// of another variant was far slower than that.
[[nodiscard]] std::optional<Regression> find_regression(const DrivenSetups& driven, VariantKey variant);

// The verdict that took a change back may have been chance: whether all laps since still speak for it.
[[nodiscard]] bool is_still_slower(const DrivenSetups& driven, std::int64_t taken_back_at);

// Until then only laps end that were begun on the old file and never went through the pits.
[[nodiscard]] std::int64_t end_of_run(std::span<const database::TimelineLap> laps, std::int64_t exported_at);

}
