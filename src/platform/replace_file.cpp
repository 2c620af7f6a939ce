#include "platform/replace_file.h"

#include "base/log.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <random>

namespace platform {
namespace {

namespace fs = std::filesystem;

tl::unexpected<Error> failed(ReplaceStep step) { return fail_with(step, std::strerror(errno)); }

std::string random_name() {
    constexpr std::string_view letters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789";
    std::random_device random;
    std::string name = ".tmp";
    for (int i = 0; i < 6; ++i) name += letters[random() % letters.size()];
    return name;
}

// Always a new file, so that no link that somebody laid there is followed.
int create(const std::string& path) {
    return open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
}

bool write_all(int file, std::string_view content) {
    while (!content.empty()) {
        const ssize_t written = write(file, content.data(), content.size());
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) return false;
        content.remove_prefix(static_cast<std::size_t>(written));
    }
    return true;
}

Result<> write_and_flush(int file, std::string_view content, const std::string& target) {
    struct stat old {};
    if (stat(target.c_str(), &old) == 0 && S_ISREG(old.st_mode)) fchmod(file, old.st_mode & 07777);
    if (!write_all(file, content)) return failed(writing);
    if (fsync(file) != 0) return failed(flushing);
    return {};
}

// Only then is the new name itself safe from a power cut. Not every file system can do it.
void flush_folder(const std::string& folder) {
    const int handle = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (handle < 0) return;
    fsync(handle);
    close(handle);
}

// Where there is nothing yet, the nearest folder decides.
bool is_denied(fs::path place) {
    while (!place.empty() && faccessat(AT_FDCWD, place.c_str(), W_OK, AT_EACCESS) != 0) {
        if (errno != ENOENT) return errno == EACCES || errno == EPERM || errno == EROFS;
        place = place.parent_path();
    }
    return false;
}

}

Result<> replace_file(const std::string& path, std::string_view content, const std::string& temporary) {
    const std::string parent = fs::path(path).parent_path();
    const std::string folder = parent.empty() ? "." : parent;
    std::string beside = temporary;
    if (!temporary.empty()) unlink(temporary.c_str());  // left by a crash
    int file = -1;
    for (int tries = 0; tries < 100 && file < 0 && (tries == 0 || errno == EEXIST); ++tries) {
        if (temporary.empty()) beside = folder + "/" + random_name();
        file = create(beside);
    }
    if (file < 0) return failed(writing);

    Result<> done = write_and_flush(file, content, path);
    close(file);
    if (done && rename(beside.c_str(), path.c_str()) != 0) done = failed(replacing);
    if (!done) {
        unlink(beside.c_str());
        return done;
    }
    flush_folder(folder);
    return {};
}

bool may_replace(const std::string& path) {
    return !is_denied(path) && !is_denied(fs::path(path).parent_path());
}

std::optional<std::string> set_aside(const std::string& path, std::string_view reason, WallTime now) {
    constexpr LogTarget log{"corvex_lumora_lib::config"};
    const std::string name = fs::path(path).filename();
    auto seconds = std::max<std::int64_t>(
        std::chrono::duration_cast<std::chrono::seconds>(now.time_since_epoch()).count(), 0);
    std::error_code error;
    std::string backup;
    do backup = fmt::format("{}.backup.{}", path, seconds++);
    while (fs::exists(backup, error));

    fs::rename(path, backup, error);
    if (!error) {
        log.warning(
            "[BACKUP] {} - {} could not be read, so the original was MOVED to {}. Rename that file back over "
            "{} to recover it.",
            reason, name, backup, name);
        return backup;
    }
    log.info("[BACKUP] {} could not be moved aside ({}); trying a copy", name, error.message());
    if (fs::copy_file(path, backup, error)) {
        log.warning(
            "[BACKUP] {} - {} could not be read. The original ({} bytes) was copied to {}. Rename it back "
            "over {} to recover it.",
            reason, name, fs::file_size(backup, error), backup, name);
        return backup;
    }
    log.warning(
        "[BACKUP] {} - {} could NOT be preserved ({}), so it is left exactly as it is rather than being "
        "overwritten. Fix or move it by hand.",
        reason, name, error.message());
    return std::nullopt;
}

}
