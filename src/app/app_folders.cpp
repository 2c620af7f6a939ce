#include "app/app_folders.h"

#include "base/text.h"
#include "platform/folders.h"

namespace app {
namespace {

Result<> create(const std::filesystem::path& folder, std::string_view what) {
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    if (!error) return {};
    return fail("Failed to create {} directory \"{}\": {}", what,
                replace_all(replace_all(folder.string(), "\\", "\\\\"), "\"", "\\\""), error.message());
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
