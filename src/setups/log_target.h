#pragma once
#include "base/log.h"

namespace setups {

inline constexpr LogTarget setup_log{"corvex_lumora_lib::setups"};
inline constexpr LogTarget lmu_parser_log{"corvex_lumora_lib::setups::lmu_parser"};

}
