#include "platform/end_process.h"

#include "platform/windows/win32.h"

#include <cstdlib>

namespace platform {

void end_process(int exit_code) {
    TerminateProcess(GetCurrentProcess(), static_cast<UINT>(exit_code));
    std::abort();
}

}
