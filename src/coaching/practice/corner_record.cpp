/*
 * Keeps the running memory of one corner's passes and measures a new pass against it. A pass goes
 * in as timed or untimed, and an untimed one leaves a gap that cuts off comparisons. Faults and
 * causes are counted in passes since they last showed, so that old ones expire and returning ones
 * are treated as new.
 */
#include "coaching/practice/corner_record.h"

#include "base/statistics.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace coaching {

constexpr std::size_t window_passes = 5;
constexpr int until_cured = 3;  // passes without the fault

// Gaps are dropped, so neighbours in the result need not be consecutive passes.
std::vector<double> CornerRecord::valid_times() const {
    std::vector<double> times;
    for (const std::optional<double>& time_s : time_window)
        if (time_s) times.push_back(*time_s);
    return times;
}

LoopFocus* CornerRecord::focus_on(const Advice& advice) {
    if (focus && focus->advice() == advice) return &*focus;
    const auto other = fallbacks.find(advice);
    return other == fallbacks.end() ? nullptr : &other->second;
}

// Counts passes, not mentions: an advice listed twice in one pass counts once.
bool CornerRecord::is_repeated(const Advice& advice) const {
    return std::ranges::count_if(
               causes_lately,
               [&](const std::vector<Advice>& causes) { return std::ranges::count(causes, advice) > 0; })
           >= 2;
}

bool CornerRecord::has_heard_enough(const Advice& advice) const {
    constexpr int enough = 5;
    const auto told = times_told.find(advice);
    return told != times_told.end() && told->second >= enough;
}

void CornerRecord::note_timed_pass(double time_s) {
    // Taken before this pass's own deviation is added, so a sudden jump does not widen the noise
    // it is measured against.
    noise_s = std::max(median(deviations).value_or(0), on_pace_s);
    if (!time_window.empty() && time_window.back())
        deviations.push_back(std::fabs(time_s - *time_window.back()));
    keep_last(window_passes, time_window, time_s);
}

// No comparison may reach across it.
void CornerRecord::note_untimed_pass() {
    keep_last(window_passes, time_window, std::nullopt);
    fault_history.add({});
    for (auto& [fault, passes] : passes_since_fault) passes = 0;
    if (focus) focus->open_windows.clear();
    for (auto& [advice, other] : fallbacks) other.open_windows.clear();
}

void CornerRecord::withdraw_heard_lap(std::uint64_t lap_epoch) {
    if (focus) focus->withdraw_heard_lap(lap_epoch);
    for (auto& [advice, other] : fallbacks) other.withdraw_heard_lap(lap_epoch);
}

void CornerRecord::note_faults(const std::vector<Advice>& faults) {
    // Count up first, then reset: a fault in this pass ends at 0, and one last seen three passes
    // ago reaches 3 and is erased.
    for (auto& [fault, passes] : passes_since_fault) ++passes;
    for (const Advice& fault : faults) passes_since_fault[fault] = 0;
    std::erase_if(passes_since_fault, [](const auto& fault) { return fault.second >= until_cured; });
    fault_history.add(faults);
}

void CornerRecord::forget_what_came_back() {
    for (auto& [advice, passes] : passes_since_cause) ++passes;
    for (const SegmentCause& cause : ranked_causes) {
        // A cause seen in the pass before stands at 1 here, so only one that stayed away for at
        // least three passes exceeds 3. A new cause starts at 0 and is skipped.
        if (std::exchange(passes_since_cause[cause.advice], 0) <= until_cured) continue;
        exhausted_causes.erase(cause.advice);
        times_told.erase(cause.advice);
        if (LoopFocus* known = focus_on(cause.advice)) known->begin_anew();
    }
}

// The small addend keeps 8.2 - 8.1, which is a hair below 0.1 in binary, from becoming 0.
double whole_tenths(double seconds) { return std::floor(seconds * 10 + 1e-6) / 10; }

std::optional<double> loop_verdict_threshold(const CornerRecord& corner, double time_s) {
    if (corner.baseline.size() < 3) return std::nullopt;
    std::array recent{corner.baseline[0], corner.baseline[1], corner.baseline[2]};
    std::ranges::sort(recent);
    const double gain_s = recent[1] - time_s;
    // A loss counts once it exceeds the noise, but a gain must also fill a whole tenth. With a
    // baseline of 8.4, 8.1 and 8.2 the median is 8.2, so 8.05 gains 0.15 and counts if the noise
    // is smaller.
    const bool counts = std::fabs(gain_s) > corner.noise_s && (gain_s < 0 || whole_tenths(gain_s) >= 0.1);
    return counts ? std::optional(gain_s) : std::nullopt;
}

}
