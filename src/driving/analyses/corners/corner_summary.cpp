#include "driving/analyses/corners/corner_summary.h"

#include "base/log.h"
#include "base/texts.h"
#include "driving/analyses/corners/corner_exit.h"
#include "driving/analyses/phrases.h"
#include "driving/tick/analyses.h"
#include "tracks/corner_position.h"

#include <algorithm>
#include <utility>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;

namespace {

std::string label_of(const CornerPass& pass, const Tick& tick) {
    return tracks::corner_label(tick.texts, pass.corner, tick.coaching.corner_naming);
}

std::optional<CoachingMessage> exit_line(const CornerPass& pass, const SlowExit& exit, const Tick& tick) {
    const std::uint8_t number = pass.corner.corner_number;
    const names::CornerType type = pass.corner.corner_type;
    const char* key = exit.grade == 2 ? "postcorner.exit_timid_throttle" : "postcorner.exit_late_throttle";
    log_info("[POST_CORNER] Consolidated T{}: {} (phase: Exit)", number, key);
    return CoachingMessage{
        .key = key,
        .values = {{"c", label_of(pass, tick)}, {"s", speed_gap_phrase(tick.texts, exit.lost_kmh)}},
        .priority = exit.grade == 1 ? Priority::medium : Priority::high,
        .expiry_s = 8,
        .category = "corner_exit",
        .reason = tick.texts.translate(type == names::CornerType::medium
                                           ? "reason.exit.carries_onto_straight"
                                           : fmt::format("exitadv.{}_slow", name_of(type)))};
}

// No praise for a pass that is better than a bad one, and still far off the driver's best.
std::string_view comparison_key(const CornerPass& pass) {
    if (!pass.last_lap) return {};
    const float longer = pass.row.time_in_corner - pass.last_lap->time_in_corner;
    const float faster = pass.row.exit_speed - pass.last_lap->exit_speed;
    const bool is_good = pass.row.time_loss_vs_pb <= 0.2F;
    if (longer < -0.1F)
        return !is_good ? "" : longer < -0.3F ? "postcorner.much_better" : "postcorner.better";
    if (faster > 3) return is_good ? "postcorner.good_exit" : "";
    if (faster < -3) return "postcorner.slow_exit";
    return longer > 0.2F ? "postcorner.lost_time" : "";
}

std::optional<CoachingMessage> comparison_line(const CornerPass& pass, const Tick& tick) {
    const std::string_view key = comparison_key(pass);
    if (key.empty()) return std::nullopt;
    const std::string label = label_of(pass, tick);
    log_info("[POST_CORNER] {} ({})", key, label);
    return CoachingMessage{.key = std::string(key),
                           .values = {{"c", label}},
                           .priority = Priority::low,
                           .expiry_s = 3,
                           .category = "post_corner_summary"};
}

}

void CornerSummary::begin_lap(const Tick& tick) {
    lap_ = tick.frame.lap_number;
    lines_left_ = tick.race ? 1 : 2;
    untold_.clear();
    if (tick.corner_scores) worst_ = tick.corner_scores->worst_corners(lines_left_, 0.01F);
}

void CornerSummary::judge(const Tick& tick, Lines& lines, Analyses& all) {
    if (!std::exchange(has_missed_corners_, tick.corners->corners.empty()) && has_missed_corners_)
        log_info(
            "[COACHING] Post-corner summary: no corners defined for this track, skipping until corners are "
            "detected");
    if (tick.frame.lap_number != lap_) begin_lap(tick);
    if (tick.corner && (worst_.empty() || std::ranges::count(worst_, tick.corner->corner.corner_number) > 0))
        untold_.push_back(*tick.corner);

    std::erase_if(untold_, [&](const CornerPass& pass) {
        const std::uint8_t number = pass.corner.corner_number;
        const float behind = tick.frame.distance - static_cast<float>(pass.corner.distance_exit);
        if (behind < 150) return false;
        Cooldown& rest = lines_.try_emplace(number, Cooldown{60}).first->second;
        if (behind > 200 || lines_left_ == 0 || !rest.is_due(tick.now)) return true;
        const auto exit = tick.wet ? std::nullopt : all.get<CornerExit>().slow_exit(pass);
        if (auto line = exit ? exit_line(pass, *exit, tick) : comparison_line(pass, tick)) {
            lines.add(coaching::about_corner(std::move(*line), fmt::format("T{}", number)));
            rest.start(tick.now);
            --lines_left_;
        }
        return true;
    });
}

}
