/*
 * Turns the raw findings of a pass into advice that does not contradict itself, by erasing from
 * the list in place. Findings go when their lever cannot be moved, when their remedy has been
 * tried often enough, when a softer spring already answers them, or when a better-supported
 * finding moves the same lever the other way. The order matters: what cannot be done leaves first,
 * so that it cannot win a conflict against something that can. The survivors are finally marked as
 * wet or dry.
 */
#include "setups/issues/filters.h"

#include "base/row_for.h"
#include "setups/pipeline/applied_change.h"
#include "setups/rules/rules.h"

namespace setups {
namespace {

using enum SetupParameter;
using enum SetupDirection;

// The move is tested first because the action is read only after it.
auto moving(SetupParameter parameter, SetupDirection direction) {
    return [=](const SetupIssue& issue) {
        return issue.moves(parameter) && issue.action->direction == direction;
    };
}

// Of equals the later. One has to match.
template <class Matches>
const SetupIssue& best_supported(const IssueList& issues, Matches matches) {
    // Confidence decides, then severity. The result refers into the list, so callers take what
    // they need before they erase.
    const SetupIssue* best = nullptr;
    for (const SetupIssue& issue : issues)
        if (matches(issue)
            && (!best
                || std::tie(issue.confidence, issue.severity) >= std::tie(best->confidence, best->severity)))
            best = &issue;
    return *best;
}

// The finding is dropped only if the list already holds a stiff-spring finding for that same
// spring.
void drop_for_softer_spring(IssueList& issues, SetupParameter spring, SetupIssueKind cured) {
    if (std::ranges::any_of(issues, [&](const SetupIssue& issue) {
            return issue.kind == SetupIssueKind::wheel_rate_too_stiff && issue.moves(spring);
        }))
        std::erase_if(issues, [&](const SetupIssue& issue) { return issue.kind == cured; });
}

void keep_one(IssueList& issues, SetupParameter bar, SetupDirection direction) {
    const auto matches = moving(bar, direction);
    const auto count = std::ranges::count_if(issues, matches);
    if (count < 2) return;
    // A copy: erasing shifts the list, and a reference would come to show another issue.
    const SetupIssue best = best_supported(issues, matches);
    bool is_kept = false;
    std::erase_if(issues, [&](const SetupIssue& issue) {
        if (!matches(issue)) return false;
        // The exchange returns the old flag, so one issue of the best one's kind and area passes
        // and later twins go. Others are erased before the flag is touched.
        return issue.kind != best.kind || issue.affected_area != best.affected_area
               || std::exchange(is_kept, true);
    });
    setup_log.info(
        "[SETUP] CVX-2995 collapsed duplicate ARB recommendations: param={} direction={} kept={} dropped={}",
        lever(bar).name, direction_name(direction), in_capitalised_words(name_of(best.kind)), count - 1);
}

// Both ways of adding downforce go, since either would add drag to a car that already lacks
// straight-line speed.
void drop_downforce_increases_when_drag_limited(IssueList& issues, const SetupMetrics& window) {
    if (!rules::is_drag_limited(window)) return;
    std::erase_if(issues, [&](const SetupIssue& issue) {
        if (!moving(RearWing, Increase)(issue) && !moving(Splitter, Increase)(issue)) return false;
        setup_log.info(
            "[SETUP] CVX-4001: dropped '{}' downforce increase, car is drag-limited ({:.0f}m of straight "
            "wasted)",
            name_of(issue.kind), window.straight_wasted_m);
        return true;
    });
}

// Unless its garage tells of wings, or a setup of ours has them.
bool may_lack(const rules::Car& car, SetupParameter parameter) {
    // Told means that limits exist and the one for this lever is not a guess.
    const bool is_told = car.limits && !car.limits->guessed[static_cast<std::size_t>(lever(parameter).range)];
    return !is_told && !car.has_setup && (parameter == RearWing || parameter == Splitter)
           && names::may_lack_wings(car.car_class, car.name);
}

// With a fixed setup only the levers reachable from inside the car are left.
bool can_adjust(const rules::Car& car, SetupParameter parameter) {
    return !lever_is_fixed(car.limits, parameter) && !may_lack(car, parameter)
           && (!car.fixed_setup || is_in_car_lever(parameter));
}

// Slides everywhere take more than one lever: the advice against them names a bar and the wing.
std::vector<SetupParameter> levers_of(const SetupIssue& issue) {
    // Issues that name no lever and are not general slides need none, so they are never dropped as
    // fixed.
    if (issue.action) return {issue.action->parameter};
    if (issue.kind == SetupIssueKind::understeer) return {FrontArb, RearWing};
    if (issue.kind == SetupIssueKind::oversteer) return {RearArb, RearWing};
    return {};
}

IssueList drop_fixed_levers(IssueList& issues, const rules::Car& car) {
    IssueList dropped;
    std::erase_if(issues, [&](const SetupIssue& issue) {
        const auto needed = levers_of(issue);
        // One fixed lever is enough: general understeer goes if either the front bar or the rear
        // wing cannot be moved.
        const auto fixed = std::ranges::find_if_not(
            needed, [&](SetupParameter parameter) { return can_adjust(car, parameter); });
        if (fixed == needed.end()) return false;
        // Copied out before it is erased, as the caller still reports these.
        dropped.push_back(issue);
        setup_log.info("[SETUP] dropped {} - {} is not adjustable on {}", issue.affected_area,
                       lever(*fixed).spoken, car.name);
        return true;
    });
    return dropped;
}

void drop_what_its_lever_does_not_cure(IssueList& issues, const rules::Car& car) {
    std::erase_if(issues, [&](const SetupIssue& issue) {
        // A limit of 0 means none. With a limit of 2 the advice survives one earlier application
        // and is dropped once two have been made.
        const std::uint8_t most = row_for(database::setup_issue_kinds, issue.kind).most_steps;
        if (!issue.action || most == 0
            || car.levers.times_applied(issue.action->parameter, issue.action->direction) < most)
            return false;
        setup_log.info("[SETUP] dropped '{}': {} {} has been made {} times, and it still shows",
                       name_of(issue.kind), lever(issue.action->parameter).spoken,
                       direction_name(issue.action->direction), most);
        return true;
    });
}

// So that nothing found in the dry is built into a wet setup.
void stamp_wet_evidence(IssueList& issues, CompoundClass compound) {
    // An unknown compound leaves no mark, so that a reader can tell it from a dry one.
    if (compound == CompoundClass::unknown) return;
    for (SetupIssue& issue : issues)
        issue.evidence.push_back({"is_wet", is_rain_tyre(compound) ? 1.0F : 0.0F});
}

}

// Axle by axle: a softer front spring does not excuse a rear that bottoms out.
void drop_bottoming_cured_by_softer_springs(IssueList& issues) {
    drop_for_softer_spring(issues, WheelRateFront, SetupIssueKind::bottoming_front);
    drop_for_softer_spring(issues, WheelRateRear, SetupIssueKind::bottoming_rear);
}

// Does nothing unless the list holds both directions, which also ensures that there is a best one
// to find.
void resolve_direction_conflict(IssueList& issues, SetupParameter parameter) {
    if (std::ranges::none_of(issues, moving(parameter, Increase))
        || std::ranges::none_of(issues, moving(parameter, Decrease)))
        return;
    // Only the direction is taken out, as a value, because the erasing below would upset a
    // reference.
    const SetupDirection kept = best_supported(issues, [&](const SetupIssue& issue) {
                                    return issue.moves(parameter);
                                }).action->direction;
    std::erase_if(issues, [&](const SetupIssue& issue) {
        if (!issue.moves(parameter) || issue.action->direction == kept) return false;
        setup_log.info(
            "[SETUP] dropped '{}': it moves {} against the higher-confidence {} filed in the same pass",
            name_of(issue.kind), lever(parameter).name, direction_name(kept));
        return true;
    });
}

// Directions are settled first, so at most one is left to thin out per bar. Front decreases at 60
// and 80 against an increase at 70: the increase goes, then one decrease is kept.
void collapse_duplicate_arb_recommendations(IssueList& issues) {
    for (const SetupParameter bar : {FrontArb, RearArb}) {
        resolve_direction_conflict(issues, bar);
        for (const SetupDirection direction : {Increase, Decrease}) keep_one(issues, bar, direction);
    }
}

IssueList filter_issues(IssueList& issues, const rules::Window& window) {
    // Ahead of every conflict, so that advice nobody can follow does not push out advice that can
    // be followed.
    IssueList without_lever = drop_fixed_levers(issues, window.car);
    drop_what_its_lever_does_not_cure(issues, window.car);
    for (const SetupParameter parameter : {BrakeBias, BrakeDuctFront, BrakeDuctRear})
        resolve_direction_conflict(issues, parameter);
    collapse_duplicate_arb_recommendations(issues);
    drop_for_softer_spring(issues, WheelRateRear, SetupIssueKind::high_speed_oversteer_springs);
    // Before the wing conflict below, or an increase that is due to go could first knock out a
    // decrease.
    drop_downforce_increases_when_drag_limited(issues, window);
    // Springs that bottom out against those of a loose rear, last of all.
    for (const SetupParameter parameter : {RearWing, WheelRateRear})
        resolve_direction_conflict(issues, parameter);
    // Only what is left is marked; the list returned for want of a lever is not.
    stamp_wet_evidence(issues, window.compound_class);
    return without_lever;
}

}
