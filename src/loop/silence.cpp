#include "loop/silence.h"

namespace loop {

using namespace std::chrono_literals;

bool Silence::step(names::GameKind game, bool says_so, Instant now) {
    if (!since_) since_ = now;
    if (!says_so) return false;
    if (const auto seen = look_.take(); seen && *seen) {
        was_seen_ = was_seen_ || (*seen)->runs || (*seen)->is_anothers;
        is_gone_ = was_seen_ && !(*seen)->runs;
    }
    if (!look_.is_pending() && (!looked_at_ || now - *looked_at_ >= 3s)) {
        looked_at_ = now;
        look_.start(pool_, [is_running = is_running_, is_anothers = is_anothers_, game] {
            return Seen{is_running(game), is_anothers(game)};
        });
    }
    constexpr auto longest_unseen = 10min;
    return was_seen_ ? !is_gone_ : now - *since_ < longest_unseen;
}

void Silence::end() {
    since_.reset();
    looked_at_.reset();
    is_gone_ = false;
}

}
