#include "app/edition.h"

#include "base/text.h"

#include <cstdlib>

namespace app {

names::Edition edition_from_environment() {
    const char* mode = std::getenv("VITE_APP_MODE");
    return mode && equal_ignoring_ascii_case(mode, "broadcast") ? names::Edition::broadcast
                                                                : names::Edition::coaching;
}

}
