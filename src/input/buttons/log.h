/*
 * The log target under which the button code writes.
 */
#pragma once
#include "base/log.h"

namespace input {

inline constexpr LogTarget input_log{"corvex_lumora_lib::input_manager"};

}
