#include "driving/analyses/car/traction_control.h"

#include "driving/corners/corner_scores.h"
#include "driving/driving_snapshot.h"
#include "names/acc_car_models.h"
#include "names/car_keys.h"
#include "tracks/corner_position.h"

#include <utility>

namespace driving {

using coaching::CoachingMessage;
using coaching::LoopAction;
using coaching::Priority;

namespace {

CoachingMessage line(const Tick& tick, const char* key, Priority priority) {
    const std::string corner =
        tracks::corner_label(tick.texts, tick.corner->corner, tick.coaching.corner_naming);
    return coaching::about_corner({.key = key,
                                   .values = {{"c", corner}},
                                   .priority = priority,
                                   .expiry_s = 8,
                                   .category = "level4_electronics"},
                                  corner);
}

// None for a car that has no baseline setup here and that the table does not hold
std::optional<std::int32_t> level_made_for(const Tick& tick) {
    const std::string& car = tick.frame.car;
    if (tick.baseline_tc)
        if (const auto level = tick.baseline_tc(tick.game, car, tick.frame.track)) return level;
    const names::AccCarModel* model = names::canonical_content_lookup(names::canonical_content_key(car));
    return model ? std::optional(static_cast<std::int32_t>(model->base_tc_level)) : std::nullopt;
}

}

void TractionControl::judge(const Tick& tick, Lines& lines) {
    const auto at_work = tick.corner->row.tc_activation_pct;
    if (!at_work) return;
    const Skill skill = this->skill(tick);
    quiet_corners_ = *at_work < 5 ? quiet_corners_ + 1 : 0;
    if (tick.wet) return;
    if (*at_work > 25)
        tell_high(tick, skill, lines);
    else if (quiet_corners_ >= tick.corners->corners.size())
        tell_low(tick, lines);
}

TractionControl::Skill TractionControl::skill(const Tick& tick) {
    const std::uint32_t count = tick.technique.count(LoopAction::throttle_progressive)
                                + tick.technique.count(LoopAction::part_throttle_till_straight)
                                + tick.technique.count(LoopAction::throttle_one_press);
    faults_.push_back({tick.now, count});
    while (tick.now - faults_.front().time > 60) faults_.pop_front();
    const std::uint32_t lately = count - faults_.front().count;
    return lately < 3 ? Skill::advanced : lately < 8 ? Skill::intermediate : Skill::beginner;
}

void TractionControl::tell_high(const Tick& tick, Skill skill, Lines& lines) {
    constexpr std::int32_t used_to_it = 10;  // laps: from here on the setting is no excuse
    Cooldown& corner =
        corner_lines_.try_emplace(tick.corner->corner.corner_number, Cooldown{300}).first->second;
    if (!corner.start_if_due(tick.now)) return;
    if (skill == Skill::advanced)
        lines.add(line(tick, "electronics.tc_good_refine", Priority::low));
    else if (skill == Skill::beginner && tick.frame.lap_number < used_to_it)
        lines.add(line(tick, "electronics.tc_beginner_raise", Priority::medium));
    else
        lines.add(line(tick, "electronics.tc_high_technique", Priority::medium));
}

void TractionControl::tell_low(const Tick& tick, Lines& lines) {
    const std::int32_t* level = tick.frame.tc_level.if_told();
    if (!level || *level < 2 || !low_line_.start_if_due(tick.now)) return;
    const bool is_far_up = *level > level_made_for(tick).value_or(*level) + 2;
    CoachingMessage less =
        line(tick, is_far_up ? "electronics.tc_low_lower_2" : "electronics.tc_low_lower_1", Priority::low);
    less.values.push_back({"n", std::to_string(*level)});
    lines.add(std::move(less));
}

void TractionControl::observe(const Tick& tick) {
    tc_.observe(tick.frame.tc_works().is(true));
    abs_.observe(tick.frame.abs_works().is(true));
}

void TractionControl::lap_done(const Tick&) {
    tc_.lap_done();
    abs_.lap_done();
}

void TractionControl::publish(const Tick& tick, DrivingSnapshot& snapshot) const {
    if (tick.frame.tc_works().is_told()) snapshot.figures.tc_per_lap = tc_.value();
    if (tick.frame.abs_works().is_told()) snapshot.figures.abs_per_lap = abs_.value();
}

}
