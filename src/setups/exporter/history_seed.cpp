#include "setups/exporter/history_seed.h"

#include "database/driving/personal_bests.h"
#include "database/setups/balance_evidence.h"
#include "database/setups/issues.h"
#include "setups/exporter/workbench.h"
#include "setups/history/as_metrics.h"
#include "setups/history/merged.h"
#include "setups/issues/corner_traits.h"
#include "setups/issues/issue_aggregator.h"
#include "setups/pipeline/applied_change.h"
#include "telemetry/frame/telemetry_data.h"

namespace setups {
namespace {

using database::Database;

// What was driven before says how the car was balanced on other bars.
std::int64_t bars_last_moved_at(Database& db, const Seat& seat) {
    std::int64_t last = 0;
    for (const auto& row : get_applied_setup_actions(db, seat.stored_car(), seat.stored_track())
                               .value_or(std::vector<database::AppliedAction>()))
        if (const auto action = setup_action_from_json(row.action_json);
            action && is_bar_lever(action->parameter))
            last = std::max(last, row.applied_at.value_or(0));
    return last;
}

std::optional<SetupIssue> from_the_corners(Workbench& bench, const Seat& seat) {
    const auto passes =
        get_corner_technique_history(bench.db, seat.stored_track(), seat.layout, seat.stored_car(),
                                     bars_last_moved_at(bench.db, seat), 2000);
    auto issue = passes ? issue_from_traits(corner_traits(*passes), bench.parts.texts) : std::nullopt;
    if (!issue) return std::nullopt;
    const auto figure = [&](std::string_view key) { return issue->figure(key).value_or(0); };
    if (!issue->action) {
        step_log.info(
            "[SETUP] CVX-3699: {} holds a balance trait the setup cannot fix (slip {:+.3f}, {:.0f}% of laps, "
            "costing "
            "{:.2f}s)",
            issue->affected_area, figure("corner_slip_balance"), 100 * figure("sign_consistency"),
            figure("corner_time_loss"));
    } else if (lever_is_fixed(bench.limits_of(seat), issue->action->parameter)) {
        step_log.info("[SETUP] CVX-3437: dropped {} - ARB is not adjustable on {}", name_of(issue->kind),
                      seat.car);
        return std::nullopt;
    } else {
        step_log.info(
            "[SETUP] CVX-3437: derived {} (conf {}, slip {:+.2f}, worst T{}) from attributed corners",
            name_of(issue->kind), issue->confidence, figure("weighted_slip_balance"), figure("worst_corner"));
    }
    return issue;
}

std::optional<double> lap_time_for(Database& db, const SeedOrder& order) {
    const Seat& seat = order.seat;
    const database::BestOf any{seat.stored_track(), seat.stored_car()};
    database::BestOf of_type = any;
    of_type.session_type = order.session_type;
    database::BestOf of_layout = of_type;
    of_layout.layout = database::Layout{seat.layout};
    for (const database::BestOf& wanted : {of_layout, of_type, any})
        if (const auto best = get_personal_best(db, wanted).value_or(std::nullopt))
            return best->best_lap_time;
    step_log.info("[SETUP] CVX-3764: no lap time for {}/{} yet - seeding without event counters", seat.car,
                  seat.track_key);
    return std::nullopt;
}

std::optional<SetupHistoryRecord> usable_history(Database& db, const SeedOrder& order) {
    constexpr std::uint32_t laps_needed = 5;
    const Seat& seat = order.seat;
    const auto loaded =
        load_setup_telemetry_history(db, {seat.stored_car(), seat.stored_track(), seat.layout},
                                     condition_suffix(order.variant.wet, order.tyres));
    if (!loaded)
        step_log.info("history load failed for {}/{}: {}", seat.car, seat.track_key, loaded.error().text);
    const auto history = loaded.value_or(std::nullopt);
    if (!history || history->corner_speed_laps >= laps_needed) return history;
    step_log.info(
        "[SETUP] CVX-3422: history not yet usable for {}/{} ({} measured of {} total laps, apex={}) - "
        "mechanical seed "
        "skipped (need >= {} laps with real telemetry)",
        seat.car, seat.track_key, history->corner_speed_laps, history->total_laps, history->avg_apex_speed,
        laps_needed);
    return std::nullopt;
}

std::optional<Findings> from_the_history(Workbench& bench, const SeedOrder& order) {
    const Seat& seat = order.seat;
    const auto history = usable_history(bench.db, order);
    if (!history) return std::nullopt;
    step_log.info("[SETUP] Loaded historical data for {}/{} ({}): {} laps, {} sessions", seat.car,
                  seat.track_key, history->condition_key, history->total_laps, history->total_sessions);
    const KnownCar car = bench.car_of(seat);
    IssueAggregator rules(bench.parts.texts);
    rules.car = {seat.game,  seat.car,      names::car_class(seat.game, seat.car, seat.vehicle_class),
                 car.limits, car.ac_window, lever_history(bench.db, seat.stored_car(), seat.stored_track())};
    rules.car.has_setup = bench.setup_of(seat).values.filled;
    const auto [metrics, samples_per_lap] =
        history_as_metrics(*history, lap_time_for(bench.db, order), order.variant.session, order.tyres);
    Findings findings = rules.analyse_history(metrics, samples_per_lap);
    // Pressures and driver aids belong to the day.
    std::erase_if(findings.issues, [](const SetupIssue& issue) {
        return !issue.action || !is_garage_lever(issue.action->parameter);
    });
    return findings;
}

// The same figures give the same finding, and would move the same lever with every session.
bool was_seeded_before(Database& db, const Seat& seat, const database::SetupIssueRecord& row) {
    const auto earlier =
        get_history_issue_evidence(db, seat.stored_car(), seat.stored_track(), row.category, row.session_id);
    if (!earlier)
        step_log.info("[SETUP] CVX-5222: could not read earlier history seeds for {}/{}: {}", seat.car,
                      seat.track_key, earlier.error().text);
    if (!earlier || std::ranges::count(*earlier, row.telemetry_evidence) == 0) return false;
    step_log.info(
        "[SETUP] CVX-5222: {}|{} for {}/{} already seeded from this same history in an earlier session, not "
        "filing it "
        "again",
        row.issue_type, row.affected_area, seat.car, seat.track_key);
    return true;
}

void seed(Workbench& bench, const SeedOrder& order) {
    const Seat& seat = order.seat;
    bench.turn_to(seat);
    const auto findings = from_the_history(bench, order);
    IssueList issues = findings ? findings->issues : IssueList();
    if (!std::exchange(bench.corners_are_judged, true))
        if (auto issue = from_the_corners(bench, seat)) issues.push_back(std::move(*issue));
    std::vector<database::SetupIssueRecord> rows;
    for (const SetupIssue& issue : issues) {
        database::SetupIssueRecord row = build_setup_issue_row(issue, order.session_id, {});
        row.source = "history";
        if (!was_seeded_before(bench.db, seat, row)) rows.push_back(std::move(row));
    }
    if (rows.empty())
        step_log.info("[SETUP] CVX-3422: nothing to seed for {}/{} - no usable mechanical history yet",
                      seat.car, seat.track_key);
    if (rows.empty() && !findings) return;
    const auto label = fmt::format("CVX-3422 history seed for {}/{}", seat.car, seat.track_key);
    bench.writer.write_or_retry(label, [=](Database& db) -> Result<> {
        if (findings)
            TRY(insert_balance_evidence(db, balance_evidence_row(*findings, seat, order.session_id, "seed")));
        for (const auto& row : rows) TRY(insert_setup_issue(db, row));
        if (!rows.empty())
            step_log.info("[SETUP] CVX-3422: seeded {} mechanical row(s) from history for {}/{}", rows.size(),
                          seat.car, seat.track_key);
        return {};
    });
}

}

SeedOrder seed_order(const Seat& seat, const telemetry::TelemetryData& frame, std::int64_t session_id) {
    return {seat, session_id, variant_of(frame), tyre_condition(frame), frame.session.session_type};
}

void post_history_seed(const Exporter& exporter, SeedOrder order) {
    exporter.post({.name = "history seed",
                   .work = [order = std::move(order)](Workbench& bench) { seed(bench, order); }});
}

}
