#include "liveries/community_sync.h"

#include "base/contain.h"
#include "liveries/bundle.h"

namespace liveries {
namespace {

using database::InstalledLiveryStatus;
using namespace std::chrono_literals;

constexpr LogTarget log{"corvex_lumora_lib::livery::sync"};

class Run {
public:
    Run(Collection& collection, const LiveryServiceClient& client, Path liveries)
        : collection_(collection), client_(client), liveries_(std::move(liveries)) {}

    SyncResult sync(const Origin& community) {
        log_info("[LIVERY_SYNC] Syncing community: {} ({})", community.name, community.id);
        SyncResult result{community.id, community.name};
        const auto manifest = client_.fetch_community_manifest(community.id);
        if (!manifest) {
            result.errors.push_back("Failed to fetch manifest: " + manifest.error().text);
            return result;
        }
        log.info("[LIVERY_SYNC] Community {} has {} liveries", community.name, manifest->liveries.size());
        for (const RemoteLivery& livery : manifest->liveries) {
            const Result<bool> is_new = bring_up_to_date(livery, community);
            if (!is_new) result.errors.push_back(is_new.error().text);
            if (is_new == true) ++result.new_liveries;
        }
        result.failed_liveries = static_cast<std::uint32_t>(result.errors.size());
        const auto noted = database::record_community_sync(
            *collection_.parts.writer.lock(), {community.id, community.name, std::ssize(manifest->liveries)});
        if (!noted)
            log.info("[LIVERY_SYNC] Failed to update sync state for {}: {}", community.id,
                     noted.error().text);
        return result;
    }

private:
    // False: it was so already.
    Result<bool> bring_up_to_date(const RemoteLivery& livery, const Origin& community) {
        const std::string& uuid = livery.livery_uuid;
        const auto is_current =
            database::is_livery_current(*collection_.parts.reader.lock(), {uuid, livery.bundle_checksum});
        if (!is_current) return fail("Failed to check livery {}: {}", uuid, is_current.error().text);
        if (*is_current && is_livery_installed(liveries_, uuid)) return false;

        mark(uuid, InstalledLiveryStatus::Syncing);
        const auto installed = download_and_install(livery, community);
        if (!installed) mark(uuid, InstalledLiveryStatus::Error);
        if (const Result<> recorded = TRY(installed).recorded; !recorded)
            return fail("Failed to record {}: {}", uuid, recorded.error().text);
        log.info("[LIVERY_SYNC] Installed livery {} ({} #{})", uuid, livery.team_name.value_or("Unknown"),
                 livery.race_number.value_or(0));
        return true;
    }

    Result<Collection::Installed> download_and_install(const RemoteLivery& livery, const Origin& community) {
        const std::string& uuid = livery.livery_uuid;
        log.info("[LIVERY_SYNC] Downloading livery {} for {}", uuid, livery.car_model);
        const auto bundle = client_.download_livery_bundle(livery.bundle_url);
        if (!bundle) return fail("Failed to download {}: {}", uuid, bundle.error().text);
        if (!verify_bundle_checksum(*bundle, livery.bundle_checksum))
            return fail("Checksum mismatch for {}", uuid);
        Result<Collection::Installed> installed;
        if (const auto thrown = contain("livery-install", [&] {
                installed = collection_.install(liveries_, livery, *bundle, community);
            }))
            installed = fail("extraction task failed: {}", *thrown);
        if (!installed) return fail("Failed to install {}: {}", uuid, installed.error().text);
        return installed;
    }

    void mark(const std::string& uuid, InstalledLiveryStatus status) {
        if (const auto set = database::set_livery_status(*collection_.parts.writer.lock(), uuid, status);
            !set)
            log.info("[LIVERY_SYNC] Failed to update status to {} for {}: {}", name_of(status), uuid,
                     set.error().text);
    }

    Collection& collection_;
    const LiveryServiceClient& client_;
    Path liveries_;
};

}

Result<SyncSummary> CommunitySync::sync_all_communities(const LiveryServiceClient& client) {
    const Clock& clock = collection_.parts.clock;
    const auto elapsed_ms = [&, start = clock.now()] {
        return static_cast<std::uint64_t>((clock.now() - start) / 1ms);
    };
    const std::lock_guard turn(running_);
    const std::vector<Community> communities = TRY(client.fetch_communities());
    if (communities.empty()) return SyncSummary{.duration_ms = elapsed_ms()};
    const Path liveries = TRY(collection_.liveries_folder());
    collection_.tidy(liveries);

    Run run(collection_, client, liveries);
    SyncSummary summary;
    for (const Community& community : communities) {
        const SyncResult& result = summary.results.emplace_back(run.sync({community.id, community.name}));
        summary.total_new += result.new_liveries;
        summary.total_failed += result.failed_liveries;
        ++summary.communities_synced;
    }
    summary.duration_ms = elapsed_ms();
    log_info("[LIVERY_SYNC] Sync complete: {} new, {} updated, {} failed in {}ms", summary.total_new,
             summary.total_updated, summary.total_failed, summary.duration_ms);
    return summary;
}

}
