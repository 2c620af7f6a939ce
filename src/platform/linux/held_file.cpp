#include "platform/held_file.h"

namespace platform {

void wait_while_held(const std::filesystem::path&) {}  // here nobody can

}
