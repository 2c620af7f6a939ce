/*
 * Compares the most worn pad and the most worn disc with a table of limits and adds a line for the
 * first limit reached, unless that same notice was given within its own pause. For the pads it
 * first projects from two samples whether they last until the session ends. While they do, judge
 * withholds the low-pad notice, but still gives the critical one.
 */
#include "driving/analyses/car/brake_wear.h"

#include "base/log.h"
#include "driving/analyses/phrases.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/race_moment.h"

#include <fmt/core.h>

#include <algorithm>
#include <string_view>

namespace driving {

using coaching::Priority;
using telemetry::Wheels;

struct BrakeWear::Notice {
    float at;  // % that are left
    std::string_view key, category;
    Priority priority;
    double pause;  // s
    std::string_view logged_as;
};

namespace {

constexpr float low = 25;

// The limits must rise from entry to entry: tell takes the first one that fits, and judge reads
// the critical limit from entry 0. An entry's position is also its slot in Said, which has room
// for three.
constexpr std::array pad_notices{
    BrakeWear::Notice{10, "brakewear.pad_critical", "brake_wear_critical", Priority::critical, 120,
                      "Critical pad"},
    BrakeWear::Notice{low, "brakewear.pad_low", "brake_wear_warning", Priority::high, 180, "Low pad"},
    BrakeWear::Notice{50, "brakewear.pad_half", "brake_wear_info", Priority::low, 300, "Half-life pad"}};
constexpr std::array disc_notices{
    BrakeWear::Notice{10, "brakewear.disc_critical", "brake_wear_critical", Priority::critical, 120,
                      "Critical disc"},
    BrakeWear::Notice{low, "brakewear.disc_low", "brake_wear_warning", Priority::medium, 180, "Low disc"}};

}

void BrakeWear::judge(const Tick& tick, Lines& lines) {
    if (tick.frame.speed < 60 || is_last_lap(tick)) return;  // too late for a stop
    if (const Wheels* pads = tick.frame.pads_left.if_told()) {
        const float worst = std::ranges::min(*pads);
        project(tick, worst);
        // At 20 % with a good projection nothing is said. At 10 % or less the critical notice is
        // given whatever the projection says, and above 25 % the half-life notice is not held
        // back.
        const bool is_enough = pads_last_ && worst > pad_notices[0].at && worst <= low;
        if (!is_enough)
            tell(tick, *pads, pad_notices, pads_said_, lines);
        else if (!was_enough_)
            log_info("[BRAKE_WEAR] Low pad ({:.0f}%) pit advice suppressed: pads project to last the session",
                     worst);
        was_enough_ = is_enough;
    }
    if (const Wheels* discs = tick.frame.discs_left.if_told())
        tell(tick, *discs, disc_notices, discs_said_, lines);
}

void BrakeWear::project(const Tick& tick, float pads) {
    constexpr double apart = 30, reserve = 1.15;  // s, ...
    constexpr float nothing = 0.05F;              // %
    // A session without a told remaining time counts as having 0 s left, so the pads are then not
    // taken to last and the advice is given.
    const double remaining = tick.frame.session.time_remaining_ms.value_or(0) / 1000;
    if (!(remaining > 0)) {
        pads_last_ = false;
    } else if (!sample_) {
        // The first sample is only a starting point: pads_last_ keeps its value until a tick at
        // least 30 s later.
        sample_ = {tick.now, pads};
    } else if (const double elapsed = tick.now - sample_->time; elapsed >= apart) {
        const float worn = sample_->pads - pads;
        // From 40 % to 39 % in 60 s leaves 39 / 1 * 60 = 2340 s, enough for up to about 2034 s of
        // session with the reserve. Testing for almost no wear first avoids a division by zero,
        // and also covers pads that have gained since the sample.
        pads_last_ = worn <= nothing || pads / worn * elapsed >= reserve * remaining;
        sample_ = {tick.now, pads};
    }
}

void BrakeWear::tell(const Tick& tick, const Wheels& left, std::span<const Notice> notices, Said& said,
                     Lines& lines) {
    const auto worst = std::ranges::min_element(left);
    const auto notice = std::ranges::find_if(notices, [&](const Notice& n) { return *worst <= n.at; });
    if (notice == notices.end()) return;
    auto& last = said[static_cast<std::size_t>(notice - notices.begin())];
    // The pause is counted for each notice apart, so a low notice given a moment ago does not
    // delay the critical one.
    if (!Cooldown{notice->pause, last}.is_due(tick.now)) return;
    last = tick.now;
    const std::string wheel = wheel_phrase_within(tick.texts, static_cast<std::size_t>(worst - left.begin()));
    log_info("[BRAKE_WEAR] {} warning: {}{:.0f}%", notice->logged_as,
             notice->priority == Priority::critical ? wheel + " at " : "", *worst);
    lines.add({.key = std::string(notice->key),
               .values = {{"wheel", wheel}, {"pct", fmt::format("{:.0f}", *worst)}},
               .priority = notice->priority,
               .category = std::string(notice->category)});
}

}
