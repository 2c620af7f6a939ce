#include "app/edition.h"

#include "base/text.h"
#include "platform/environment.h"

#include <algorithm>
#include <cstdlib>

namespace app {

names::Edition edition_from_environment() {
    const char* mode = std::getenv("VITE_APP_MODE");
    return mode && equal_ignoring_ascii_case(mode, "broadcast") ? names::Edition::broadcast
                                                                : names::Edition::coaching;
}

void choose_edition(std::span<const char* const> arguments) {
    if (std::ranges::count(arguments, broadcast_argument))
        platform::set_environment("VITE_APP_MODE", "broadcast");
}

}
