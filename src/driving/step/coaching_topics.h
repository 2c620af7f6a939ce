#pragma once
#include "driving/tick/topic.h"

#include <vector>

namespace driving {

// All that the analyses and the review of a session ask for, each once.
[[nodiscard]] std::vector<Topic> coaching_topics();

}
