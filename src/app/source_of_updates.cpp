#include "app/source_of_updates.h"

#include "app/app_context.h"
#include "app/build_settings.h"
#include "platform/folders.h"

namespace app {

// Alone in its file: a test takes the place of the maker.
shell::UpdateSource source_of_updates() {
    return {.manifest = std::string(build_settings::update_manifest),
            .public_key = std::string(build_settings::update_key),
            .package = std::string(release_name.substr(0, release_name.find('@'))),
            .version = std::string(product_version),
            .folder = platform::program_file().parent_path()};
}

}
