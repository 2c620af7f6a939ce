/*
 * Writes selected fields of the pages to the log in three ways: some at fixed intervals, some when
 * their text changes, and some once in a run of the program. Diagnostics::log is the only way in
 * and passes each frame through all three. Timers and last lines belong to the object and start
 * afresh with it, while the flags for the single lines are shared by the whole program.
 */
#include "telemetry/acc/diagnostics.h"

#include "telemetry/acc/log_target.h"

#include <fmt/ranges.h>

#include <algorithm>
#include <atomic>

namespace telemetry::acc {
namespace {

using namespace graphics;

// Said once in a run of the program, whatever reader sees it first.
std::atomic<bool> heading_is_alive, fuel_is_probed, fuel_is_alive;

}

// The frame must already have its player_heading, because probe reads it without asking whether it
// is there; car_frame sets it.
void Diagnostics::log(const Pages& pages, const TelemetryData& frame, Instant now) {
    log_pages(pages, now);
    log_changes(pages.graphics);
    probe(pages, frame);
}

void Diagnostics::log_pages(const Pages& pages, Instant now) {
    const Page &graphics = pages.graphics, &physics = pages.physics, &statics = pages.statics;
    if (tyres_.is_due(now))
        target.info("[TIRES] CVX-4918 ACC inherited layers: i={} m={} o={} core={}",
                    physics[physics_page::tyre_temp_inner], physics[physics_page::tyre_temp_middle],
                    physics[physics_page::tyre_temp_outer], physics[physics_page::tyre_core_temp]);
    if (statics_.is_due(now)) {
        if (statics.is_there())
            target.info("[STATICS] track_spline_length={:.1f}, pit_window_start={}, pit_window_end={}",
                        statics[statics::track_length], statics[statics::pit_window_start],
                        statics[statics::pit_window_end]);
        else
            target.info("[PIT_WINDOW] static_handle is None - statics shared memory not opened");
    }
    if (radar_.is_due(now)) {
        const auto indices = graphics[car_indices];
        // A player who is not in the list gets the list's length as slot, as find then returns its
        // end.
        const auto slot = std::ranges::find(indices, graphics[player_car_index]) - indices.begin();
        target.info("[RADAR] player_car_id={}, active_cars={}, slot={}, effective={}",
                    graphics[player_car_index], graphics[active_cars], slot,
                    static_cast<std::size_t>(slot) < most_cars);
    }
}

void Diagnostics::log_changes(const Page& graphics) {
    // Compares the finished text, so a change in any one field logs the whole line, and values
    // that print alike count as unchanged. The marker is left out the first time, when there is no
    // earlier line to differ from.
    const auto log_when_changed = [](std::string& last, std::string line, std::string_view marker) {
        if (line == last) return;
        target.info("{}{}", line, last.empty() ? "" : marker);
        // Must follow the logging, which still needs both the new line and whether there was an
        // old one.
        last = std::move(line);
    };
    log_when_changed(weather_,
                     fmt::format("[WEATHER] ACC rain now={} in10={} in30={} track_grip={}", graphics[rain],
                                 graphics[rain_in_10min], graphics[rain_in_30min], graphics[track_grip]),
                     "");
    log_when_changed(pit_display_,
                     fmt::format("[MFD] page(main={} sec={}) fuel_to_add={}L tyre_set={} mfd_psi={} "
                                 "current_set={} strategy_set={}",
                                 graphics[display_page], graphics[second_display_page], graphics[chosen_fuel],
                                 graphics[chosen_tyre_set], graphics[chosen_pressures], graphics[tyre_set],
                                 graphics[strategy_tyre_set]),
                     " <-- changed");
}

void Diagnostics::probe(const Pages& pages, const TelemetryData& frame) {
    const Page &graphics = pages.graphics, &physics = pages.physics;
    const float heading = physics[physics_page::heading];
    // The value is tested first, so the flag is not used up while the heading is still 0. The fuel
    // line further down works the same way.
    if (heading != 0 && !heading_is_alive.exchange(true))
        target.info(
            "[PROBE-4951] ALIVE ACC physics heading={} pitch={} roll={} derived_from_velocity={} speed={}kph",
            heading, physics[physics_page::pitch], physics[physics_page::roll], *frame.player_heading,
            frame.speed);
    // Comes with the first frame whatever the values are, to give a starting point for the later
    // line, which waits until one of the fuel fields is no longer 0.
    if (!fuel_is_probed.exchange(true))
        target.info(
            "[PROBE-4952] ARMED ACC fuel fields: fuel_x_lap={} used_fuel={} aid_fuel_rate={} "
            "aid_tire_rate={} "
            "fuel={} max_fuel={} completed_laps={}",
            graphics[fuel_per_lap], graphics[used_fuel], pages.statics[statics::fuel_use_rate],
            pages.statics[statics::tyre_wear_rate], pages.physics[physics_page::fuel],
            pages.statics[statics::tank], graphics[completed_laps]);
    if ((graphics[fuel_per_lap] != 0 || graphics[used_fuel] != 0) && !fuel_is_alive.exchange(true))
        target.info("[PROBE-4952] ALIVE ACC fuel_x_lap={} used_fuel={} fuel={} completed_laps={}",
                    graphics[fuel_per_lap], graphics[used_fuel], pages.physics[physics_page::fuel],
                    graphics[completed_laps]);
}

}
