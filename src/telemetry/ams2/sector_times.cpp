/*
 * Follows one car round the lap and notes a time whenever its sector goes from 0 to 1 or from 1 to
 * 2. The third sector has no crossing of its own: it is what remains of the finished lap when the
 * lap number changes. update() has to see the moments in order, and last_sector() then answers
 * from what was measured, or else from the game's own figures.
 */
#include "telemetry/ams2/sector_times.h"

#include "telemetry/ams2/log_target.h"
#include "telemetry/shared/units.h"

#include <algorithm>
#include <cstdlib>

namespace telemetry::ams2 {
namespace {

// Seconds since then; 0 when that was not seen.
float since(float then, float clock) { return then > 0 && clock > then ? clock - then : 0; }

bool is_plausible(float published) { return published > 1 && published < 300; }

}

void SectorTimes::update(const Moment& now) {
    if (now.lap != lap_) begin_lap(now);
    // An empty sector_ equals neither 0 nor 1, so whoever is first seen in mid-lap gets no time
    // for a crossing nobody saw.
    if (sector_ == 0 && now.sector == 1) {
        measured_[0] = first_sector(now);
        second_sector_began_ = now.lap_time;
        target.info("[AMS2][SECTOR] S1 crossing: individual={}ms (native={:.3f}s, delta={:.3f}s)",
                    measured_[0], now.published_times[0], now.lap_time);
    }
    if (sector_ == 1 && now.sector == 2) {
        measured_[1] = second_sector(now);
        target.info("[AMS2][SECTOR] S2 crossing: individual={}ms (native={:.3f}s, delta={:.3f}s)",
                    measured_[1], now.published_times[1], since(second_sector_began_, now.lap_time));
    }
    if (now.sector >= 0) sector_ = now.sector;
}

void SectorTimes::begin_lap(const Moment& now) {
    const auto [first, second, before] = measured_;
    const std::int32_t whole_lap = whole_milliseconds(now.last_lap);
    const bool is_known = first > 0 && second > 0 && whole_lap > 0;
    // A lap of 90000 ms with sectors of 28000 and 33000 leaves 29000. If one of the three is
    // missing, the result is 0, which means not measured.
    measured_ = {0, 0, is_known ? std::max(whole_lap - first - second, 0) : 0};
    lap_ = now.lap;
    second_sector_began_ = 0;
    if (sector_)
        target.info("[AMS2][SECTOR] Lap {} started, S3={}ms, reset sector cache (lap_time={:.3f}s)", lap_,
                    measured_[2], now.lap_time);
}

std::int32_t SectorTimes::first_sector(const Moment& now) {
    const float published = now.published_times[0];
    return whole_milliseconds(is_plausible(published) ? published : std::max(now.lap_time, 0.0F));
}

std::int32_t SectorTimes::second_sector(const Moment& now) const {
    const std::int32_t timed = whole_milliseconds(since(second_sector_began_, now.lap_time));
    if (!is_plausible(now.published_times[1])) return timed;
    const std::int32_t published = whole_milliseconds(now.published_times[1]), first = measured_[0];
    // With a first sector of 28000 and 33000 timed, a published 61000 is 28000 off, more than the
    // fifth of 6600, and becomes 33000. A published 33100 stays as it is.
    const bool counts_from_the_line =
        timed > 0 && first > 0 && first < published && std::abs(published - timed) > timed / 5;
    return counts_from_the_line ? published - first : published;
}

std::int32_t SectorTimes::last_sector(const Moment& now) const {
    if (now.sector < 0) return -1;
    if (now.sector > 2) return 0;
    // The sector before the current one: 0 gives 2, 1 gives 0 and 2 gives 1.
    const auto finished = static_cast<std::size_t>((now.sector + 2) % 3);
    if (measured_[finished] > 0) return measured_[finished];
    return driven_milliseconds(now.published_times[finished]).value_or(0);
}

}
