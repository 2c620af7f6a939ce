#pragma once
#include "driving/tick_maker.h"
#include "telemetry/frame/session_codes.h"

// Fifth of twenty, on lap 7
struct InARace : TickMaker {
    InARace() {
        frame.session.session_type = telemetry::session_type::race;
        frame.session.session_phase = telemetry::session_phase::running;
        frame.lap_number = 7;
        frame.normalized_position = 0.5F;
        frame.speed = 180;
        tick.race = true;
        tick.pace = 100;
        tick.laps_to_go = 12;
        tick.standings.player_position = 5;
        tick.standings.total_cars = 20;
    }
    // What the analysis would be asked for, and only when its gate lets it
    std::vector<std::string> drive(auto& analysis, bool is_open = true) {
        if (is_open) return ask(analysis);
        if constexpr (requires { analysis.observe(tick); }) analysis.observe(tick);
        return {};
    }
    [[nodiscard]] const coaching::CoachingMessage& line() const { return lines.waiting().at(0).line; }
};
