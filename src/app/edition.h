#pragma once
#include "names/edition.h"

namespace app {

// VITE_APP_MODE=broadcast, in any letter case, starts the broadcast edition.
[[nodiscard]] names::Edition edition_from_environment();

}
