#pragma once

namespace platform {

// Windows starts a program with a window of its own without a standard output, and then printing throws after
// a while. From now on it leads somewhere, if only to nowhere.
void have_standard_output();

}
