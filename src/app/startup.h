#pragma once

namespace app {

// Starts everything, shows the window and drives it until the process ends.
int run();

}
