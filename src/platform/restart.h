#pragma once
#include "base/result.h"

namespace platform {

// The program begins anew in this process, with the same arguments. Answers only when that fails.
[[nodiscard]] Error restart_program();

}
