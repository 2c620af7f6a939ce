/*
 * Counts laps by the moment the lap clock falls back, and reconciles that with the game's own
 * number, which may come before or after. Each step handles a new session first, then the clock,
 * then the number, because the last part relies on the clock and the waiting state just stored.
 */
#include "telemetry/ac_evo/lap_count.h"

#include "telemetry/shared/units.h"

#include <utility>

namespace telemetry::ac_evo {
namespace {

constexpr std::chrono::seconds number_follows{5};

}

void LapCount::step(const Page& graphics, std::uint64_t session, Instant now) {
    const std::int32_t clock = graphics[graphics::lap_time], counted = graphics[graphics::completed_laps];
    if (std::exchange(session_, session) != session) {
        *this = {};
        // The reset has wiped the session as well; left so, the next step would reset again.
        session_ = session;
        counted_ = counted;
        has_timed_lap_ = counted > 0;
        number_ = within_32_bits(std::int64_t{counted} + 1);
        last_lap_ = graphics[graphics::last_lap];
        clock_ = clock;
    }
    if (graphics[graphics::in_pit] != 0) {
        clock_ = 0;
        began_at_line_ = false;
    } else if (clock > 0) {  // at 0 it stands, as in a pause
        constexpr std::int32_t noise = 1000;
        // A fall from 92000 to 40 is a new lap, one from 92000 to 91500 is not. last_lap_ may be
        // renewed only after this, as the crossing compares with it.
        if (clock < clock_ - noise) cross_line(graphics, now);
        clock_ = clock;
        last_lap_ = graphics[graphics::last_lap];
        was_last_lap_ = graphics[graphics::is_last_lap] != 0;
        has_started_ = true;
    }
    follow_number(counted, now);
}

// Behind an out lap the last lap's time stays as it was.
void LapCount::cross_line(const Page& graphics, Instant now) {
    constexpr std::int32_t chequered = 8;
    const bool is_counted = counted_at_ && now - *counted_at_ <= number_follows;
    // The exchange stands first so that it runs at each crossing, whatever the other signs say.
    const bool was_timed =
        std::exchange(began_at_line_, true) || is_counted || graphics[graphics::last_lap] != last_lap_;
    is_awaited_ = was_timed && !is_counted;
    has_timed_lap_ = has_timed_lap_ || was_timed;
    if (is_awaited_) ++number_;
    if (!was_timed) ++laps_from_line_;
    has_finished_ = has_finished_ || was_last_lap_ || graphics[graphics::flag] == chequered
                    || graphics[graphics::session_ends] != 0;
}

void LapCount::follow_number(std::int32_t counted, Instant now) {
    const bool is_late =
        is_awaited_ && std::chrono::milliseconds(clock_) <= number_follows;  // it stands in a pause
    const std::int64_t more = std::int64_t{counted} - std::exchange(counted_, counted);
    // If the clock has already raised number_ from 5 to 6, the game's 4 to 5 two seconds later is
    // the same lap and is not added.
    if (more > 0 && !is_late) {  // the clock has still to turn, or nobody saw it
        number_ = within_32_bits(number_ + more);
        counted_at_ = now;
    }
    if (more != 0 || !is_late) is_awaited_ = false;
}

}
