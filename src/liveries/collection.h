#pragma once
#include "base/guarded.h"
#include "database/liveries.h"
#include "liveries/scan.h"
#include "liveries/service.h"

namespace liveries {

struct DownloadResult {
    std::string install_path;
};
constexpr auto description(Of<DownloadResult>) {
    return record("DownloadResult", field<&DownloadResult::install_path>("installPath"));
}

// The community that a livery came from
struct Origin {
    std::string id, name;
};

// The liveries in the game, and what the store knows of them. For any thread but the loop's: all of it waits
// for the disk, much of it for the network.
class Collection {
public:
    struct Parts {
        Path home;                                    // where Steam is looked for
        Guarded<database::Database>&reader, &writer;  // each held for one statement at a time
        const Texts& texts;
        const Clock& clock;
        std::function<std::string()> id_salt;
    };
    explicit Collection(Parts given) : parts(std::move(given)) {}

    // The driver's own, not those that came from a community.
    [[nodiscard]] Result<LiveryScanResult> scan_acc_liveries();
    // Of a folder inside the game's liveries, and of no other.
    [[nodiscard]] Result<UploadResponse> upload(const LiveryServiceClient& client, const Path& livery,
                                                const Entry& entry) const;
    // Whether it is there already or not.
    [[nodiscard]] Result<DownloadResult> download_and_install(const LiveryServiceClient& client,
                                                              const RemoteLivery& livery,
                                                              const Origin& origin);

    // "installed", "syncing", "mismatch", "error" or "not_installed" for each. `offered`: the checksums of
    // the versions that there are now, by uuid; of another one the driver has a mismatch.
    [[nodiscard]] Result<std::map<std::string, std::string>> check_livery_sync_status(
        const std::vector<std::string>& uuids, const std::map<std::string, std::string>& offered = {}) const;
    [[nodiscard]] Result<std::optional<std::int64_t>> get_last_livery_sync_time() const;

    // What a sync is made of
    struct Installed {
        Path folder;
        Result<> recorded;
    };
    [[nodiscard]] Result<Path> liveries_folder() const;
    void tidy(const Path& liveries);
    [[nodiscard]] Result<Installed> install(const Path& liveries, const RemoteLivery& livery,
                                            std::string_view bundle, const Origin& origin);

    const Parts parts;

private:
    [[nodiscard]] std::vector<database::InstalledLivery> known() const;

    std::mutex folder_;  // nobody looks at the game's folder while a livery changes places
};

}
