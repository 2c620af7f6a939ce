#pragma once
#include "database/database.h"

// Which liveries of communities the program has put into the game, and when it last looked for new ones. The
// errors of these say what was tried.
namespace database {

extern const Sql liveries_tables;

enum class InstalledLiveryStatus : std::uint8_t { Installed, Syncing, Mismatch, Error };
constexpr auto description(Of<InstalledLiveryStatus>) {
    return enumeration("InstalledLiveryStatus", "installed", "syncing", "mismatch", "error");
}

struct InstalledLivery {
    std::string livery_uuid, car_model;
    std::optional<std::string> team_name;
    std::optional<std::int64_t> race_number;
    std::optional<std::string> community_id, community_name;
    std::string install_path, bundle_checksum;
    std::int64_t installed_at = 0;
    std::optional<std::int64_t> verified_at;
    std::string status;  // the name of an InstalledLiveryStatus
};
constexpr auto description(Of<InstalledLivery>) {
    using L = InstalledLivery;
    return record("InstalledLivery", field<&L::livery_uuid>(), field<&L::car_model>(), field<&L::team_name>(),
                  field<&L::race_number>(), field<&L::community_id>(), field<&L::community_name>(),
                  field<&L::install_path>(), field<&L::bundle_checksum>(), field<&L::installed_at>(),
                  field<&L::verified_at>(), field<&L::status>());
}

// As installed now, whatever its times and its status say.
Result<> record_installed_livery(Database& db, const InstalledLivery& livery);
// One that has no row gets none.
Result<> set_livery_status(Database& db, std::string_view uuid, InstalledLiveryStatus status);
// The newest first
Result<std::vector<InstalledLivery>> list_installed_liveries(Database& db);

struct LiveryVersion {
    std::string_view uuid, checksum;
};
Result<bool> is_livery_current(Database& db, const LiveryVersion& version);

struct SyncedCommunity {
    std::string_view id, name;
    std::int64_t livery_count = 0;
};
Result<> record_community_sync(Database& db, const SyncedCommunity& community);
Result<std::optional<std::int64_t>> last_livery_sync_time(Database& db);

}
