#include "driving/analyses/corners/line_and_apex.h"

#include "base/log.h"
#include "base/texts.h"
#include "driving/analyses/corners/line_offset.h"
#include "driving/corners/corner_scores.h"
#include "tracks/corner_position.h"

#include <algorithm>
#include <cmath>

namespace driving {
namespace {

constexpr int enough = 5;  // frames

bool is_around_apex(const names::CornerDefinition& corner, float distance) {
    return 2 * distance >= static_cast<float>(corner.distance_entry + corner.distance_apex)
           && 2 * distance <= static_cast<float>(corner.distance_apex + corner.distance_exit);
}

}

void LineAndApex::Offsets::add(float offset) {
    sum += offset;
    sizes += std::fabs(offset);
    ++count;
}

bool LineAndApex::Offsets::keep_to_one_side() const { return count >= enough && std::fabs(sum) >= sizes / 2; }

void LineAndApex::observe(const Tick& tick) {
    const telemetry::TelemetryData& frame = tick.frame;
    for (const names::CornerDefinition& corner : tick.corners->corners) {
        const CornerPhase phase = corner_phase(corner, frame.distance);
        if (phase != CornerPhase::entry && phase != CornerPhase::apex) continue;
        Pass& pass = passes_[corner.corner_number];
        if (std::fabs(tick.now - pass.seen_at) > 1) pass = {};
        pass.seen_at = tick.now;
        if (const auto vibration = frame.kerb_vibration_opt();
            vibration && is_around_apex(corner, frame.distance)) {
            ++pass.kerb_frames;
            pass.on_kerb += *vibration > 0.02F;
        }
        const auto offset = tick.racing_line_offset;
        if (!offset) continue;
        pass.all.add(*offset);
        const auto inside = inside_of_line(tick);
        inside ? pass.inside.add(*inside) : pass.on_straight.add(*offset);
        if (inside && std::isfinite(frame.steer_angle))
            pass.right_is_positive += *inside * *offset * frame.steer_angle;
    }
}

std::string_view LineAndApex::Pass::off_line_key() const {
    if (on_straight.keep_to_one_side() && right_is_positive != 0)
        return on_straight.sum * right_is_positive > 0 ? "line_apex.off_line_right"
                                                       : "line_apex.off_line_left";
    if (inside.keep_to_one_side())
        return inside.sum > 0 ? "line_apex.off_line_tighter" : "line_apex.off_line_wider";
    return "line_apex.off_line";
}

std::string_view LineAndApex::Pass::kerb_note(const names::CornerDefinition& corner, const Tick& tick) const {
    const auto& kerbs = tick.references.trace->kerbs();
    if (!kerbs || kerb_frames < enough) return {};
    const bool best_took_it =
        std::ranges::any_of(*kerbs, [&](float at) { return is_around_apex(corner, at); });
    if (best_took_it == (on_kerb >= 3)) return {};
    return best_took_it ? "line_apex.curb_more" : "line_apex.curb_less";
}

void LineAndApex::judge(const Tick& tick, Lines& lines) const {
    constexpr float slow_kmh = 3, off_m = 1.1F;
    const names::CornerDefinition& corner = tick.corner->corner;
    const auto found = passes_.find(corner.corner_number);
    if (!tick.references.trace || found == passes_.end()) return;
    const Pass& pass = found->second;
    const auto best = tick.references.trace->slowest_between(static_cast<float>(corner.distance_entry),
                                                             static_cast<float>(corner.distance_exit));
    const float deficit = best ? best->speed - tick.corner->row.apex_speed : 0;
    const float offset = pass.all.count >= enough ? pass.all.sizes / static_cast<float>(pass.all.count) : 0;
    const bool is_slow = deficit >= slow_kmh && offset / off_m <= deficit / slow_kmh;
    const char* topic = is_slow ? "level3_apex_hit" : "level3_racing_line";
    if ((!is_slow && offset < off_m) || !tick.allows(3, topic)) return;

    coaching::CoachingMessage line{
        .key = std::string(is_slow ? "line_apex.apex_slow" : pass.off_line_key()),
        .values = {is_slow ? NamedValue{"kmh", fmt::format("{:.0f}", deficit)}
                           : NamedValue{"m", fmt::format("{:.1f}", offset)},
                   {"name", tracks::corner_label(tick.texts, corner, tick.coaching.corner_naming)}},
        .expiry_s = 8,
        .category = topic};
    if (const std::string_view note = pass.kerb_note(corner, tick); !note.empty())
        line.suffix = tick.texts.translate(note);
    log_info("[LINE_APEX] T{}: {} ({:.1f} km/h down, {:.1f} m off the line)", corner.corner_number, line.key,
             deficit, offset);
    lines.add(coaching::about_corner(std::move(line), fmt::format("T{}", corner.corner_number)));
}

}
