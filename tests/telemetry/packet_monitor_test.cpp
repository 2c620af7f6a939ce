/*
 * Feeds a packet monitor with frames from a clock set by hand and checks its rate, its count of
 * late frames and its grade for jitter.
 */
#include "telemetry/packet_monitor.h"

#include "base/log.h"

#include <gtest/gtest.h>

using namespace telemetry;
using namespace std::chrono_literals;

namespace {

TEST(PacketMonitor, regular_frames_are_stable_and_late_ones_are_placed_on_the_lap) {
    const LogCapture log;
    ManualClock clock;
    PacketMonitor monitor;
    EXPECT_EQ(monitor.snapshot().status, PacketStatus::Stable);
    for (int i = 0; i < 999; ++i) {
        clock.advance(33ms);
        monitor.record(clock.now(), 0.5F, false);
    }
    const PerformanceSnapshot steady = monitor.snapshot();
    EXPECT_FLOAT_EQ(steady.stability_score, 100);
    EXPECT_NEAR(steady.telemetry_rate_hz, 30.3, 0.01);
    // The log line gives the gate as 39.60 ms, which is 1.2 times the regular 33 ms, so 40 ms is
    // just late. This is record 1000, hence 0.10%. It arrives at 1.0, the very end of the lap,
    // which belongs to section 9.
    clock.advance(40ms);
    monitor.record(clock.now(), 1.0F, true);
    EXPECT_EQ(monitor.late_by_section(), (std::map<std::uint32_t, std::uint32_t>{{9, 1}}));
    EXPECT_TRUE(log.has("Missed packets 1 of 1000 (0.10%), gate 39.60 ms"));
}

TEST(PacketMonitor, jitter_decides_the_grade) {
    const std::pair<std::chrono::milliseconds, PacketStatus> cases[] = {{5ms, PacketStatus::Stable},
                                                                        {15ms, PacketStatus::MinorDrops},
                                                                        {35ms, PacketStatus::Unstable},
                                                                        {55ms, PacketStatus::Critical}};
    for (const auto& [deviation, status] : cases) {
        ManualClock clock;
        PacketMonitor monitor;
        // 91 records have 90 gaps between them, 45 short and 45 long. The mean stays at 60 ms and
        // each gap is off by exactly the deviation.
        for (int i = 0; i < 91; ++i) {
            clock.advance(i % 2 ? 60ms + deviation : 60ms - deviation);
            monitor.record(clock.now(), 0, false);
        }
        EXPECT_EQ(monitor.snapshot().status, status) << deviation.count();
    }
}

}
