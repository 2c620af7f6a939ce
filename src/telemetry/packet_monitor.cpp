/*
 * Measures the gaps between frames and grades how even they are. From the second frame on, record
 * adds a gap to a sliding window and counts it by lap section if it is late. snapshot derives the
 * mean, the jitter and the grade from that window alone, while the late and total counts run on
 * until reset.
 */
#include "telemetry/packet_monitor.h"

#include "base/log.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace telemetry {
namespace {

PacketStatus grade(float score) {
    if (score >= 90) return PacketStatus::Stable;
    if (score >= 70) return PacketStatus::MinorDrops;
    return score >= 50 ? PacketStatus::Unstable : PacketStatus::Critical;
}

}

void PacketMonitor::log_target() const {
    log_info(
        "[PERFORMANCE] Packet monitor target interval: {:.2f} ms ({:.2f} Hz), missed-packet gate {:.2f} ms, "
        "window {} samples",
        target_ms_, 1000 / target_ms_, target_ms_ + tolerance_ms_, window_);
}

void PacketMonitor::record(Instant now, float lap_position, bool raining) {
    ++total_;
    last_position_ = lap_position;
    raining_ = raining;
    if (last_packet_) {
        const auto interval = static_cast<float>(seconds_between(*last_packet_, now) * 1000);
        intervals_ms_.push_back(interval);
        if (intervals_ms_.size() > window_) intervals_ms_.pop_front();
        // With the default settings, a gap is late above 39.6 ms.
        if (interval > target_ms_ + tolerance_ms_) note_late(lap_position);
    }
    last_packet_ = now;
    if (total_ % 1000 == 0)
        log_info("[PERFORMANCE] Missed packets {} of {} ({:.2f}%), gate {:.2f} ms", late_, total_,
                 100.0 * late_ / static_cast<double>(total_), target_ms_ + tolerance_ms_);
}

void PacketMonitor::note_late(float lap_position) {
    // A position of 0.57 falls in section 5; 1.0 gives 10, which is clamped to 9. NaN passes
    // through the clamp and cannot be cast to an integer, so it counts for section 0.
    const float section = std::clamp(lap_position * sections, 0.0F, float{sections - 1});
    ++late_by_section_[std::isnan(section) ? 0 : static_cast<std::uint32_t>(section)];
    ++late_;
}

float PacketMonitor::mean() const {
    if (intervals_ms_.empty()) return target_ms_;
    return std::accumulate(intervals_ms_.begin(), intervals_ms_.end(), 0.0F)
           / static_cast<float>(intervals_ms_.size());
}

PerformanceSnapshot PacketMonitor::snapshot() const {
    if (intervals_ms_.empty()) return {.total_packets = total_};
    const float average = mean();
    const float squares = std::transform_reduce(intervals_ms_.begin(), intervals_ms_.end(), 0.0F, std::plus(),
                                                [&](float ms) { return (ms - average) * (ms - average); });
    // Gaps of 30 and 36 ms have a mean of 33 and squares of 9 + 9, so the jitter is 3 and the
    // score 97: Stable.
    const float jitter = std::sqrt(squares / static_cast<float>(intervals_ms_.size()));
    const float score = std::clamp(100 - jitter, 0.0F, 100.0F);
    return {.avg_packet_interval_ms = average,
            .packet_jitter_ms = jitter,
            .missed_packets = late_,
            .total_packets = total_,
            .telemetry_rate_hz = average > 0 ? 1000 / average : 0,
            .stability_score = score,
            .status = grade(score),
            .track_position = last_position_,
            .is_raining = raining_};
}

void PacketMonitor::reset() {
    PacketMonitor fresh(target_ms_, tolerance_ms_, window_);
    // The told status outlives the reset, so that the pages do not hear the same status twice.
    fresh.told_ = told_;
    *this = std::move(fresh);
}

}
