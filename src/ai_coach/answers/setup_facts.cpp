#include "ai_coach/answers/setup_facts.h"

#include "base/record/json.h"
#include "base/sentences.h"
#include "database/setups/advice.h"
#include "setups/pipeline/decision.h"
#include "setups/step/change_lines.h"

namespace ai_coach {
namespace {

using Setup = SessionSummary::Setup;

// By what would cure it
Setup::Balance balance_of(const setups::SetupIssue& issue) {
    using About = database::SetupIssueKindRow::About;
    const auto* kind = database::setup_issue_kind(name_of(issue.kind));
    const int shift =
        kind && kind->about == About::slides && issue.action ? issue.action->balance_shift_sign() : 0;
    return shift > 0   ? Setup::Balance::understeer
           : shift < 0 ? Setup::Balance::oversteer
                       : Setup::Balance::neither;
}

}

Setup setup_facts(const std::optional<setups::Findings>& found,
                  std::span<const database::SetupPlanChange> waiting, const Texts& texts, bool imperial) {
    std::vector<setups::SetupAction> next;
    for (const database::SetupPlanChange& change : waiting)
        if (const auto action = setups::setup_action_from_json(to_json(change));
            action && !is_in_car_lever(action->parameter) && change.confidence >= setups::required_confidence)
            next.push_back(*action);
    Setup setup{.next_file = setups::spoken_steps(next, texts)};
    auto issues = found ? found->issues : setups::IssueList();
    std::ranges::stable_sort(issues, std::greater(), &setups::SetupIssue::severity);
    for (const setups::SetupIssue& issue : issues) {
        const bool is_in_next_file = std::ranges::any_of(
            next, [&](const setups::SetupAction& action) { return issue.moves(action.parameter); });
        std::string text =
            imperial ? database::advice_in_imperial_units(texts, issue.description) : issue.description;
        if (!is_in_next_file) append_sentence(text, issue.recommendation);
        setup.findings.push_back({std::move(text), balance_of(issue)});
    }
    return setup;
}

std::vector<Setup::Change> changes_made(std::span<const database::AppliedSetupIssue> all,
                                        const setups::Seat& seat,
                                        const std::vector<std::string>& names_of_car, const Texts& texts) {
    constexpr std::int64_t one_file_s = 5;
    std::vector<Setup::Change> made;
    std::int64_t newest_at = 0;
    // The wheels' pressures of one file are one change, or the others would hide behind them.
    std::optional<std::size_t> pressures;
    std::int64_t pressures_at = 0;
    for (const database::AppliedSetupIssue& change : all) {
        const auto lever =
            std::ranges::find(setups::levers, change.applied_parameter.value_or(""), &setups::Lever::label);
        const bool is_in_a_file = change.applied_to_setup && change.applied_before && change.applied_after
                                  && lever != setups::levers.end();
        if (!is_in_a_file || change.game != names::game(seat.game).id || change.track_name != seat.track_key
            || std::ranges::count(names_of_car, change.car_name) == 0)
            continue;
        if (made.empty()) newest_at = change.applied_at;
        const bool is_of_newest_file = newest_at - change.applied_at <= one_file_s;
        if (change.taken_back && !is_of_newest_file) continue;
        const auto parameter = static_cast<setups::SetupParameter>(lever - setups::levers.begin());
        if (setups::is_pressure_lever(parameter)) {
            if (pressures && pressures_at - change.applied_at <= one_file_s) {
                made[*pressures].lever = texts.translate("setup.lever.pressure");
                made[*pressures].text = texts.translate("setup.change.pressures");
                continue;
            }
            pressures = made.size();
            pressures_at = change.applied_at;
        }
        made.push_back(
            {.lever = setups::spoken_lever(texts, parameter),
             .text = setups::spoken_change(
                 {.parameter = parameter, .before = *change.applied_before, .after = *change.applied_after},
                 seat, texts),
             .why = change.issue_title,
             .is_of_newest_file = is_of_newest_file,
             .is_undone = change.taken_back});
    }
    return made;
}

}
