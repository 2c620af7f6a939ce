#pragma once
#include "base/log.h"

namespace account {

inline constexpr LogTarget account_log{"corvex_lumora_lib::cxm_account"};

}
