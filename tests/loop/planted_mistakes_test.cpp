#include "base/log.h"
#include "loop/cockpit.h"

#include <gmock/gmock.h>

#include <set>

// What the program is for: the driver makes the same mistake in a corner, lap after lap, and hears of it. The
// benchmark "coaching" measures the same at length.
namespace {

using simulator::Mistake;
using simulator::MistakeKind;
using enum MistakeKind;

struct Planted {
    MistakeKind kind;
    double metres, size;
    std::string_view heard;  // "brake_later"
};

class PlantedMistakes : public testing::TestWithParam<std::vector<Planted>> {};

TEST_P(PlantedMistakes, are_named_in_every_corner_and_silence_nobody) {
    constexpr int first_faulty_lap = 3, laps = 6;
    const LogCapture log;
    simulator::Habits habits;
    for (const Planted& planted : GetParam())
        habits.mistakes.push_back({planted.kind, planted.metres, planted.size, first_faulty_lap});
    LockStep game("acc", practice(laps, 1, std::move(habits)));
    Cockpit cockpit(3);
    const std::vector<Cockpit::Line> lines = cockpit.replay(game);
    std::string heard;
    for (const Cockpit::Line& line : lines) heard += fmt::format("lap {}: {}\n", line.driven_lap, line.text);

    for (const Planted& planted : GetParam()) {
        const bool is_named = std::ranges::any_of(lines, [&](const Cockpit::Line& line) {
            return line.about == simulator::braking_corner_near(planted.metres)
                   && line.cause() == fmt::format("loop.action.{}", planted.heard);
        });
        EXPECT_TRUE(is_named) << planted.heard << " at " << planted.metres << " m\n" << heard;
    }
    std::set<int> laps_with_other_lines;
    for (const Cockpit::Line& line : lines)
        if (line.driven_lap > first_faulty_lap + 1 && !line.is("loop_"))
            laps_with_other_lines.insert(line.driven_lap);
    EXPECT_THAT(laps_with_other_lines, testing::SizeIs(testing::Ge(2U))) << heard;
}

INSTANTIATE_TEST_SUITE_P(
    AtSpa, PlantedMistakes,
    testing::Values(std::vector<Planted>{{coasts, 360, 1, "no_coast"},
                                         {too_slow, 1060, 10, "carry_speed"},
                                         {wrong_gear, 2412, 1, "apex_gear"},
                                         {lifts_early, 2618, 1, "throttle_to_brake"},
                                         {coasts, 3822, 1, "no_coast"}},
                    // One advice for five corners, of which three have no time for it right before them
                    std::vector<Planted>{{brakes_early, 360, 30, "brake_later"},
                                         {brakes_early, 2412, 30, "brake_later"},
                                         {brakes_early, 3028, 30, "brake_later"},
                                         {brakes_early, 4505, 30, "brake_later"},
                                         {brakes_early, 6735, 30, "brake_later"}}));

}
