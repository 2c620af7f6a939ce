#include "database/setups/balance_evidence.h"
#include "database/setups/issues.h"
#include "driving/live_rows.h"
#include "setups/step/step_state.h"

namespace setups {
namespace {

// A car without a history is not kept waiting for its third lap.
bool is_time_for_a_pass(StepState& state, const telemetry::FrameTick& tick) {
    const Seated& car = *state.car;
    const std::int32_t lap = tick.frame->lap_number;
    if (!car.prepared || tick.tick % analyse_every != 0 || lap < (car.prepared->has_history ? 3 : 2))
        return false;
    if (lap == 2 && !std::exchange(state.session.told_of_early_analysis, true))
        step_log.info("[SETUP] CVX-5095: no setup history for {}/{}, analysis opens on lap {} instead of 3",
                      car.seat.car, car.seat.track_key, lap);
    return true;
}

void log_inputs(const SetupMetrics& window) {
    using enum Event;
    const EventCounts& n = window.events;
    const auto rate = [&](Event event) {
        return static_cast<double>(n[event]) / std::max(window.sample_count, 1U);
    };
    step_log.info(
        "[SETUP] analyze inputs: sample_count={} us_events={} os_events={} us_rate={:.3f} os_rate={:.3f} "
        "lockups_f={} tc_acts={} tc_rate={:.2f} wtv={:.3f} travel_mm={} bottoms_f={} bottoms_r={} "
        "water={:.1f} oil={:.1f}",
        window.sample_count, n[understeer], n[oversteer], rate(understeer), rate(oversteer), n[front_lockup],
        n[tc_activation], rate(tc_activation), window.weight_transfer_variation,
        evidence::wheels_text(window.suspension_travel_mm), n[front_bottoming], n[rear_bottoming],
        window.water_temp, window.oil_temp);
    step_log.info(
        "[SETUP] analyze buckets: ls_us_rate={:.3f} hs_us_rate={:.3f} ls_os_rate={:.3f} hs_os_rate={:.3f} "
        "(ls_us_ev={} hs_us_ev={} ls_os_ev={} hs_os_ev={})",
        rate(slow_understeer), rate(fast_understeer), rate(slow_oversteer), rate(fast_oversteer),
        n[slow_understeer], n[fast_understeer], n[slow_oversteer], n[fast_oversteer]);
}

// The rules have started their cooldowns, so these wait for the store rather than being dropped.
void store(StepState& state, const Findings& findings, std::int32_t lap) {
    const auto session = state.parts.rows.session.get();
    if (!session) return;
    std::vector<database::SetupIssueRecord> rows;
    for (const SetupIssue& issue : findings.issues)
        rows.push_back(build_setup_issue_row(issue, *session, lap));
    auto balance = balance_evidence_row(findings, state.car->seat, session, "live");
    balance.slip_threshold = state.car->collector.slip_threshold();
    state.writes.add([rows = std::move(rows), balance = std::move(balance)](database::Database& db) {
        for (const auto& row : rows)
            if (const auto stored = insert_setup_issue(db, row); !stored)
                step_log.warning("[SETUP] CVX-2974: failed to persist setup_issue ({}/{}): {}", row.category,
                                 row.affected_area, stored.error().text);
        if (const auto stored = insert_balance_evidence(db, balance); !stored)
            step_log.warning("[SETUP] CVX-4982 failed to persist balance evidence: {}", stored.error().text);
    });
}

}

std::optional<Findings> analyse(StepState& state, const telemetry::FrameTick& tick) {
    Seated& car = *state.car;
    if (!is_time_for_a_pass(state, tick)) return std::nullopt;
    const evidence::Stint& stint = car.collector.stint();
    auto findings = car.aggregator.analyse(tick.at, {stint.laps, stint.flat_out_fraction()});
    if (!findings) return std::nullopt;
    if (state.analysis_inputs.is_due()) log_inputs(findings->window);
    if (std::ranges::any_of(findings->issues, database::relieves_hot_brakes, &SetupIssue::kind))
        car.bias.brakes_run_hot();
    store(state, *findings, tick.frame->lap_number);
    state.parts.findings.set(findings);
    return findings;
}

}
