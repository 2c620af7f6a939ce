#include "platform/end_process.h"

#include <cstdlib>

namespace platform {

void end_process(int exit_code) { std::_Exit(exit_code); }

}
