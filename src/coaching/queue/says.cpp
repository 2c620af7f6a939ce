/*
 * Keeps one ordered table that leads from a text's key to the facts the line tells, the stance it
 * takes and the time for which it counts as known. A lookup runs from the top and stops at the
 * first row that fits, so an exact row must stand above the '*' row that would also take its key;
 * a check at compile time sees to that. The table is constant and lives as long as the program, so
 * the pointers and the span handed out stay valid and nobody has to free them.
 */
#include "coaching/queue/says.h"

#include <algorithm>
#include <array>

namespace coaching {

namespace {

using enum Fact;
using enum Stance;

// A line needs a row when others may tell the same, or when it asks the driver for something that they may
// contradict. Its figures are found by their names in the text: known_facts.cpp lists them. The first row
// that fits is the line's; one with a '*' takes lines that are new, too.
constexpr std::array rows{
    // The car ahead
    Says{"gap.ahead_very_close", car_ahead, duel},
    Says{"gap.ahead_stable", car_ahead, duel | steady},
    Says{"gap.ahead_*", car_ahead, duel, 30},  // whether it comes or goes changes sooner
    Says{"gap.leader_closing", more, duel},
    Says{"gapmgmt.close_push", car_ahead, attack},
    Says{"gapmgmt.close_need_faster", more, attack},
    Says{"gapmgmt.close_*", car_ahead, attack, 30},
    Says{"position.podium_mid_attack", car_ahead, attack, 30},
    Says{"position.points_mid_attack", car_ahead, attack, 30},
    Says{"position.podium_final_attack", car_ahead | laps_to_go, attack},
    Says{"position.points_final_attack", car_ahead | laps_to_go, attack},
    Says{"position.midfield_attack", car_ahead | laps_to_go, attack},
    Says{"trackpos.worth_gap_*", car_ahead, attack, 30},
    Says{"trackpos.worth_podium", laps_to_go | more, attack},
    Says{"trackpos.worth_*", more, attack},
    Says{"racepace.attack_*", car_ahead, duel, 30},
    Says{"dirty.severe_*", more, duel | tow},
    Says{"dirty.moderate_*", more, duel | tow},
    Says{"dirty.*", more, duel},
    // The car behind
    Says{"gap.behind_very_close", car_behind, duel},
    Says{"gap.behind_*", car_behind, duel, 30},
    Says{"def.mode_critical", car_behind | more, duel},
    Says{"def.trans_critical", car_behind | more, duel},
    Says{"def.trans_clear", car_behind | more, duel},
    Says{"def.trans_deescalate", car_behind | more, duel},
    Says{"def.trans_ease", car_behind | more, duel},
    Says{"def.*", car_behind, duel, 30},
    Says{"gapmgmt.build_stable", car_behind, duel},
    Says{"gapmgmt.build_need_faster", more, duel},
    Says{"gapmgmt.build_*", car_behind | more, duel},
    Says{"position.leader_early_pressure", car_behind | more, duel},
    Says{"position.leader_mid_pressure", car_behind | more, duel},
    Says{"position.leader_final_pressure", car_behind | laps_to_go | more, duel},
    Says{"racepace.threat_critical", more, duel},
    Says{"racepace.threat_*", car_behind | more, duel},
    // His place, and how to keep it
    Says{"position.podium_final_defend", car_behind | more, duel | defend},
    Says{"position.podium_final_secure", laps_to_go, hold},
    Says{"position.points_final_hold", laps_to_go, hold},
    Says{"trackpos.marginal_points", laps_to_go, hold},
    Says{"trackpos.marginal_*", more, hold},
    Says{"trackpos.protect_podium", laps_to_go, hold},
    Says{"trackpos.protect_points", laps_to_go, hold},
    Says{"trackpos.protect_consistency", laps_to_go, hold},
    Says{"trackpos.protect_*", more, hold},
    Says{"gapmgmt.maintain_ahead", car_ahead, hold | steady},
    Says{"gapmgmt.maintain_behind", car_behind, hold | steady},
    Says{"gapmgmt.maintain_both*", car_ahead | car_behind, hold | steady},
    Says{"gapmgmt.cruise", more, hold},
    Says{"gapmgmt.*", more, duel},
    Says{"position.leader_final_comfortable", laps_to_go | more, duel},
    Says{"position.leader_*", more, duel},
    Says{"position.*", place},
    Says{"radio.position_after_stop", place | more},  // here it is news all the same
    Says{"radio.position_*", place},
    Says{"radio.final_lap", place | more},
    Says{"radio.gap_ahead", car_ahead | place, duel, 30},
    Says{"radio.gap_battle", car_ahead | car_behind | place, duel, 30},
    Says{"radio.gap_behind", car_behind | place, duel, 30},
    Says{"radio.gap_leader_behind", car_behind, duel, 30},
    Says{"radio.gap_*", more, duel},
    Says{"trackpos.*", more, duel},
    Says{"racepace.trend_declining", more, duel | improve},
    Says{"racepace.*", more, duel},
    // His laps, and what he does better or worse
    Says{"lap.pb_*", lap_time | more},
    Says{"lap.good_*", lap_time | more},
    Says{"lap.pace_summary", lap_time | more},
    Says{"lap.weakest_sector", sector_lost, improve},
    Says{"lap.outlap_done", push_now},
    Says{"diff.matching", lap_time},
    Says{"diff.slight", lap_time},
    Says{"diff.big_*", lap_time, improve},
    Says{"diff.mod_*", more, improve},
    Says{"sector.recurring_loss", sector_lost | more, improve},
    Says{"sector.slower_*", sector_lost | more, improve},
    Says{"loop.practice.line_tighter_apex", work_to_do | more, improve | miss_apex},
    Says{"loop.practice.line_further_apex", work_to_do | more, improve | miss_apex},
    Says{"loop.*", work_to_do | more, improve},
    Says{"weakness.coaching", work_to_do},
    Says{"apex_hit.summary_high", more, hit_apexes},
    Says{"flow.exit", more},
    Says{"flow.*", in_flow, flow},
    Says{"mental.flow", in_flow, flow},
    // What has gone wrong
    Says{"session.track_limits", lap_lost | more},
    Says{"track.lap_invalidated", lap_lost | more},
    Says{"track.wide_warning", lap_lost | more},
    Says{"risk.track_limits", lap_lost},
    Says{"risk.impact_*", contact | more},
    Says{"incident.contact_*", contact | more, improve},
    Says{"incident.offtrack", off_track | more, improve},
    Says{"incident.*", more, improve},
    Says{"recovery.impact_*", contact, improve},
    Says{"recovery.offtrack_*", off_track, improve},
    Says{"recovery.invalid_*", lap_lost, improve},
    Says{"recovery.pattern_invalid", lap_lost, improve},
    Says{"recovery.*", more, improve},
    // The tires
    Says{"warmup.init_ready*", tires_warm | tires_cold | may_push | push_now | more},
    Says{"warmup.trans_ready*", tires_warm | tires_cold | may_push | push_now | more},
    Says{"warmup.*", tires_cold | more},
    Says{"tire.optimal", tires_warm},
    Says{"tire.all_cold", tires_cold},
    Says{"tire.cold_single", tires_cold},
    Says{"tiresave.push", may_push},
    Says{"pressure.loss_high", more, come_in | change_tires},
    // The weather
    Says{"compound.mismatch_wet", slicks_in_wet | wet, change_tires},
    Says{"compound.dry_to_inter", slicks_in_wet | wet, change_tires},
    Says{"compound.mismatch_dry", wets_in_dry | drying | cleaner, change_tires},
    Says{"weather.wet_on_drys_pit_now", slicks_in_wet | wet, change_tires | come_in},
    Says{"weather.heavy_rain_pit_now", slicks_in_wet | wet | more, change_tires | come_in},
    Says{"weather.dry_track_*", wets_in_dry | drying | cleaner, change_tires | come_in},
    Says{"weather.rain_start_*", greasy | more},
    Says{"weather.track_wet", wet},
    Says{"weather.track_drying", drying | cleaner},
    Says{"weather.track_drying_pit_soon", drying | cleaner | more},
    Says{"conditions.enter_wet", wet},
    Says{"conditions.enter_damp", damp | greasy | more},
    Says{"trackcond.trans_damp", damp},
    Says{"trackcond.trans_greasy_onset", greasy},
    Says{"trackcond.trans_drying", drying | cleaner},
    Says{"trackcond.trans_cleaning", cleaner},
    // The stop
    Says{"radio.pit_call*", box_now, come_in},
    Says{"fuel.critical_pit", box_now, come_in},
    Says{"fuel.energy_critical_pit", box_now, come_in},
    Says{"pitwin.mandatory_last_lap", box_now | more, come_in},
    Says{"pitwin.stint_last_lap", box_now | more, come_in},
    Says{"safetycar.deploy_pit_now", more, come_in},
    Says{"safetycar.full_pit_now", more, come_in},
    Says{"safetycar.pits_open", more, come_in},
    Says{"pitwin.critical", must_stop, come_in | save_fuel, 120},
    Says{"pitwin.energy_critical", must_stop, come_in | save_fuel, 120},
    Says{"pitwin.open", must_stop | stop_lap | fuel_to_save | more, save_fuel},
    Says{"fuel.impossible_now", box_now | must_stop, come_in | save_fuel},
    Says{"fuel.impossible_splash", must_stop | stop_lap, save_fuel},
    Says{"fuel.critical_splash_lap", must_stop | stop_lap, save_fuel},
    Says{"fuel.energy_splash", must_stop | stop_lap, save_fuel},
    Says{"fuel.critical_splash", must_stop, save_fuel},
    Says{"fuel.short_start", must_stop, save_fuel},
    Says{"radio.strat.fuel_cannot_finish", must_stop, save_fuel},
    Says{"radio.strat.energy_cannot_finish", must_stop, save_fuel},
    Says{"fuel.marginal", fuel_to_save, save_fuel},
    Says{"fuel.energy_marginal", fuel_to_save, save_fuel},
    Says{"fuel.critical_save", fuel_to_save, save_fuel},
    Says{"fuel.keep_saving", fuel_to_save | more, save_fuel},
    Says{"fuel.post_sc_save", fuel_to_save | more, save_fuel},
};

// The one rule for matching, used by the lookup and by the check of the table alike, so the two
// cannot drift apart. Only a '*' at the very end of a row has a meaning; anywhere else it would be
// compared like a letter. Case counts.
constexpr bool fits(std::string_view row, std::string_view key) {
    // Cutting off the '*' leaves the prefix. "gap.ahead_*" takes each key that begins with
    // "gap.ahead_", but not "gap.ahead". "warmup.init_ready*" has no underscore before the '*', so
    // it takes "warmup.init_ready" itself as well as longer keys.
    return row.ends_with('*') ? key.starts_with(row.substr(0, row.size() - 1)) : row == key;
}

// Holds each row against those above it, with the lower row's text in the part of the key. That
// works for patterns, too: "def.*" above "def.trans_*" would be found, as the second text begins
// with "def."; the other way round is allowed, since the narrower row then comes first. Two equal
// rows are found as well. The work grows with the square of the number of rows, but it is done
// while compiling.
constexpr bool each_row_counts() {
    for (auto row = rows.begin(); row != rows.end(); ++row)
        if (std::any_of(rows.begin(), row, [&](const Says& before) { return fits(before.line, row->line); }))
            return false;
    return true;
}
// Without this, a misplaced row would go unnoticed: "trackpos.worth_podium" below
// "trackpos.worth_*" would never be reached, and its line would pass for one about the car ahead
// instead of the laps to go. The check knows nothing of the texts themselves, so a row whose key
// is misspelt still compiles.
static_assert(each_row_counts(), "A row stands behind one that takes all its lines");

}

// Callers must expect null, the plain answer for a key that no row takes. "gap.ahead_stable" stops
// at its own row and is known as long as its facts; a key such as "gap.ahead_x" runs on to
// "gap.ahead_*" and is known for 30 s.
const Says* what_it_says(std::string_view key) {
    // The search has to go in the order of the table. Sorting the rows, or a binary search, would
    // break the rule that the first fit wins.
    const auto row = std::ranges::find_if(rows, [&](const Says& says) { return fits(says.line, key); });
    // This is the address of the row in the table, not of a copy, so it outlives the call.
    return row == rows.end() ? nullptr : &*row;
}

// Facts may be joined with '|', and then one in common is enough. "position.podium_final_attack"
// tells car_ahead and laps_to_go: asked for either, or for laps_to_go | place, the answer is true;
// for place alone it is false, although the broader "position.*" tells just that, because rows are
// not added together.
bool tells(std::string_view key, Fact fact) {
    const Says* says = what_it_says(key);
    // The test for null must stay in front: a key without a row tells nothing, so the answer is
    // false for each fact, Fact::more included.
    return says && share(says->tells, fact);
}

// The rows come in the order of the search. Whoever goes through them must treat a '*' at the end
// as a prefix and let the first fit win, or he will get other answers than what_it_says().
std::span<const Says> says_table() { return rows; }

}
