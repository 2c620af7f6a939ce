#include "database/upkeep/data_repairs.h"

namespace database {

constinit const Sql data_repairs_tables = R"sql(
-- The repairs that have run to their end on this file.
CREATE TABLE IF NOT EXISTS data_repairs (
    repair_key TEXT PRIMARY KEY,
    completed_at INTEGER NOT NULL,
    detail TEXT
);
)sql";

}
