/*
 * Follows personal bests from the offer of a lap to the figures shown. The helper offer stores a
 * lap and proposes it under longer spellings of track and car, while best asks under short ones,
 * so the two meet only if names are normalised. The tests settle which laps compete with each
 * other, what remains when laps are taken back, and how sectors are checked and joined into an
 * optimal lap.
 */
#include "database/driving/personal_bests.h"

#include "database/driving/driver.h"
#include "database/driving/session_history.h"

#include <gmock/gmock.h>

using namespace database;
using testing::ElementsAre;

namespace {

class PersonalBests : public DrivingTest {
protected:
    // Offers a lap, as the end of it does.
    bool offer(const Lap& lap, std::optional<std::uint8_t> session_type = 0, bool wet = false,
               std::array<double, 3> sectors = {30, 31, 32}) {
        // The lap has to be stored first, because update_personal_best needs its id. True means
        // that the lap was taken as a best.
        return update_personal_best(db, {.track = {"Spa-Francorchamps"},
                                         .car = {"Porsche 911 GT3 R #91"},
                                         .lap_id = drive(lap),
                                         .lap_time = lap.time,
                                         .sectors = sectors,
                                         .session_type = session_type,
                                         .is_wet = wet})
            .value();
    }
    std::optional<double> best(BestOf wanted) {
        wanted.track = {"spa"};
        wanted.car = {"Porsche 911 GT3 R"};
        const auto found = get_personal_best(db, wanted).value();
        return found ? std::optional(found->best_lap_time) : std::nullopt;
    }
};

TEST_F(PersonalBests, three_laps_and_what_they_come_to) {
    const std::int64_t session = start({.car = "Porsche 911 GT3 R #91"});
    const LogCapture logged;
    EXPECT_FALSE(offer({.time = 142, .number = 1, .start_speed = 0, .excluded = "first_lap"}));
    EXPECT_TRUE(
        logged.has("[JUNK_LAP] Refusing PB promotion for excluded lap_id=1 (142 on spa/Porsche 911 GT3 R)"));
    EXPECT_TRUE(offer({.time = 139.5, .number = 2}));
    EXPECT_TRUE(offer({.time = 138.5, .number = 3}));
    EXPECT_FALSE(offer({.time = 138.5, .number = 4})) << "an equal time is no better one";
    EXPECT_THAT(db.rows<double>("SELECT best_lap_time FROM personal_bests").value(), ElementsAre(138.5));
    // Three laps with a time are left: 142 is excluded, and 139.5 and 138.5 average 139 with a
    // deviation of 0.5. The lap of time 0 added next counts nowhere.
    ASSERT_TRUE(db.run("DELETE FROM laps WHERE lap_number = 4"));
    drive({.time = 0, .number = 4});

    const SessionStats stats = get_session_stats(db, session).value();
    EXPECT_EQ(stats.car_name, "Porsche 911 GT3 R");
    EXPECT_EQ(std::tuple(stats.total_laps, stats.valid_laps, stats.invalid_laps), std::tuple(3, 2, 1));
    EXPECT_EQ(std::tuple(stats.best_lap_time, stats.average_lap_time, stats.consistency_std_dev),
              std::tuple(138.5, 139, 0.5));
}

TEST_F(PersonalBests, each_kind_of_lap_has_its_own) {
    start({});
    // Slower laps are accepted after faster ones because session type, weather, layout and game
    // each keep their bests apart.
    EXPECT_TRUE(offer({.time = 100, .layout = "gp"}, 10));
    EXPECT_TRUE(offer({.time = 101, .layout = "gp"}, 4));
    EXPECT_TRUE(offer({.time = 110, .layout = "gp"}, 10, true));
    EXPECT_TRUE(offer({.time = 60}, 10));
    start({.game = "lmu"});
    EXPECT_TRUE(offer({.time = 102, .layout = "gp"}, 10)) << "another simulator";
    start({.game = std::nullopt});
    db.set_active_game("acc");

    EXPECT_EQ(best({}), 60);
    const Layout gp{"gp"};
    EXPECT_EQ(best({.layout = gp}), 100);
    EXPECT_EQ(best({.session_type = 4, .layout = gp}), 101);
    EXPECT_EQ(best({.wet = true, .layout = gp}), 110);
    EXPECT_EQ(best({.layout = Layout{}}), 60);
    EXPECT_EQ(best({.layout = Layout{"short"}}), std::nullopt);
    // The active game decides which bests are searched: the question that found 100 now finds 102.
    db.set_active_game("lmu");
    EXPECT_EQ(best({.layout = gp}), 102);
}

TEST_F(PersonalBests, a_lap_that_was_taken_back_leaves_them_to_the_next_best_one) {
    const std::int64_t session = start({});
    // Dry laps take 98 and 97, wet ones 108 and 107, each pair in falling order so that all of
    // them become a best.
    for (const bool wet : {false, true})
        for (const int number : {2, 3})
            EXPECT_TRUE(offer({.time = (wet ? 110.0 : 100.0) - number, .number = number, .rain = wet ? 3 : 0},
                              0, wet));
    // Takes back lap 3 and later ones in both weathers, so 98 and 108 become the bests again;
    // taking back from 1 on leaves nothing.
    ASSERT_TRUE(take_back_laps(db, session, 3));
    EXPECT_EQ(best({.wet = false}), 98);
    EXPECT_EQ(best({.wet = true}), 108);
    EXPECT_EQ(get_session_stats(db, session).value().total_laps, 2);
    ASSERT_TRUE(take_back_laps(db, session, 1));
    EXPECT_EQ(best({}), std::nullopt);
}

TEST_F(PersonalBests, sectors_that_cannot_belong_to_the_lap_are_left_out) {
    start({});
    const LogCapture logged;
    // 1.9 is too short for a sector and 92 is as long as the whole lap. Both go, with a single
    // message, and 30 stays.
    EXPECT_TRUE(offer({.time = 92}, 0, false, {30, 1.9, 92}));
    EXPECT_EQ(logged.count("CVX-4023: dropping implausible sector(s)"), 1);
    const auto sectors = [&] {
        const auto found = get_personal_best(db, {{"spa"}, {"Porsche 911 GT3 R"}}).value().value();
        return SectorTimes{found.best_sector_1, found.best_sector_2, found.best_sector_3};
    };
    EXPECT_EQ(sectors(), (SectorTimes{30}));
    // Stored sectors are checked again on reading: 30 + 40 + 30 is 100 for a lap of 92, whereas 30
    // + 40 + 22 fits.
    ASSERT_TRUE(db.run("UPDATE personal_bests SET best_sector_2 = 40, best_sector_3 = 30"));
    EXPECT_EQ(sectors(), (SectorTimes{30})) << "8 s too much";
    ASSERT_TRUE(db.run("UPDATE personal_bests SET best_sector_3 = 22"));
    EXPECT_EQ(sectors(), (SectorTimes{30, 40, 22}));
}

TEST_F(PersonalBests, the_optimal_lap_is_made_of_the_best_sectors) {
    const std::int64_t session = start({});
    const auto sector_lap = [&](std::array<int, 3> ms, const Lap& lap) {
        const std::int64_t id = drive(lap);
        for (std::int32_t i = 0; i < 3; ++i)
            ASSERT_TRUE(update_lap_sector(db, id, {i, ms[static_cast<std::size_t>(i)]}));
    };
    const auto optimal = [&] {
        return get_optimal_lap_data(db, {"spa"}, {"Porsche 911 GT3 R #91"}, "acc").value();
    };
    EXPECT_FALSE(optimal());
    EXPECT_TRUE(offer({.time = 92}, 0, false, {30.5, 31, 30.5}));
    EXPECT_FALSE(optimal()) << "no lap has sectors yet";
    // The best sectors come from laps 2 and 3: 30.0 + 31.0 + 30.5 makes 91.5, half a second below
    // the best of 92. A pit lap may give its sectors, one off track may not.
    sector_lap({30'000, 31'500, 30'700}, {.time = 92.2});
    sector_lap({30'600, 31'000, 30'500}, {.time = 92.1, .number = 5, .excluded = "pit_lap"});
    sector_lap({29'000, 30'000, 29'000}, {.time = 88, .excluded = "off_track"});
    sector_lap({29'000, 29'000, 34'000}, {.time = 92});  // one of them was copied
    const auto data = optimal().value();
    EXPECT_EQ(data.optimal_lap_time, 91.5);
    EXPECT_EQ(data.gap_to_optimal, 0.5);
    // This is 91.5 / 92 as a percentage.
    EXPECT_NEAR(data.percentage_unlocked, 99.457, 0.001);
    EXPECT_EQ(data.best_sector_2.lap_number, 5);
    EXPECT_EQ(data.best_sector_2.session_id, session);
    // The first sector of the personal best itself, not the faster 30.0 of lap 2.
    EXPECT_EQ(data.pb_sector_1, 30.5);
    EXPECT_THAT(get_best_sector_lap_ids(db).value(), testing::UnorderedElementsAre(2, 3));
}

}
