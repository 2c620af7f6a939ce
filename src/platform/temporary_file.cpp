#include "platform/temporary_file.h"

#include "base/random.h"

#include <utility>

namespace platform {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view temporary_prefix = ".tmp";
constexpr std::size_t random_bytes = 3;  // two letters each

}

Result<TemporaryFile> TemporaryFile::beside(const fs::path& destination, fs::perms rights) {
    for (int tries = 1;; ++tries) {
        fs::path path =
            destination.parent_path() / (std::string(temporary_prefix) + random_hex(random_bytes));
        auto file = create(path, rights);
        if (file) return TemporaryFile(std::move(path), std::move(*file));
        if (file.error().code != name_is_taken || tries == 100) return fail("{}", file.error().text);
    }
}

Result<TemporaryFile> TemporaryFile::named(const fs::path& path) {
    std::error_code stays;
    fs::remove(path, stays);
    auto file = create(path, usual_rights);
    if (!file) return fail("{}", file.error().text);
    return TemporaryFile(path, std::move(*file));
}

TemporaryFile::TemporaryFile(TemporaryFile&& other) noexcept
    : path_(std::exchange(other.path_, {})), file_(std::move(other.file_)), size_(other.size_) {}

TemporaryFile::~TemporaryFile() {
    file_ = {};
    std::error_code stays;
    if (!path_.empty()) fs::remove(path_, stays);
}

Result<> TemporaryFile::write(std::string_view bytes) {
    TRY(file_.write_at(size_, std::as_bytes(std::span(bytes))));
    size_ += bytes.size();
    return {};
}

void remove_temporary_files(const fs::path& folder) {
    std::error_code error, stays;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        const std::string name = entry->path().filename().string();
        if (name.starts_with(temporary_prefix) && name.size() == temporary_prefix.size() + 2 * random_bytes)
            fs::remove(entry->path(), stays);
    }
}

}
