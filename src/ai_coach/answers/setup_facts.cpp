/*
 * Turns the findings about the car's setup, the planned changes and the stored history of applied
 * ones into texts that an answer can quote. setup_facts first works out what the next file will
 * move, then adds findings in the order in which they deserve to be heard, since a later one that
 * reads the same is dropped and a reader may take the first that fits. changes_made goes through
 * the history once and relies on its order, the newest first. The two share no state, and
 * setup_facts leaves `changes`, `lies_in_garage` and `sees_slides` at their defaults.
 */
#include "ai_coach/answers/setup_facts.h"

#include "base/record/json.h"
#include "base/sentences.h"
#include "database/setups/advice.h"
#include "setups/cars/acc_catalogue.h"
#include "setups/pipeline/decision.h"
#include "setups/step/change_lines.h"

namespace ai_coach {
namespace {

using Setup = SessionSummary::Setup;

// By what would cure it
Setup::Balance balance_of(const std::optional<setups::SetupAction>& action, bool is_against_slides) {
    // A shift above zero is read as a cure for understeer, one below zero as a cure for oversteer.
    // Without an action, or for a change that is not against slides, the shift counts as 0, so the
    // finding never answers a question about the balance.
    const int shift = action && is_against_slides ? action->balance_shift_sign() : 0;
    return shift > 0   ? Setup::Balance::understeer
           : shift < 0 ? Setup::Balance::oversteer
                       : Setup::Balance::neither;
}
Setup::Balance balance_of(const setups::SetupIssue& issue) {
    using enum setups::SetupIssueKind;  // everywhere, which takes more than one lever
    // These two kinds name the balance themselves, whatever their action shifts; the others go by
    // their lever.
    return issue.kind == understeer  ? Setup::Balance::understeer
           : issue.kind == oversteer ? Setup::Balance::oversteer
                                     : balance_of(issue.action, issue.is_about_slides());
}

// Goes through JSON, so the result may be empty. balance_of takes an empty one as neither, but the
// loop over `awaiting` has to test it before it reads the parameter.
std::optional<setups::SetupAction> action_of(const database::SetupPlanChange& change) {
    return setups::setup_action_from_json(to_json(change));
}

}

Setup setup_facts(const std::optional<setups::Findings>& found, const database::SetupPlan& planned,
                  const Texts& texts, bool imperial) {
    std::vector<setups::SetupAction> next;
    // A confidence of exactly required_confidence is enough. What is left out here is not
    // announced for the next file, and a finding for that lever then keeps its recommendation
    // below.
    for (const database::SetupPlanChange& change : planned.awaiting)
        if (const auto action = action_of(change);
            action && !is_in_car_lever(action->parameter) && change.confidence >= setups::required_confidence)
            next.push_back(*action);
    Setup setup{.next_file = setups::spoken_steps(next, texts)};
    // Duplicates are found by the finished text, after translation, units and advice. The first
    // one stays with its own balance and is_advice, so the order of the loops below decides which
    // of two equal texts counts.
    const auto add = [&](const std::string& description, const std::string& advice, Setup::Balance balance,
                         bool is_advice = true) {
        std::string text = database::advice_in_todays_language(texts, description);
        if (imperial) text = database::advice_in_imperial_units(texts, text);
        append_sentence(text, database::advice_in_todays_language(texts, advice));
        if (!std::ranges::count(setup.findings, text, &Setup::Finding::text))
            setup.findings.push_back({std::move(text), balance, is_advice});
    };
    // By kind alone: two issues of one kind at different places count as the same.
    const auto is_among = [](const setups::IssueList& issues, const setups::SetupIssue& issue) {
        return std::ranges::count(issues, issue.kind, &setups::SetupIssue::kind) > 0;
    };
    // A copy, since its issues are sorted here. Without findings it is empty, and the loops over
    // it add nothing. The two names below refer into this copy and must not outlive it.
    setups::Findings seen = found.value_or(setups::Findings());
    const auto& [for_garage, without_lever] = seen.of_run;
    // Stable, so that issues of equal severity keep the order in which they were found.
    std::ranges::stable_sort(seen.issues, std::greater(), &setups::SetupIssue::severity);
    for (const setups::SetupIssue& issue : seen.issues) {
        const bool is_in_next_file = std::ranges::any_of(
            next, [&](const setups::SetupAction& action) { return issue.moves(action.parameter); });
        // One without a lever waits for its own loop, which says so. Where the next file already
        // moves the lever, the recommendation is left out, as `next_file` tells the same step.
        if (!is_among(without_lever, issue))
            add(issue.description, is_in_next_file ? "" : issue.recommendation, balance_of(issue));
    }
    const bool makes_changes_himself = planned.mode == "advisory";  // else a file may have made it by now
    // Outside of the advisory mode these carry no recommendation and are no advice, so they are
    // heard only when he asks about their balance.
    for (const setups::SetupIssue& issue : for_garage)
        if (!is_among(seen.issues, issue))
            add(issue.description, makes_changes_himself ? issue.recommendation : "", balance_of(issue),
                makes_changes_himself);
    // The first loop has skipped these kinds, so they are told here, with the lever that is
    // missing if an action names one.
    for (const setups::SetupIssue& issue : without_lever)
        add(issue.description,
            issue.action ? texts.translate("voice.no_lever_for_it",
                                           {{"lever", setups::spoken_lever(texts, issue.action->parameter)}})
                         : "",
            balance_of(issue), false);
    // Of earlier runs and evenings: he may have changed it since, and only says himself that it still shows.
    // What he has asked for himself is no news to him. Its confirmation stands for both texts, and a finding
    // for the same lever behind the first.
    if (makes_changes_himself)
        for (const database::SetupPlanChange& change : planned.changes) {
            // A description that already contains its recommendation is told alone, or he would
            // hear the step twice. With findings of this session at hand, the older ones are no
            // advice and only answer a question about their balance.
            const bool says_it = change.description.find(change.recommendation) != std::string::npos;
            if (change.description != change.recommendation)
                add(change.description, says_it ? "" : change.recommendation,
                    balance_of(action_of(change), change.is_against_slides), !found);
        }
    return setup;
}

std::vector<Setup::Change> changes_made(std::span<const database::AppliedSetupIssue> all,
                                        const setups::Seat& seat, std::string_view weather,
                                        const std::vector<std::string>& names_of_car, const Texts& texts) {
    // Rows are of one file when their times lie at most this far apart: with the newest at 100,
    // one at 95 still belongs to it, one at 94 does not.
    constexpr std::int64_t one_file_s = 5;
    std::vector<Setup::Change> made;
    std::int64_t newest_at = 0;
    // The wheels' pressures of one file are one change, or the others would hide behind them.
    std::optional<std::size_t> pressures;
    std::int64_t pressures_at = 0;
    for (const database::AppliedSetupIssue& change : all) {
        const auto lever =
            std::ranges::find(setups::levers, change.applied_parameter.value_or(""), &setups::Lever::label);
        // The values before and after are dereferenced further down without another test, and the
        // lever's position is used as an index, so all of this has to hold first.
        const bool is_in_a_file = change.applied_to_setup && change.applied_to_setup->ends_with(weather)
                                  && change.applied_before && change.applied_after
                                  && lever != setups::levers.end();
        if (!is_in_a_file || change.game != names::game(seat.game).id || change.track_name != seat.track_key
            || std::ranges::count(names_of_car, change.car_name) == 0)
            continue;
        // Set after the filter, so it is the time of the first row that fits this seat and
        // weather. That row is zero seconds from itself and always gets in, which is why the time
        // is set just once.
        if (made.empty()) newest_at = change.applied_at;
        const bool is_of_newest_file = newest_at - change.applied_at <= one_file_s;
        // In the newest file a change that was taken back stays, marked as undone; in older files
        // it is dropped.
        if (change.taken_back && !is_of_newest_file) continue;
        // The position in the table is the value of the enum, so both must keep the same order.
        const auto parameter = static_cast<setups::SetupParameter>(lever - setups::levers.begin());
        if (setups::is_pressure_lever(parameter)) {
            // Measured from the first pressure row of the file. Rows at 100, 99 and 98 become one
            // entry: the later ones only make its lever and text general, and its reason stays
            // that of the first. An index is kept, as the vector may move its elements when it
            // grows.
            if (pressures && pressures_at - change.applied_at <= one_file_s) {
                made[*pressures].lever = texts.translate("setup.lever.pressure");
                made[*pressures].text = texts.translate("setup.change.pressures");
                continue;
            }
            pressures = made.size();
            pressures_at = change.applied_at;
        }
        // The store has the bias that the garage shows.
        const auto reported = [&](float value) {
            return parameter == setups::SetupParameter::BrakeBias
                       ? setups::brake_bias_from_shown(seat.game, seat.car, value)
                       : value;
        };
        made.push_back({.lever = setups::spoken_lever(texts, parameter),
                        .text = setups::spoken_change({.parameter = parameter,
                                                       .before = reported(*change.applied_before),
                                                       .after = reported(*change.applied_after)},
                                                      seat, texts),
                        .why = change.issue_title,
                        .is_of_newest_file = is_of_newest_file,
                        .is_undone = change.taken_back});
    }
    return made;
}

}
