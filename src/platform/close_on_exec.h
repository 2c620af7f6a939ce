#pragma once

namespace platform {

// For a descriptor that a library has opened: no program that we start inherits it.
void close_on_exec(int descriptor);

}
