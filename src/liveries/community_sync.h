#pragma once
#include "liveries/collection.h"

namespace liveries {

struct SyncResult {
    std::string community_id, community_name;
    std::uint32_t new_liveries = 0;      // a new version counts here, too
    std::uint32_t updated_liveries = 0;  // always 0
    std::uint32_t failed_liveries = 0;
    std::vector<std::string> errors;
};
constexpr auto description(Of<SyncResult>) {
    using R = SyncResult;
    return record("SyncResult", field<&R::community_id>("communityId"),
                  field<&R::community_name>("communityName"), field<&R::new_liveries>("newLiveries"),
                  field<&R::updated_liveries>("updatedLiveries"),
                  field<&R::failed_liveries>("failedLiveries"), field<&R::errors>());
}

struct SyncSummary {
    std::uint32_t total_new = 0, total_updated = 0, total_failed = 0, communities_synced = 0;
    std::vector<SyncResult> results;
    std::uint64_t duration_ms = 0;
};
constexpr auto description(Of<SyncSummary>) {
    using S = SyncSummary;
    return record("SyncSummary", field<&S::total_new>("totalNew"), field<&S::total_updated>("totalUpdated"),
                  field<&S::total_failed>("totalFailed"), field<&S::communities_synced>("communitiesSynced"),
                  field<&S::results>(), field<&S::duration_ms>("durationMs"));
}

// Gets every livery of the driver's communities into the game, one after the other, and removes none. What
// fails is noted, and the run goes on. It may take minutes; a second one waits for the first.
class CommunitySync {
public:
    explicit CommunitySync(Collection& collection) : collection_(collection) {}

    [[nodiscard]] Result<SyncSummary> sync_all_communities(const LiveryServiceClient& client);

private:
    Collection& collection_;
    std::mutex running_;
};

}
