#pragma once
#include "coaching/line.h"

namespace coaching {

struct MessageQueue;

// The line whose turn it is, whether a voice speaks it or not.
[[nodiscard]] std::optional<CoachingMessage> current_line(MessageQueue& queue);

}
