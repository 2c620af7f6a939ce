#include "setups/issues/setup_issue.h"

#include "base/record/json.h"
#include "base/row_for.h"
#include "base/text.h"
#include "database/setups/issues.h"
#include "setups/log_target.h"

#include <cmath>

namespace setups {
namespace {

std::optional<std::string> evidence_json(const SetupIssue& issue) {
    if (issue.evidence.empty()) return std::nullopt;
    std::map<std::string, float> figures;
    for (const auto& [key, value] : issue.evidence) {
        if (!std::isfinite(value))
            setup_log.info(
                "[SETUP] CVX-2996 sanitized non-finite evidence: issue_type={} key={} val={} -> 0.0",
                name_of(issue.kind), key, value);
        figures[std::string(key)] = std::isfinite(value) ? value : 0;
    }
    return to_json(figures);
}

}

std::optional<float> SetupIssue::figure(std::string_view key) const {
    const auto found = std::ranges::find(evidence, key, &Figure::key);
    return found == evidence.end() ? std::nullopt : std::optional(found->value);
}

bool SetupIssue::is_about_slides() const {
    return row_for(database::setup_issue_kinds, kind).about == database::SetupIssueKindRow::About::slides;
}

std::string in_capitalised_words(std::string_view name) {
    std::string joined;
    for (const std::string_view word : split(name, '_')) joined += capitalised(word);
    return joined;
}

IssueList& operator+=(IssueList& issues, IssueList more) {
    issues.insert(issues.end(), std::make_move_iterator(more.begin()), std::make_move_iterator(more.end()));
    return issues;
}

database::SetupIssueRecord build_setup_issue_row(const SetupIssue& issue, std::int64_t session_id,
                                                 std::optional<std::int32_t> lap_number) {
    database::SetupIssueRecord row;
    row.session_id = session_id;
    row.issue_type = name_of(issue.kind);
    row.severity = name_of(issue.severity);
    row.category = name_of(issue.category);
    row.affected_area = issue.affected_area;
    row.description = issue.description;
    row.recommendation = issue.recommendation;
    row.telemetry_evidence = evidence_json(issue);
    row.confidence = issue.confidence;
    row.lap_number = lap_number;
    if (issue.action) row.action_json = setup_action_to_json(*issue.action);
    return row;
}

}
