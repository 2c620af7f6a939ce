#include "performance/analyst.h"

#include "base/log.h"
#include "performance/advice.h"

#include <algorithm>

namespace performance {
namespace {

using telemetry::PacketMonitor;

constexpr LogTarget log{"corvex_lumora_lib::performance::commands"};

Result<GraphicsSettings> settings_of(std::string_view game, const GameFiles& games) {
    auto settings = read_graphics_settings(game, games);
    if (!settings) log.info("[PERFORMANCE] Failed to parse {} graphics: {}", game, settings.error().text);
    return settings;
}

Result<GraphicsSettings> acc_settings(const GameFiles& games) {
    auto settings = read_graphics_settings("ACC", games);
    if (!settings) log.info("[PERFORMANCE] Could not read ACC settings: {}", settings.error().text);
    return settings;
}

}

Result<GraphicsSettings> Analyst::read_game_graphics_settings(std::string_view game) const {
    log.info("[PERFORMANCE] Reading {} graphics settings...", game);
    const GraphicsSettings found = TRY(settings_of(game, games));
    log.info("[PERFORMANCE] {} graphics: {}x{} ({}), triple={}, upscaler={}, mirrors={}", game,
             found.resolution_x, found.resolution_y, name_of(found.fullscreen_mode), found.is_triple_screen,
             name_of(found.upscaler), name_of(found.mirror_quality));
    return found;
}

Result<GraphicsSettings> read_acc_graphics_from_path(const std::string& path) {
    log.info("[PERFORMANCE] Reading ACC graphics from: {}", path);
    auto found = parse_acc_menu_settings(path);
    if (found)
        log.info("[PERFORMANCE] ACC graphics from {}: {}x{}, triple={}", path, found->resolution_x,
                 found->resolution_y, found->is_triple_screen);
    else
        log.info("[PERFORMANCE] Failed to parse ACC graphics from {}: {}", path, found.error().text);
    return found;
}

telemetry::PerformanceSnapshot Analyst::performance_snapshot_now() const {
    return monitor.lock()->snapshot();
}

void Analyst::record_performance_packet_now(float track_position) const {
    monitor.with([&](PacketMonitor& packets) {
        packets.record(clock.now(), track_position, packets.snapshot().is_raining);
    });
}

void Analyst::reset_performance_monitor_now() const {
    monitor.with([](PacketMonitor& packets) {
        packets.reset();
        packets.forget_told_status();
    });
    log.info("[PERFORMANCE] Performance monitor reset");
}

std::vector<std::pair<TrackSection, std::uint32_t>> Analyst::problem_sections() const {
    constexpr std::uint32_t width = 1000 / PacketMonitor::sections;
    const auto late = monitor.lock()->late_by_section();
    std::vector<std::pair<TrackSection, std::uint32_t>> sections;
    for (const auto& [index, frames] : late)
        sections.push_back({{index, index * width, (index + 1) * width}, frames});
    std::ranges::stable_sort(sections, std::greater(), [](const auto& section) { return section.second; });
    return sections;
}

Result<std::vector<PerformanceIssue>> Analyst::detect_performance_issues() const {
    log.info("[PERFORMANCE] Detecting performance issues...");
    TRY(hardware.get_hardware_info_cached());
    const GraphicsSettings settings = acc_settings(games).value_or(GraphicsSettings());
    auto issues = build_performance_issues(settings, performance_snapshot_now(), texts);
    log.info("[PERFORMANCE] Detected {} issues", issues.size());
    return issues;
}

Result<std::vector<PerformanceRecommendation>> Analyst::generate_performance_recommendations() const {
    log.info("[PERFORMANCE] Generating recommendations...");
    const HardwareInfo machine = TRY(hardware.get_hardware_info_cached());
    const auto settings = acc_settings(games);
    if (!settings) return {};
    auto advice = build_performance_recommendations(machine, *settings, performance_snapshot_now(), texts);
    log.info("[PERFORMANCE] Generated {} recommendations for {} ({})", advice.size(), machine.gpu_name,
             name_of(machine.tier));
    return advice;
}

Result<PerformanceAnalysis> Analyst::full_performance_analysis(std::string_view game) const {
    PerformanceAnalysis all;
    all.hardware = TRY(hardware.get_hardware_info_cached());
    const auto settings = settings_of(game, games);
    all.performance = performance_snapshot_now();
    if (settings) {
        log.info("[PERFORMANCE] Successfully parsed {} graphics settings", game);
        all.settings = *settings;
        all.recommendations =
            build_performance_recommendations(all.hardware, *settings, all.performance, texts);
    }
    all.issues = build_performance_issues(settings.value_or(GraphicsSettings()), all.performance, texts);
    return all;
}

}
