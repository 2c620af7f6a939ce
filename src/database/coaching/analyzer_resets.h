#pragma once
#include "database/database.h"

#include <span>

namespace database {

extern const Sql analyzer_resets_tables;

// Analyses that a new session or a lost game has brought back to their start, by name, and those that were in
// use then and had to wait.
struct AnalyzerResets {
    std::vector<std::string_view> reset, skipped;
};
Result<> record_analyzer_resets(Database& db, const AnalyzerResets& analyzers);

}
