#pragma once
#include "base/record/describe.h"

#include <optional>
#include <string>

namespace settings {

// One overlay window, in logical pixels of the desktop.
struct OverlayConfig {
    bool enabled = false;
    std::uint8_t opacity = 100;  // percent
    double x = 100, y = 100;     // exactly there: not placed yet
    double scale = 1;            // of its natural size
    std::optional<std::string> monitor;
};
constexpr auto description(Of<OverlayConfig>) {
    using C = OverlayConfig;
    return record("OverlayConfig", field<&C::enabled>(required), field<&C::opacity>(required),
                  field<&C::x>(required), field<&C::y>(required), field<&C::scale>(required),
                  field<&C::monitor>());
}

struct OverlayRow {
    std::string_view key;
    double x, y, width, height;  // where it stands at first, and its natural size
    bool required = false;       // a set without it is refused
    std::string_view also_read_as = {};
    std::string_view also_called = {};  // by commands, not in files
};

// Every overlay there is. The order is that of the file.
inline constexpr std::array<OverlayRow, 44> overlay_rows{{
    {"session_coach", 50, 50, 260, 360, true, "telemetry_hud", "telemetry_hud"},
    {"coaching", 50, 400, 550, 145, true},
    {"delta", 300, 50, 270, 220, true},
    {"pit_weather", 100, 100, 660, 44, true, "compact", "pit-weather"},
    {"tires", 100, 100, 240, 307, true},
    {"fuel", 100, 100, 200, 350},
    {"standings", 100, 100, 500, 270, true},
    {"driver_tower", 100, 100, 440, 1020},
    {"weather", 100, 100, 220, 437},
    {"stint", 100, 100, 280, 320},
    {"pit_strategy", 100, 100, 280, 350},
    {"timing_tower", 20, 20, 500, 1375},
    {"focus_driver", 100, 50, 920, 100},
    {"battle_box", 100, 200, 780, 210},
    {"race_progress", 100, 400, 290, 280},
    {"live_telemetry", 100, 700, 220, 280},
    {"broadcast_marquee", 0, 1000, 4000, 80},
    {"pit_tracker", 340, 100, 310, 520},
    {"weather_conditions", 660, 100, 260, 225},
    {"race_events", 920, 100, 360, 680},
    {"track_briefing", 100, 100, 520, 320},
    {"driver_comparison", 100, 500, 460, 670},
    {"penalty_announcement", 760, 60, 400, 150},
    {"race_stats", 440, 880, 1040, 150},
    {"track_map", 1460, 580, 440, 440},
    {"replay_indicator", 60, 60, 420, 90},
    {"speedometer", 100, 100, 320, 90},
    {"speedometer_pro", 100, 100, 420, 150},
    {"corner_name", 100, 100, 360, 45},
    {"steering_smoothness", 100, 100, 200, 170},
    {"gforce_meter", 100, 100, 200, 236},
    {"corner_score", 100, 100, 180, 199},
    {"input_trace", 100, 100, 420, 207},
    {"sector_comparison", 100, 100, 400, 170},
    {"corner_approach", 100, 100, 280, 125},
    {"brake_point_marker", 100, 100, 200, 170},
    {"wheel_slip", 100, 400, 320, 327},
    {"proximity_radar", 100, 100, 250, 220},
    {"damage_indicator", 100, 400, 200, 346},
    {"oversteer_trace", 100, 100, 300, 198},
    {"setup_engineer", 100, 100, 430, 920, false, "setup_advisor", "setup_advisor"},
    {"setup_engineer_bar", 100, 900, 1250, 100, false, "setup_advisor_bar", "setup_advisor_bar"},
    {"endurance_timer", 100, 150, 320, 90},
    {"driver_bar", 100, 50, 1700, 44},
}};

// The settings of every overlay, in the order of their rows.
struct OverlaysConfig {
    std::array<OverlayConfig, overlay_rows.size()> all;

    // Null for a name that no overlay has.
    [[nodiscard]] OverlayConfig* find(std::string_view name);
    [[nodiscard]] const OverlayConfig* find(std::string_view name) const;
};
constexpr auto description(Of<OverlaysConfig>) {
    return record_of_rows<&OverlaysConfig::all>("OverlaysConfig", overlay_rows);
}

// All switched off, each at its built-in place.
[[nodiscard]] OverlaysConfig built_in_overlays();

struct OverlaySize {
    double width = 300, height = 300;
};
// The natural size, whatever the settings say.
[[nodiscard]] OverlaySize overlay_default_size(std::string_view name);

}
