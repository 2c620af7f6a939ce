#include "platform/shared_memory.h"

#include "base/numbers.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <utility>

namespace fs = std::filesystem;

namespace platform {
namespace {

constexpr std::size_t page = 4096;

std::string path_of(std::string_view name, const std::string& folder) {
    constexpr std::string_view local = "Local\\";
    if (name.starts_with(local)) name.remove_prefix(local.size());
    return folder + "/" + std::string(name);
}

std::size_t in_pages(off_t size) { return (static_cast<std::size_t>(size) + page - 1) / page * page; }

bool is_own_file(int file) {
    struct stat status {};
    return fstat(file, &status) == 0 && S_ISREG(status.st_mode) && status.st_uid == geteuid();
}

bool has_open(const fs::directory_entry& process, const std::string& path) {
    std::error_code ignored;
    for (fs::directory_iterator file(process.path() / "fd", ignored), end; file != end;
         file.increment(ignored))
        if (fs::read_symlink(file->path(), ignored) == path) return true;
    return false;
}

bool has_mapped(const fs::directory_entry& process, const std::string& path) {
    std::ifstream maps(process.path() / "maps");
    for (std::string line; std::getline(maps, line);)
        if (line.ends_with(path)) return true;
    return false;
}

}

SharedBlock::SharedBlock(std::string_view name, const std::string& folder) : path_(path_of(name, folder)) {}
SharedBlock::SharedBlock(SharedBlock&& other) noexcept
    : path_(std::move(other.path_)), file_(std::exchange(other.file_, -1)) {}
SharedBlock& SharedBlock::operator=(SharedBlock&& other) noexcept {
    std::swap(path_, other.path_);
    std::swap(file_, other.file_);
    return *this;
}
SharedBlock::~SharedBlock() {
    if (file_ >= 0) ::close(file_);
}

// A publisher that restarts makes a new file under the old name, so the held one is left when it was deleted.
bool SharedBlock::open() {
    struct stat status {};
    if (file_ >= 0 && fstat(file_, &status) == 0 && status.st_nlink > 0) return true;
    if (file_ >= 0) ::close(file_);
    file_ = ::open(path_.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK);
    if (file_ < 0) return false;
    if (is_own_file(file_)) return true;
    ::close(std::exchange(file_, -1));
    return false;
}

bool SharedBlock::copy(std::span<std::byte> into, std::size_t from) {
    const std::size_t there = size();
    if (from > there || into.size() > there - from) return false;
    std::size_t got = 0;
    while (got < into.size()) {
        const ssize_t read =
            pread(file_, into.data() + got, into.size() - got, static_cast<off_t>(from + got));
        if (read < 0) return false;
        if (read == 0) break;
        got += static_cast<std::size_t>(read);
    }
    std::ranges::fill(into.subspan(got), std::byte{0});
    return true;
}

std::size_t SharedBlock::size() {
    struct stat status {};
    return open() && fstat(file_, &status) == 0 ? in_pages(status.st_size) : 0;
}

PublishedBlock::PublishedBlock(std::string_view name, std::size_t size, const std::string& folder)
    : path_(path_of(name, folder)), size_(size) {}
PublishedBlock::~PublishedBlock() {
    if (is_open()) ::close(file_);
}

Result<> PublishedBlock::open() {
    if (is_open()) return {};
    const int file = ::open(path_.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK, 0600);
    if (file < 0) return fail("{}", std::strerror(errno));
    int error = EPERM;
    if (is_own_file(file)) {
        fchmod(file, 0600);
        // Takes the memory now, so that no later write finds it used up.
        error = posix_fallocate(file, 0, static_cast<off_t>(size_));
    }
    if (error != 0) {
        ::close(file);
        return fail("{}", std::strerror(error));
    }
    file_ = file;
    return {};
}

Result<> PublishedBlock::write(std::span<const std::byte> bytes, std::size_t at) const {
    while (!bytes.empty()) {
        const ssize_t written = pwrite(file_, bytes.data(), bytes.size(), static_cast<off_t>(at));
        if (written < 0) return fail("{}", std::strerror(errno));
        bytes = bytes.subspan(static_cast<std::size_t>(written));
        at += static_cast<std::size_t>(written);
    }
    return {};
}

bool shared_block_in_use(std::string_view name, const std::string& folder) {
    const std::string path = path_of(name, folder);
    std::error_code ignored;
    if (!fs::exists(path, ignored)) return false;
    const std::string own = std::to_string(getpid());
    return std::ranges::any_of(fs::directory_iterator("/proc", ignored),
                               [&](const fs::directory_entry& process) {
                                   const std::string id = process.path().filename().string();
                                   return id != own && number_from<int>(id)
                                          && (has_open(process, path) || has_mapped(process, path));
                               });
}

}
