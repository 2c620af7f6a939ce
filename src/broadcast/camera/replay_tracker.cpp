#include "broadcast/camera/replay_tracker.h"

#include <utility>

namespace broadcast {

std::uint64_t ReplayTracker::record_pending_replay(PendingReplay replay) {
    replay.request_number = ++requests_;
    pending_ = replay;
    return replay.request_number;
}

void ReplayTracker::cancel_pending_replay(std::uint64_t request_number) {
    if (pending_ && pending_->request_number == request_number) pending_.reset();
}

std::optional<PendingReplay> ReplayTracker::take_pending_replay() {
    return std::exchange(pending_, std::nullopt);
}

}
