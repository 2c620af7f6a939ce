#pragma once
#include "base/record/describe.h"

// What the maker's service says of liveries. The pages get it as it came: roles, states and times are the
// service's own words.
namespace liveries {

struct Community {
    std::string id, name, role;
    std::optional<std::string> logo_url;
    std::uint32_t livery_count = 0;
    std::optional<std::uint32_t> pending_count;  // of submissions that wait for review
    bool can_upload_liveries = false;
};
constexpr auto description(Of<Community>) {
    using C = Community;
    return record("Community", field<&C::id>(required), field<&C::name>(required), field<&C::role>(required),
                  field<&C::logo_url>("logoUrl"), field<&C::livery_count>("liveryCount", required),
                  field<&C::pending_count>("pendingCount"),
                  field<&C::can_upload_liveries>("canUploadLiveries"));
}

struct UploadResponse {
    std::string livery_id, livery_uuid, status, submitted_at;
};
constexpr auto description(Of<UploadResponse>) {
    using R = UploadResponse;
    return record("UploadResponse", field<&R::livery_id>("liveryId", required),
                  field<&R::livery_uuid>("liveryUuid", required), field<&R::status>(required),
                  field<&R::submitted_at>("submittedAt", required));
}

struct LiverySubmission {
    std::string livery_id, livery_uuid, community_id, community_name, car_model;
    std::optional<std::string> team_name;
    std::optional<std::uint32_t> race_number;
    std::string status, submitted_at;
    std::optional<std::string> reviewed_at, rejection_reason, preview_url;
};
constexpr auto description(Of<LiverySubmission>) {
    using S = LiverySubmission;
    return record(
        "LiverySubmission", field<&S::livery_id>("liveryId", required),
        field<&S::livery_uuid>("liveryUuid", required), field<&S::community_id>("communityId", required),
        field<&S::community_name>("communityName", required), field<&S::car_model>("carModel", required),
        field<&S::team_name>("teamName"), field<&S::race_number>("raceNumber"), field<&S::status>(required),
        field<&S::submitted_at>("submittedAt", required), field<&S::reviewed_at>("reviewedAt"),
        field<&S::rejection_reason>("rejectionReason"), field<&S::preview_url>("previewUrl"));
}

struct RemoteLivery {
    std::string livery_uuid;  // becomes the name of its folder
    std::string car_model;
    std::optional<std::string> team_name;
    std::optional<std::uint32_t> race_number;
    std::string bundle_url, bundle_checksum;
    std::uint64_t bundle_size = 0;
    std::optional<std::string> preview_url, updated_at;
};
constexpr auto description(Of<RemoteLivery>) {
    using L = RemoteLivery;
    return record("RemoteLivery", field<&L::livery_uuid>("liveryUuid", required),
                  field<&L::car_model>("carModel", required), field<&L::team_name>("teamName"),
                  field<&L::race_number>("raceNumber"), field<&L::bundle_url>("bundleUrl", required),
                  field<&L::bundle_checksum>("bundleChecksum", required),
                  field<&L::bundle_size>("bundleSize", required), field<&L::preview_url>("previewUrl"),
                  field<&L::updated_at>("updatedAt"));
}

struct CommunityManifest {
    std::string community_id, community_name, updated_at;
    std::vector<RemoteLivery> liveries;
};
constexpr auto description(Of<CommunityManifest>) {
    using M = CommunityManifest;
    return record("CommunityManifest", field<&M::community_id>("communityId", required),
                  field<&M::community_name>("communityName", required),
                  field<&M::updated_at>("updatedAt", required), field<&M::liveries>(required));
}

}
