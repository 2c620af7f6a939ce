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

}
