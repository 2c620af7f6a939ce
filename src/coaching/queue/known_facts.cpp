#include "coaching/queue/known_facts.h"

#include <algorithm>
#include <array>
#include <cstddef>

namespace coaching {

namespace {

// Keys; with a '*' behind it, all that begin so.
using Keys = std::array<std::string_view, 12>;

struct Fact {
    double known_for_s;
    Keys told_by;
    Keys only_that;  // these lines tell nothing else
};

constexpr Keys attack{"position.points_mid_attack",
                      "position.podium_mid_attack",
                      "position.points_final_attack",
                      "position.podium_final_attack",
                      "position.midfield_attack",
                      "trackpos.worth_*",
                      "gapmgmt.close_*"};
constexpr Keys in_the_flow{"mental.flow", "flow.deep", "flow.emerging", "flow.enter", "flow.return"};

constexpr std::array facts{
    // Who is near, and how far away
    Fact{120,
         {"gap.ahead_*", "gapmgmt.close_*", "gapmgmt.maintain_ahead", "gapmgmt.maintain_both*"},
         {"gap.ahead_very_close", "gap.ahead_stable", "gapmgmt.close_push", "gapmgmt.maintain_ahead"}},
    Fact{120,
         {"gap.behind_*", "gapmgmt.build_*", "gapmgmt.maintain_behind", "gapmgmt.maintain_both*", "def.*"},
         {"gap.behind_very_close", "gapmgmt.build_stable", "gapmgmt.maintain_behind"}},
    Fact{20, {"gap.ahead_*", "gap.behind_*"}, {"gapmgmt.maintain_both*"}},
    Fact{120, {"dirty.severe_*", "dirty.moderate_*"}, {"gap.ahead_stable"}},
    Fact{30,
         {"gap.behind_*", "def.*"},
         {"gap.behind_*", "def.mode_awareness", "def.mode_defensive", "def.trans_awareness",
          "def.trans_defensive", "def.closing"}},
    Fact{30,
         {"position.podium_final_defend", "position.leader_early_pressure", "position.leader_mid_pressure",
          "position.leader_final_pressure"},
         {"def.critical_reminder", "gap.behind_very_close"}},
    Fact{30,
         {"gap.ahead_*", "gapmgmt.close_*", "position.points_mid_attack", "position.podium_mid_attack",
          "position.points_final_attack", "position.podium_final_attack", "position.midfield_attack",
          "trackpos.worth_gap_*", "racepace.attack_*"},
         {"gap.ahead_*", "gapmgmt.close_*", "position.points_mid_attack", "position.podium_mid_attack",
          "trackpos.worth_gap_*", "racepace.attack_*"}},
    // How many laps are left is worth another word, but not in the same breath.
    Fact{10,
         {"trackpos.worth_gap_*", "trackpos.worth_podium"},
         {"position.points_final_attack", "position.podium_final_attack", "position.midfield_attack"}},
    // Which place he holds: in a fight it changes by the second.
    Fact{30,
         {"radio.position_*", "position.single_*", "position.multi_*"},
         {"position.single_*", "position.multi_*", "position.podium", "position.took_lead"}},
    // How his lap compares with his best
    Fact{60, {"lap.pb_*", "lap.good_*", "lap.pace_summary"}, {"diff.matching", "diff.slight", "diff.big_*"}},
    // What he is to work on
    Fact{300, {"loop.*"}, {"weakness.coaching"}},
    // Where he has lost time
    Fact{20, {"sector.recurring_loss", "sector.slower_*"}, {"lap.weakest_sector"}},
    // How many laps he has to hold his place
    Fact{180,
         {"trackpos.protect_p*", "trackpos.marginal_points", "position.points_final_hold",
          "position.podium_final_secure"},
         {"trackpos.protect_p*", "trackpos.marginal_points", "position.points_final_hold",
          "position.podium_final_secure"}},
    // ... and whether he is to attack or to hold it: not both.
    Fact{90, attack, {"trackpos.marginal_*", "trackpos.protect_*", "gapmgmt.maintain_*", "gapmgmt.cruise"}},
    Fact{90,
         {"trackpos.marginal_*", "trackpos.protect_*", "position.points_final_hold",
          "position.podium_final_secure", "position.podium_final_defend", "gapmgmt.maintain_*",
          "gapmgmt.cruise"},
         attack},
    // The tires have come up to temperature.
    Fact{300, {"warmup.init_ready*", "warmup.trans_ready*"}, {"tire.optimal"}},
    Fact{600, {"warmup.init_ready*", "warmup.trans_ready*"}, {"tiresave.push"}},
    // ... so he has been told to push.
    Fact{30, {"warmup.init_ready*", "warmup.trans_ready*"}, {"lap.outlap_done"}},
    // ... or have not yet.
    Fact{120, {"warmup.*"}, {"tire.all_cold", "tire.cold_single"}},
    // There is something to drive better, or it has just gone wrong, so he is not in the flow.
    Fact{120,
         {"sector.recurring_loss", "sector.slower_*", "lap.weakest_sector", "loop.*", "diff.big_*",
          "diff.mod_*", "recovery.*", "incident.*", "racepace.trend_declining"},
         in_the_flow},
    // ... nor on the wrong tires.
    Fact{300, {"compound.mismatch_*", "weather.wet_on_drys_pit_now", "weather.dry_track_*"}, in_the_flow},
    // ... nor told to "just keep driving" when he is to come in.
    Fact{180,
         {"radio.pit_call", "pitwin.critical", "pitwin.mandatory_last_lap", "fuel.impossible_now",
          "fuel.critical_pit", "fuel.energy_critical_pit"},
         in_the_flow},
    // What has just gone wrong
    Fact{30,
         {"session.track_limits", "track.lap_invalidated", "track.wide_warning"},
         {"risk.track_limits", "recovery.invalid_*", "recovery.pattern_invalid"}},
    Fact{30, {"incident.offtrack"}, {"recovery.offtrack_*"}},
    Fact{30, {"incident.contact_*", "risk.impact_*"}, {"recovery.impact_*"}},
    // That he is in it
    Fact{300, {"flow.deep", "flow.emerging", "flow.enter", "flow.return"}, {"mental.flow"}},
    Fact{300, {"mental.flow"}, {"flow.deep", "flow.emerging", "flow.enter", "flow.return"}},
    // He is on the wrong tires.
    Fact{120,
         {"compound.mismatch_wet", "weather.wet_on_drys_pit_now", "weather.heavy_rain_pit_now"},
         {"compound.mismatch_wet", "weather.wet_on_drys_pit_now", "weather.track_wet"}},
    Fact{300,
         {"compound.mismatch_dry", "weather.dry_track_*"},
         {"compound.mismatch_dry", "weather.dry_track_*", "weather.track_drying", "trackcond.trans_drying"}},
    // How wet the track is
    Fact{120, {"weather.rain_start_*"}, {"trackcond.trans_greasy_onset"}},
    Fact{300, {"conditions.enter_damp"}, {"trackcond.trans_damp"}},
    Fact{60, {"compound.mismatch_wet"}, {"conditions.enter_wet"}},
    Fact{120,
         {"conditions.enter_wet", "weather.track_wet", "weather.wet_on_drys_pit_now"},
         {"conditions.enter_wet", "weather.track_wet"}},
    Fact{600,
         {"trackcond.trans_drying", "weather.track_drying*"},
         {"trackcond.trans_drying", "trackcond.trans_cleaning", "weather.track_drying"}},
    // He is on his way in.
    Fact{120,
         {"fuel.critical_pit", "pitwin.critical", "pitwin.mandatory_last_lap", "radio.pit_call",
          "safetycar.deploy_pit_now", "safetycar.full_pit_now", "weather.dry_track_on_wets_pit_now",
          "weather.heavy_rain_pit_now", "weather.wet_on_drys_pit_now", "compound.mismatch_*"},
         {"fuel.impossible_*", "fuel.critical_splash*", "fuel.marginal", "pitwin.open", "pitwin.critical",
          "radio.strat.fuel_cannot_finish"}},
    Fact{180,
         {"compound.mismatch_*", "weather.wet_on_drys_pit_now", "weather.heavy_rain_pit_now"},
         {"radio.strat.fuel_cannot_finish"}},
    // ... and need not fight any more. A place won or lost is still news.
    Fact{90,
         {"radio.pit_call", "pitwin.critical", "pitwin.mandatory_last_lap", "fuel.impossible_now",
          "weather.wet_on_drys_pit_now", "weather.heavy_rain_pit_now", "pressure.loss_high"},
         {"position.leader_*", "position.podium_*", "position.points_*", "position.midfield_attack", "def.*",
          "gap.*", "gapmgmt.*", "trackpos.*", "racepace.*", "dirty.*", "radio.gap_*"}},
    // On the wrong tires nobody takes risks for a place.
    Fact{150, {"compound.mismatch_wet", "compound.mismatch_dry"}, attack},
    // In other words: this lap
    Fact{
        180,
        {"fuel.critical_pit", "fuel.energy_critical_pit", "pitwin.mandatory_last_lap", "fuel.impossible_now"},
        {"radio.pit_call"}},
    Fact{60, {"radio.pit_call"}, {"fuel.critical_pit", "fuel.energy_critical_pit"}},
    // Until when he has to stop
    Fact{900,
         {"pitwin.open"},
         {"fuel.impossible_splash", "fuel.marginal", "fuel.critical_save", "radio.strat.fuel_cannot_finish"}},
    // What he has to save
    Fact{300, {"fuel.post_sc_save"}, {"fuel.marginal", "fuel.critical_save"}},
    // Without a stop the car does not get home.
    Fact{120,
         {"fuel.impossible_*", "fuel.critical_pit", "pitwin.critical", "radio.strat.fuel_cannot_finish"},
         {"fuel.impossible_*", "pitwin.critical", "radio.strat.fuel_cannot_finish"}},
};

bool has(const Keys& keys, std::string_view key) {
    return std::ranges::any_of(keys, [&](std::string_view row) {
        return row.ends_with('*') ? key.starts_with(row.substr(0, row.size() - 1))
                                  : !row.empty() && row == key;
    });
}

}

bool can_be_known(std::string_view line) {
    return std::ranges::any_of(facts, [&](const Fact& fact) { return has(fact.only_that, line); });
}

double known_for_s(std::string_view line, std::string_view told) {
    double longest = 0;
    for (const Fact& fact : facts)
        if (has(fact.only_that, line) && has(fact.told_by, told))
            longest = std::max(longest, fact.known_for_s);
    return longest;
}

}
