#include "setups/pipeline/pass.h"

#include "setups/cars/brake_bias.h"
#include "setups/log_target.h"
#include "setups/pipeline/filters.h"
#include "setups/pipeline/live_values.h"
#include "setups/pipeline/vote.h"

#include <fmt/ranges.h>

namespace setups {
namespace {

using enum SetupParameter;

bool has_moved(const tl::expected<AppliedChange, Refused>& outcome) {
    return outcome && std::abs(outcome->after - outcome->before) >= 0.0001F;
}

std::optional<SkipReason> never_applied(const Row& row, const Garage& garage) {
    if (!row.action) {
        if (row.action_json)
            pipeline_log.info("[SETUP] CVX-2976: could not parse action_json for issue {}: {}", row.id(),
                              *row.action_json);
        return SkipReason::no_structured_action;
    }
    const SetupParameter parameter = row.action->parameter;
    if (parameter == FuelLoad || (is_pressure_lever(parameter) && !garage.learns_pressures))
        return SkipReason::excluded_parameter;
    if (is_camber_lever(parameter)) return SkipReason::camber_withheld;
    return std::nullopt;
}

// The winners of the vote, one after the other.
class Winners {
public:
    Winners(Vote vote, const PassContext& context, Decision& decision)
        : vote_(std::move(vote)),
          context_(context),
          decision_(decision),
          bars_(decision.setup.values, context.car) {
        for (const Row* row : vote_.kept)
            if (row->action && row->is_pending()) net_balance_ += row->action->balance_shift_sign();
    }

    void apply_all() {
        for (const Row* row : vote_.kept)
            if (const auto reason = apply(*row)) decision_.refuse(*row, *reason);
        // It lost to a move that could not be made, and may win another time.
        for (SkippedRow& skipped : decision_.skipped)
            if (skipped.reason == SkipReason::outvoted_by_net_demand
                && stuck_.contains(bars_.effective(*skipped.row->action).parameter))
                skipped.is_written = false;
    }

private:
    std::optional<SkipReason> apply(const Row& row) {
        if (const auto reason = never_applied(row, context_.car.garage())) return reason;
        if (!row.is_pending()) return std::nullopt;
        const auto action = within_best_pace(
            row, reverses_a_duct(*row.action) ? *row.action : scaled_by_severity(*row.action, row.severity));
        if (!action) return SkipReason::held_at_best_pace_duct;
        if (is_one_balance_step_too_many(row)) return SkipReason::balance_step_capped;

        ManagedSetup changed = decision_.setup;
        const auto outcome = apply_setup_action(changed, context_.variant, *action, context_.car);
        if (!outcome && !outcome.error().why.empty())
            pipeline_log.info("[SETUP_APPLY] {} for {}: {}", row.label(), variant_, outcome.error().why);
        if (!outcome) return outcome.error().reason;
        if (!has_moved(outcome)) return give_up(row, *action);
        decision_.setup = std::move(changed);
        balance_has_moved_ |= action->balance_shift_sign() != 0;
        keep(row, *outcome);
        return std::nullopt;
    }

    [[nodiscard]] bool reverses_a_duct(const SetupAction& action) const {
        const SetupDirection back = opposite(action.direction);
        return is_duct_lever(action.parameter) && context_.levers.latest_direction(action.parameter) == back
               && context_.levers.times_applied(action.parameter, back) > 0;
    }

    // An open duct costs lap time: short of an emergency it goes no further than on the fastest setup.
    [[nodiscard]] std::optional<SetupAction> within_best_pace(const Row& row,
                                                              const SetupAction& action) const {
        if (!is_duct_lever(action.parameter) || action.direction != SetupDirection::Increase
            || row.severity == "critical" || !context_.best_pace)
            return action;
        const Slot slot = lever(action.parameter).range;
        const std::int32_t now = click_at(decision_.setup.values, slot);
        const std::int32_t best = *click_at(*context_.best_pace, slot);
        const std::int32_t wanted = saturating_sum(now, rounded(action.amount));
        if (best >= wanted) return action;
        pipeline_log.info(
            "[SETUP] CVX-5289 brake duct {} held at best-pace {} (wanted {}, source session {})",
            action.parameter == BrakeDuctFront ? "front" : "rear", best, wanted,
            context_.best_pace->session_id);
        if (now >= best) return std::nullopt;
        return increase(action.parameter, static_cast<float>(saturating_difference(best, now)));
    }

    // One change of balance at a time, or the driver cannot tell what each did. Of two that cancel out the
    // first goes: the other one waits for the next file.
    [[nodiscard]] bool is_one_balance_step_too_many(const Row& row) const {
        const int sign = row.action->balance_shift_sign();
        if (sign == 0) return false;
        if (context_.balance_waits_for_laps) {
            pipeline_log.info("[SETUP] CVX-5985: holding {} for {} - no laps speak for a further step yet",
                              row.label(), variant_);
            return true;
        }
        if (!balance_has_moved_ && sign * net_balance_ >= 0) return false;
        pipeline_log.info(
            "[SETUP] CVX-5985: holding {} for {} - {} {} would be a second balance step this export (net "
            "{:+} "
            "across the pending moves{})",
            row.label(), variant_, lever(row.action->parameter).name, direction_name(row.action->direction),
            net_balance_, balance_has_moved_ ? ", one already applied" : "");
        return true;
    }

    const Rows& duplicates_of(const Row& row) { return vote_.duplicates[move_key(*row.action, bars_)]; }

