#pragma once
#include "app/logging.h"
#include "app/progress.h"
#include "app/state.h"

namespace app {

// Everything that runs behind the windows. An error means that the program cannot go on; its text is for the
// user.
[[nodiscard]] Result<std::unique_ptr<AppState>> start_services(const AppFolders& folders,
                                                               names::Edition edition, const LogFiles& logs,
                                                               const Progress& progress);

}
