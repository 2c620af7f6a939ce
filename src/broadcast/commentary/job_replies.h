#pragma once
#include "broadcast/commentary/items.h"
#include "broadcast/commentary/lines/phrase.h"

namespace commentary {

// What the analyst says to a call of this kind when he remembers nothing that goes with it. The job has what
// its cars are called on air.
[[nodiscard]] std::optional<Phrase> job_reply_lines(const CommentaryJob& job);

}
