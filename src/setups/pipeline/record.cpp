#include "setups/pipeline/record.h"

#include "setups/cars/acc_catalogue.h"
#include "setups/log_target.h"

#include <fmt/ranges.h>

namespace setups {
namespace {

using database::Database;

std::optional<std::array<float, 2>> garage_range(SetupParameter parameter, const PassContext& context) {
    const KnownCar& car = context.car;
    if (car.ac_window && is_pressure_lever(parameter) && !context.variant.wet)
        return std::array{car.ac_window->min_cold_psi, car.ac_window->max_cold_psi};
    const auto range = car.range(lever(parameter).range);
    const bool is_known =
        car.garage().knows_ranges || (car.garage().tells_clicks && is_duct_lever(parameter));
    if (!is_known || !range || !range->max) return std::nullopt;
    return std::array{range->lowest().value_or(0), *range->highest()};
}

database::AppliedChange as_the_garage_shows_it(const AppliedChange& change, const PassContext& context) {
    const auto shown = [&](float value) {
        if (change.parameter != SetupParameter::BrakeBias) return value;
        return catalogue_value_delta(context.car.game, context.car.name, value).value_or(value);
    };
    auto range = garage_range(change.parameter, context);
    if (range) std::ranges::transform(*range, range->begin(), shown);
    return {std::string(change.label()),
            shown(change.before),
            shown(change.after),
            change.clamped,
            range,
            change.filed};
}

Result<> record_refusals(Database& db, const Decision& decision, VariantKey variant) {
    int retired = 0;
    for (const auto& [row, reason, is_written] : decision.skipped) {
        if (!is_written) continue;
        const auto [name, grade] = kind_of(reason);
        if (grade == SkipGrade::permanent)
            retired += TRY(database::mark_issue_unachievable(db, row->id(), name));
        if (grade == SkipGrade::conditional) TRY(database::record_issue_skip(db, row->id(), name));
        if (grade == SkipGrade::held_back) TRY(database::set_issue_skip_reason(db, row->id(), name));
    }
    if (retired > 0)
        pipeline_log.info(
            "[SETUP] CVX-4787: retired {} row(s) for {}/{}/{} whose skip reason can never change", retired,
            decision.setup.car, decision.setup.track, variant.text());
    return {};
}

}

Result<> record_change(Database& db, const AppliedChange& change, const PassContext& context) {
    return database::record_applied_change(db, change.issue_id, as_the_garage_shows_it(change, context));
}

Result<> record_decision(Database& db, const Decision& decision, const PassContext& context) {
    for (const std::int64_t id : decision.superseded) TRY(database::supersede_issue(db, id));
    for (const auto& [id, action, is_shadow] : decision.applied) {
        const auto json = action ? std::optional(setup_action_to_json(*action)) : std::nullopt;
        if (TRY(database::mark_issue_applied(db, id, {context.variant.text(), context.live_session, json}))
            || is_shadow)
            continue;
        return fail_with(
            row_applied_meanwhile,
            fmt::format("CVX-4274: issue {} was marked applied by another apply between the pending "
                        "read and the mark",
                        id));
    }
    for (const AppliedChange& change : decision.changes) TRY(record_change(db, change, context));
    TRY(record_refusals(db, decision, context.variant));
    TRY(database::mark_issues_evaluated(db, decision.evaluated));
    return {};
}

SetupSnapshot snapshot_of_export(const ManagedSetup& setup, std::span<const AppliedChange> changes,
                                 VariantKey variant, const KnownCar& car) {
    std::set<std::string> entries;
    for (const AppliedChange& change : changes)
        entries.insert(fmt::format("{}={}", change.label(), change.after));
    const SetupValues& values = setup.values;
    if (values.front_duct_seeded && car.lmu.setting("VM_BRAKE_DUCTS"))
        entries.insert(fmt::format("brake_duct_front={}", values.brake_duct_front));
    if (values.rear_duct_seeded && car.lmu.setting("VM_BRAKE_DUCTS_REAR"))
        entries.insert(fmt::format("brake_duct_rear={}", values.brake_duct_rear));
    SetupSnapshot snapshot = snapshot_of(setup, variant);
    snapshot.applied_fingerprint = fmt::to_string(fmt::join(entries, ","));
    return snapshot;
}

Result<> move_learned_pressures(Database& db, const database::PressureKey& key, const SetupVariant& from,
                                const SetupVariant& to) {
    for (std::size_t wheel = 0; wheel < 4; ++wheel) {
        const float before = from.tyre_pressures_psi[wheel], after = to.tyre_pressures_psi[wheel];
        if (!(std::abs(after - before) > 0.0001F)) continue;
        if (!to.measured_wheels[wheel]) {
            pipeline_log.info(
                "[SETUP] CVX-4991: {}/{} ({}) wheel {} moved {:+.2f} PSI, but this sheet did not take that "
                "corner "
                "from the learned reference, so the row keeps its own value",
                key.car, key.track, key.condition, wheel, after - before);
        } else if (TRY(database::adjust_reference_cold_pressure(db, key, wheel, after - before))) {
            pipeline_log.info(
                "[SETUP] CVX-4977: learned cold pressure for {}/{} ({}) wheel {} follows the applied "
                "correction of "
                "{:+.2f} PSI (variant {:.2f} -> {:.2f})",
                key.car, key.track, key.condition, wheel, after - before, before, after);
        } else {
            pipeline_log.info(
                "[SETUP] CVX-4977: {}/{} ({}) has no learned pressure reference yet, so the applied cold "
                "pressures "
                "live in the exported file only",
                key.car, key.track, key.condition);
            break;
        }
    }
    return {};
}

}
