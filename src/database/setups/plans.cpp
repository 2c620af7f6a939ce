/*
 * Turns pending issues into one plan for each car, track and game. get_setup_plans reads the
 * issues newest first and hands each to the Draft of its car, which collects findings and, where
 * files are written, levers that still await an export. Draft relies on that order, because the
 * first issue of a kind or lever wins. Then the findings are merged into one change a lever, and
 * levers among those changes leave the awaiting list.
 */
#include "database/setups/plans.h"

#include "base/record/json.h"
#include "database/driving/car_models.h"
#include "database/setups/advice.h"
#include "database/setups/issues.h"
#include "database/setups/snapshots.h"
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
    std::string car_model, track, game, type, area, category, description, recommendation;
    std::uint8_t confidence = 0;
    std::string action_json;
    std::optional<std::int64_t> evaluated_at;
    std::optional<std::string> skip_reason;
    bool was_driven_since = false;  // in a later session, for long enough to show it again
    bool is_of_another_setup = false;
    bool is_left_to_driver = false;  // no file will ever bring it
};
constexpr auto description(Of<PendingIssue>) {
    using R = PendingIssue;
    // The same order as the columns that get_setup_plans selects, so a new field needs its column
    // at the same place there.
    return record("PendingIssue", field<&R::car_model>(), field<&R::track>(), field<&R::game>(),
                  field<&R::type>(), field<&R::area>(), field<&R::category>(), field<&R::description>(),
                  field<&R::recommendation>(), field<&R::confidence>(), field<&R::action_json>(),
                  field<&R::evaluated_at>(), field<&R::skip_reason>(), field<&R::was_driven_since>(),
                  field<&R::is_of_another_setup>(), field<&R::is_left_to_driver>());
}

SetupPlanChange change_of(const PendingIssue& issue, const StoredAction& action) {
    const SetupIssueKindRow* kind = setup_issue_kind(issue.type);
    SetupPlanChange change{issue.area,       action.parameter,  action.direction,
                           action.amount,    issue.description, issue.recommendation,
                           issue.confidence, issue.category,    issue.skip_reason};
    change.is_against_slides = kind && kind->about == SetupIssueKindRow::About::slides;
    // 0 stands for an issue that no export has evaluated.
    change.weighed_at = issue.evaluated_at.value_or(0);
    return change;
}

// Of one car on one track.
struct Draft {
    bool gets_a_file;
    HoldsForAnySetup holds_for_any;
    std::vector<std::pair<PendingIssue, StoredAction>> findings = {};
    std::vector<SetupPlanChange> awaiting = {};
    std::set<std::pair<std::string, std::string>> kinds = {};

    // The newest first: each lap words a finding anew, and only its latest figures hold.
    void add(PendingIssue issue) {
        // An action that cannot be read drops the issue. Where a file comes, a finding from
        // another setup is dropped too, unless its lever holds for any setup; an advisory plan
        // keeps it.
        auto action = from_json<StoredAction>(issue.action_json);
        if (!action || (gets_a_file && issue.is_of_another_setup && !holds_for_any(action->parameter)))
            return;
        // Such an issue does not enter `kinds`, so an older, evaluated one of the same type and
        // area can still become a finding.
        if (gets_a_file && !issue.evaluated_at) {
            if (!std::ranges::count(awaiting, action->parameter, &SetupPlanChange::parameter))
                awaiting.push_back(change_of(issue, *action));
        } else if (kinds.emplace(issue.type, issue.area).second
                   && ((gets_a_file && !issue.is_left_to_driver) || !issue.was_driven_since)) {
            // The kind was claimed before the tests on later driving, so a newest issue that fails
            // them still keeps older ones of its type and area out. Without a file to come, a skip
            // reason from an export has no meaning.
            if (!gets_a_file) issue.skip_reason.reset();
            findings.emplace_back(std::move(issue), std::move(*action));
        }
    }

    // One for each lever, the most confident first.
    [[nodiscard]] std::vector<SetupPlanChange> changes(std::size_t most) {
        // Stable, so equal confidence keeps the newest first: 60, 80, 80 becomes both 80s in their
        // old order, then 60.
        std::ranges::stable_sort(findings, std::greater(),
                                 [](const auto& each) { return each.first.confidence; });
        std::vector<SetupPlanChange> changes;
        for (const auto& [issue, action] : findings) {
            const auto planned = std::ranges::find(changes, action.parameter, &SetupPlanChange::parameter);
            // Once `most` levers are planned no new one gets in, but a planned one still gains
            // descriptions. A finding that wants the opposite direction is left out, since the
            // earlier one in this order has set it.
            if (planned == changes.end() && changes.size() < most)
                changes.push_back(change_of(issue, action));
            else if (planned != changes.end() && planned->direction == action.direction
                     && planned->description.find(issue.description) == std::string::npos)
                planned->description += " " + issue.description;
        }
        return changes;
    }
};

using CarOnTrack = std::array<std::string, 3>;  // its game, too

