#pragma once
#include "base/log.h"

namespace setups {

inline constexpr LogTarget setup_log{"corvex_lumora_lib::setups"};
inline constexpr LogTarget pipeline_log{"corvex_lumora_lib::setups::setup_pipeline"};
inline constexpr LogTarget step_log{"corvex_lumora_lib::coaching_loop::setup"};
inline constexpr LogTarget lmu_parser_log{"corvex_lumora_lib::setups::lmu_parser"};

}
