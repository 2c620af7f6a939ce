#pragma once

namespace coaching {

struct MessageQueue;

// He drives on from an earlier moment: his mishaps since then, and what came of them, never happened. What
// else waits is as true as before.
void take_back_mishaps(MessageQueue& queue);

}
