#include "platform/system_proxy.h"

namespace platform {

SystemProxy system_proxy() { return {}; }  // desktops and shells put it into the environment

}
