#pragma once
#include "database/database.h"
#include "names/corner.h"

#include <span>

// What is recorded at a corner goes by its number, and the numbers change with the section data.
namespace database {

// The version of a list of corners: it changes with every name and number. None of an empty list.
[[nodiscard]] std::optional<std::string> compute_section_hash(
    std::span<const names::CornerDefinition> corners);

struct LoadedCorners {
    TrackName track;
    std::optional<std::string> layout;
    std::string game;
    std::span<const names::CornerDefinition> corners;
};
// Sections that were inserted or deleted give all later corners other numbers. History follows its corner by
// name, and stays where it is whenever the names cannot be trusted. The number of rows that changed.
Result<std::int64_t> reconcile_corner_names(Database& db, const LoadedCorners& loaded);

}
