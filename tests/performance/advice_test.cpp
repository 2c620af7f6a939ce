/*
 * Checks which advice on graphics settings follows from the hardware, the current settings and a
 * telemetry snapshot. Most tests change a few fields of the fixture and compare the lines of
 * given(), in which recommendations come before issues and the order counts. The last test instead
 * feeds packets to an Analyst under a hand-moved clock and reads back the stretches of track where
 * they came late.
 */
#include "performance/advice.h"

#include "base/texts.h"
#include "has_pattern.h"
#include "performance/analyst.h"

#include <gmock/gmock.h>

namespace {

using namespace performance;
using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;
using enum QualityLevel;

struct Advice : testing::Test {
    const Texts texts{1};
    HardwareInfo hardware{
        .gpu_name = "GeForce RTX 4090", .gpu_vendor = GpuVendor::Nvidia, .tier = HardwareTier::Ultra};
    GraphicsSettings settings{.game = "ACC", .max_visible_cars = 16};
    telemetry::PerformanceSnapshot stream;

    // "setting from>to gain", then the ids of the issues
    [[nodiscard]] std::vector<std::string> given() const {
        std::vector<std::string> lines;
        for (const auto& each : build_performance_recommendations(hardware, settings, stream, texts)) {
            // Catches a text key that was shown instead of its text, and a placeholder that was
            // not filled in.
            EXPECT_THAT(each.title + each.description, testing::Not(HasPattern("perf\\.|[{]")));
            // A missing gain becomes "?", which keeps it apart from an estimated gain of 0.
            lines.push_back(
                fmt::format("{} {}>{} {}", each.setting_name, each.current_value, each.recommended_value,
                            each.estimated_fps_gain ? std::to_string(*each.estimated_fps_gain) : "?"));
        }
        for (const auto& issue : build_performance_issues(settings, stream, texts)) lines.push_back(issue.id);
        return lines;
    }
};

TEST_F(Advice, on_one_screen_only_the_extremes_are_lowered) {
    settings.mirror_quality = settings.shadows = High;
    settings.mirror_distance = 5000;
    EXPECT_THAT(given(), IsEmpty());
    hardware.tier = HardwareTier::High;
    settings.mirror_quality = settings.shadows = Epic;
    // One step above the values that passed before: 5000 and 16 cars gave no advice, 5001 and 17
    // do. The hardware tier is lowered as well.
    settings.mirror_distance = 5001;
    settings.max_visible_cars = 17;
    EXPECT_THAT(given(), ElementsAre("dLSSEnable Disabled>DLSS Balanced 15", "mirrorQualityLevel Epic>High 8",
                                     "mirrorDistance 5001>4000 5", "maxCarsVisible 17>16 0",
                                     "shadowQuality Epic>Medium 10"));
}

TEST_F(Advice, an_upscaler_is_one_that_the_game_and_the_card_have) {
    settings.is_triple_screen = true;
    // The vendor stays Nvidia throughout, so the card's name has to decide between DLSS and FSR.
    hardware.gpu_name = "NVIDIA GeForce GTX 1660 SUPER";
    EXPECT_THAT(given(), ElementsAre("aMDFSREnable Disabled>FSR Quality 25", "no-upscaler-triple"));
    hardware.gpu_name = "NVIDIA RTX A4000";
    EXPECT_THAT(given(), ElementsAre("dLSSEnable Disabled>DLSS Balanced 25", "no-upscaler-triple"));
    settings.game = "iRacing";
    EXPECT_THAT(given(), ElementsAre("aMDFSREnable Disabled>FSR Quality 25", "no-upscaler-triple"));
    // Neither upscaler is advised for this game, and the issue about a missing one goes away with
    // the advice.
    settings.game = "RaceRoom";
    settings.mirror_quality = Epic;
    EXPECT_THAT(given(), ElementsAre("mirrorQualityLevel Epic>Medium 15", "high-mirrors-triple"));
}

TEST_F(Advice, stutters_get_the_one_setting_that_brings_most) {
    settings.car_lod = 100;
    settings.shadow_distance = High;
    settings.mirror_resolution = Epic;
    EXPECT_THAT(given(), IsEmpty()) << "no frames yet";
    // Three settings could be lowered, yet one line is expected. Each time the named one is
    // lowered, the next takes its place: first the gain of 5, then those of 3.
    stream = {.telemetry_rate_hz = 30, .stability_score = 75, .status = telemetry::PacketStatus::MinorDrops};
    EXPECT_THAT(given(), ElementsAre("mirrorsResolution Epic>High 5"));
    settings.mirror_resolution = Medium;
    EXPECT_THAT(given(), ElementsAre("shadowDistanceQuality High>Medium 3"));
    settings.shadow_distance = Low;
    EXPECT_THAT(given(), ElementsAre("carLODSet High>Medium 3"));
}

TEST_F(Advice, in_the_rain_on_three_screens) {
    // Replaces the whole record, so the fixture's game and car limit are gone too.
    settings = {.vsync = true,
                .is_triple_screen = true,
                .effects = Epic,
                .mirror_resolution = High,
                .max_visible_cars = 0};
    stream = {.telemetry_rate_hz = 20,
              .stability_score = 69.9F,
              .status = telemetry::PacketStatus::Unstable,
              .is_raining = true};
    EXPECT_THAT(given(),
                ElementsAre("mirrorsResolution High>Medium 15", "vSync Enabled>Disabled + frame limiter ?",
                            "effectsQuality Epic>Medium 7", "low-stability"));
    // 69.9 is cut to 69, not rounded to 70.
    EXPECT_THAT(build_performance_issues(settings, stream, texts).at(0).description,
                testing::HasSubstr(" 69 "));
}

TEST_F(Advice, the_stretch_with_most_late_frames_comes_first) {
    ManualClock clock;
    HardwareCache cache;
    Guarded<telemetry::PacketMonitor> monitor;
    const Analyst analyst{{}, cache, monitor, texts, clock};
    // The first packet has none before it and cannot be late. The other three come 50 ms after
    // their predecessor and count where they arrive: 0.35 in 300-400, 0.75 and 0.79 in 700-800.
    for (const float position : {0.1F, 0.35F, 0.75F, 0.79F}) {
        analyst.record_performance_packet_now(position);
        clock.advance(50ms);
    }
    std::string found;
    for (const auto& [section, late] : analyst.problem_sections())
        found += fmt::format("{}-{}: {}; ", section.start, section.end, late);
    EXPECT_EQ(found, "700-800: 2; 300-400: 1; ");
}

}
