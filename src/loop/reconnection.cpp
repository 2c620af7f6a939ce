#include "loop/reconnection.h"

#include "base/log.h"

#include <cmath>

namespace loop {
namespace {

std::uint32_t ticks_between_attempts(std::int64_t away_s, bool spectator) {
    constexpr double ticks_per_second = 1000.0 / 33;
    const auto seconds = [&] {
        if (!spectator) return away_s < 301 ? 2 : 5;
        if (away_s < 61) return 5;
        if (away_s < 301) return 10;
        return away_s < 601 ? 20 : 30;
    }();
    return static_cast<std::uint32_t>(std::lround(ticks_per_second * seconds));
}

}

std::optional<Reconnection::Attempt> Reconnection::step(names::GameKind game, bool spectator, Instant now) {
    const std::int64_t away_s =
        std::chrono::duration_cast<std::chrono::seconds>(now - since_.value_or(now)).count();
    if (++wait_ticks_ < ticks_between_attempts(away_s, spectator)) return std::nullopt;
    wait_ticks_ = 0;
    const std::string_view name = names::game(game).display_name;
    const Attempt attempt{failures_ + 1, away_s, failures_ < 5 || failures_ % 10 == 0};
    if (failures_ < 5)
        log_info("Attempting {} connection (spectator={}, elapsed={}s)...", name, spectator, away_s);
    else if (attempt.announced)
        log_info("Waiting for {} (attempt #{}, elapsed={}s)...", name, attempt.number, away_s);
    return attempt;
}

void Reconnection::failed(const Attempt& attempt, const std::string& error) {
    ++failures_;
    if (attempt.announced) log_info("Connection attempt #{} failed: {}", attempt.number, error);
}

void Reconnection::succeeded(const Attempt& attempt, std::string_view game_name) {
    log_info("Successfully connected to {} after {} attempts ({}s)!", game_name, attempt.number,
             attempt.away_s);
    failures_ = 0;
    since_.reset();
}

}
