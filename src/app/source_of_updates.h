/*
 * Declares the function that tells the updater where to look.
 */
#pragma once
#include "shell/updater.h"

namespace app {

[[nodiscard]] shell::UpdateSource source_of_updates();

}
