#pragma once
#include "base/result.h"

namespace platform {

// The program begins anew in this process, with the same arguments; updated, if it was. Answers only when
// that fails.
[[nodiscard]] Error restart_program();

}
