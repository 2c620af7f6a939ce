/*
 * Remembers which liveries are installed, with the checksum of each bundle, and when each
 * community was last synced. One table holds a row per livery, the other a row per community, and
 * both are written by replacing the whole row. Each call passes its result through trying_to,
 * which puts the attempted action in front of an error's text.
 */
#include "database/liveries.h"

namespace database {

// Both tables are created only where they are missing, so a change to a column here leaves
// existing files as they were.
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

namespace {

template <class T>
Result<T> trying_to(std::string_view what, Result<T> result) {
    // Only the text changes: the error keeps its code, so callers can still tell one kind of
    // failure from another. A success passes through untouched.
    if (!result) result.error().text = fmt::format("Failed to {}: {}", what, result.error().text);
    return result;
}

}

Result<> record_installed_livery(Database& db, const InstalledLivery& livery) {
    // ?9 fills both installed_at and verified_at, so a fresh install counts as verified at that
    // same moment. Installing a livery again replaces its row, and with it an earlier status such
    // as 'mismatch'.
    return trying_to("record livery", db.run(R"sql(
        INSERT OR REPLACE INTO installed_liveries (livery_uuid, car_model, team_name, race_number, community_id,
            community_name, install_path, bundle_checksum, installed_at, verified_at, status)
        VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?9, 'installed'))sql",
                                             livery.livery_uuid, livery.car_model, livery.team_name,
                                             livery.race_number, livery.community_id, livery.community_name,
                                             livery.install_path, livery.bundle_checksum, db.now()));
}

Result<> set_livery_status(Database& db, std::string_view uuid, InstalledLiveryStatus status) {
    // Only the status changes; verified_at keeps the time of the last install.
    return trying_to(
        "update status",
        db.run("UPDATE installed_liveries SET status = ?1 WHERE livery_uuid = ?2", name_of(status), uuid));
}

Result<std::vector<InstalledLivery>> list_installed_liveries(Database& db) {
    // A status text outside the enumeration is returned as 'error', so callers meet only names of
    // InstalledLiveryStatus. The columns stand in the order of the fields in description, and the
    // two must stay in step.
    return trying_to("query liveries", db.rows<InstalledLivery>(R"sql(
        SELECT livery_uuid, car_model, team_name, race_number, community_id, community_name, install_path,
            bundle_checksum, installed_at, verified_at,
            IIF(status IN ('installed', 'syncing', 'mismatch'), status, 'error')
        FROM installed_liveries ORDER BY installed_at DESC)sql"));
}

Result<bool> is_livery_current(Database& db, const LiveryVersion& version) {
    const auto stored = db.first_row<std::string>(
        "SELECT bundle_checksum FROM installed_liveries WHERE livery_uuid = ?1", version.uuid);
    // A livery without a row gives an empty optional, which equals no checksum, not even an empty
    // one, so the answer is false.
    return TRY(trying_to("check livery", stored)) == version.checksum;
}

Result<> record_community_sync(Database& db, const SyncedCommunity& community) {
    // The replaced row is deleted first, so manifest_etag, which is not listed here, goes back to
    // NULL.
    return trying_to("update sync state",
                     db.run(R"sql(
        INSERT OR REPLACE INTO livery_sync_state (community_id, community_name, last_sync_at, livery_count)
        VALUES (?1, ?2, ?3, ?4))sql",
                            community.id, community.name, db.now(), community.livery_count));
}

Result<std::optional<std::int64_t>> last_livery_sync_time(Database& db) {
    // MAX over an empty table still yields one row, holding NULL, so a store that never synced
    // gives an empty optional and not an error.
    return trying_to("get last sync time",
                     db.row<std::optional<std::int64_t>>("SELECT MAX(last_sync_at) FROM livery_sync_state"));
}

}
