/*
 * Completes the setup plans read from the database before they are shown: each change is sorted by
 * whether a setup file can still bring it, then given the values it goes from and to. Only plans
 * in export mode for a known game are sorted. A change moves between two lists of its plan,
 * `changes` and `awaiting`, and `awaiting_export` has to match the size of the second. The order
 * matters: old refusals are released first, then what the driver must do is taken out, and last
 * what lap times speak against is held back again.
 */
#include "setups/planned_changes.h"

#include "base/record/json.h"
#include "setups/cars/known_car.h"
#include "setups/exporter/car_records.h"
#include "setups/exporter/store_writer.h"
#include "setups/garages/garage.h"
#include "setups/pipeline/applied_change.h"
#include "setups/pipeline/chassis.h"
#include "setups/pipeline/filters.h"
#include "setups/pipeline/refusals.h"
#include "setups/setup_action.h"
#include "setups/value_display.h"

#include <functional>

namespace setups {
namespace {

using database::SetupPlanChange;

// None: it cannot move, or only the export can tell.
std::optional<AppliedChange> expected_change(const SetupSnapshot& setup, const SetupAction& action,
                                             const KnownCar& car) {
    using enum SetupParameter;
    // A missing result only leaves the plan without values; the change itself stays listed.
    const SetupParameter parameter = action.parameter;
    // The garage of Le Mans Ultimate shows its ducts by their range, which is known only while it runs.
    if (!is_garage_lever(parameter) || parameter == DiffPreload || parameter >= CamberFL
        || (is_duct_lever(parameter) && car.garage().tells_clicks))
        return std::nullopt;
    // The sign goes in before the step is limited and rounded, so a decrease gives a negative
    // number of clicks.
    const std::int32_t step = rounded(
        max_step_for_parameter(parameter, action.amount * static_cast<float>(sign_of(action.direction))));
    // One lever can cover several slots, so before and after are averages over them. With two
    // slots at 4 and 6 and a step of 1, before is 5 and after is 6; if the second may not go
    // beyond 6, after is 5.5 and the change still counts.
    const SlotRun slots = slots_of(parameter);
    AppliedChange change{parameter};
    for (std::size_t i = 0; i < slots.count; ++i) {
        const Slot slot = slots.first + i;
        const auto click = click_at(setup, slot);
        // One slot that cannot be read spoils the average, so the whole lever gets no values.
        if (!click) return std::nullopt;
        const std::int32_t end = car.allowed(slot, saturating_sum(*click, step), *click);
        change.before += static_cast<float>(*click) / static_cast<float>(slots.count);
        change.after += static_cast<float>(end) / static_cast<float>(slots.count);
    }
    // Equal averages mean that no slot could move, or that the moves cancelled out.
    return change.after == change.before ? std::nullopt : std::optional(change);
}

// Leaves the change as it was if no move can be worked out. Scale and offset are applied to both
// ends alike, to turn clicks into the units shown.
void add_values(SetupPlanChange& change, const SetupSnapshot& newest, const KnownCar& car) {
    const auto action = setup_action_from_json(to_json(change));
    const auto expected = action ? expected_change(newest, *action, car) : std::nullopt;
    if (!expected) return;
    const ValueDisplay display = setup_value_display(car.game, car.name, expected->label());
    change.before = expected->before * display.scale + display.offset;
    change.after = expected->after * display.scale + display.offset;
    change.unit = display.unit;
    change.decimals = display.decimals;
}

// No file will have it: the driver hears of it on track, or makes it in the garage.
bool is_left_to_driver(const SetupPlanChange& change, const Garage& garage) {
    const auto action = setup_action_from_json(to_json(change));
    // A change that cannot be read as an action is not taken out here, so it goes on awaiting a
    // file.
    if (!action) return false;
    const SetupParameter parameter = action->parameter;
    // Of the levers in the car only the brake bias can come by file, and only where this garage
    // stores it there.
    if (is_in_car_lever(parameter)) return !(parameter == SetupParameter::BrakeBias && garage.bias_in_file);
    return is_camber_lever(parameter) || !garage.files(parameter);
}

// The others are listed as what no file will have now, with the reason if there is one.
void await_only(database::SetupPlan& plan, const std::function<bool(const SetupPlanChange&)>& comes,
                const std::optional<std::string>& held_back = {}) {
    // The partition is stable, so both lists keep their order. Without a `held_back` argument a
    // moved change keeps the reason it already had.
    auto& awaiting = plan.awaiting;
    const auto others = std::stable_partition(awaiting.begin(), awaiting.end(), comes);
    for (auto change = others; change != awaiting.end(); ++change) {
        if (held_back) change->held_back = held_back;
        plan.changes.push_back(std::move(*change));
    }
    // What is left behind the partition has been moved from, so it must go before the size is
    // taken.
    awaiting.erase(others, awaiting.end());
    plan.awaiting_export = awaiting.size();
}

// What was tried not long ago is held back for two weeks only: then the next file may have it again.
void await_what_was_tried_long_ago(database::SetupPlan& plan, std::int64_t now) {
    // True for what stays refused. A change without a reason stays too, as an empty one differs
    // from both names; a change weighed exactly two weeks ago is released.
    const auto is_held_back = [&](const SetupPlanChange& change) {
        return change.weighed_at > now - two_weeks_s
               || (change.held_back != kind_of(SkipReason::taken_back_by_lap_times).name
                   && change.held_back != kind_of(SkipReason::between_two_clicks).name);
    };
    // This leaves `awaiting_export` behind the list; the call of `await_only` that follows in
    // `get_planned_changes` brings it up to date.
    auto& changes = plan.changes;
    const auto others = std::stable_partition(changes.begin(), changes.end(), is_held_back);
    for (auto change = others; change != changes.end(); ++change) {
        change->held_back.reset();
        plan.awaiting.push_back(std::move(*change));
    }
    changes.erase(others, changes.end());
}

void hold_back_what_was_slower(database::SetupPlan& plan, database::Database& db, names::GameKind game,
                               bool wet) {
    // Saves the queries below when nothing is left that could be held back.
    if (plan.awaiting.empty()) return;
    const InGame in_game(db, game);
    const Seat seat = seat_of(game, plan.car_name, plan.track_name);
    const std::vector<SetupAction> slower = CarRecords(db, seat).slower_changes(wet, {});
    const auto may_come = [&](const SetupPlanChange& change) {
        const auto action = setup_action_from_json(to_json(change));
        // An unreadable change cannot be compared with the slower ones, so it goes on waiting.
        return !action || std::ranges::none_of(slower, [&](const SetupAction& earlier) {
            return does_the_same(earlier, *action);
        });
    };
    await_only(plan, may_come, std::string(kind_of(SkipReason::taken_back_by_lap_times).name));
}

}

// The position in `levers` is taken as the value of the enum, so the table must keep the order of
// `SetupParameter`. An unknown name gives false.
bool holds_for_any_setup(std::string_view parameter) {
    const auto found = std::ranges::find(levers, parameter, &Lever::json);
    return found != levers.end() && !is_garage_lever(static_cast<SetupParameter>(found - levers.begin()));
}

// A failed query ends the whole call with its error, not just the plan at hand.
Result<std::vector<database::SetupPlan>> get_planned_changes(database::Database& db, const Texts& texts,
                                                             std::size_t most_changes, bool writes_files) {
    auto plans = TRY(database::get_setup_plans(db, texts, most_changes, writes_files, holds_for_any_setup));
    for (database::SetupPlan& plan : plans) {
        const auto game = names::game_id_from_str(plan.game);
        if (!game || plan.mode != "export") continue;
        const Garage& garage = garage_or_none(*game);
        await_what_was_tried_long_ago(plan, db.now());
        await_only(plan, [&](const SetupPlanChange& change) { return !is_left_to_driver(change, garage); });
        const auto newest =
            TRY(database::newest_setup_snapshot(db, plan.car_name, plan.track_name, plan.game));
        // Without a snapshot the sorting above still stands, but there are no clicks to start from
        // and no weather to pick the records by.
        if (!newest) continue;
        hold_back_what_was_slower(plan, db, *game, newest->weather == "wet");
        const KnownCar car = known_car(*game, newest->car);
        // Refused changes get their values as well, and pointers are used so that the plan's own
        // lists are altered.
        for (auto* changes : {&plan.changes, &plan.awaiting})
            for (SetupPlanChange& change : *changes) add_values(change, *newest, car);
    }
    return plans;
}

}