    SkipReason give_up(const Row& row, const SetupAction& action) {
        stuck_.insert(bars_.effective(action).parameter);
        Rows rows = duplicates_of(row);
        rows.push_back(&row);
        ManagedSetup released = decision_.setup;
        const bool has_bands = !std::exchange(released.variant(context_.variant).seed_bands, {}).empty();
        if (has_bands && has_moved(apply_setup_action(released, context_.variant, action, context_.car))) {
            hold_until_bands_are_rebuilt(row, rows);
            return SkipReason::held_by_seed_band;
        }
        for (const Row* other : duplicates_of(row)) decision_.refuse(*other, SkipReason::no_op_after_clamp);
        pipeline_log.info(
            "[SETUP] CVX-3755: {} unachievable ({} has no movement left, at its limit or already there), "
            "retired "
            "{} row(s)",
            row.label(), lever(action.parameter).name, rows.size());
        return SkipReason::no_op_after_clamp;
    }

    void hold_until_bands_are_rebuilt(const Row& first, const Rows& rows) {
        int held = 0;
        for (const Row* row : rows)
            if (!row->moves(is_in_car_lever) && context_.was_followed(row->session_id)) {
                pipeline_log.info(
                    "[SETUP] CVX-5953: superseded issue {} for {} - held by the seed band across two "
                    "sessions",
                    row->id(), variant_);
                decision_.superseded.push_back(row->id());
            } else {
                decision_.setup.variant(context_.variant).held_issues.insert(row->id());
                ++held;
            }
        pipeline_log.info(
            "[SETUP] CVX-5474: {} held by seed band ({} cannot leave this session's band for '{}'), held {} "
            "row(s) until the band is rebuilt",
            first.label(), lever(first.action->parameter).name, variant_, held);
    }

    // In the box the driver loads the file anyway.
    bool file_brake_bias(const Row& row, const AppliedChange& change) {
        const KnownCar& car = context_.car;
        ManagedSetup changed = decision_.setup;
        set_brake_bias(changed, context_.variant, change.after);
        const auto before = brake_bias_in_file(car.game, decision_.setup, context_.variant, car.lmu);
        const auto after = brake_bias_in_file(car.game, changed, context_.variant, car.lmu);
        const bool is_filed = before && after && std::abs(*after - *before) > 0.001F;
        pipeline_log.info(
            "[SETUP] CVX-5941: {} brake bias {:.2f}->{:.2f} for {} decided with the car parked: {}",
            row.label(), change.before, change.after, variant_,
            is_filed ? "written into the setup file, not announced"
                     : "this file cannot carry it, left for the spoken line");
        if (is_filed) decision_.setup = std::move(changed);
        return is_filed;
    }

    void keep(const Row& row, AppliedChange change) {
        change.issue_id = row.id();
        change.filed = change.parameter == BrakeBias && context_.is_parked && file_brake_bias(row, change);
        decision_.changes.push_back(change);
        if (change.is_for_the_driver())
            return pipeline_log.info(
                "[SETUP] CVX-4999: {} {:.2f}->{:.2f} for {} is in-car, leaving it pending until the driver "
                "has "
                "been told",
                row.label(), change.before, change.after, variant_);
        const SetupAction made = bars_.effective(*row.action);
        decision_.applied.push_back({row.id(), made});
        for (const Row* other : duplicates_of(row))
            if (const SetupAction asked = bars_.effective(*other->action); asked.direction == made.direction)
                decision_.applied.push_back({other->id(), asked, true});
    }

    Vote vote_;
    const PassContext& context_;
    Decision& decision_;
    const AntiRollBars bars_;  // as they were before the pass
    const std::string variant_ = context_.variant.text();
    int net_balance_ = 0;
    bool balance_has_moved_ = false;
    std::set<SetupParameter> stuck_;
};

std::string summary_of(const AppliedChange& change) {
    const std::string_view clamped = change.clamped ? " (clamped)" : "";
    const std::string suffix =
        change.is_for_the_driver()
            ? fmt::format(" ({}in-car: announced, not written)", change.clamped ? "clamped, " : "")
            : fmt::format("{}{}", clamped, change.filed ? " (in-car: filed, not announced)" : "");
    return fmt::format("{} {:.2f}->{:.2f}{}", change.label(), change.before, change.after, suffix);
}

void log_summary(const Decision& decision, VariantKey variant) {
    std::vector<std::string> applied;
    std::ranges::transform(decision.changes, std::back_inserter(applied), summary_of);
    std::set<std::string> skipped;
    int duplicates = 0;
    for (const auto& [row, reason, is_written] : decision.skipped)
        if (reason == SkipReason::duplicate_in_batch)
            ++duplicates;
        else if (reason == SkipReason::below_threshold)
            skipped.insert(
                fmt::format("{}(below_threshold {}<{})", row->label(), row->confidence, required_confidence));
        else
            skipped.insert(fmt::format("{}({})", row->label(), kind_of(reason).name));
    pipeline_log.info("[SETUP] CVX-2976 export {}/{}/{}: applied={} skipped={} deduped={} owners={}",
                      decision.setup.car, decision.setup.track, variant.text(), applied,
                      std::vector(skipped.begin(), skipped.end()), duplicates, decision.owners);
}

}

Decision decide(std::span<const Row> rows, ManagedSetup setup, const PassContext& context) {
    Decision decision{std::move(setup)};
    Winners(vote(filter_rows(rows, context, decision), context, decision), context, decision).apply_all();
    log_summary(decision, context.variant);
    return decision;
}

}
