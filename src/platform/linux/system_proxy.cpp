#include "platform/system_proxy.h"

namespace platform {

// Desktops and shells put it into the environment.
SystemProxy system_proxy(const std::string&) { return {}; }

}
