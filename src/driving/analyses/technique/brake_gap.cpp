#include "driving/analyses/technique/brake_gap.h"

#include "base/log.h"
#include "base/texts.h"
#include "driving/driving_snapshot.h"
#include "tracks/corner_position.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {

namespace {

// A tight corner forgives a longer one, a slippery road a shorter one.
double longest_allowed(const Tick& tick) {
    const double base = tick.race ? 0.25 : 0.2;
    const float bend = tick.curvature.value_or(0.01F);
    const double by_corner = bend > 0.02F ? 1.5 : bend > 0.01F ? 1.2 : bend > 0.005F ? 1.0 : 0.8;
    const float grip = tick.frame.session.track_grip_scales().first;
    return base * by_corner / std::max(grip, 1.0F);
}

}

void BrakeGap::watch(const Tick& tick, Lines& lines) {
    has_watched_ = true;
    tick.technique.watched_for(coaching::LoopAction::brake_into_turn_in);
    if (tick.frame.brake > 0.15F) {
        is_braking_ = true;
        released_.reset();
    } else if (std::exchange(is_braking_, false)) {
        released_ = {tick.now, tick.frame.speed};
    } else if (released_ && tick.now - released_->time > 2) {
        released_.reset();
    } else if (released_ && std::fabs(tick.frame.steer_angle) > 5) {
        judge(tick, *std::exchange(released_, std::nullopt), lines);
    }
}

void BrakeGap::judge(const Tick& tick, const Release& release, Lines& lines) {
    const double gap = tick.now - release.time, allowed = longest_allowed(tick);
    if (gap <= allowed) return;
    ++faults;
    const char* key = gap > 1.8 * allowed   ? "trail.dead_zone_severe"
                      : gap > 1.4 * allowed ? "trail.dead_zone_moderate"
                                            : "trail.dead_zone_mild";
    tick.technique.add_fault(key, {"dead_zone", "s", gap});

    const auto corner = tick.technique.now().corner;
    const float metres = static_cast<float>(gap) * release.speed / 3.6F;
    metres_.add(metres);
    if (corner && (!longest_ || metres >= longest_->metres)) longest_ = {metres, *corner};
    if (!line_.is_to_be_told(tick)) return;
    lines.add({.key = key,
               .expiry_s = 8,
               .category = "level2_trail_braking_dead_zone",
               .corner_number = corner,
               .reason = tick.texts.translate("reason.trail.dead_zone")});
}

void BrakeGap::lap_done(const Tick& tick, Lines& lines) {
    const auto longest = std::exchange(longest_, std::nullopt);
    const std::uint32_t count = line_.lap_done();
    if (count < 2) return;
    const auto& corners = tick.corners->corners;
    const auto corner = std::ranges::find_if(corners, [&](const names::CornerDefinition& known) {
        return longest && known.corner_number == longest->corner;
    });
    if (corner == corners.end())
        return log_info("[TRAIL_BRAKE_DEBUG] Lap summary skipped: {} dead zones, none in a known corner",
                        count);
    lines.add({.key = "trail.lap_summary_dead_zones",
               .values = {{"count", std::to_string(count)},
                          {"worst", tracks::corner_label(tick.texts, *corner, tick.coaching.corner_naming)}},
               .expiry_s = 10,
               .category = "level2_trail_braking_summary"});
}

void BrakeGap::publish(const Tick&, DrivingSnapshot& snapshot) const {
    if (has_watched_) snapshot.figures.dead_zone_m = metres_.value().value_or(0);
}

}
