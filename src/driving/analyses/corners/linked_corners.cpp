#include "driving/analyses/corners/linked_corners.h"

#include "base/log.h"
#include "base/texts.h"
#include "driving/corners/corner_scores.h"

#include <algorithm>
#include <cmath>

namespace driving {

using coaching::Priority;
using names::CornerDefinition;
using Advice = LinkedCorners::Advice;
using Spacing = CornerLink::Spacing;

namespace {

std::string without_article(std::string_view name) {
    if (name.starts_with("The ") || name.starts_with("the ")) name.remove_prefix(4);
    return std::string(name);
}

const CornerDefinition* approached_corner(const Tick& tick) {
    constexpr float reach = 800;  // m
    const float here = tick.frame.distance, length = tick.track.length_m;
    const auto& corners = tick.corners->corners;
    const auto found = std::ranges::find_if(corners, [&](const CornerDefinition& corner) {
        const auto entry = static_cast<float>(corner.distance_entry);
        return here < entry ? entry - here <= reach
                            : length > 0 && here < length && entry + length - here <= reach;
    });
    return found != corners.end() ? &*found : nullptr;
}

const char* approach_key(const CornerLink& link, std::uint8_t corner) {
    if (corner != link.first.corner_number) return "linking.approach_second";
    if (link.spacing == Spacing::chicane) return "linking.approach_chicane";
    if (link.spacing == Spacing::moderate) return "linking.approach_moderate";
    return link.changes_direction ? "linking.approach_scurve" : "linking.approach_tight";
}

std::optional<Advice> beside_best(const LinkedCorners::Pass& pass, const LinkedCorners::Pass& best) {
    const float first = pass.first_s - best.first_s, second = pass.second_s - best.second_s;
    if (second < -0.1F && first > 0.15F) return -second > first ? Advice::none : Advice::push_first;
    if (second > 0.2F && first < -0.1F) return Advice::sacrifice_first;
    if (pass.exit_speed > 0 && best.exit_speed > 0
        && std::fabs(pass.entry_speed / pass.exit_speed - best.entry_speed / best.exit_speed) > 0.1F)
        return Advice::smooth_transition;
    return std::nullopt;
}

Advice by_shape(const CornerLink& link, const LinkedCorners::Pass& pass) {
    if (link.spacing == Spacing::tight && !link.changes_direction) return Advice::push_first;
    const bool rushed = pass.exit_speed > link.first.typical_apex_speed + 5;
    return link.spacing == Spacing::chicane && rushed ? Advice::sacrifice_first : Advice::none;
}

const char* advice_key(const CornerLink& link, Advice advice) {
    if (advice == Advice::push_first) return "linking.push_first";
    if (advice == Advice::sacrifice_first)
        return link.spacing == Spacing::chicane ? "linking.sacrifice_chicane" : "linking.sacrifice_other";
    return link.changes_direction ? "linking.transition_scurve" : "linking.transition_flow";
}

}

void LinkedCorners::observe(const Tick& tick) {
    const auto before = std::exchange(corners_, tick.corners);
    if (before == corners_) return;
    if (std::exchange(car_, tick.frame.car) != car_ || !before || before->track != corners_->track)
        best_.clear();
    const std::size_t known = std::exchange(links_, corner_links(corners_->corners)).size();
    if (links_.size() != known)
        log_info("CornerLinkingAnalyzer: Found {} linked complexes on {}", links_.size(), corners_->track);
}

void LinkedCorners::new_session() {
    first_.reset();
    told_.clear();
    approached_.reset();
    approaches_.clear();
}

void LinkedCorners::judge(const Tick& tick, Lines& lines) {
    if (tick.corner) judge_pass(tick, lines);
    announce(tick, lines);
}

void LinkedCorners::announce(const Tick& tick, Lines& lines) {
    constexpr int most = 2;
    const CornerDefinition* corner = approached_corner(tick);
    if (!corner) return;
    const std::uint8_t number = corner->corner_number;
    if (std::exchange(approached_, number) == number || approaches_[number] >= most) return;
    ++approaches_[number];
    const auto link = std::ranges::find_if(links_, [&](const CornerLink& pair) {
        return pair.first.corner_number == number || pair.second.corner_number == number;
    });
    if (link == links_.end()) return;
    lines.add(coaching::about_corner(
        {.key = approach_key(*link, number),
         .values = {{"first", link->first.corner_name}, {"second", link->second.corner_name}},
         .priority = Priority::low,
         .expiry_s = 3,
         .category = "level3_corner_linking",
         .reason = tick.texts.translate("linking.approach_reason"),
         .offer_distance_m = corner->distance_entry},
        fmt::format("T{}", number)));
}

void LinkedCorners::judge_pass(const Tick& tick, Lines& lines) {
    const database::CornerPerformance& row = tick.corner->row;
    const auto first = std::exchange(
        first_, First{row.corner_number, row.time_in_corner, row.exit_speed, tick.corner->lap_valid});
    const auto link = std::ranges::find_if(links_, [&](const CornerLink& pair) {
        return first && pair.first.corner_number == first->corner
               && pair.second.corner_number == row.corner_number;
    });
    if (link == links_.end()) return;
    const Pass pass{first->seconds, row.time_in_corner, first->exit_speed, row.entry_speed};
    if (!(pass.seconds() > 0.5F && pass.seconds() <= 30)) return;

    const std::pair place(link->first.distance_entry, link->second.distance_exit);
    const auto best = best_.find(place);
    const bool has_best = best != best_.end();
    const auto lost = has_best ? std::optional(pass.seconds() - best->second.seconds()) : std::nullopt;
    const Advice advice =
        (has_best ? beside_best(pass, best->second) : std::nullopt).value_or(by_shape(*link, pass));
    if (first->is_clean && (!lost || *lost < 0)) best_[place] = pass;
    tell(*link, advice, lost, tick, lines);
}

void LinkedCorners::tell(const CornerLink& link, Advice advice, std::optional<float> lost, const Tick& tick,
                         Lines& lines) {
    const std::uint8_t first = link.first.corner_number, second = link.second.corner_number;
    Told& told = told_[first];
    if (!told.line.is_due(tick.now)) return;
    const bool is_repeat = std::exchange(told.advice, advice) == advice;
    if (advice == Advice::none) return;
    if (is_repeat)
        return log_info("[LINKING] Suppressed repeat advice for {}_{} (same recommendation given 1 times)",
                        first, second);
    told.line.start(tick.now);
    std::string reason = tick.texts.translate("linking.reason");
    if (lost > 0 && *lost <= 5)
        reason += ' ' + tick.texts.translate("linking.time_note", {{"time", fmt::format("{:.2f}", *lost)}});
    lines.add(coaching::about_corner(
        {.key = advice_key(link, advice),
         .values = {{"first", without_article(link.first.corner_name)},
                    {"second", without_article(link.second.corner_name)},
                    {"time", ""}},
         .priority = advice == Advice::sacrifice_first ? Priority::high : Priority::medium,
         .expiry_s = 4,
         .category = "corner_complex",
         .reason = std::move(reason)},
        fmt::format("T{}-T{}", first, second)));
}

}
