#include "driving/corners/live_corners.h"

#include "base/log.h"
#include "database/corners/section_versions.h"
#include "driving/coaching_state.h"
#include "driving/live_rows.h"
#include "driving/tick/pending_writes.h"
#include "tracks/corner_position.h"

#include <algorithm>
#include <utility>

namespace driving {
namespace {

database::CornerMeasures with_section_data(database::CornerMeasures measures, const CornerList& list) {
    if (list.corners.empty()) return measures;
    measures.section_count =
        std::ranges::max(list.corners, {}, &names::CornerDefinition::corner_number).corner_number;
    measures.section_hash = database::compute_section_hash(list.corners);
    return measures;
}

void judge_corner(DrivenCorners& corners, Tick& tick, const CornerSampler& corner) {
    if (!corner.is_driven_through())
        return log_info(
            "[CORNER_SCORE] Corner pass invalid: corner={}, has_entered={}, samples={}, entry_speed={:.1f}, "
            "min_speed={:.1f}",
            corner.corner.corner_number, corner.entry_time.has_value(), corner.samples, corner.entry_speed,
            corner.lowest_speed);
    corners.last_pass = corners.scores.judge(corner, {.track = tick.track.key,
                                                      .car = tick.frame.car,
                                                      .is_wet = tick.wet,
                                                      .weather_turned = corners.lap_began_wet != tick.wet});
    tick.corner = &*corners.last_pass;
    if (auto score = score_of(*corners.last_pass)) tick.coaching_state.corner_score.set(std::move(score));
    tick.writes.add([row = corners.last_pass->row, lap = tick.rows.lap.get(),
                     measures = with_section_data(corners.last_pass->measures, *tick.corners)](
                        database::Database& db) mutable {
        row.lap_id = lap;
        row.created_at = db.now();
        if (const auto done = insert_corner_performance(db, row, measures); !done)
            log_info("Failed to save corner performance: {}", done.error().text);
    });
}

bool is_current(const Tick& tick, const CornerSampler& sampler) {
    return tick.in_corner && tick.in_corner->corner_number == sampler.corner.corner_number;
}
bool is_turning(const Tick& tick, const CornerSampler& sampler) {
    const CornerPhase phase = corner_phase(sampler.corner, tick.frame.distance);
    return phase == CornerPhase::entry || phase == CornerPhase::apex;
}
bool has_left(const Tick& tick, const CornerSampler& sampler) {
    return !is_current(tick, sampler) && !is_turning(tick, sampler);
}

// The driver may brake for the next corner before leaving this one, so there can be two at a time.
void sample_corners(DrivenCorners& corners, const Tick& tick) {
    const auto is_the_current = [&](const CornerSampler& sampler) { return is_current(tick, sampler); };
    if (tick.in_corner && std::ranges::none_of(corners.under_way, is_the_current))
        corners.under_way.emplace_back(*tick.in_corner);
    for (CornerSampler& sampler : corners.under_way) {
        const bool is_a_lap_later =
            !is_current(tick, sampler)
            && corner_phase(sampler.corner, tick.frame.distance) == CornerPhase::approach;
        if (!is_a_lap_later) sampler.add(tick.frame);
    }
}

}

void carry_corner_history(const Tick& tick, std::optional<std::string> layout) {
    tick.writes.add([list = tick.corners, layout = std::move(layout),
                     game = std::string(names::game(tick.game).id)](database::Database& db) {
        const auto done = reconcile_corner_names(db, {{list->track}, layout, game, list->corners});
        if (!done) log_info("[CVX-3955] corner name reconcile failed: {}", done.error().text);
    });
}

void DrivenCorners::begin_lap(bool is_race) {
    priority = scores.worst_corners(is_race ? 1 : 2, 0.1F);
    lap_began_wet.reset();
}

void follow_corners(DrivenCorners& corners, Tick& tick) {
    tick.corner_scores = &corners.scores;
    if (!corners.lap_began_wet) corners.lap_began_wet = tick.wet;
    tick.in_corner = tracks::active_corner_at(tick.corners->corners, tick.frame.distance);
    // Half a pass would be one with its speed on the way in.
    const bool drives_freely = tick.analysis_enabled && !tick.close_battle && !tick.in_pits
                               && !tick.takes_it_easy && tick.hindrance == Hindrance::none;
    if (!drives_freely) return corners.under_way.clear();
    sample_corners(corners, tick);
    const auto left = std::ranges::find_if(
        corners.under_way, [&](const CornerSampler& sampler) { return has_left(tick, sampler); });
    if (left == corners.under_way.end()) return;
    const CornerSampler corner = std::move(*left);
    corners.under_way.erase(left);
    judge_corner(corners, tick, corner);
}

}
