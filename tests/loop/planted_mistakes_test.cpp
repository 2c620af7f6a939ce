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

constexpr int first_faulty_lap = 3;

std::vector<Cockpit::Line> drive(const std::vector<Planted>& mistakes) {
    constexpr int laps = 6;
    const LogCapture log;
    simulator::Habits habits;
    for (const Planted& planted : mistakes)
        habits.mistakes.push_back({planted.kind, planted.metres, planted.size, first_faulty_lap});
    LockStep game("acc", practice(laps, 1, std::move(habits)));
    return Cockpit(3).replay(game);
}

std::string text_of(const std::vector<Cockpit::Line>& lines) {
    std::string heard;
    for (const Cockpit::Line& line : lines) heard += fmt::format("lap {}: {}\n", line.driven_lap, line.text);
    return heard;
}

class PlantedMistakes : public testing::TestWithParam<std::vector<Planted>> {};

TEST_P(PlantedMistakes, are_named_in_every_corner_and_silence_nobody) {
    const std::vector<Cockpit::Line> lines = drive(GetParam());
    const std::string heard = text_of(lines);

    for (const Planted& planted : GetParam()) {
        const bool is_named = std::ranges::any_of(lines, [&](const Cockpit::Line& line) {
            return line.is("loop_action") && line.driven_lap > first_faulty_lap
                   && line.about == simulator::braking_corner_near(planted.metres)
                   && line.cause() == fmt::format("loop.action.{}", planted.heard);
        });
        EXPECT_TRUE(is_named) << planted.heard << " at " << planted.metres << " m\n" << heard;
    }
    const bool others_go_on = std::ranges::any_of(lines, [](const Cockpit::Line& line) {
        return line.driven_lap > first_faulty_lap + 1 && !line.is("loop_");
    });
    EXPECT_TRUE(others_go_on) << heard;
}

// Many at once, so that few laps are enough.
INSTANTIATE_TEST_SUITE_P(
    AtSpa, PlantedMistakes,
    testing::Values(
        std::vector<Planted>{{brakes_late, 360, 25, "brake_earlier"},
                             {lifts_early, 1060, 1, "throttle_to_brake"},
                             {wrong_gear, 2412, 1, "apex_gear"},
                             {too_slow, 2618, 10, "carry_speed"},
                             {late_throttle, 3028, 25, "throttle_earlier"},
                             {wide_apex, 3822, 2.5, "line_tighter_apex"},
                             {brakes_turning, 4505, 0.5, "brake_before_lock"},
                             {off_line, 4929, 2.5, "line_further_entry_left"}},
        // Four corners need the same advice, and several have no time for theirs right before them.
        std::vector<Planted>{{brakes_early, 360, 30, "brake_later"},
                             {too_slow, 1060, 10, "carry_speed"},
                             {brakes_early, 2412, 30, "brake_later"},
                             {lifts_early, 2618, 1, "throttle_to_brake"},
                             {brakes_early, 3028, 30, "brake_later"},
                             {coasts, 3240, 1, "no_coast"},
                             {early_upshift, 3822, 2000, "upshift_later"},
                             {brakes_early, 4505, 30, "brake_later"},
                             {holds_brake, 4929, 20, "release_earlier"}},
        // No corner gets its advice at the cost of another.
        std::vector<Planted>{{brakes_early, 360, 30, "brake_later"},
                             {brakes_early, 2412, 30, "brake_later"},
                             {brakes_early, 3028, 30, "brake_later"},
                             {brakes_early, 4505, 30, "brake_later"},
                             {brakes_early, 6735, 30, "brake_later"}},
        // He is on the throttle only behind the end of the corner, and loses the time in the next one.
        std::vector<Planted>{{late_throttle, 2480, 35, "throttle_earlier"}}));

