/*
 * Reduces a game's own penalty code, flag and finish status to one Penalty. For ACC the code alone
 * decides; for the other games a disqualification goes before a penalty to serve, and that before
 * time added at the flag.
 */
#include "telemetry/frame/penalty.h"

#include "telemetry/frame/session_codes.h"

#include <algorithm>
#include <array>

namespace telemetry {
namespace {

// One number for each offence and what it costs
Penalty penalty_in_acc(std::uint8_t code) {
    constexpr std::array<std::uint8_t, 10> out{5, 11, 13, 15, 16, 17, 18, 20, 21, 22};
    constexpr std::uint8_t lap_for_cutting = 6, lap_for_speeding = 12, time_at_the_flag = 14;
    if (std::ranges::find(out, code) != out.end()) return Penalty::disqualification;
    if (code == lap_for_cutting || code == lap_for_speeding) return Penalty::best_lap;
    if (code == time_at_the_flag) return Penalty::added_time;
    // A code that none of the lists above holds, such as 1, is taken as one to serve.
    return code == 0 ? Penalty::none : Penalty::to_serve;
}

bool is_disqualified(const TelemetryData& frame, names::GameKind game) {
    using enum names::GameKind;
    switch (game) {
        case AC:
        case ACEvo: return frame.session.flag_status == flag_status::black;
        // Here the black flag alone is not enough: with a penalty code beside it, it is a penalty
        // to serve.
        case IRacing: return frame.session.flag_status == flag_status::black && frame.penalty_type == 0;
        case RaceRoom: return frame.finish_status == 5;
        case LMU:
        case F1: return frame.finish_status == 3;
        case AMS2: return frame.finish_status == 2;
        default: return false;
    }
}

}

Penalty penalty_of(const TelemetryData& frame, names::GameKind game) {
    if (game == names::GameKind::ACC) return penalty_in_acc(frame.penalty_type);
    if (is_disqualified(frame, game)) return Penalty::disqualification;
    if (frame.penalty_type != 0) return Penalty::to_serve;
    // Less than a whole second counts as no penalty.
    return frame.penalty_time_seconds >= 1 ? Penalty::added_time : Penalty::none;
}

}
