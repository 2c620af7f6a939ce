#include "app/app_folders.h"

#include "base/text.h"
#include "platform/folders.h"

namespace app {
namespace {

std::string in_words(const std::error_code& error) {
    if (error != std::errc::file_exists && error != std::errc::not_a_directory) return error.message();
    return "a part of this path is no folder, but a file, or a link to a drive that is not connected";
}

Result<> create(const std::filesystem::path& folder, std::string_view what) {
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    if (!error) return {};
    return fail("Failed to create {} directory \"{}\": {}", what,
                replace_all(replace_all(folder.string(), "\\", "\\\\"), "\"", "\\\""), in_words(error));
}

}

Result<AppFolders> create_app_folders(names::Edition edition) {
    const auto local = platform::local_data_folder();
    if (!local) return fail("Failed to determine system data directories for '{}'", display_name(edition));
    const std::filesystem::path data = *local / "Corvex Durevarudu" / display_name(edition) / "data";
    const std::filesystem::path logs = data / "logs";
    TRY(create(data, "app data"));
    TRY(create(logs, "logs"));
    return AppFolders{.data = data, .logs = logs};
}

}
