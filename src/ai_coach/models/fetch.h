#pragma once
#include "ai_coach/models/catalogue.h"
#include "ai_coach/models/events.h"
#include "base/clock.h"

#include <atomic>
#include <filesystem>
#include <functional>

// A whole model, from the maker's server or from the hub, under one bar. The code of an error is a
// DownloadError.
namespace ai_coach {

// Tells the pages how far it is. It never goes back, not even when a file has to begin again.
class ProgressBar {
public:
    ProgressBar(const Clock& clock, const Emit& pages, const std::atomic<bool>& is_cancelled)
        : clock_(clock), pages_(pages), is_cancelled_(is_cancelled) {}

    [[nodiscard]] bool is_wanted() const { return !is_cancelled_; }
    // A thin line breaks off often, and a large file takes it hours. One that has brought nothing is none.
    [[nodiscard]] bool may_line_return();

    // `fresh` of the bytes done have just come over the network.
    void show(std::uint64_t done, std::uint64_t total, std::uint64_t fresh);

private:
    const Clock& clock_;
    const Emit& pages_;
    const std::atomic<bool>& is_cancelled_;
    std::optional<Instant> first_byte_, broke_off_;
    std::uint64_t shown_ = 0, received_ = 0;
};

[[nodiscard]] Result<> fetch_from_server(const Catalogue& catalogue, const CatalogueEntry& entry,
                                         const std::filesystem::path& destination, ProgressBar& bar);

// Files that are right already are kept, so a second attempt goes on where the first broke. `make_files`
// writes what the hub does not have, before the last file comes: a folder never looks complete too early.
using MakeFiles = std::function<Result<>(const std::filesystem::path& folder)>;
[[nodiscard]] Result<> fetch_from_hub(const Catalogue& catalogue, const CatalogueEntry& entry,
                                      const std::filesystem::path& folder, ProgressBar& bar,
                                      const MakeFiles& make_files = {});

}
