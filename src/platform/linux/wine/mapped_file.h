#pragma once
#include "base/result.h"
#include "platform/file_handle.h"
#include "platform/processes.h"

#include <cstdint>

namespace platform::wine {

// Opens the nameless file that a process shares at this address. The process must still hold it open, as Wine
// does: the direct way, `map_files`, is refused to an ordinary user.
[[nodiscard]] Result<FileHandle> open_mapped_file(const Process& process, std::uintptr_t address, int access);

}
