#include "app/source_of_updates.h"

#include "platform/folders.h"

#include <cstdlib>

// A maker whose address and key the test names.
shell::UpdateSource app::source_of_updates() {
    return {.manifest = std::getenv("UPDATE_MANIFEST"),
            .public_key = std::getenv("UPDATE_KEY"),
            .package = "corvex-lumora",
            .version = "1.7.0",
            .folder = platform::program_file().parent_path()};
}
