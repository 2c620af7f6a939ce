/*
 * Records each drive through a corner and decides at its exit whether the apex was hit. Crossing
 * the entry opens a pass, each tick adds a sample to it, and crossing the exit hands it to finish,
 * which picks the judgement by speed, by kerb or none. Verdicts gather in lap_ until lap_done
 * turns them into one summary line and clears them, while the totals in corners_ live on across
 * laps. judge therefore has to see the ticks without gaps, and lap_done has to follow the lap's
 * last verdict.
 */
#include "driving/analyses/corners/apex_hits.h"

#include "base/log.h"
#include "base/texts.h"
#include "coaching/trigger.h"
#include "driving/analyses/corners/line_offset.h"
#include "driving/analyses/corners/reference_apex.h"
#include "driving/analyses/kerbs/kerbs.h"
#include "driving/reference/references.h"
#include "driving/tick/analyses.h"
#include "tracks/corner_position.h"

#include <fmt/ranges.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

namespace driving {

using coaching::Priority;

namespace {

constexpr float hit_m = 10, hardly_kmh = 0.5F;

// Odd wheel indexes are on the right, which is the inside while g_lat is negative. Below 0.3 the
// car hardly turns and no wheel counts as inside.
bool is_inside(std::size_t wheel, float g_lat) {
    const bool is_right = wheel % 2 == 1;
    return std::isfinite(g_lat) && std::fabs(g_lat) >= 0.3F && is_right == (g_lat < 0);
}

std::string beside_line(std::optional<float> inside) {
    if (!inside || std::fabs(*inside) < 0.5F) return {};
    return fmt::format(", {:.1f}m {} of ideal", std::fabs(*inside), *inside < 0 ? "wide" : "tight");
}

}

void ApexHits::judge(const Tick& tick, Analyses& all) {
    const float here = tick.frame.distance;
    const auto before = std::exchange(before_, Place{tick.now, here});
    // A missing first tick, a pause of over a second or a jump of over 50 m, forwards or back,
    // would leave holes in a pass, and the slowest point might lie in one.
    if (!before || tick.now - before->at > 1 || std::fabs(here - before->distance) > 50) {
        for (const Pass& pass : std::exchange(under_way_, {}))
            log_info("[APEX_HIT] Discarded pass for T{}: a part of it was not seen",
                     pass.corner.corner_number);
        return;
    }
    for (const names::CornerDefinition& corner : tick.corners->corners)
        if (const auto entry = static_cast<float>(corner.distance_entry);
            before->distance < entry && entry <= here) {
            // Crossing the same entry again replaces the unfinished pass, so a corner has one pass
            // at most under way.
            std::erase_if(under_way_,
                          [&](const Pass& old) { return old.corner.corner_number == corner.corner_number; });
            under_way_.push_back({corner});
        }
    // finish runs inside the predicate, just before the pass is erased. The tick that reaches the
    // exit adds no sample.
    std::erase_if(under_way_, [&](Pass& pass) {
        const bool is_over = here >= static_cast<float>(pass.corner.distance_exit);
        is_over ? finish(pass, tick) : add_sample(pass, tick, all);
        return is_over;
    });
}

void ApexHits::add_sample(Pass& pass, const Tick& tick, Analyses& all) {
    constexpr std::size_t most = 2000;  // a car may stand in a corner
    // Only the samples stop at the limit; the flags below are still kept up to date.
    if (pass.samples.size() < most)
        pass.samples.push_back({tick.now, tick.frame.distance, tick.frame.speed, inside_of_line(tick)});
    pass.was_held_up |= tick.is_behind_slower_car();
    const Kerbs& kerbs = all.get<Kerbs>();
    // A single tick without kerb watching spoils the pass for the kerb verdict, as a touch could
    // have been missed then.
    pass.knows_kerbs &= kerbs.is_watching(tick);
    if (const auto wheel = kerbs.wheel_on_kerb(); pass.knows_kerbs && wheel)
        pass.touched_kerb |= is_inside(*wheel, tick.frame.g_lat);
}

// Where the speed hardly changes for a while, the car is at its slowest all the way.
const ApexHits::Sample& ApexHits::slowest_near(float distance, const std::vector<Sample>& samples,
                                               float lowest) {
    // Samples clearly faster than the lowest speed get the greatest possible distance and so
    // cannot win. With a lowest speed of 80.0 at 430 m, 80.3 at 410 m and a reference at 405 m,
    // the sample at 410 is taken: 5 m off instead of 25.
    const auto away = [&](const Sample& sample) {
        return sample.speed <= lowest + hardly_kmh ? std::fabs(sample.distance - distance)
                                                   : std::numeric_limits<float>::max();
    };
    return *std::ranges::min_element(samples, {}, away);
}

void ApexHits::finish(const Pass& pass, const Tick& tick) {
    // Behind a slower car the speed says little about the driver's own line.
    if (pass.samples.size() < 5 || pass.was_held_up) return;
    const auto& best_lap = tick.references.trace;
    const auto reference = best_lap ? reference_apex(*best_lap, pass.corner) : std::nullopt;
    const bool by_kerb = reference && !reference->is_clear;
    const auto apex = std::ranges::min_element(pass.samples, {}, &Sample::speed);
    const auto is_faster = [&](const Sample& sample) { return sample.speed > apex->speed + hardly_kmh; };
    // A true minimum has clearly faster samples on both sides. If one side has none, the car may
    // have been slower still outside the window, and its position proves nothing.
    const bool is_at_edge = std::none_of(pass.samples.begin(), apex, is_faster)
                            || std::none_of(apex, pass.samples.end(), is_faster);
    if (is_at_edge)
        log_info("[APEX_HIT] T{}: slowest point at {:.0f} m is the corner window's edge, {}",
                 pass.corner.corner_number, apex->distance,
                 by_kerb ? "speed verdict skipped, pass offered to the kerb verdict" : "pass not scored");
    // Set before any verdict, so that a corner named in the summary has its label.
    corners_[pass.corner.corner_number].label =
        tracks::corner_label(tick.texts, pass.corner, tick.coaching.corner_naming);
    // Comes before the edge check, because the kerb verdict does not depend on where the slowest
    // point lies.
    if (by_kerb) return judge_by_kerb(pass);
    if (!reference || is_at_edge) return;
    const float at = reference.value().distance;
    const Sample& slowest = slowest_near(at, pass.samples, apex->speed);
    // Positive when the driver was slowest further along than on the best lap, which is late.
    judge_by_speed(pass, slowest, slowest.distance - at);
}

void ApexHits::judge_by_speed(const Pass& pass, const Sample& apex, float later) {
    const std::uint8_t number = pass.corner.corner_number;
    const float off = std::fabs(later);
    const bool is_hit = off <= hit_m;
    count({number, is_hit, false, pass.touched_kerb});
    if (is_hit) return;
    log_info("[APEX_HIT] T{}: apex {:.0f} m {}{}", number, off, later < 0 ? "early" : "late",
             beside_line(apex.inside));
}

void ApexHits::judge_by_kerb(const Pass& pass) {
    if (!pass.knows_kerbs) return;
    const std::uint8_t number = pass.corner.corner_number;
    Corner& corner = corners_[number];
    ++corner.kerb_passes;
    corner.kerb_touches += pass.touched_kerb;
    // The corner needs three passes with at least half of them touching. One touch in three is too
    // few, as 3 > 2; two in three will do, as 3 <= 4. Passes before that are not scored
    // afterwards, and a share that falls below half stops the scoring again.
    if (corner.kerb_passes < 3 || corner.kerb_passes > 2 * corner.kerb_touches) return;
    // The flag only keeps the log line from repeating; the check above is made anew on each pass.
    if (!std::exchange(corner.is_known_as_kerbed, true))
        log_info("[APEX_HIT] T{} {} learned as kerbed: {}/{} passes touched an inside kerb", number,
                 pass.corner.corner_name, corner.kerb_touches, corner.kerb_passes);
    count({number, pass.touched_kerb, true, pass.touched_kerb});
}

void ApexHits::count(const Verdict& verdict) {
    ++corners_[verdict.corner].passes;
    corners_[verdict.corner].hits += verdict.is_hit;
    lap_.push_back(verdict);
}

// One miss is no habit.
const ApexHits::Corner* ApexHits::worst_of_lap() const {
    const Corner* worst = nullptr;
    for (const Verdict& verdict : lap_) {
        const Corner& corner = corners_.at(verdict.corner);
        // Demands two misses over all laps so far: 4 hits in 5 passes is passed over, 3 in 5 is
        // not. The corner must also have been missed in this lap. Equal rates keep the one met
        // first.
        if (verdict.is_hit || corner.passes < corner.hits + 2) continue;
        if (!worst || corner.hit_rate() < worst->hit_rate()) worst = &corner;
    }
    return worst;
}

void ApexHits::lap_done(const Tick& tick, Lines& lines) {
    // Fewer than three verdicts make no meaningful rate; they are dropped, not carried into the
    // next lap.
    if (tick.may_be_race() || lap_.size() < 3) return lap_.clear();
    const double rate = 100.0 * static_cast<double>(std::ranges::count(lap_, true, &Verdict::is_hit))
                        / static_cast<double>(lap_.size());
    log_lap(rate);
    const bool is_good = rate >= 80;
    // A lap below 80 % ends the praise, so the next good one is news again. Four hits in five are
    // exactly 80 and still good.
    if (!is_good) is_praised_ = false;
    if (is_praised_) return lap_.clear();
    coaching::CoachingMessage line{.key = is_good      ? "apex_hit.summary_high"
                                          : rate >= 60 ? "apex_hit.summary_mid"
                                                       : "apex_hit.summary_low",
                                   .priority = is_good      ? Priority::low
                                               : rate >= 60 ? Priority::medium
                                                            : Priority::high,
                                   .expiry_s = 8,
                                   .trigger = coaching::Trigger::apex_hit_rate_summary,
                                   .category = "lap_summary"};
    if (const Corner* worst = worst_of_lap(); worst && !is_good) {
        line.key += "_corner";
        line.values = {{"corner", worst->label}};
    }
    // As long as it stays so, that is no news.
    lines.add(std::move(line), [is_good](ApexHits& self) { self.is_praised_ |= is_good; });
    lap_.clear();
}

void ApexHits::log_lap(double rate) const {
    std::vector<std::string> by_kerb;
    // Lists the corners ever offered to the kerb verdict; the star marks those that meet the
    // condition in judge_by_kerb.
    for (const auto& [number, corner] : corners_)
        if (corner.kerb_passes > 0)
            by_kerb.push_back(fmt::format(
                "T{} {}/{}{}", number, corner.kerb_touches, corner.kerb_passes,
                corner.kerb_passes >= 3 && corner.kerb_passes <= 2 * corner.kerb_touches ? "*" : ""));
    struct {
        int passes = 0, hits = 0, touches = 0, touching_misses = 0;
    } kerb, speed;
    for (const Verdict& verdict : lap_) {
        auto& sum = verdict.by_kerb ? kerb : speed;
        ++sum.passes;
        sum.hits += verdict.is_hit;
        sum.touches += verdict.touched_kerb;
        // Can only grow for speed verdicts, since by kerb a touch is itself the hit.
        sum.touching_misses += verdict.touched_kerb && !verdict.is_hit;
    }
    log_info(
        "[APEX_HIT] Kerb summary: unresolvable [{}] | kerb-only {}/{} hit | resolvable apex-kerb touches {}, "
        "rescued misses {} | hit rate {:.0f}% over {} passes, speed-only {:.0f}% over {}",
        fmt::join(by_kerb, ", "), kerb.hits, kerb.passes, speed.touches, speed.touching_misses, rate,
        lap_.size(), 100.0 * speed.hits / std::max(speed.passes, 1), speed.passes);
}

}
