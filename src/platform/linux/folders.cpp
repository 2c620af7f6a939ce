#include "platform/folders.h"

#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <cstdlib>
#include <cstring>

namespace platform {
namespace {

using std::filesystem::path;

std::optional<path> absolute_from(const char* variable) {
    const char* value = std::getenv(variable);
    if (!value || *value != '/') return std::nullopt;  // a relative one is to be ignored
    return value;
}

bool only_this_user_enters(const path& folder) {
    struct stat entry {};
    return lstat(folder.c_str(), &entry) == 0 && S_ISDIR(entry.st_mode) && entry.st_uid == getuid()
           && (entry.st_mode & (S_IRWXG | S_IRWXO)) == 0;
}

}

std::optional<path> home_folder() {
    if (auto home = absolute_from("HOME")) return home;
    std::array<char, 16'384> texts{};
    passwd entry{};
    passwd* found = nullptr;
    if (getpwuid_r(getuid(), &entry, texts.data(), texts.size(), &found) != 0 || !found) return std::nullopt;
    return found->pw_dir;
}

std::optional<path> local_data_folder() {
    if (auto data = absolute_from("XDG_DATA_HOME")) return data;
    const auto home = home_folder();
    return home ? std::optional(*home / ".local/share") : std::nullopt;
}

std::optional<path> roaming_data_folder() { return local_data_folder(); }

Result<path> private_runtime_folder() {
    if (auto session = absolute_from("XDG_RUNTIME_DIR"); session && only_this_user_enters(*session))
        return *session;
    std::error_code nowhere;
    path temporary = std::filesystem::temp_directory_path(nowhere);
    if (nowhere) temporary = "/tmp";  // $TMPDIR leads to no folder
    const path own = temporary / fmt::format("runtime-{}", getuid());
    if (mkdir(own.c_str(), S_IRWXU) != 0 && errno != EEXIST)
        return fail("{}: {}", own.string(), std::strerror(errno));
    if (!only_this_user_enters(own)) return fail("{} is open to others", own.string());
    return own;
}

const path& program_file() {
    static const path file = [] {
        std::error_code unknown;
        return std::filesystem::read_symlink("/proc/self/exe", unknown);
    }();
    return file;
}

}
