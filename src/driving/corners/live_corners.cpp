#include "driving/corners/live_corners.h"

#include "base/log.h"
#include "database/corners/section_versions.h"
#include "tracks/corner_position.h"

#include <algorithm>
#include <utility>

namespace driving {
namespace {

// What is stored about corners follows them to the numbers of this list.
void carry_history(DrivingState& state, const std::shared_ptr<const CornerList>& list) {
    state.writes.add([list, layout = state.context.layout,
                      game = std::string(names::game(state.context.game).id)](database::Database& db) {
        const auto done = reconcile_corner_names(db, {{list->track}, layout, game, list->corners});
        if (!done) log_info("[CVX-3955] corner name reconcile failed: {}", done.error().text);
    });
}

database::CornerMeasures with_section_data(database::CornerMeasures measures, const CornerList& list) {
    if (list.corners.empty()) return measures;
    measures.section_count =
        std::ranges::max(list.corners, {}, &CornerDefinition::corner_number).corner_number;
    measures.section_hash = database::compute_section_hash(list.corners);
    return measures;
}

void judge_corner(DrivingState& state, Tick& tick, const CornerSampler& corner) {
    if (!corner.is_driven_through())
        return log_info(
            "[CORNER_SCORE] Corner pass invalid: corner={}, has_entered={}, samples={}, entry_speed={:.1f}, "
            "min_speed={:.1f}",
            corner.corner.corner_number, corner.entry_time.has_value(), corner.samples, corner.entry_speed,
            corner.lowest_speed);
    state.corner_pass = state.corner_scores.judge(
        corner, {.track = tick.track.key, .car = tick.frame.car, .tells_tc = tick.tells_tc});
    tick.corner = &*state.corner_pass;
    if (auto score = score_of(*state.corner_pass)) state.parts.records.corner_score.set(std::move(score));
    state.writes.add([row = state.corner_pass->row, lap = state.parts.rows.lap.get(),
                      measures = with_section_data(state.corner_pass->measures, *tick.corners)](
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

// The driver may brake for the next corner before he has left this one, so there can be two at a time.
void sample_corners(DrivingState& state, const Tick& tick) {
    const auto is_the_current = [&](const CornerSampler& sampler) { return is_current(tick, sampler); };
    if (tick.in_corner && std::ranges::none_of(state.in_corners, is_the_current))
        state.in_corners.emplace_back(*tick.in_corner);
    for (CornerSampler& sampler : state.in_corners) {
        const bool is_a_lap_later =
            !is_current(tick, sampler)
            && corner_phase(sampler.corner, tick.frame.distance) == CornerPhase::approach;
        if (!is_a_lap_later) sampler.add(tick.frame);
    }
}

}

void load_corners(DrivingState& state, const Tick& tick) {
    if (!state.corners_wanted) return;
    auto found = state.corner_sources.choose(
        {tick.game, state.context.track_name, state.context.layout, state.context.track.key});
    if (!found) return;
    state.corners_wanted = false;
    install_corners(state, {state.context.track.key, std::move(found->corners), found->learned});
    carry_history(state, state.live_track.corners);
}

void show_corners(DrivingState& state, CornerList list) {
    state.live_track.corners = std::make_shared<const CornerList>(std::move(list));
    state.parts.records.live_track.set(state.live_track);
}

void install_corners(DrivingState& state, CornerList list) {
    show_corners(state, std::move(list));
    state.in_corners.clear();
    state.corner_scores = {};
    state.resets.begin(analyses, BelongsTo::corners);
}

void follow_corners(DrivingState& state, Tick& tick) {
    tick.in_corner = tracks::active_corner_at(tick.corners->corners, tick.frame.distance);
    if (tick.analysis_enabled && !tick.close_battle && !tick.in_pits) sample_corners(state, tick);
    const auto left = std::ranges::find_if(
        state.in_corners, [&](const CornerSampler& sampler) { return has_left(tick, sampler); });
    if (left == state.in_corners.end()) return;
    const CornerSampler corner = std::move(*left);
    state.in_corners.erase(left);
    judge_corner(state, tick, corner);
}

}
