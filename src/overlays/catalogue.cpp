#include "overlays/catalogue.h"

#include <algorithm>

namespace overlays {
namespace {

using Needs = Overlay::Needs;
constexpr names::Edition driver = names::Edition::coaching, viewers = names::Edition::broadcast;

constexpr std::array<Overlay, settings::overlay_rows.size()> table{{
    {"session_coach", "Session Coach", driver, {"session_coach"}},
    {"coaching", "Coaching", driver, {"coaching"}},
    {"delta", "Delta Timer", driver, {"delta"}, Needs::nothing, false},
    {"pit_weather", "Pit & Weather", driver, {"weather", "pit_strategy"}, Needs::pit_weather},
    {"tires", "Tire Monitor", driver, {"tires"}},
    {"fuel", "Fuel Monitor", driver, {"fuel"}},
    {"weather", "Weather", driver, {"weather"}, Needs::weather},
    {"stint", "Stint Timer", driver, {"stint"}},
    {"pit_strategy", "Pit Strategy", driver, {"pit_strategy"}},
    {"steering_smoothness", "Steering", driver, {"steering_smoothness"}},
    {"gforce_meter", "G-Force", driver, {"gforce_meter"}},
    {"corner_score", "Corner Score", driver, {"corner_score"}},
    {"input_trace", "Input Trace", driver, {"input_trace"}},
    {"wheel_slip", "Wheel Slip", driver, {"wheel_slip"}, Needs::wheel_slip},
    {"speedometer", "Speedometer", driver, {"speedometer"}},
    {"speedometer_pro", "Speedometer Pro", driver, {"speedometer"}},
    {"sector_comparison", "Sectors", driver, {"sector_comparison"}, Needs::nothing, false},
    {"corner_name", "Corner Name", driver, {"corner_name"}},
    {"corner_approach", "Corner Approach", driver, {"corner_approach"}},
    {"brake_point_marker", "Brake Point", driver, {"brake_point_marker"}},
    {"proximity_radar", "Radar", driver, {"proximity_radar"}},
    {"damage_indicator", "Damage", driver, {"damage_indicator"}},
    {"oversteer_trace", "Oversteer", driver, {"oversteer_trace"}},
    {"setup_engineer", "Setup Engineer", driver, {"setup_engineer"}},
    {"setup_engineer_bar", "Setup Bar", driver, {"setup_engineer"}},
    {"standings", "Standings", driver, {"standings"}, Needs::standings},
    {"driver_tower", "Timing Tower", driver, {"timing_tower"}, Needs::standings},
    {"endurance_timer", "Endurance Timer", driver, {"endurance_timer"}, Needs::endurance_timer},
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
    {"weather_conditions", "Weather", viewers, {"weather_conditions"}, Needs::weather},
    {"pit_tracker", "Pit Tracker", viewers, {"pit_tracker"}},
}};
static_assert(std::ranges::all_of(settings::overlay_rows,
                                  [](const settings::OverlayRow& row) {
                                      return std::ranges::find(table, row.key, &Overlay::key) != table.end();
                                  }),
              "an overlay of settings::overlay_rows has no row here");

// What a game could never fill, because it tells nothing at all of it
struct Unfilled {
    names::GameKind game;
    std::array<std::string_view, 4> overlays;
};
constexpr std::array unfilled{
    Unfilled{names::GameKind::AC, {"standings", "driver_tower", "proximity_radar"}},
    Unfilled{names::GameKind::RaceRoom, {"oversteer_trace"}},
    Unfilled{names::GameKind::IRacing, {"oversteer_trace", "proximity_radar"}},
    Unfilled{names::GameKind::Forza,
             {"proximity_radar", "sector_comparison", "pit_strategy", "damage_indicator"}},
};

}

std::string Overlay::label() const {
    return key == "pit_weather" ? "overlay-pit-weather" : std::string("overlay-").append(key);
}

bool Overlay::is_offered_by(names::GameKind game) const {
    for (const Unfilled& row : unfilled)
        if (row.game == game && std::ranges::find(row.overlays, key) != row.overlays.end()) return false;
    const names::GameCapabilities& can = names::game(game).can;
    switch (needs) {
        case Needs::nothing: break;
        case Needs::weather: return can.weather;
        case Needs::pit_weather: return can.weather || can.pit_weather;
        case Needs::wheel_slip: return can.wheel_slip;
        case Needs::endurance_timer: return can.endurance_timer;
        case Needs::standings: return can.standings;
    }
    return true;
}

std::span<const Overlay> catalogue() { return table; }

const Overlay* find_overlay(std::string_view name) {
    for (const settings::OverlayRow& row : settings::overlay_rows)
        if (!name.empty() && row.also_called == name) name = row.key;
    const auto found = std::ranges::find(table, name, &Overlay::key);
    return found == table.end() ? nullptr : &*found;
}

const Overlay* overlay_in_window(std::string_view label) {
    constexpr std::string_view prefix = "overlay-";
    return label.starts_with(prefix) ? find_overlay(label.substr(prefix.size())) : nullptr;
}

}
