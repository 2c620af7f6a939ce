#pragma once
#include "database/setups/issue_kinds.h"

// Rows hold these by their names: name_of and named.
namespace setups {

enum class IssueSeverity : std::uint8_t { low, medium, high, critical };
constexpr auto description(Of<IssueSeverity>) {
    return enumeration("IssueSeverity", "low", "medium", "high", "critical");
}

enum class IssueCategory : std::uint8_t {
    tire_pressure,
    tire_balance,
    brake_balance,
    electronics,
    suspension,
    aero,
    differential,
    mechanical,
    tires,
    alignment
};
constexpr auto description(Of<IssueCategory>) {
    return enumeration("IssueCategory", "tire_pressure", "tire_balance", "brake_balance", "electronics",
                       "suspension", "aero", "differential", "mechanical", "tires", "alignment");
}

using database::SetupIssueKind;

}
