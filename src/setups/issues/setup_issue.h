#pragma once
#include "setups/issues/issue_kinds.h"
#include "setups/setup_action.h"

namespace database {
struct SetupIssueRecord;
}

namespace setups {

// The lever of that wheel or axle, from the front left's or the front's.
[[nodiscard]] constexpr SetupParameter operator+(SetupParameter first, std::size_t further) {
    return static_cast<SetupParameter>(static_cast<std::size_t>(first) + further);
}

// A figure that a finding rests on.
struct Figure {
    std::string_view key;  // a literal
    float value = 0;

    bool operator==(const Figure&) const = default;
};
using Evidence = std::vector<Figure>;

// A finding: one thing that the setup does badly, and what helps.
struct SetupIssue {
    SetupIssueKind kind{};
    IssueCategory category{};
    IssueSeverity severity{};
    std::uint8_t confidence = 0;  // percent
    std::string affected_area;    // "FL", "Front Brakes"
    std::string description;      // in the driver's language, as the next
    std::string recommendation;
    std::optional<SetupAction> action = {};  // none: it takes technique, or more than one lever
    Evidence evidence = {};
    bool flagged = false;

    [[nodiscard]] std::optional<float> figure(std::string_view key) const;
    [[nodiscard]] bool moves(SetupParameter parameter) const {
        return action && action->parameter == parameter;
    }
    [[nodiscard]] bool is_about_slides() const;
};

// "brake_balance" is "BrakeBalance".
[[nodiscard]] std::string in_capitalised_words(std::string_view name);

using IssueList = std::vector<SetupIssue>;
IssueList& operator+=(IssueList& issues, IssueList more);

[[nodiscard]] database::SetupIssueRecord build_setup_issue_row(const SetupIssue& issue,
                                                               std::int64_t session_id,
                                                               std::optional<std::int32_t> lap_number);

}