// A lever and a clutch take a lift for each gear up. He hears of his mistakes, not of that.
TEST(PlantedMistake, is_all_that_is_told_to_who_shifts_by_hand) {
    const LogCapture log;
    LockStep game("ac", practice(7, 1,
                                 {.scatter = 0,
                                  .mistakes = {{late_throttle, 2434, 30, first_faulty_lap},
                                               {brakes_early, 4505, 30, first_faulty_lap}},
                                  .has_lever = true}));
    const std::vector<Cockpit::Line> lines = Cockpit(3).replay(game);
    std::set<std::string> told;
    for (const Cockpit::Line& line : lines)
        if (line.is("loop_action")) told.insert(line.corner + ' ' + line.cause());
    EXPECT_THAT(told, testing::ElementsAre("Fagnes Right 1 loop.action.brake_later",
                                           "Les Combes Left loop.action.throttle_earlier"))
        << text_of(lines);
}

// In its second half he is slow and late on the throttle. To be on it sooner would send him off.
TEST(PlantedMistake, of_braking_too_late_for_a_chicane_is_told_as_that_and_so_is_its_cure) {
    const LogCapture log;
    LockStep game("acc", practice(9, 1, {0, {{brakes_late, 2412, 20, 4, 6}, {brakes_late, 6735, 20, 4, 6}}}));
    const std::vector<Cockpit::Line> lines = Cockpit(3).replay(game);
    std::set<std::string> told, praised;
    for (const Cockpit::Line& line : lines) {
        if (line.is("loop_action")) told.insert(line.corner + ' ' + line.cause());
        if (line.is("loop_feedback")) praised.insert(line.corner);
    }
    EXPECT_THAT(told, testing::ElementsAre("Bus Stop 1 loop.action.brake_earlier",
                                           "Les Combes Right loop.action.brake_earlier"))
        << text_of(lines);
    EXPECT_THAT(praised, testing::ElementsAre("Bus Stop 1", "Les Combes Right")) << text_of(lines);
}

TEST(PlantedMistake, is_named_in_a_race_too_where_no_straight_leads_to_its_corner) {
    const LogCapture log;
    LockStep game("acc", {.kind = simulator::Kind::race,
                          .cars = 2,
                          .laps = 7,
                          .habits = simulator::Habits{0, {{brakes_turning, 4505, 0.5, 2}}}});
    const std::vector<Cockpit::Line> lines = Cockpit(3).replay(game);
    EXPECT_EQ(std::ranges::count_if(lines,
                                    [](const Cockpit::Line& line) {
                                        return line.is("loop_action")
                                               && line.cause() == "loop.action.brake_before_lock";
                                    }),
              1)
        << text_of(lines);
}

// Who still braked as late, or carried as much speed, would leave the road. What he does wrong in one corner
// shows all the same.
TEST(LostGrip, is_neither_told_nor_kept_as_a_fault_and_hides_none) {
    const LogCapture log;
    const simulator::Habits habits{.scatter = 0,
                                   .mistakes = {{brakes_early, 360, 30, 5}, {late_throttle, 2434, 30, 5}},
                                   .grip = {.left = 0.88, .first_lap = 3, .last_lap = 6}};
    LockStep game("acc", practice(9, 1, habits));
    Cockpit cockpit(3);
    const std::vector<Cockpit::Line> lines = cockpit.replay(game);

    std::set<std::string> told;
    for (const Cockpit::Line& line : lines)
        if (line.is("loop_action")) told.insert(line.corner + ' ' + line.cause());
    const std::vector<std::string> kept =
        cockpit.store.lock()
            ->rows<std::string>(
                "SELECT corner_name || ' ' || cause_kind FROM coaching_session_cause_losses "
                "WHERE ranked_first_count > 1")
            .value();
    const auto are_his_own = testing::UnorderedElementsAre("La Source loop.action.brake_later",
                                                           "Les Combes Left loop.action.throttle_earlier");
    EXPECT_THAT(told, are_his_own) << text_of(lines);
    EXPECT_THAT(kept, are_his_own);
}

