#pragma once
#include "base/result.h"

#include <string>
#include <string_view>

namespace voice {

// In the form that the model was trained on: plain punctuation, no emoji, "<en>Box now.</en>". Fails for a
// language that it does not know.
[[nodiscard]] Result<std::string> prepare_text(std::string_view text, std::string_view language);

}
