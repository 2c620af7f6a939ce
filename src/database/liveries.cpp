#include "database/liveries.h"

namespace database {

constinit const Sql liveries_tables = R"sql(
CREATE TABLE IF NOT EXISTS installed_liveries (
    livery_uuid TEXT PRIMARY KEY,
    car_model TEXT NOT NULL,
    team_name TEXT,
    race_number INTEGER,
    community_id TEXT,
    community_name TEXT,
    install_path TEXT NOT NULL,
    bundle_checksum TEXT NOT NULL,
    installed_at INTEGER NOT NULL,
    verified_at INTEGER,
    status TEXT NOT NULL DEFAULT 'installed'
);
CREATE INDEX IF NOT EXISTS idx_installed_liveries_community ON installed_liveries(community_id);

CREATE TABLE IF NOT EXISTS livery_sync_state (
    community_id TEXT PRIMARY KEY,
    community_name TEXT,
    last_sync_at INTEGER,
    manifest_etag TEXT,  -- of the list of liveries last fetched
    livery_count INTEGER DEFAULT 0
);
)sql";

}
