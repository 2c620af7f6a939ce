/*
 * Keeps the speed limit of a virtual safety car phase and times the cars that break it. start_vsc
 * opens a phase, and check then follows each car that is too fast in speeding_ until it slows
 * down, the ticks break off or stop_vsc ends the phase. Each of these ends goes through close,
 * which alone decides whether it was long enough to be listed and reported.
 */
#include "overlays/virtual_safety_car.h"

#include "base/numbers.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace overlays {
namespace {

// Nobody is at the limit when it is announced, and some only hear of it from their team.
constexpr std::int64_t time_to_slow_down_ms = 10'000;

}

void VirtualSafetyCar::start_vsc(Limits limits, std::int64_t now_ms) {
    const VscStatus usual;
    status_.active = true;
    // A tolerance of 0 km/h is taken as it is, unlike a speed or a time of 0.
    status_.speed_limit_kmh = limits.speed_kmh ? limits.speed_kmh : usual.speed_limit_kmh;
    status_.speed_tolerance_kmh = limits.speed_tolerance_kmh;
    status_.time_tolerance_ms = limits.time_tolerance_ms ? limits.time_tolerance_ms : usual.time_tolerance_ms;
    status_.started_at_ms = now_ms;
    speeding_.clear();
    // Only the first phase of a session empties the list; later ones add to it.
    if (std::exchange(is_list_old_, false)) clear_vsc_violations();
}

std::vector<VscViolation> VirtualSafetyCar::stop_vsc(std::int64_t now_ms) {
    status_.active = false;
    return close_all(now_ms);
}

// Zeros are stored as given here, and start_vsc sets all three anew.
void VirtualSafetyCar::set_vsc_limits(Limits limits) {
    if (status_.active) return;
    status_.speed_limit_kmh = limits.speed_kmh;
    status_.speed_tolerance_kmh = limits.speed_tolerance_kmh;
    status_.time_tolerance_ms = limits.time_tolerance_ms;
}

std::vector<VscViolation> VirtualSafetyCar::check(const std::vector<Car>& cars, std::int64_t now_ms) {
    constexpr std::int64_t longest_tick_ms = 1000;  // else the game was gone, and nobody knows what they did
    const std::int64_t out_for_ms = now_ms - status_.started_at_ms;
    // A start that lies in the future, as after the clock was set back, gives no time to slow
    // down; otherwise check would stay silent until the clock had caught up.
    const bool may_still_slow_down = out_for_ms >= 0 && out_for_ms < time_to_slow_down_ms;
    if (!status_.active || may_still_slow_down) return {};
    std::vector<VscViolation> reported;
    // Closed with the time measured up to the last check, so the gap itself counts against nobody.
    if (now_ms - std::exchange(checked_at_ms_, now_ms) > longest_tick_ms) reported = close_all(now_ms);
    for (const Car& car : cars) {
        // Without a usable speed an entry is neither prolonged nor ended.
        if (!car.speed || !std::isfinite(*car.speed)) continue;
        const int over = saturated<std::uint16_t>(*car.speed) - status_.speed_limit_kmh;
        // With a limit of 50 and a tolerance of 5, 55 is still allowed and 56 is stored as 6 over.
        if (over > status_.speed_tolerance_kmh) {
            auto& [since_ms, so_far] =
                speeding_.try_emplace(car.id, Speeding{now_ms, {car.car_number.value_or(""), car.name}})
                    .first->second;
            so_far.speed_over_kmh = std::max(so_far.speed_over_kmh, static_cast<std::uint16_t>(over));
            so_far.time_over_ms = saturated<std::uint32_t>(static_cast<double>(now_ms - since_ms));
        } else if (auto ended = speeding_.extract(car.id)) {
            close(std::move(ended.mapped()), now_ms, reported);
        }
    }
    return reported;
}

std::vector<VscViolation> VirtualSafetyCar::close_all(std::int64_t now_ms) {
    std::vector<VscViolation> reported;
    // The map is emptied first, so a second call reports nothing.
    for (auto& [id, speeding] : std::exchange(speeding_, {})) close(std::move(speeding), now_ms, reported);
    return reported;
}

void VirtualSafetyCar::close(Speeding speeding, std::int64_t now_ms, std::vector<VscViolation>& reported) {
    constexpr std::size_t most_kept = 200;
    // With 1000 ms allowed, exactly 1000 is let go and 1001 is listed.
    if (speeding.so_far.time_over_ms <= status_.time_tolerance_ms) return;
    speeding.so_far.at_ms = now_ms;
    status_.violations.insert(status_.violations.begin(), speeding.so_far);
    if (status_.violations.size() > most_kept) status_.violations.pop_back();
    reported.push_back(std::move(speeding.so_far));
}

}
