#pragma once
#include "performance/records.h"

class Texts;

// What is wrong with the graphics, and which setting to lower first. In the coaching language.
namespace performance {

[[nodiscard]] std::vector<PerformanceIssue> build_performance_issues(
    const GraphicsSettings& settings, const telemetry::PerformanceSnapshot& stream, const Texts& texts);

// The most important first.
[[nodiscard]] std::vector<PerformanceRecommendation> build_performance_recommendations(
    const HardwareInfo& hardware, const GraphicsSettings& settings,
    const telemetry::PerformanceSnapshot& stream, const Texts& texts);

}
