/*
 * Checks when a watchdog calls a loop frozen, with a clock that is moved by hand. A look comes
 * three seconds after the one before and judges the loop by what it leaves behind, which is the
 * ticks and stages in the profiler and a heartbeat counter. Reports arrive through a global
 * listener that the fixture sets and clears again, since it captures the fixture.
 */
#include "loop/watchdog.h"

#include "base/guarded.h"
#include "base/log.h"
#include "base/reports.h"
#include "telemetry/loop_stage.h"

#include <gtest/gtest.h>

using namespace loop;
using namespace std::chrono_literals;
using telemetry::LoopStage;

namespace {

struct Freeze : testing::Test {
    LogCapture log;
    ManualClock clock;
    Profiler profiler{clock, 83'000};
    std::atomic<std::uint64_t> heartbeat = 0;
    std::atomic<bool> hot_lap = true;
    std::vector<Report> reports;
    Watchdog watchdog{profiler, heartbeat, hot_lap};

    Freeze() {
        set_report_listener([this](const Report& report) { reports.push_back(report); });
    }
    ~Freeze() override { set_report_listener({}); }

    void look(int times = 1) {
        for (int i = 0; i < times; ++i) {
            clock.advance(3s);
            watchdog.look();
        }
    }
    void tick() {
        profiler.begin_tick();
        ++heartbeat;
    }
};

TEST_F(Freeze, is_logged_at_each_look_and_reported_once) {
    look(5);
    EXPECT_EQ(log.text(), "") << "a loop that never began does not hang";
    telemetry::mark(profiler, LoopStage::driving_processing);
    clock.advance(700ms);
    telemetry::mark(profiler, LoopStage::telemetry_read);
    tick();
    look();
    look(3);
    for (const char* seconds : {"3s!", "6s!", "9s!"})
        EXPECT_EQ(log.count(std::string("frozen for ") + seconds), 1U) << seconds;
    ASSERT_EQ(reports.size(), 1U);
    // The freeze counts from the look that first saw the beat, so the second look after that one
    // says 6s. The stage was marked before all three looks, hence 9000ms. The culprit is the stage
    // that was left after 700ms.
    EXPECT_EQ(reports[0].message,
              "Telemetry loop frozen 6s - culprit: driving_processing (max 700ms), current: telemetry_read "
              "(9000ms), "
              "iter=1");
    tick();
    look(3);
    EXPECT_EQ(reports.size(), 2U);
}

TEST_F(Freeze, a_loop_that_ticks_without_a_beat_is_alive) {
    tick();
    for (int i = 0; i < 5; ++i) {
        profiler.begin_tick();
        look();
    }
    EXPECT_EQ(log.count("frozen"), 0U);
}

}
