#include "shell/user_folder.h"

#include "platform/windows/known_folder.h"
#include "platform/windows/win32.h"

#include <knownfolders.h>

#include <array>

namespace shell {

std::optional<std::string> user_folder(std::string_view name) {
    struct Folder {
        std::string_view name;
        const GUID* id;
    };
    const std::array<Folder, 8> folders{{{"home", &FOLDERID_Profile},
                                         {"data", &FOLDERID_LocalAppData},
                                         {"config", &FOLDERID_RoamingAppData},
                                         {"cache", &FOLDERID_LocalAppData},
                                         {"documents", &FOLDERID_Documents},
                                         {"downloads", &FOLDERID_Downloads},
                                         {"pictures", &FOLDERID_Pictures},
                                         {"desktop", &FOLDERID_Desktop}}};
    if (name == "temp") return std::filesystem::temp_directory_path().string();
    for (const Folder& folder : folders)
        if (folder.name == name)
            if (const auto found = platform::known_folder(*folder.id)) return found->string();
    return std::nullopt;
}

}
