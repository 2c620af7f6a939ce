#pragma once
#include "app/single_instance.h"

namespace app {

// Starts everything, shows the window and drives it until the program ends. Answers the exit code of a start
// that came to nothing.
int run(Arguments arguments);

}
