#pragma once
#include "performance/graphics/read_graphics.h"
#include "performance/hardware.h"

class Texts;

namespace performance {

// A tenth of the lap, in thousandths of it
struct TrackSection {
    std::uint32_t index = 0, start = 0, end = 0;
};
constexpr auto description(Of<TrackSection>) {
    using S = TrackSection;
    return record("TrackSection", field<&S::index>(), field<&S::start>(), field<&S::end>());
}

// Brings the machine, a simulator's graphics and the arrival of its frames together. All of it may wait for
// the disk or for the graphics driver. A game is named by its id in capitals.
struct Analyst {
    GameFiles games;
    HardwareCache& hardware;
    Guarded<telemetry::PacketMonitor>& monitor;
    const Texts& texts;
    const Clock& clock;

    [[nodiscard]] Result<GraphicsSettings> read_game_graphics_settings(std::string_view game) const;

    [[nodiscard]] telemetry::PerformanceSnapshot performance_snapshot_now() const;
    void record_performance_packet_now(float track_position) const;  // mixes with the loop's own
    void reset_performance_monitor_now() const;                      // the loop then tells the status again
    // Each with its late frames, the worst first
    [[nodiscard]] std::vector<std::pair<TrackSection, std::uint32_t>> problem_sections() const;

    // Of Assetto Corsa Competizione
    [[nodiscard]] Result<std::vector<PerformanceIssue>> detect_performance_issues() const;
    [[nodiscard]] Result<std::vector<PerformanceRecommendation>> generate_performance_recommendations() const;

    [[nodiscard]] Result<PerformanceAnalysis> full_performance_analysis(std::string_view game) const;
};

[[nodiscard]] Result<GraphicsSettings> read_acc_graphics_from_path(const std::string& path);

}
