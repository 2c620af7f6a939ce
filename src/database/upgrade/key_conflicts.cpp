/*
 * Holds the script for the table of rows left under an old track key; IF NOT EXISTS lets it run
 * again.
 */
#include "database/upgrade/key_conflicts.h"

namespace database {

constinit const Sql key_conflicts_tables = R"sql(
-- Rows that kept the old spelling of their track, because the new one had a row of theirs already.
CREATE TABLE IF NOT EXISTS track_key_fold_conflicts (
    table_name TEXT NOT NULL,
    row_id INTEGER NOT NULL,
    old_key TEXT NOT NULL,
    new_key TEXT NOT NULL,
    PRIMARY KEY (table_name, row_id)
);
)sql";

}
