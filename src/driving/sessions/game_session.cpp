#include "driving/sessions/game_session.h"

#include "base/log.h"

#include <utility>

namespace driving {
namespace {

std::string text_of(std::optional<std::uint8_t> type) { return type ? std::to_string(*type) : "none"; }

}

bool follow_game_session(std::uint32_t& known, SettleWindow& settle, bool is_recorded, const Tick& tick) {
    const auto type = text_of(tick.frame.session.session_type);
    const std::uint32_t session = tick.frame_tick.events.session, before = std::exchange(known, session);
    if (is_recorded && !settle.is_open() && before != 0 && before != session) {
        log_info(
            "[SESSION] New game session detected (type {}, lap {}); holding 2000ms for the game to settle",
            type, tick.frame.lap_number);
        settle.session_changed(tick.at);
    }
    if (!settle.close_when_settled(tick.at)) return false;
    if (is_recorded)
        log_info("[SESSION] Settled on session type {} at lap {}; starting a new DB session", type,
                 tick.frame.lap_number);
    else
        log_info(
            "[SESSION] Settle window closed with no open DB session (type {}, lap {}); creation is free "
            "again",
            type, tick.frame.lap_number);
    return is_recorded;
}

}
