/*
 * Holds the fixed table of overlays and finds its rows by key, by another name or by window label.
 * A row ties an overlay to the feeds its page reads and, where it has one, to the game capability
 * without which it is not offered. Keys join the table to settings::overlay_rows, which also
 * supplies the other names. The table is constant, so pointers to its rows stay valid for the
 * whole run and can stand for the overlay itself, as they do in the Builder's map of what was
 * sent.
 */
#include "overlays/catalogue.h"

#include <algorithm>

namespace overlays {
namespace {

using Can = names::GameCapabilities;
constexpr names::Edition driver = names::Edition::coaching, viewers = names::Edition::broadcast;

// The order need not match that of the settings, as rows are found by key. Feed names must match
// those in feed_table.cpp letter for letter: Builder::send_to compares them, and one that matches
// none is never sent, without any error.
constexpr std::array<Overlay, settings::overlay_rows.size()> table{{
    {"session_coach", "Session Coach", driver, {"session_coach"}},
    {"coaching", "Coaching", driver, {"coaching"}},
    {"delta", "Delta Timer", driver, {"delta"}},
    {"pit_weather", "Pit & Weather", driver, {"weather", "pit_strategy"}, &Can::pit_weather},
    {"tires", "Tire Monitor", driver, {"tires"}},
    {"fuel", "Fuel Monitor", driver, {"fuel"}},
    {"weather", "Weather", driver, {"weather"}, &Can::weather},
    {"stint", "Stint Timer", driver, {"stint"}},
    {"pit_strategy", "Pit Strategy", driver, {"pit_strategy"}, &Can::litres},
    {"steering_smoothness", "Steering", driver, {"steering_smoothness"}},
    {"gforce_meter", "G-Force", driver, {"gforce_meter"}},
    {"corner_score", "Corner Score", driver, {"corner_score"}},
    {"input_trace", "Input Trace", driver, {"input_trace"}},
    {"wheel_slip", "Wheel Slip", driver, {"wheel_slip", "slip_limit"}, &Can::wheel_slip},
    {"speedometer", "Speedometer", driver, {"speedometer"}},
    {"speedometer_pro", "Speedometer Pro", driver, {"speedometer"}},
    {"sector_comparison", "Sectors", driver, {"sector_comparison"}, &Can::sectors},
    {"corner_name", "Corner Name", driver, {"corner_name"}},
    {"corner_approach", "Corner Approach", driver, {"corner_approach"}},
    {"brake_point_marker", "Brake Point", driver, {"brake_point_marker"}},
    {"proximity_radar", "Radar", driver, {"proximity_radar"}, &Can::cars_around},
    {"damage_indicator", "Damage", driver, {"damage_indicator"}, &Can::damage},
    {"oversteer_trace", "Oversteer", driver, {"oversteer_trace"}, &Can::slides},
    {"setup_engineer", "Setup Engineer", driver, {"setup_engineer"}},
    {"setup_engineer_bar", "Setup Bar", driver, {"setup_engineer"}},
    {"standings", "Standings", driver, {"standings"}, &Can::standings},
    {"driver_tower", "Timing Tower", driver, {"timing_tower"}, &Can::standings},
    {"endurance_timer", "Endurance Timer", driver, {"endurance_timer"}, &Can::endurance_timer},
    {"driver_bar", "Driver Bar", driver, {"driver_bar"}},
    {"timing_tower",
     "Leaderboard",
     viewers,
     {"timing_tower", "pit_tracker", "weather_conditions", "race_progress"}},
    {"focus_driver", "Focus Driver", viewers, {"focus_driver"}},
    {"battle_box", "Battle Box", viewers, {"battle_box"}},
    {"race_progress", "Race Progress", viewers, {"race_progress"}},
    {"live_telemetry", "Live Telemetry", viewers, {"live_telemetry"}},
    {"race_events", "Race Events", viewers, {"race_events", "flag_status", "timing_tower"}},
    {"track_briefing", "Track Briefing", viewers, {"timing_tower"}},
    {"driver_comparison", "Driver Comparison", viewers, {"driver_comparison"}},
    {"penalty_announcement", "Penalty Announcement", viewers, {"race_events", "timing_tower"}},
    {"race_stats", "Battle for position", viewers, {"driver_comparison"}},
    {"track_map", "Track Map", viewers, {"track_map", "timing_tower"}},
    {"replay_indicator", "Replay Indicator", viewers, {"camera_state"}},
    {"broadcast_marquee", "Marquee", viewers, {"broadcast_marquee"}},
    {"weather_conditions", "Weather", viewers, {"weather_conditions"}, &Can::weather},
    {"pit_tracker", "Pit Tracker", viewers, {"pit_tracker"}},
}};
static_assert(std::ranges::all_of(settings::overlay_rows,
                                  [](const settings::OverlayRow& row) {
                                      // Looks from the settings' side alone. As both lists have
                                      // the same length, different keys there also leave no row
                                      // here without its settings.
                                      return std::ranges::find(table, row.key, &Overlay::key) != table.end();
                                  }),
              "an overlay of settings::overlay_rows has no row here");

}

std::string Overlay::label() const {
    // The one key whose label is not simply the prefix and the key: tires gives overlay-tires.
    // Since pit-weather is no key, overlay_in_window finds this row again only through
    // also_called.
    return key == "pit_weather" ? "overlay-pit-weather" : std::string("overlay-").append(key);
}

bool Overlay::is_offered_by(names::GameKind game) const {
    // needs points to a bool member, so can.*needs reads whichever capability the row names. Null
    // is tested first because it cannot be followed; such a row, like tires, is offered by every
    // game.
    const names::GameCapabilities& can = names::game(game).can;
    // A game that tells the weather tells that of the pits, too.
    return !needs || can.*needs || (needs == &Can::pit_weather && can.weather);
}

std::span<const Overlay> catalogue() { return table; }

const Overlay* find_overlay(std::string_view name) {
    // Turns another name into its key before the table is searched. An empty name is kept out, or
    // it would match a row that has no other name.
    for (const settings::OverlayRow& row : settings::overlay_rows)
        if (!name.empty() && row.also_called == name) name = row.key;
    const auto found = std::ranges::find(table, name, &Overlay::key);
    return found == table.end() ? nullptr : &*found;
}

const Overlay* overlay_in_window(std::string_view label) {
    constexpr std::string_view prefix = "overlay-";
    // The prefix is required: overlay-fuel finds the fuel row, while plain fuel gives null
    // although it is a key.
    return label.starts_with(prefix) ? find_overlay(label.substr(prefix.size())) : nullptr;
}

}
