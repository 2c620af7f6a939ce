/*
 * Gives the haptics code its log targets for engine and commands.
 */
#pragma once
#include "base/log.h"

namespace input {

inline constexpr LogTarget haptic_engine_log{"corvex_lumora_lib::haptic::engine"};
inline constexpr LogTarget haptic_commands_log{"corvex_lumora_lib::haptic::commands"};

}
