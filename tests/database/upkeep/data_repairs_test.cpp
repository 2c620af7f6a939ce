/*
 * Runs the repairs of stored data on small sets of rows and checks which are mended, which are
 * cleared and which stay. Times and bests lie in the main file and the samples they are measured
 * from in the attached one, so the repairs work through `db`, to which the fixture has attached
 * the samples.
 */
#include "database/upkeep/data_repairs.h"

#include "database/store.h"

#include <gmock/gmock.h>

using namespace database;
using testing::ElementsAre;

namespace {

using Sector = std::optional<double>;
class DataRepairs : public StoreTest {};

TEST_F(DataRepairs, sectors_that_do_not_add_up_are_measured_again) {
    // Lap 4 adds up to its 90 seconds and isn't touched. In laps 1 and 2 the sectors begin at 0,
    // 30 and 61 seconds, which gives 30, 31 and 29; the samples of lap 2 after the return to
    // sector 0 don't count. Lap 3 has samples for only 30 of its 90 seconds and lap 5 has none in
    // the last sector, so both keep their times.
    ASSERT_TRUE(db.run_script(R"sql(
        INSERT INTO laps (lap_id, session_id, lap_number, lap_time, sector_1_time, sector_2_time, sector_3_time) VALUES
            (1, 1, 1, 90, 30, 60, 90), (2, 1, 2, 90, 30, 60, 90), (3, 1, 3, 90, 30, 60, 90), (4, 1, 4, 90, 29, 30, 31),
            (5, 1, 5, 90, 30, 60, 90);
        INSERT INTO samples.telemetry_samples (lap_id, timestamp, distance, speed, sector_index) VALUES
            (1, 100, 0, 0, 0), (1, 130, 0, 0, 1), (1, 161, 0, 0, 2), (1, 190, 0, 0, 2),  -- up to the line
            (2, 200, 0, 0, 0), (2, 230, 0, 0, 1), (2, 261, 0, 0, 2), (2, 290, 0, 0, 0), (2, 299, 0, 0, 0),  -- beyond it
            (3, 300, 0, 0, 0), (3, 310, 0, 0, 1), (3, 320, 0, 0, 2), (3, 330, 0, 0, 2),  -- only a part of the lap
            (5, 500, 0, 0, 0), (5, 530, 0, 0, 1);)sql"));
    const auto done = repair_sector_times(db).value().value();
    EXPECT_EQ(done.repaired, 2);
    EXPECT_EQ(done.unreconstructable, 1);
    EXPECT_EQ(done.without_samples, 1);
    EXPECT_THAT((db.rows<double, double, double>(
                       "SELECT sector_1_time, sector_2_time, sector_3_time FROM laps ORDER BY lap_id")
                     .value()),
                ElementsAre(std::tuple(30, 31, 29), std::tuple(30, 31, 29), std::tuple(30, 60, 90),
                            std::tuple(29, 30, 31), std::tuple(30, 60, 90)));
    // Laps 3 and 5 still don't add up, so the empty result means that a finished repair isn't
    // tried again, not that nothing is left to find.
    EXPECT_FALSE(repair_sector_times(db).value()) << "once is enough";
}

TEST_F(DataRepairs, personal_bests_take_the_sectors_of_their_lap) {
    // Lap 1 adds up to 90, so its sectors are taken. Lap 2 adds up to 150 and can't correct a
    // best, and lap 3 lacks a sector, so its best is cleared. The last row is right by itself (29
    // + 30 + 31) and needs no lap: there is none with the id 9.
    ASSERT_TRUE(db.run_script(R"sql(
        INSERT INTO laps (lap_id, session_id, lap_number, lap_time, sector_1_time, sector_2_time, sector_3_time) VALUES
            (1, 1, 1, 90, 30, 30, 30), (2, 1, 2, 90, 50, 50, 50), (3, 1, 3, 90, NULL, 30, 30);
        INSERT INTO personal_bests (track_name, car_name, best_lap_time, best_sector_1, best_sector_2, best_sector_3,
            lap_id, achieved_at) VALUES
            ('without', 'a', 90, NULL, NULL, NULL, 1, 1), ('re-read', 'a', 90, 30, 60, 90, 1, 1),
            ('alone', 'a', 90, 30, 60, 90, 2, 1), ('cleared', 'a', 90, 30, 60, 90, 3, 1),
            ('right', 'a', 90, 29, 30, 31, 9, 1);)sql"));
    const auto done = repair_pb_sectors(db).value().value();
    EXPECT_EQ(done.re_read, 1);
    EXPECT_EQ(done.left_alone, 1);
    EXPECT_EQ(done.cleared, 1);
    EXPECT_THAT(
        (db.rows<std::string, Sector>("SELECT track_name, best_sector_3 FROM personal_bests").value()),
        ElementsAre(std::tuple("without", 30), std::tuple("re-read", 30), std::tuple("alone", 90),
                    std::tuple("cleared", std::nullopt), std::tuple("right", 31)));
}

TEST_F(DataRepairs, positions_far_outside_of_any_track_are_removed) {
    // The limit is 100000 in either direction: that value stays and 100001 goes. One bad axis is
    // enough to condemn a position.
    ASSERT_TRUE(db.run_script(R"sql(
        INSERT INTO samples.telemetry_samples (lap_id, timestamp, distance, speed, world_x, world_y, world_z)
            VALUES (1, 1, 1, 1, 100000, 1, 1), (2, 1, 1, 1, 1, -100001, 1);
        INSERT INTO samples.opponent_samples (lap_id, timestamp, opponent_id, world_x, world_z)
            VALUES (1, 1, 1, 100000, 1), (2, 1, 1, 1, 1e9);)sql"));
    ASSERT_TRUE(purge_bad_world_positions(db).value());
    // The player's sample stays and loses its position, here world_x though world_y was at fault.
    // An opponent's sample is deleted as a whole.
    EXPECT_THAT(db.rows<Sector>("SELECT world_x FROM samples.telemetry_samples").value(),
                ElementsAre(100'000, std::nullopt));
    EXPECT_THAT(db.rows<int>("SELECT lap_id FROM samples.opponent_samples").value(), ElementsAre(1));
}

}
