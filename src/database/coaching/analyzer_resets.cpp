#include "database/coaching/analyzer_resets.h"

namespace database {

constinit const Sql analyzer_resets_tables = R"sql(
CREATE TABLE IF NOT EXISTS analyzer_resets (
    analyzer TEXT PRIMARY KEY,
    reset_count INTEGER NOT NULL DEFAULT 0,
    skipped_count INTEGER NOT NULL DEFAULT 0,
    last_reset_at INTEGER,
    last_skipped_at INTEGER
);
)sql";

Result<> record_analyzer_resets(Database& db, const AnalyzerResets& analyzers) {
    if (analyzers.reset.empty() && analyzers.skipped.empty()) return {};
    auto transaction = TRY(db.begin());
    const auto count = [&](std::string_view name, bool was_reset) {
        return db.run(
            "INSERT INTO analyzer_resets (analyzer, reset_count, skipped_count, last_reset_at, "
            "last_skipped_at) "
            "VALUES (?1, ?2, NOT ?2, IIF(?2, ?3, NULL), IIF(?2, NULL, ?3)) "
            "ON CONFLICT (analyzer) DO UPDATE SET reset_count = reset_count + excluded.reset_count, "
            "skipped_count = skipped_count + excluded.skipped_count, "
            "last_reset_at = IFNULL(excluded.last_reset_at, last_reset_at), "
            "last_skipped_at = IFNULL(excluded.last_skipped_at, last_skipped_at)",
            name, was_reset, db.now());
    };
    for (const std::string_view name : analyzers.reset) TRY(count(name, true));
    for (const std::string_view name : analyzers.skipped) TRY(count(name, false));
    return transaction.commit();
}

}
