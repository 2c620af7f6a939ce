/*
 * Decides whether a model folder is right by holding it against one of two references. With an
 * installed.json, every expected file must match the size and SHA-256 noted there; without one,
 * the catalogue's files must exist and, where its MD5 digests apply, match them. The first
 * deviation comes back as a Fault, and an empty `actual` in it means that no digest was compared.
 * The verify functions turn that into true, false or checksum_mismatch, from which the installer
 * decides what to fetch or delete.
 */
#include "ai_coach/models/model_folder.h"

#include "ai_coach/models/download.h"
#include "base/log.h"
#include "base/record/json.h"
#include "platform/read_file.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <map>

namespace ai_coach {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view list_name = "installed.json";

struct InstalledFile {
    std::uint64_t bytes = 0;
    std::string sha256;
};
constexpr auto description(Of<InstalledFile>) {
    return record("InstalledFile", field<&InstalledFile::bytes>(required),
                  field<&InstalledFile::sha256>(required));
}
using InstalledFiles = std::map<std::string, InstalledFile>;

// Only the digest can make this fail. A size that cannot be read becomes the largest possible
// number.
Result<InstalledFile> measure(const fs::path& file) {
    std::error_code unknown;
    return InstalledFile{fs::file_size(file, unknown), TRY(file_digest(file, Digest::Kind::sha256))};
}

tl::unexpected<Error> mismatch(const ModelFolder::Fault& fault) {
    return fail_with(checksum_mismatch,
                     fmt::format("Checksum mismatch: expected {}, got {}", fault.expected, fault.actual));
}

}

bool is_file(const fs::path& path) {
    std::error_code unknown;
    return fs::is_regular_file(path, unknown);
}

// The list takes precedence even where a server is set, which is why unpacking an archive has to
// be followed by remove_list().
Result<std::optional<ModelFolder::Fault>> ModelFolder::find_fault() const {
    return is_file(path_ / list_name) ? compare_with_list() : compare_with_catalogue();
}

bool ModelFolder::has_all_files() const {
    return std::ranges::all_of(entry_.contents,
                               [&](const NeededFile& file) { return is_file(path_ / file.name); });
}

// Tells whether the maker's digests apply to this folder, not whether it is damaged: callers look
// for a fault first. One real digest among placeholders is enough.
bool ModelFolder::may_be_deleted() const {
    return has_server_ && !is_file(path_ / list_name)
           && std::ranges::any_of(entry_.contents,
                                  [](const NeededFile& file) { return !is_placeholder(file.md5); });
}

// A hub file that is also among the contents is named once. compare_with_list() holds this count
// against the size of a map, in which a second entry of the same name would vanish.
std::vector<std::string> ModelFolder::names_from_hub() const {
    std::vector<std::string> names;
    for (const NeededFile& file : entry_.contents) names.push_back(file.name);
    for (const HubFile& file : entry_.files)
        if (std::ranges::count(names, file.name()) == 0) names.push_back(file.name());
    return names;
}

Result<std::optional<ModelFolder::Fault>> ModelFolder::compare_with_list() const {
    const std::vector<std::string> names = names_from_hub();
    const auto list = platform::read_file(path_ / list_name).and_then(from_json<InstalledFiles>);
    // A list that cannot be read, or has more or fewer entries than expected, is itself the fault.
    // Its digests stay empty, so it counts as incomplete and not as a mismatch.
    if (!list || list->size() != names.size()) return Fault{std::string(list_name)};
    for (const std::string& name : names) {
        const auto listed = list->find(name);
        if (listed == list->end() || !is_file(path_ / name)) return Fault{name};
        const InstalledFile found = TRY(measure(path_ / name));
        if (!same_record(found, listed->second)) return Fault{name, listed->second.sha256, found.sha256};
    }
    return std::nullopt;
}

Result<std::optional<ModelFolder::Fault>> ModelFolder::compare_with_catalogue() const {
    for (const auto& [name, md5] : entry_.contents) {
        if (!is_file(path_ / name)) return Fault{name};
        // Without a digest that applies, being there is all that can be asked of the file.
        if (!has_server_ || is_placeholder(md5)) continue;
        const std::string found = TRY(file_digest(path_ / name, Digest::Kind::md5));
        if (found != md5) return Fault{name, md5, found};
    }
    return std::nullopt;
}

// Notes the files as they are now, so it has to run after the last one is made. The list is
// written once all are measured: if one cannot be read, no new list appears.
Result<> ModelFolder::write_list() const {
    InstalledFiles list;
    for (const std::string& name : names_from_hub()) list[name] = TRY(measure(path_ / name));
    if (const auto written = platform::replace_file(path_ / list_name, to_json(list)); !written)
        return not_written("{}", written.error().text);
    return {};
}

void ModelFolder::remove_list() const {
    std::error_code stays;
    fs::remove(path_ / list_name, stays);
}

Result<bool> verify_whisper_files(const ModelFolder& folder) {
    if (std::error_code unknown; !fs::exists(folder.path(), unknown)) {
        log_info("Whisper model directory does not exist: {}", folder.path().string());
        return false;
    }
    const auto fault = TRY(folder.find_fault());
    if (!fault) return true;
    // Empty for a missing file and for an unusable list alike; neither is a mismatch.
    if (fault->actual.empty()) {
        log_info("Whisper model file missing: {}", (folder.path() / fault->file).string());
        return false;
    }
    log_warning("Whisper checksum mismatch for {}: expected {}, got {}", fault->file, fault->expected,
                fault->actual);
    return mismatch(*fault);
}

Result<bool> verify_supertonic_files(const ModelFolder& folder) {
    const auto fault = TRY(folder.find_fault());
    if (!fault) {
        log_info("Supertonic model files verified successfully");
        return true;
    }
    if (fault->actual.empty()) return false;
    log_warning("Supertonic file {} checksum mismatch: expected {}, got {}", fault->file, fault->expected,
                fault->actual);
    return mismatch(*fault);
}

}
