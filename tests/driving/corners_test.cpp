/*
 * Stores three known corners, drives three practice laps over them, and checks both the rows that
 * were written and the last score in the live records.
 */
#include "database/corners/corner_lists.h"
#include "driving/driven_step.h"

using namespace driving;

namespace {

CornerDefinition corner(std::uint8_t number, std::uint32_t entry, std::uint32_t exit) {
    return {.corner_number = number,
            .corner_name = "Turn " + std::to_string(number),
            .distance_entry = entry,
            .distance_apex = (entry + exit) / 2,
            .distance_exit = exit};
}

struct Corners : DrivenStep {
    static inline const simulator::Drive practice{{.kind = simulator::Kind::practice, .cars = 1, .laps = 3}};

    void know(const std::vector<CornerDefinition>& corners) {
        // Saved under the track and game that the simulated practice reports; a failure here ends
        // this function but not the test.
        ASSERT_TRUE(save_learned_corners(*store.lock(), {{"spa"}, std::nullopt, "acc"}, corners, 7004));
    }
};

TEST_F(Corners, every_pass_is_judged_and_stored) {
    know({corner(1, 300, 420), corner(2, 430, 600), corner(3, 2400, 2600)});
    drive(practice);
    using Row = std::tuple<int, int>;
    // The first six complete rows are three corners on each of two laps, under the numbers they
    // were stored with. Rows without speeds or time are left out.
    EXPECT_EQ((all<int, int>("SELECT lap_id, corner_number FROM corner_performance WHERE entry_speed > 0 "
                             "AND time_in_corner > 0 AND exit_speed > 0 ORDER BY id LIMIT 6")),
              (std::vector<Row>{{2, 1}, {2, 2}, {2, 3}, {3, 1}, {3, 2}, {3, 3}}));
    const auto score = records.corner_score.get();
    ASSERT_TRUE(*score);
    EXPECT_EQ((*score)->corner_number, 3);
    EXPECT_NEAR((*score)->score, 10, 0.5);
}

}
