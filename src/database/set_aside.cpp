#include "database/set_aside.h"

#include "database/sqlite/damage.h"

#include <fmt/format.h>

#include <array>
#include <filesystem>

namespace database {
namespace {

namespace fs = std::filesystem;

// The file itself goes last: a log that is left without its file would be deleted by the next program that
// opens one under that name.
constexpr std::array<std::string_view, 3> endings{"-wal", "-shm", ""};

bool is_free(const std::string& file) {
    for (const std::string_view ending : endings)
        if (fs::exists(fs::symlink_status(file + std::string(ending)))) return false;
    return true;
}

std::error_code move(const std::string& from, const std::string& to) {
    std::error_code error;
    if (!fs::exists(from, error)) return error;
    fs::rename(from, to, error);
    if (!error) return {};
    if (!fs::copy_file(from, to, error)) return error;
    fs::remove(from, error);
    return error;
}

}

Result<std::string> set_aside(const std::string& file, const Clock& clock) {
    auto seconds =
        std::chrono::duration_cast<std::chrono::seconds>(clock.wall_now().time_since_epoch()).count();
    const auto name = [&] { return fmt::format("{}.corrupt.{}", file, seconds); };
    while (!is_free(name())) ++seconds;

    std::string aside = name();
    for (std::size_t i = 0; i < endings.size(); ++i) {
        const std::string ending(endings[i]);
        const std::error_code error = move(file + ending, aside + ending);
        if (!error) continue;
        while (i-- > 0) move(aside + std::string(endings[i]), file + std::string(endings[i]));
        return fail("{}", error.message());
    }
    remove_damage_mark(file);
    return aside;
}

}
