#include "driving/live_rows.h"
#include "setups/step/step_state.h"

namespace setups {
namespace {

using telemetry::FrameTick;
using telemetry::TelemetryData;

// Equal for passes of which the exporter would make the same. With each lap a finding has more to show.
std::string signature_of(const IssueList& actionable, const TelemetryData& frame) {
    std::string signature = fmt::format("{}|lap {}", variant_of(frame).text(), frame.lap_number);
    for (const SetupIssue& issue : actionable)
        signature += fmt::format("|{}|{}|{}", name_of(issue.kind), issue.affected_area,
                                 direction_name(issue.action->direction));
    return signature;
}

}

bool may_reexport(StepState& state, const FrameTick& tick) {
    constexpr std::int32_t until_a_lap_is_stored_ms = 4000;
    const SessionState& session = state.session;
    const TelemetryData& frame = *tick.frame;
    // Without a file the session's start stands for one.
    const bool is_young =
        tick.at - session.began_at < std::chrono::minutes(10) || frame.lap_number - session.began_on_lap < 5;
    const bool lap_time_is_missing =
        frame.current_lap_time_ms > 0 && frame.current_lap_time_ms <= until_a_lap_is_stored_ms;
    if (session.awaits_answer || is_young || lap_time_is_missing) return false;
    // Of a driver who has switched files off there is only something to learn. The book would put a copy of
    // the best file into his folder.
    if (!writes_files(state, tick)) return true;
    return !session.pending
           && state.book.may_reexport(state.car->seat, state.parts.rows.session.get(), frame.lap_number,
                                      tick.at);
}

bool opens_mid_session_pass(StepState& state, const FrameTick& tick, IssueList issues) {
    constexpr std::uint8_t apply_threshold = 55;
    std::erase_if(
        issues, [](const SetupIssue& issue) { return !issue.action || issue.confidence < apply_threshold; });
    auto& memory = state.session.mid_session;
    const bool has_had_its_one =
        memory.has_exported && session_kind(tick.frame->session) != SessionKind::practice;
    if (!may_reexport(state, tick) || issues.empty() || has_had_its_one) return false;
    if (const std::string signature = signature_of(issues, *tick.frame);
        std::exchange(memory.tried, signature) == signature)
        return false;

    const Seat& seat = state.car->seat;
    if (!writes_files(state, tick)) {
        step_log.info(
            "[SETUP] CVX-4790: {} actionable recommendation(s) for {}/{} clear the apply threshold, but {} "
            "setup files are not written - skipping the mid-session pass",
            issues.size(), seat.car, seat.track_key, name_of(seat.game));
        return false;
    }
    step_log.info(
        "[SETUP] CVX-4204: {} actionable recommendation(s) for {}/{} clear the apply threshold - opening a "
        "mid-session pass",
        issues.size(), seat.car, seat.track_key);
    return true;
}

}
