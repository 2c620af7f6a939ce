#pragma once
#include <cstdint>

namespace coaching {

// What was found, for the lines that somebody has to know by it. Most lines need none.
enum class Trigger : std::uint8_t {
    none,
    // The queue treats these in a way of their own: queue/triggers.cpp says how.
    apex_hit_rate_summary,
    apex_miss,
    celebration,
    encouragement,
    formation,
    hot_oil,
    lap_personal_best,
    lap_time,
    pit_window_mandatory,
    position_change,
    post_incident_penalty,
    pressure_correction,
    race_finish,
    radio_finallap,
    radio_gap,
    radio_position,
    risk_damage,
    save_energy,
    save_fuel,
    session_intro,
    session_review,
    session_warning,
    setup_auto_apply,
    setup_ready,
    tev_intro,
    tilt,
    tire_temp_hot,
    tire_warmup,
    track_limits,
    track_limits_exceeded,
    // Whoever offers these hears by them which of his lines was taken.
    brake_temp_hot,
    compound_mismatch,
    fuel_low,
    fuel_post_sc_push,
    hot_water,
    pit_window_brake_wear,
    pit_window_fuel_add,
    pit_window_open,
    pit_window_optimal,
    pit_window_tire_deg,
    tire_wear,
    weather_rain,
};

}
