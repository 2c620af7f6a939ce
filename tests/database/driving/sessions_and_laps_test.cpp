#include "database/driving/sessions_and_laps.h"

#include "base/record/json.h"
#include "database/store.h"

#include <gmock/gmock.h>

using namespace database;

namespace {

class SessionsAndLaps : public StoreTest {
protected:
    std::int64_t start_lap(std::int64_t session, int number) {
        return db.insert("INSERT INTO laps (session_id, lap_number) VALUES (?1, ?2)", session, number)
            .value();
    }
};

TEST_F(SessionsAndLaps, a_lap_is_open_until_it_is_completed) {
    const std::int64_t lap = start_lap(7, 2);
    EXPECT_EQ(
        to_json(get_session_laps(db, 7).value()),
        R"([{"lap_id":1,"lap_number":2,"lap_time":0.0,"sector_1":0.0,"sector_2":0.0,"sector_3":0.0,)"
        R"("is_valid":true,"is_completed":false,"delta":0.0,"start_speed":0.0,"visited_pit_lane":false,)"
        R"("excluded_from_coaching":false,"exclusion_reason":null,"excluded_sector_mask":0}])");

    ASSERT_TRUE(complete_lap(db, lap, {.lap_time = 138.5, .visited_pit_lane = true}));
    const LapData done = get_session_laps(db, 7).value().at(0);
    EXPECT_TRUE(done.is_completed);
    EXPECT_TRUE(done.visited_pit_lane);
    EXPECT_EQ(done.lap_time, 138.5);
}

TEST_F(SessionsAndLaps, laps_left_open_by_an_earlier_run_are_abandoned_once) {
    start_lap(1, 4);
    ASSERT_TRUE(complete_lap(db, start_lap(1, 3), {.lap_time = 100}));
    start_lap(2, 1);
    EXPECT_EQ(sweep_open_laps(db, 2).value(), 1) << "the lap that is being driven stays open";
    EXPECT_EQ(sweep_open_laps(db).value(), 1);
    EXPECT_EQ(sweep_open_laps(db).value(), 0);

    const auto laps = get_session_laps(db, 1).value();
    ASSERT_EQ(laps.size(), 2);
    EXPECT_TRUE(laps[0].is_valid);
    EXPECT_FALSE(laps[1].is_valid);
    EXPECT_EQ(laps[1].exclusion_reason, "abandoned");
}

}
