#pragma once
#include "coaching/queue/message_queue.h"

// For the files of this folder and their tests alone.
namespace coaching {

struct CoreAccess {
    static QueueCore& of(MessageQueue& queue) { return queue; }
};
[[nodiscard]] inline QueueCore& core_of(MessageQueue& queue) { return CoreAccess::of(queue); }

}
