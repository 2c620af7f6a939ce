#pragma once
#include "database/database.h"

namespace database {

extern const Sql data_repairs_tables;

// Repairs of what earlier versions stored wrongly. Each runs once on a file, whole or not at all, on the
// handle that writes, with the samples attached. None: it ran before.

// Sectors that do not add up to their lap are measured again from its samples.
struct SectorRepairSummary {
    std::int64_t repaired = 0, unreconstructable = 0, without_samples = 0;
};
Result<std::optional<SectorRepairSummary>> repair_sector_times(Database& db);

// Personal bests without sectors, or with such sectors, take those of their lap.
struct PbSectorRepairSummary {
    std::int64_t re_read = 0, left_alone = 0, cleared = 0;
};
Result<std::optional<PbSectorRepairSummary>> repair_pb_sectors(Database& db);

// Positions far outside of any track.
struct WorldPositionPurgeSummary {
    std::int64_t player_samples_nulled = 0, opponent_samples_deleted = 0;
};
Result<std::optional<WorldPositionPurgeSummary>> purge_bad_world_positions(Database& db);

}
