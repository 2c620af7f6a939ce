/*
 * Fetches one model, either as a single file from the maker's server or file by file from the hub,
 * and reports both through a ProgressBar. The transfers themselves are download_model's work; here
 * the sources are chosen, the limits set and the bytes of several files added up to one progress.
 * A hub fetch that failed can be started again: files that are already right are kept, the others
 * replaced.
 */
#include "ai_coach/models/fetch.h"

#include "ai_coach/models/download.h"
#include "ai_coach/models/model_folder.h"
#include "base/log.h"

#include <algorithm>
#include <utility>

namespace ai_coach {
namespace {

namespace fs = std::filesystem;

// The cheap questions come first, so that a digest is computed only for a file of the right size.
// A digest that fails to compute equals none and makes the file count as wrong.
bool is_right(const fs::path& path, const HubFile& file) {
    std::error_code unknown;
    return is_file(path) && fs::file_size(path, unknown) == file.bytes
           && file_digest(path, Digest::Kind::sha256) == file.sha256;
}

// One model on its way from the hub.
struct HubFetch {
    const std::string& hub;
    const CatalogueEntry& entry;
    ProgressBar& bar;
    const std::uint64_t total = entry.hub_bytes();
    // Bytes of the files that are finished; those of the file under way are added when shown.
    std::uint64_t done = 0;
    std::size_t repository = 0;  // one that has failed is not asked again

    Result<> download(const HubFile& file, const fs::path& destination) {
        const auto& [name, revision] = entry.repositories[repository];
        const Download download{.name = entry.name,
                                .filename = file.path,
                                .url = fmt::format("{}/{}/resolve/{}/{}", hub, name, revision, file.path),
                                .bytes = file.bytes,
                                .most_bytes = file.bytes,
                                .digest_kind = Digest::Kind::sha256,
                                .digest = file.sha256,
                                .replaces = true,
                                .is_wanted = [this] { return bar.is_wanted(); },
                                .may_line_return = [this] { return bar.may_line_return(); }};
        std::uint64_t before = 0;
        return download_model(download, destination, [&](std::uint64_t received, std::uint64_t) {
            // `received` counts from the start of the file, but the speed needs what is new: 100
            // and then 250 give 100 and 150.
            bar.show(done + received, total, received - std::exchange(before, received));
        });
    }

    // When all fail, the first one's error says most.
    Result<> download_from_any(const HubFile& file, const fs::path& destination) {
        Result<> first = download(file, destination);
        // Another repository helps only against a bad line or bad bytes. A full disk or a
        // cancellation would be the same there.
        if (first || (first.error().code != network && first.error().code != interrupted)) return first;
        // After the last one has failed the index is past the end, so no further file may be asked
        // for. fetch_from_hub keeps to this by returning at the first failure.
        while (++repository < entry.repositories.size()) {
            log_info("Trying {} instead", entry.repositories[repository].name);
            if (download(file, destination)) return {};
        }
        return first;
    }
};

}

// Gives a broken line fifteen minutes, counted from the first question after the break. A new byte
// resets this in show, so each break has its own wait. If no byte has ever come, it does not wait
// at all.
bool ProgressBar::may_line_return() {
    constexpr double patience = 15 * 60;
    if (!first_byte_) return false;
    // Not since the last byte: the computer may have slept.
    if (!broke_off_) broke_off_ = clock_.now();
    return seconds_between(*broke_off_, clock_.now()) < patience;
}

void ProgressBar::show(std::uint64_t done, std::uint64_t total, std::uint64_t fresh) {
    if (fresh > 0 && !first_byte_) first_byte_ = clock_.now();
    if (fresh > 0) broke_off_.reset();
    received_ += fresh;
    // The bar never goes back: when another repository starts a file again from 0 after 40 MB, 40
    // MB stay shown until it gets beyond them.
    shown_ = std::max(shown_, done);
    const double seconds = first_byte_ ? seconds_between(*first_byte_, clock_.now()) : 0;
    const double share = total > 0 ? static_cast<double>(shown_) / static_cast<double>(total) : 0;
    // Only fresh bytes count, so files that were already there do not raise the speed: 30 MB in 10
    // seconds give 3.
    const double speed = seconds > 0 ? static_cast<double>(received_) / (1 << 20) / seconds : 0;
    download_progress.emit(pages_, {.downloaded_bytes = shown_,
                                    .total_bytes = total,
                                    .percentage = static_cast<float>(share * 100),
                                    .speed_mbps = static_cast<float>(speed)});
}

Result<> fetch_from_server(const Catalogue& catalogue, const CatalogueEntry& entry,
                           const fs::path& destination, ProgressBar& bar) {
    const Download download{.name = entry.name,
                            .filename = entry.filename,
                            .url = catalogue.server + "/" + entry.filename,
                            .bytes = entry.size_mb << 20,
                            .most_bytes = 2 * (entry.size_mb << 20),
                            .digest = entry.md5_checksum,
                            .is_wanted = [&bar] { return bar.is_wanted(); },
                            .may_line_return = [&bar] { return bar.may_line_return(); }};
    std::uint64_t before = 0;
    return download_model(download, destination, [&](std::uint64_t received, std::uint64_t announced) {
        bar.show(received, announced, received - std::exchange(before, received));
    });
}

Result<> fetch_from_hub(const Catalogue& catalogue, const CatalogueEntry& entry, const fs::path& folder,
                        ProgressBar& bar, const MakeFiles& make_files) {
    HubFetch fetch{catalogue.hub, entry, bar};
    for (const HubFile& file : entry.files) {
        // Called just before the last file's turn, even if that file is already there. If it
        // fails, the last file is not fetched.
        if (make_files && &file == &entry.files.back()) TRY(make_files(folder));
        if (!is_right(folder / file.name(), file)) TRY(fetch.download_from_any(file, folder / file.name()));
        fetch.done += file.bytes;
        // Shown for a file that was kept, too, with no fresh bytes.
        bar.show(fetch.done, fetch.total, 0);
    }
    return {};
}

}