// In the first corner that has less of it nobody knows yet; by the next lap all the others have shown it.
TEST(LostGrip, all_at_once_makes_nobody_brake_later) {
    constexpr int last_lap_with_grip = 5;
    const LogCapture log;
    const simulator::Habits habits{.scatter = 0.3,
                                   .mistakes = {{brakes_early, 360, 20, 3, last_lap_with_grip}},
                                   .grip = {.left = 0.9, .first_lap = 6, .last_lap = 6}};
    LockStep game("acc", practice(8, 6, habits));
    std::vector<Cockpit::Line> lines = Cockpit(3).replay(game);
    const auto is_order = [](const Cockpit::Line& line) {
        return line.is("loop_action") && line.cause() == "loop.action.brake_later";
    };
    EXPECT_TRUE(std::ranges::any_of(lines, is_order));
    std::erase_if(lines, [&](const Cockpit::Line& line) {
        return !is_order(line) || line.driven_lap <= last_lap_with_grip;
    });
    EXPECT_EQ(text_of(lines), "");
}

// He braked too early there the last time. On a colder track that is right.
TEST(LostGrip, since_the_last_evening_makes_nobody_brake_later) {
    const LogCapture log;
    Cockpit cockpit(3);
    LockStep warm("acc", practice(7, 1, {0, {{brakes_early, 360, 30, 3}, {brakes_early, 2412, 30, 3}}}));
    EXPECT_THAT(text_of(cockpit.replay(warm)), testing::HasSubstr("later"));
    warm.game.reset();  // its sockets are free again
    LockStep cold("acc",
                  practice(6, 2, {.scatter = 0, .grip = {.left = 0.9, .first_lap = -1, .last_lap = 0}}));
    std::vector<Cockpit::Line> lines = cockpit.replay(cold);
    std::erase_if(lines, [](const Cockpit::Line& line) { return !line.is("loop_"); });
    EXPECT_EQ(text_of(lines), "");
}

// He is slower everywhere, and a few metres later on the throttle than on a lucky best pass.
TEST(LostGrip, makes_nobody_go_on_the_throttle_sooner) {
    const LogCapture log;
    Cockpit cockpit(3);
    std::vector<Cockpit::Line> lines;
    for (const auto& [seed, left] : {std::pair(101U, 1.0), {201, 0.93}}) {
        LockStep game(
            "acc",
            practice(8, seed, {.scatter = 1.2, .grip = {.left = left, .first_lap = 0, .last_lap = 0}}));
        lines = cockpit.replay(game);
        cockpit.clock.advance(std::chrono::hours(20));
    }
    std::erase_if(lines, [](const Cockpit::Line& line) {
        return !line.is("loop_action") || line.cause() != "loop.action.throttle_earlier";
    });
    EXPECT_EQ(text_of(lines), "");
}

// Advice and explanation want the same straight: there is no time for the advice before its own corner.
TEST(PlantedMistake, is_explained_although_its_advice_comes_on_each_lap) {
    const std::vector<Cockpit::Line> lines = drive({{brakes_turning, 4505, 0.54, "brake_before_lock"}});
    const auto laps_with = [&](std::string_view kind) {
        return std::ranges::count_if(lines, [&](const Cockpit::Line& line) {
            return line.is(kind) && line.cause() == "loop.action.brake_before_lock";
        });
    };
    EXPECT_EQ(laps_with("loop_action"), 2) << text_of(lines);
    EXPECT_EQ(laps_with("loop_why"), 1) << text_of(lines);
}

// A driver at the limit who heeds that leaves the road.
TEST(Shower, makes_nobody_brake_later) {
    constexpr double rain_begins_s = 430;  // at the end of the third lap
    const LogCapture log;
    LockStep game("iracing", practice(7, 1, {.grip = {.left = 0.75, .first_lap = 3, .last_lap = 5}}));
    game.moment_at = [&](double at) {
        simulator::Moment moment = game.drive.at(at);
        moment.choices.rain = at < rain_begins_s ? 0 : 3;
        return moment;
    };
    std::vector<Cockpit::Line> lines = Cockpit(3).replay(game);
    std::erase_if(lines, [](const Cockpit::Line& line) {
        return line.cause() != "loop.action.brake_later" && line.cause() != "loop.action.carry_speed";
    });
    EXPECT_EQ(text_of(lines), "");
}

}