// A car that has had a file on a track will get the next one.
Result<std::set<CarOnTrack>> cars_with_files(Database& db) {
    // A missing game becomes an empty text here as in the query for the issues; otherwise the keys
    // would not match.
    const auto rows = TRY((db.rows<std::string, std::string, std::string>(
        {"SELECT DISTINCT", model_of_session, ", s.track_name, COALESCE(s.game, '')",
         "FROM setup_snapshots sn JOIN sessions s ON s.session_id = sn.session_id"})));
    std::set<CarOnTrack> cars;
    for (const auto& [car, track, game] : rows) cars.insert({car, track, game});
    return cars;
}

}

Result<std::vector<SetupPlan>> get_setup_plans(Database& db, const Texts& texts, std::size_t most_changes,
                                               bool writes_files, HoldsForAnySetup holds_for_any) {
    // `driven` has the newest session with at least 5 timed laps, so a later one of 4 laps does
    // not count as driven since. Confidence is clamped to fit eight bits: 300 becomes 255, -5
    // becomes 0. An unachievable issue stays only for the two skip reasons named, and arrives as
    // left to the driver.
    auto issues = TRY(db.rows<PendingIssue>(
        {"WITH driven AS (SELECT", model_of_session, R"sql(
                AS car_model, track_name, game, MAX(started_at) AS last_at FROM sessions s
            WHERE (SELECT COUNT(*) FROM laps l WHERE l.session_id = s.session_id AND l.lap_time IS NOT NULL) >= 5
            GROUP BY 1, 2, 3)
        SELECT)sql",
         model_of_session, R"sql(AS model, s.track_name, COALESCE(s.game, ''), i.issue_type,
            i.affected_area, i.category, i.description, i.recommendation, MAX(0, MIN(i.confidence, 255)),
            i.action_json, i.evaluated_at, i.last_skip_reason,
            IFNULL(driven.last_at > s.started_at, 0), i.source = 'telemetry' AND i.session_id IN)sql",
         sessions_on_another_setup, R"sql(, i.unachievable_at IS NOT NULL
        FROM setup_issues i JOIN sessions s USING (session_id)
        LEFT JOIN driven ON driven.car_model = model AND driven.track_name = s.track_name
            AND driven.game IS s.game
        WHERE i.applied_at IS NULL AND i.action_json <> '' AND (i.unachievable_at IS NULL
            OR i.last_skip_reason IN ('camber_withheld', 'unsupported_parameter'))
        AND i.superseded_at IS NULL
        AND NOT (i.last_skip_reason IS 'duplicate_in_batch' AND EXISTS (  -- it was found again, and he was told
            SELECT 1 FROM setup_issues again WHERE again.session_id = i.session_id AND again.issue_id > i.issue_id
                AND again.action_json = i.action_json AND again.applied_at IS NOT NULL)) AND)sql",
         issue_rules_are_current, "ORDER BY i.created_at DESC, i.issue_id DESC"}));
    // With the files switched off the set stays empty, which makes each plan advisory.
    const std::set<CarOnTrack> with_files = writes_files ? TRY(cars_with_files(db)) : std::set<CarOnTrack>();
    std::map<CarOnTrack, Draft> drafts;
    for (PendingIssue& issue : issues) {
        const CarOnTrack of{issue.car_model, issue.track, issue.game};
        const bool gets_a_file = names::is_setup_export_game(issue.game) && with_files.contains(of);
        drafts.try_emplace(of, Draft{gets_a_file, holds_for_any}).first->second.add(std::move(issue));
    }

    std::vector<SetupPlan> plans;
    for (auto& [of, draft] : drafts) {
        const auto& [model, track, game] = of;
        const auto translate = [&](auto& advice) {
            advice.description = advice_in_todays_language(texts, advice.description);
            advice.recommendation = advice_in_todays_language(texts, advice.recommendation);
        };
        // This has to come before changes(), which compares descriptions and joins several into
        // one text.
        for (auto& [issue, action] : draft.findings) translate(issue);
        auto changes = draft.changes(most_changes);
        // A lever that found no room within `most_changes` stays here if it also has an issue not
        // yet evaluated.
        std::erase_if(draft.awaiting, [&](const SetupPlanChange& change) {
            return std::ranges::count(changes, change.parameter, &SetupPlanChange::parameter) > 0;
        });
        std::ranges::for_each(draft.awaiting, translate);
        if (changes.empty() && draft.awaiting.empty()) continue;
        const auto driven = TRY((db.first_row<std::string, std::int64_t>(
            {"SELECT car_name, started_at FROM sessions s WHERE", model_of_session,
             "= ?1 AND track_name = ?2 AND COALESCE(game, '') = ?3 ORDER BY started_at DESC LIMIT 1"},
            model, track, game)));
        if (!driven) continue;  // it has just been deleted
        const auto& [car, driven_at] = *driven;
        // Braced values are evaluated from left to right, so the size of `awaiting` is read before
        // the list is moved away.
        plans.push_back({car, model, track, game, draft.gets_a_file ? "export" : "advisory",
                         std::move(changes), draft.awaiting.size(), driven_at, std::move(draft.awaiting)});
    }
    // Three changes with none awaiting come before two changes with five awaiting; equal plans
    // keep the map's order of model, track and game.
    std::ranges::stable_sort(plans, std::greater(), [](const SetupPlan& plan) {
        return std::pair(plan.changes.size(), plan.awaiting_export);
    });
    return plans;
}

}
