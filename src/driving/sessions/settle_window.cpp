/*
 * Measures two seconds from a single start time. A newly installed reader moves that start
 * forward, a session change sets it only if none is running.
 */
#include "driving/sessions/settle_window.h"

#include "base/log.h"

namespace driving {

void SettleWindow::reader_installed(Instant now) {
    constexpr std::uint32_t most_restarts = 3;
    if (since_ && restarts_ > most_restarts) return;
    // The first call finds no start and counts nothing. Three more restart the window; the next is
    // logged and refused, and later ones return silently above.
    if (since_ && restarts_++ == most_restarts) {
        log_info(
            "[SESSION] CVX-4079: settle window restarted {} times without settling; letting it run out so "
            "the DB "
            "session can be created",
            most_restarts);
        return;
    }
    since_ = now;
}

void SettleWindow::session_changed(Instant now) {
    if (!since_) since_ = now;
}

bool SettleWindow::close_when_settled(Instant now) {
    if (!since_ || now - *since_ < std::chrono::seconds(2)) return false;
    *this = SettleWindow();
    return true;
}

}
