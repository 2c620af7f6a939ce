#include "voice/speech_cache.h"

#include "base/digest.h"
#include "base/log.h"
#include "platform/read_file.h"
#include "platform/remove_folder.h"

#include <algorithm>

namespace voice {

namespace fs = std::filesystem;

namespace {

constexpr std::uintmax_t megabyte = 1'000'000, budget = 500 * megabyte;

std::string bytes_of(float value) { return {reinterpret_cast<const char*>(&value), sizeof value}; }

struct CachedFile {
    fs::path path;
    fs::file_time_type written;
    std::uintmax_t size = 0;
};

std::vector<CachedFile> files_in(const fs::path& folder) {
    std::vector<CachedFile> files;
    std::error_code listing;
    for (fs::directory_iterator entry(folder, listing); entry != end(entry); entry.increment(listing)) {
        std::error_code no_type, no_time, no_size;
        if (!is_regular_file(entry->symlink_status(no_type))) continue;
        CachedFile file{entry->path(), entry->last_write_time(no_time), entry->file_size(no_size)};
        if (!no_time && !no_size) files.push_back(std::move(file));
    }
    return files;
}

}

fs::path speech_cache_path(const fs::path& folder, const Utterance& normalised) {
    const auto& [text, voice, language, speed, expression] = normalised;
    const std::string key =
        text + voice + bytes_of(speed) + language + (expression != 0 ? bytes_of(expression) : "");
    return folder / (blake3_hex(key) + ".pcm");
}

Clip read_cached_speech(const fs::path& file) {
    auto pcm = platform::read_file(file);
    if (!pcm) return nullptr;
    if (!pcm->empty() && pcm->size() % frame_bytes == 0)
        return std::make_shared<const std::string>(std::move(*pcm));
    std::error_code ignored;
    remove(file, ignored);
    return nullptr;
}

void prune_speech_cache(const fs::path& folder) {
    std::error_code ignored;
    for (const char* older : {"supertonic1", "supertonic2"})
        platform::remove_folder(folder.parent_path() / older, ignored);

    std::vector<CachedFile> files = files_in(folder);
    std::uintmax_t total = 0, freed = 0;
    for (const CachedFile& file : files) total += file.size;
    if (total <= budget) return;
    std::ranges::stable_sort(files, {}, &CachedFile::written);
    for (const CachedFile& file : files)
        if (total - freed > budget && remove(file.path, ignored)) freed += file.size;
    log_info("[TTS] Pruned {} MB from disk cache (was {} MB, budget {} MB)", freed / megabyte,
             total / megabyte, budget / megabyte);
}

}
