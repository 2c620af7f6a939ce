#pragma once
#include "database/database.h"

#include <functional>

namespace database {

// Recorded frames are all that grows without end. They are deleted by age and by the size of their file;
// laps, sessions and every other row stay. Run on a handle with the samples attached.

// Bytes of the samples file. What deleted rows leave free shrinks the file only through a vacuum.
struct SamplesSize {
    std::int64_t file = 0, free = 0;

    [[nodiscard]] std::int64_t used() const { return file - free; }
};
Result<SamplesSize> measure_samples(Database& db);

// Asked before each lap. True ends the work as interrupted; what it has deleted stays deleted.
using GivesWay = std::function<bool()>;

// Deletes the samples of laps whose session is older, but for personal bests and best sectors.
struct SampleAge {
    std::uint32_t days = 0;           // 0: keeps all
    std::uint32_t keep_sessions = 0;  // the newest ones keep their samples however old they are
};
struct SampleCleanupSummary {
    std::int64_t telemetry_samples_deleted = 0, opponent_samples_deleted = 0;
    double reclaimed_mb = 0;
};
Result<SampleCleanupSummary> cleanup_old_samples(
    Database& db, const SampleAge& age, const GivesWay& gives_way = [] { return false; });

// Deletes the samples of the oldest laps until the file is back under nine tenths of its budget.
struct SampleBudget {
    std::int64_t bytes = 0;           // 0 and below: no limit
    std::uint32_t keep_sessions = 0;  // the newest ones keep their samples
    bool keep_pb_laps = true;         // and so do personal bests and best sectors; pinned laps always do
};
struct BudgetPruneSummary {
    std::int64_t samples_deleted = 0;
    double reclaimed_mb = 0;
};
Result<BudgetPruneSummary> prune_samples_to_budget(
    Database& db, const SampleBudget& budget, const GivesWay& gives_way = [] { return false; });

// Rewrites the samples file when enough of it is free, or when it cannot shrink in steps yet. Needs up to
// twice its size on the disk for a moment. An interrupt ends it, and says so in the log. Answers with the
// bytes that were freed.
Result<std::int64_t> vacuum_samples_if_needed(Database& db, const std::function<bool()>& session_is_active);
// Gives back that many free pages.
Result<> incremental_vacuum_samples(Database& db, std::uint32_t pages);

}
