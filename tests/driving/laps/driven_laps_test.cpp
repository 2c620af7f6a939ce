#include "base/log.h"
#include "driving/step_in_store.h"
#include "telemetry/stand_in/lock_step.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

// As many laps in the store as were driven, each with its time, from the first one behind the garage to the
// last one at the flag.
namespace {

struct Drive {
    std::string_view game, name;
    simulator::Plan plan;
    std::size_t bests = 1;  // which have three sectors
};
void PrintTo(const Drive& drive, std::ostream* out) { *out << drive.game << "_" << drive.name; }

struct DrivenLaps : testing::TestWithParam<Drive>, StepInStore {
    LogCapture log;
};

TEST_P(DrivenLaps, are_in_the_store) {
    LockStep driven(GetParam().game, GetParam().plan);
    ASSERT_TRUE(driven.connect());
    game = driven.kind;
    phase.reset();
    while (driven.time < driven.drive.end()) {
        driven.go_on(0.1);
        clock.advance(std::chrono::milliseconds(100));
        if (const auto frame = telemetry_read_frame(*driven.active, driven.clock.now()))
            run(next_tick(*frame));
    }

    std::vector<double> expected;  // s
    for (const simulator::Happening& happening : driven.drive.happenings())
        if (happening.what == simulator::Happening::What::lap && happening.car == driven.drive.at(0).player)
            expected.push_back(*happening.time_ms / 1000.0);
    const auto db = store.lock();
    const auto laps =
        db->rows<double>("SELECT lap_time FROM laps WHERE lap_time > 0 ORDER BY lap_id").value();
    EXPECT_THAT(laps, testing::Pointwise(testing::DoubleNear(0.0011), expected));
    constexpr std::size_t on_the_track = 3;  // and all of them count
    const auto counting = db->rows<double>(
        "SELECT lap_time FROM laps WHERE lap_time > 0 AND is_valid AND NOT visited_pit_lane");
    EXPECT_EQ(counting.value().size(), on_the_track);
    EXPECT_EQ(db->rows<std::int64_t>("SELECT session_id FROM sessions").value().size(), 1U);
    EXPECT_EQ(db->rows<double>("SELECT best_lap_time FROM personal_bests").value().size(), GetParam().bests);
}

constexpr auto qualifying = [](bool garage_before_line) {
    return simulator::Plan{.kind = simulator::Kind::qualifying,
                           .cars = 1,
                           .runs = {1, 2},
                           .garage_before_line = garage_before_line};
};
const simulator::Plan race{.cars = 2, .laps = 3};
INSTANTIATE_TEST_SUITE_P(, DrivenLaps,
                         testing::Values(Drive{"f1", "qualifying", qualifying(false)},
                                         Drive{"f1", "garage_before_line", qualifying(true)},
                                         Drive{"f1", "race", race},
                                         Drive{"ams2", "qualifying", qualifying(false)},
                                         Drive{"ams2", "garage_before_line", qualifying(true)},
                                         Drive{"ams2", "race", race}, Drive{"forza", "race", race, 0}),
                         testing::PrintToStringParamName());

}
