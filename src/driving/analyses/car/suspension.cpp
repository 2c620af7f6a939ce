/*
 * Counts, for each corner number, the frames in which a wheel's suspension is pushed beyond its
 * stop, and turns the share of such frames into a spoken line. observe() fills the corner's record
 * while the car is in it, and judge() later reads that record for the corner in `tick.corner`.
 * Once the line has been heard, its callback replaces the record, so that counting begins anew.
 * Two counters, one for each axle, run alongside and give the figure per lap that publish()
 * writes.
 */
#include "driving/analyses/car/suspension.h"

#include "base/texts.h"
#include "driving/analyses/phrases.h"
#include "driving/coaching_state.h"
#include "driving/driving_snapshot.h"
#include "tracks/corner_position.h"

#include <fmt/core.h>

#include <algorithm>

namespace driving {

using coaching::Priority;

namespace {

// `at_stops`: frames, by wheel; `often`: from how many a wheel counts
std::string wheels_phrase(const Texts& texts, const std::array<int, 4>& at_stops, float often) {
    // The wheel of the pair with fewer frames decides. With {12, 3, 0, 0} and `often` 5 the front
    // is not named, as 3 < 5, and the phrase falls back to wheel 0, the one with the most frames.
    const auto both = [&](std::size_t a, std::size_t b) {
        return static_cast<float>(std::min(at_stops[a], at_stops[b])) >= often;
    };
    const std::string_view key = both(0, 1) && both(2, 3) ? "wheels.all"
                                 : both(0, 1)             ? "wheels.front"
                                 : both(2, 3)             ? "wheels.rear"
                                 : both(0, 2)             ? "wheels.left"
                                 : both(1, 3)             ? "wheels.right"
                                                          : "";
    if (!key.empty()) return texts.translate(key);
    return wheel_phrase_within(
        texts, static_cast<std::size_t>(std::ranges::max_element(at_stops) - at_stops.begin()));
}

}

void Suspension::observe(const Tick& tick) {
    if (!tick.in_corner || !tick.analysis_enabled) return;
    Corner& corner = corners_[tick.in_corner->corner_number];
    ++corner.frames;
    const auto limits = tick.coaching_state.bottoming_limits.get();
    const telemetry::Wheels* full_travel = tick.frame.max_suspension_travel.if_told();
    std::array<bool, 4> is_at_stop{};
    for (std::size_t wheel = 0; wheel < corner.at_stops.size(); ++wheel) {
        // The last bit of the full travel is rubber.
        const float stop = (*limits)[wheel].value_or(full_travel ? 0.9F * (*full_travel)[wheel] : 0);
        // A stop of 0, as when neither a limit nor the full travel is known, leaves the wheel
        // uncounted.
        is_at_stop[wheel] = stop > 0 && tick.frame.suspension_travel[wheel] > stop;
        if (is_at_stop[wheel]) ++corner.at_stops[wheel];
    }
    front_.observe(is_at_stop[0] || is_at_stop[1]);
    rear_.observe(is_at_stop[2] || is_at_stop[3]);
}

void Suspension::lap_done(const Tick&) {
    front_.lap_done();
    rear_.lap_done();
}

void Suspension::judge(const Tick& tick, Lines& lines) {
    constexpr int least_frames = 5;
    constexpr float often = 0.05F;  // share of the frames
    const names::CornerDefinition& definition = tick.corner->corner;
    const auto found = corners_.find(definition.corner_number);
    // With fewer than 5 frames the share says little: one frame of 4 would already be 0.25.
    if (found == corners_.end() || found->second.frames < least_frames || !line_.is_due(tick.now)) return;
    Corner& corner = found->second;
    const int frames = *std::ranges::max_element(corner.at_stops);
    const float share = static_cast<float>(frames) / static_cast<float>(corner.frames);
    // Nearly all the way through the corner: the car is too low, which the next setup file mends, if any.
    const bool is_too_low = share >= 0.7F;
    // start_if_due() stands last because it starts the corner's cooldown, which must not happen
    // for a line that is then held back.
    if (share < often || (is_too_low && names::is_setup_export_game(tick.game))
        || !corner.line.start_if_due(tick.now))
        return;

    // 8 frames of 100 are minor, 12 moderate, 25 severe. A single frame is not severe even at 1 of
    // 5; it gets the moderate wording for one.
    const bool once = frames == 1, is_severe = share >= 0.2F && !once, is_minor = share < 0.1F;
    lines.add(
        {.key = is_too_low  ? "susp.severe_setup"
                : is_severe ? "susp.severe_other"
                : is_minor  ? (once ? "susp.minor_one" : "susp.minor")
                            : (once ? "susp.moderate_other_one" : "susp.moderate_other"),
         .values = {{"corner", tracks::corner_label(tick.texts, definition, tick.coaching.corner_naming)},
                    {"loc",
                     wheels_phrase(tick.texts, corner.at_stops, often * static_cast<float>(corner.frames))},
                    {"count", std::to_string(frames)}},
         .priority = is_severe  ? Priority::high
                     : is_minor ? Priority::low
                                : Priority::medium,
         .expiry_s = is_severe  ? 8.0
                     : is_minor ? 6.0
                                : 7.0},
        [number = definition.corner_number](Suspension& self, const Heard& heard) {
            // Runs when the line is heard, so an unheard one leaves the counts and `line_` as they
            // were.
            self.line_.start(heard.at);
            self.corners_[number] = {.line = {120, heard.at}};
        });
}

void Suspension::publish(const Tick&, DrivingSnapshot& snapshot) const {
    snapshot.figures.bottoming_per_lap = front_.value() + rear_.value();
}

}
