#pragma once
#include "platform/file_handle.h"

namespace platform {

// Of an update, for the next restart. While it is open, nobody can change it or put another in its place.
// None: no update waits.
[[nodiscard]] FileHandle& waiting_installer();

}
