#include "database/setups/plans.h"

#include "base/record/json.h"
#include "database/setups/issues.h"
#include "names/games.h"

#include <algorithm>
#include <map>

namespace database {
namespace {

// As it is stored: a plan also shows levers that this version does not know.
struct StoredAction {
    std::string parameter, direction;
    double amount = 0;
};
constexpr auto description(Of<StoredAction>) {
    using R = StoredAction;
    return record("StoredAction", field<&R::parameter>(required), field<&R::direction>(required),
                  field<&R::amount>(required));
}

struct PendingIssue {
    std::string car, track, game, area, category, description, recommendation;
    std::uint8_t confidence = 0;
    std::string action_json;
    bool was_evaluated = false;
    std::optional<std::string> skip_reason;
};
constexpr auto description(Of<PendingIssue>) {
    using R = PendingIssue;
    return record("PendingIssue", field<&R::car>(), field<&R::track>(), field<&R::game>(), field<&R::area>(),
                  field<&R::category>(), field<&R::description>(), field<&R::recommendation>(),
                  field<&R::confidence>(), field<&R::action_json>(), field<&R::was_evaluated>(),
                  field<&R::skip_reason>());
}

struct Draft {
    std::vector<SetupPlanChange> changes;
    std::set<std::string> awaiting;

    void add(const PendingIssue& issue, const StoredAction& action, std::size_t most_changes) {
        const auto planned = std::ranges::find(changes, action.parameter, &SetupPlanChange::parameter);
        if (!issue.was_evaluated && names::is_setup_export_game(issue.game)) {
            awaiting.insert(action.parameter);
        } else if (planned != changes.end()) {
            if (planned->direction == action.direction
                && planned->description.find(issue.description) == std::string::npos)
                planned->description += " " + issue.description;
        } else if (changes.size() < most_changes) {
            changes.push_back({issue.area, action.parameter, action.direction, action.amount,
                               issue.description, issue.recommendation, issue.confidence, issue.category,
                               issue.skip_reason});
        }
    }
};

}

Result<std::vector<SetupPlan>> get_setup_plans(Database& db, std::size_t most_changes) {
    const auto issues = TRY(
        db.rows<PendingIssue>({R"sql(
        SELECT se.car_name, se.track_name, COALESCE(se.game, ''), i.affected_area, i.category, i.description,
            i.recommendation, MAX(0, MIN(i.confidence, 255)), i.action_json, i.evaluated_at IS NOT NULL,
            i.last_skip_reason
        FROM setup_issues i JOIN sessions se ON se.session_id = i.session_id
        WHERE i.applied_at IS NULL AND i.action_json <> '' AND i.unachievable_at IS NULL
        AND i.superseded_at IS NULL AND)sql",
                               issue_rules_are_current,
                               "ORDER BY se.car_name, se.track_name, i.confidence DESC, i.created_at DESC"}));
    std::map<std::array<std::string, 3>, Draft> drafts;
    for (const PendingIssue& issue : issues)
        if (const auto action = from_json<StoredAction>(issue.action_json))
            drafts[{issue.car, issue.track, issue.game}].add(issue, *action, most_changes);

    std::vector<SetupPlan> plans;
    for (auto& [of, draft] : drafts) {
        const auto& [car, track, game] = of;
        for (const SetupPlanChange& change : draft.changes) draft.awaiting.erase(change.parameter);
        const auto driven_at = TRY(db.first_row<std::int64_t>(R"sql(
            SELECT COALESCE(MAX(started_at), 0) FROM sessions
            WHERE car_name = ?1 AND track_name = ?2 AND COALESCE(game, '') = ?3)sql",
                                                              car, track, game));
        plans.push_back({car, track, game, names::is_setup_export_game(game) ? "export" : "advisory",
                         std::move(draft.changes), draft.awaiting.size(), driven_at.value_or(0)});
    }
    std::ranges::stable_sort(plans, std::greater(), [](const SetupPlan& plan) {
        return std::pair(plan.changes.size(), plan.awaiting_export);
    });
    return plans;
}

}
