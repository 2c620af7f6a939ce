#pragma once
#include <cstdint>

namespace coaching {

// The lines that the queue treats in a way of their own: queue/triggers.cpp says how. Most lines need none.
enum class Trigger : std::uint8_t {
    none,
    apex_hit_rate_summary,
    celebration,
    encouragement,
    formation,
    hot_oil,
    lap_personal_best,
    lap_time,
    pit_call,
    pit_window_mandatory,
    position_change,
    post_incident_penalty,
    pressure_correction,
    race_finish,
    radio_finallap,
    radio_gap,
    radio_position,
    risk_damage,
    requested,
    save_energy,
    save_fuel,
    session_intro,
    session_review,
    session_warning,
    setup_auto_apply,
    setup_ready,
    setup_ready_on_grid,
    tev_intro,
    tilt,
    tire_temp_hot,
    tire_warmup,
    track_limits,
    track_limits_exceeded,
};

}
