#pragma once
#include "account/keys.h"
#include "account/service.h"
#include "liveries/service_records.h"

class Texts;

namespace liveries {

// What the driver says of a livery that is sent
struct Entry {
    std::string community_id, car_model;
    std::optional<std::string> team_name;
    std::optional<std::uint32_t> race_number;
};

// The livery side of the maker's service, for the driver with these keys. Every call waits for its answer.
struct LiveryServiceClient {
    const account::Service& service;
    account::AccountKeys keys;
    const Texts& texts;

    [[nodiscard]] Result<std::vector<Community>> fetch_communities() const;
    [[nodiscard]] Result<CommunityManifest> fetch_community_manifest(const std::string& community_id) const;
    [[nodiscard]] Result<std::vector<LiverySubmission>> list_my_submissions(
        const std::optional<std::string>& community_id) const;
    [[nodiscard]] Result<UploadResponse> upload_livery_bundle(const Entry& entry,
                                                              std::string_view bundle) const;

    // From wherever a manifest says, so without the keys. At most 100 MiB; nothing is checked yet.
    [[nodiscard]] Result<std::string> download_livery_bundle(const std::string& address) const;
};

}
