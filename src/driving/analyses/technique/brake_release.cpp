/*
 * Keeps the last 0.8 s of brake samples and judges them once the pedal is nearly up. A release
 * that drops too fast is one fault; only one that passes this test is checked for coming up in
 * steps. Both kinds feed the same count of spells.
 */
#include "driving/analyses/technique/brake_release.h"

#include <algorithm>
#include <cstdint>
#include <vector>

namespace driving {

namespace {

using Sample = BrakeRelease::Sample;
constexpr double one_motion = 0.12;  // s

// How often the pedal came up by a good part and rested.
int steps_of(std::span<const Sample> release) {
    int steps = 0;
    std::size_t anchor = 0;
    for (std::size_t i = 1; i < release.size(); ++i) {
        // The window reaches back 0.12 s but not past the last counted step, so no drop is counted
        // twice.
        std::size_t from = anchor;
        while (release[i].time - release[from].time > one_motion) ++from;
        // A slow, even release stays below 0.2 within the window and makes no step.
        if (release[from].brake - release[i].brake < 0.2F) continue;
        ++steps;
        anchor = i;
    }
    return steps;
}

struct Fall {
    double largest = 0;  // in one motion, as a share of the pedal
    double fastest = 0;  // ... in a second
};
Fall fall_of(std::span<const Sample> release) {
    Fall fall;
    for (std::size_t i = 0; i + 1 < release.size(); ++i) {
        std::size_t to = i + 1;
        while (to + 1 < release.size() && release[to + 1].time - release[i].time <= one_motion) ++to;
        const double seconds = release[to].time - release[i].time;
        // Near the end the window shrinks, and a tiny drop over a few milliseconds would look
        // fast. The first sample is exempt, so that a very short release is still measured.
        if (seconds <= 0 || (i > 0 && seconds < one_motion / 2)) continue;
        const double drop = release[i].brake - release[to].brake;
        fall.largest = std::max(fall.largest, drop);
        fall.fastest = std::max(fall.fastest, drop / seconds);
    }
    return fall;
}

}

void BrakeRelease::watch(const Tick& tick) {
    const float brake = tick.frame.brake;
    tick.technique.watched_for(coaching::LoopAction::release_slower);
    tick.technique.watched_for(coaching::LoopAction::release_one_motion);
    // The new sample has age 0, so the deque never runs empty in the loop below.
    samples_.push_back({tick.now, brake});
    while (tick.now - samples_.front().time > 0.8) samples_.pop_front();
    peak_ = std::max(peak_, brake);
    // After a peak of 0.8 the release begins below 0.72. Braking that never reached half the pedal
    // is not judged.
    if (peak_ >= 0.5F && !began_ && brake < 0.9F * peak_) began_ = tick.now;
    if (brake >= 0.15F) return;
    if (began_) {
        // The last moment with the pedal still down belongs to it.
        auto first = std::ranges::lower_bound(samples_, *began_, {}, &Sample::time);
        if (first != samples_.begin()) --first;
        judge(tick, std::vector(first, samples_.end()));
    }
    // The next braking has to build its own peak, or the old one would start a release at once.
    peak_ = 0;
    began_.reset();
}

void BrakeRelease::judge(const Tick& tick, std::span<const Sample> release) {
    if (release.size() < 2) return;
    const Sample &first = release.front(), &last = release.back();
    // Losing half the pedal in 0.12 s makes about 4.2 per second, which is too fast.
    if (const Fall fall = fall_of(release); fall.fastest >= 4) {
        tick.technique.add_fault(
            coaching::LoopAction::release_slower,
            fall.largest >= 0.61 ? coaching::Severity::severe : coaching::Severity::moderate,
            {"brake_drop", "fraction", fall.largest});
        spells_.add(tick);
    } else if (const int steps = steps_of(release);
               steps > 3 && last.time - first.time >= 0.15 && first.brake - last.brake >= 0.3F) {
        tick.technique.add_fault(coaching::LoopAction::release_one_motion, {},
                                 {"release_steps", "count", static_cast<double>(steps)});
        spells_.add(tick);
    }
}

}
