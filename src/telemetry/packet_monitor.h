#pragma once
#include "base/clock.h"
#include "base/record/describe.h"

#include <cstdint>
#include <deque>
#include <map>
#include <optional>
#include <utility>

namespace telemetry {

enum class PacketStatus : std::uint8_t { Stable, MinorDrops, Unstable, Critical };
constexpr auto description(Of<PacketStatus>) {
    return enumeration("PacketStatus", "Stable", "MinorDrops", "Unstable", "Critical");
}

struct PerformanceSnapshot {
    float avg_packet_interval_ms = 0;
    float packet_jitter_ms = 0;  // standard deviation
    std::uint32_t missed_packets = 0;
    std::uint64_t total_packets = 0;
    float telemetry_rate_hz = 0;
    float stability_score = 0;  // 100 minus the jitter
    PacketStatus status = PacketStatus::Stable;
    float track_position = 0;  // of the last frame, 0 to 1
    std::uint32_t cars_in_view = 0;
    bool is_raining = false;
};
constexpr auto description(Of<PerformanceSnapshot>) {
    using S = PerformanceSnapshot;
    return record("PerformanceSnapshot", field<&S::avg_packet_interval_ms>(), field<&S::packet_jitter_ms>(),
                  field<&S::missed_packets>(), field<&S::total_packets>(), field<&S::telemetry_rate_hz>(),
                  field<&S::stability_score>(), field<&S::status>(), field<&S::track_position>(),
                  field<&S::cars_in_view>(), field<&S::is_raining>());
}

// How regularly frames arrive, and where on the lap they come late.
class PacketMonitor {
public:
    static constexpr std::uint32_t sections = 10;  // of a lap

    // The loop reads every 33 ms; a fifth more is still on time.
    explicit PacketMonitor(float target_ms = 33.0F, float tolerance_ms = 6.6F, std::size_t window = 91)
        : target_ms_(target_ms), tolerance_ms_(tolerance_ms), window_(window) {}

    void log_target() const;
    void record(Instant now, float lap_position, bool raining);
    [[nodiscard]] PerformanceSnapshot snapshot() const;
    [[nodiscard]] const std::map<std::uint32_t, std::uint32_t>& late_by_section() const {
        return late_by_section_;
    }
    void reset();

    // The pages hear of a status once. True: this one is news, and counts as told from now on.
    [[nodiscard]] bool tell(PacketStatus status) { return std::exchange(told_, status) != status; }
    void forget_told_status() { told_.reset(); }

private:
    [[nodiscard]] float mean() const;
    void note_late(float lap_position);

    float target_ms_, tolerance_ms_;
    std::size_t window_;
    std::deque<float> intervals_ms_;
    std::optional<Instant> last_packet_;
    std::map<std::uint32_t, std::uint32_t> late_by_section_;
    std::uint64_t total_ = 0;
    std::uint32_t late_ = 0;
    float last_position_ = 0;
    bool raining_ = false;
    std::optional<PacketStatus> told_;
};

}
