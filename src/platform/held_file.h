#pragma once
#include <filesystem>

namespace platform {

// Another program may keep a file to itself for a moment, as a backup or a virus scanner does. Waits half a
// second at most, and not for a file that is missing.
void wait_while_held(const std::filesystem::path& path);

}
