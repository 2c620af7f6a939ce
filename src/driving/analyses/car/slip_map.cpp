/*
 * Cuts the lap into pieces of 50 m and keeps the largest rear slip angle of each. When a lap is
 * done, learn compares it with up to eight earlier ones and lists the places that stand out. On
 * the next lap observe picks the one the car is coming to, and judge turns it into a line in the
 * same tick.
 */
#include "driving/analyses/car/slip_map.h"

#include "base/log.h"
#include "base/numbers.h"
#include "driving/sessions/live_context.h"
#include "tracks/corner_position.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {
namespace {

constexpr float piece_m = 50;

}

void SlipMap::observe(const Tick& tick) {
    ahead_.reset();
    if (!is_known_car(tick.frame.car)) return;
    // This must come before laps_.step, which takes over the new track and car and would hide the
    // change.
    if (laps_.is_elsewhere(tick)) {
        if (!last_laps_.empty()) log_info("[SLIP_MAP] cleared ({} laps learned)", last_laps_.size());
        *this = {};
    }
    switch (laps_.step(tick)) {
        // The lap is moved out before this tick's slide is added, so that slide already belongs to
        // the new lap.
        case LapsHere::Event::lap_done: learn(std::exchange(lap_, {})); break;
        case LapsHere::Event::taken_back: lap_.clear(); break;
        case LapsHere::Event::none: break;
    }
    if (tick.frame.speed >= 40) add_slide(tick.frame);
    const auto place = std::ranges::find_if(places_, [&](float p) { return laps_.is_close_before(p, tick); });
    if (place == places_.end()) return;
    ahead_ = *place;
    // A place is taken off the list once reached, so it warns once, even if judge then finds no
    // corner to name.
    places_.erase(place);
}

void SlipMap::judge(const Tick& tick, Lines& lines) const {
    if (!ahead_) return;
    // Looks from the end of the piece, since the slide may have been anywhere within it.
    const auto* corner = tracks::corner_to_name_at(tick.corners->corners, *ahead_ + piece_m);
    if (!corner) return;
    const std::string label = tracks::corner_label(tick.texts, *corner, tick.coaching.corner_naming);
    log_info("[SLIP_MAP] warning before {} ({:.0f} m)", label, *ahead_);
    lines.add(coaching::about_corner({.key = "slipmap.slid_here",
                                      .values = {{"corner", label}},
                                      .expiry_s = 6,
                                      .category = "slip_map",
                                      .due_distance_m = *ahead_},
                                     label));
}

void SlipMap::new_session() {
    laps_.new_session();
    lap_.clear();
}

void SlipMap::add_slide(const telemetry::TelemetryData& frame) {
    const telemetry::Wheels* angles = frame.slip_angle.if_told();
    if (!angles) return;
    const float angle = std::max(std::fabs((*angles)[2]), std::fabs((*angles)[3]));
    const auto piece = saturated<std::uint32_t>(frame.distance / piece_m);
    // Only the last entry is compared, which is enough while the car moves forward: at 360 m all
    // ticks go into piece 7 until 400 m.
    if (lap_.empty() || lap_.back().piece != piece)
        lap_.push_back({piece, angle});
    else
        lap_.back().angle = std::max(lap_.back().angle, angle);
}

// Against the laps before it
void SlipMap::learn(Lap lap) {
    constexpr std::size_t enough = 100, most_laps = 8;
    constexpr float much_more = 1.5F, one_place = 150;  // ..., m
    places_.clear();
    std::vector<float> usual;
    for (const Lap& earlier : last_laps_)
        for (const Slide& slide : earlier) usual.push_back(slide.angle);
    // At 50 m a piece, a lap of 4 km gives about 80, so warnings need more than one earlier lap
    // there.
    if (usual.size() >= enough) {
        // With 160 slides this is index 152, so about 5 % of the usual slides are larger. The new
        // lap is not among them yet, or its own slides would raise the limit.
        const auto high = usual.begin() + static_cast<std::ptrdiff_t>(usual.size() * 95 / 100);
        std::ranges::nth_element(usual, high);
        std::optional<float> last;
        for (const Slide& slide : lap) {
            if (*high <= 0 || slide.angle <= much_more * *high) continue;
            const float place = piece_m * static_cast<float>(slide.piece);
            if (!last || place - *last > one_place + piece_m) places_.push_back(place);
            // Moves on even when no place was added, so a chain of slides is one place, at its
            // start. Slides at 500, 550 and 700 m give one warning; one at 1000 m, 300 m after the
            // last, gives a second.
            last = place;
        }
        if (!places_.empty())
            log_info("[SLIP_MAP] {} spot(s) above {:.3f} rad", places_.size(), much_more * *high);
    }
    last_laps_.push_back(std::move(lap));
    if (last_laps_.size() > most_laps) last_laps_.pop_front();
}

}
