/*
 * Unpacks a ZIP archive into a folder, entry by entry in the archive's order. extract_zip walks
 * the entries and makes the folders, and extract_file writes each file under a temporary name
 * first. The first failure ends the walk, and files already unpacked stay.
 */
#include "ai_coach/models/extract_zip.h"

#include "ai_coach/models/download.h"
#include "base/log.h"
#include "platform/temporary_file.h"
#include "platform/zip.h"

namespace ai_coach {
namespace {

namespace fs = std::filesystem;

Result<> extract_file(platform::ZipReader& zip, const fs::path& target) {
    TRY(create_folder(target.parent_path()));
    auto file = platform::TemporaryFile::beside(target);
    if (!file) return not_created("Failed to create file: {}", file.error().text);
    // Each step runs only if the one before succeeded, so the rename, which makes the file
    // visible, comes after all blocks are written and flushed.
    const Result<> copied = zip.read([&](std::string_view block) { return file->write(block); })
                                .and_then([&] { return file->flush(); })
                                .and_then([&] { return file->rename_to(target); });
    if (!copied) return not_written("Failed to extract file: {}", copied.error().text);
    return {};
}

}

Result<> extract_zip(const fs::path& archive, const fs::path& folder) {
    log_info("Extracting ZIP archive: {}", archive.string());
    log_info("   Destination: {}", folder.string());
    auto zip = platform::ZipReader::open(archive);
    if (!zip && zip.error().code == platform::ZipReader::not_opened)
        return not_created("Failed to open ZIP file: {}", zip.error().text);
    if (!zip) return not_written("Failed to read ZIP archive: {}", zip.error().text);

    std::size_t entries = 0;
    for (;; ++entries) {
        const auto next = zip->next();
        if (!next) return not_written("Failed to read ZIP entry: {}", next.error().text);
        const std::optional<platform::ZipEntry>& entry = *next;
        // A success without an entry marks the end of the archive; a failure has already returned
        // above.
        if (!entry) break;
        // A name without an enclosed form is passed over without an error, and the walk goes on.
        if (const auto name = platform::enclosed_name(entry->name))
            TRY(entry->is_folder ? create_folder(folder / *name) : extract_file(*zip, folder / *name));
    }
    log_info("ZIP extraction complete: {} files extracted", entries);
    return {};
}

}
