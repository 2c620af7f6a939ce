#pragma once
#include "base/log.h"

namespace settings {

/* One target shared by the settings code for its messages. */
inline constexpr LogTarget config_log{"corvex_lumora_lib::config"};

}
