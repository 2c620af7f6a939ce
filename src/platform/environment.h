#pragma once
#include <string>

namespace platform {

// For libraries that take their settings from there, and for every program that is started from here on.
// Other threads may read the environment meanwhile.
void set_environment(const std::string& name, const std::string& value);

}
