#include "driving/analyses/laps/wet_pace.h"

#include "base/log.h"
#include "driving/analyses/phrases.h"
#include "driving/laps/lap_result.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>

namespace driving {
namespace {

double mean(std::span<const double> times) {
    return std::accumulate(times.begin(), times.end(), 0.0) / static_cast<double>(times.size());
}

coaching::CoachingMessage line(std::string_view key, std::string_view value, double seconds) {
    return {.key = std::string(key),
            .values = {{std::string(value), seconds_phrase(std::llround(seconds * 1000))}},
            .priority = coaching::Priority::low,
            .expiry_s = 8};
}

}

void WetPace::judge(const Tick& tick, Lines& lines) {
    const bool is_dry = tick.surface == coaching::TrackSurface::dry;
    if (is_dry && !times_.empty())
        log_info("[WET_SESSION] Dry lap ends the wet series ({} clean wet laps)", times_.size());
    if (is_dry || session_ != tick.lap->session) *this = {};
    session_ = tick.lap->session;
    if (is_dry || !tick.lap->is_clean) return;
    times_.push_back(tick.lap->driven.lap_time);
    if (!tick.race && !tell_progress(lines)) tell_consistency(lines);
}

bool WetPace::tell_progress(Lines& lines) {
    constexpr double worth_a_word = 1, more = 0.5;  // s
    const std::span<const double> times = times_;
    if (times.size() < 6 || (told_progress_ && times.size() < told_progress_->laps + 3)) return false;
    const double gain = mean(times.first(3)) - mean(times.last(3));
    if (gain < (told_progress_ ? told_progress_->gain + more : worth_a_word)) return false;
    told_progress_ = {times.size(), gain};
    log_info("[WET_SESSION] Wet pace progress {:.2f}s over {} clean wet laps", gain, times.size());
    lines.add(line("wetpace.progress", "gain", gain));
    return true;
}

void WetPace::tell_consistency(Lines& lines) {
    constexpr std::size_t series = 5;
    constexpr double steady = 1;  // s
    if (times_.size() < told_consistency_.value_or(0) + series) return;
    const auto [fastest, slowest] = std::ranges::minmax(std::span(times_).last(series));
    if (slowest - fastest > steady) return;
    told_consistency_ = times_.size();
    log_info("[WET_SESSION] Wet consistency {:.2f}s over the last 5 clean wet laps", slowest - fastest);
    lines.add(line("wetpace.consistent", "spread", slowest - fastest));
}

}
