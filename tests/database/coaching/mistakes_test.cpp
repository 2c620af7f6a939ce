/*
 * Checks how mistakes stored against sessions are gathered into counts per mistake type and
 * corner, and which sessions and corner numbers still take part. Each test starts sessions and
 * drives laps through the driver fixture, stores mistakes under their ids and reads the counts
 * back as short strings. The order in which sessions are started matters, since only the recent
 * ones are looked at.
 */
#include "database/coaching/mistakes.h"

#include "database/driving/driver.h"

#include <gmock/gmock.h>

using namespace database;
using testing::ElementsAre;

namespace {

struct Mistakes : DrivingTest {
    struct Of {
        std::int64_t session = 0;
        std::string type = "Spin";
        std::optional<std::int32_t> corner = {};
        std::optional<std::int64_t> lap = {};
        bool corner_removed = false;
    };
    void make(const Of& mistake) {
        ASSERT_TRUE(insert_mistake(db, {.session_id = mistake.session,
                                        .lap_id = mistake.lap,
                                        .corner_number = mistake.corner,
                                        .mistake_type = mistake.type,
                                        .severity = 2,
                                        .is_corner_removed = mistake.corner_removed}));
    }
    // "Spin at 3: 2"
    std::vector<std::string> patterns(std::uint32_t limit = 20) {
        std::vector<std::string> texts;
        const auto found = get_mistake_patterns(db, {"spa"}, {"Porsche 911 GT3 R"}, limit).value();
        // A mistake without a corner is printed as corner 0.
        for (const MistakePattern& each : found)
            texts.push_back(
                fmt::format("{} at {}: {}", each.mistake_type, each.corner_number.value_or(0), each.count));
        return texts;
    }
};

TEST_F(Mistakes, of_the_last_ten_sessions_in_this_car_are_a_pattern) {
    // Started before the ten that follow, so its OffTrack has left the window and must not show
    // up.
    const std::int64_t eleventh = start({});
    drive({.session = eleventh});
    make({.session = eleventh, .type = "OffTrack"});
    for (int i = 0; i < 10; ++i) {
        const std::int64_t session = start({});
        drive({.session = session});
        if (i < 3) make({.session = session, .corner = 3});
        if (i < 2) make({.session = session, .corner = 1});
    }
    // Newest of all, yet in another car. If it took one of the ten places, the first Porsche
    // session would drop out and corner 3 would count 2 instead of 3.
    const std::int64_t other_car = start({.car = "Ferrari 296 GT3"});
    drive({.session = other_car});
    make({.session = other_car});
    EXPECT_THAT(patterns(), ElementsAre("Spin at 3: 3", "Spin at 1: 2"));
    EXPECT_THAT(patterns(1), ElementsAre("Spin at 3: 3"));
}

TEST_F(Mistakes, at_a_corner_count_while_it_has_its_number) {
    const std::int64_t session = start({}), lap = drive({.session = session, .layout = "gp"});
    make({.session = session, .corner = 3, .lap = lap});
    make({.session = session, .corner = 4, .lap = lap, .corner_removed = true});
    make({.session = session, .lap = lap});
    // Both counts are 1, so no order is expected between them.
    EXPECT_THAT(patterns(), testing::UnorderedElementsAre("Spin at 3: 1", "Spin at 0: 1"));
    const auto learn = [&](std::string_view layout) {
        ASSERT_TRUE(
            db.run("INSERT INTO learned_corner_epochs VALUES ('spa', 'acc', ?1, ?2)", layout, db.now()));
    };
    // A list first learned for another layout leaves the numbers on gp alone. The one for gp takes
    // corner 3 out, while the mistake without a corner has no number to lose.
    learn("short");
    EXPECT_EQ(patterns().size(), 2);
    learn("gp");
    EXPECT_THAT(patterns(), ElementsAre("Spin at 0: 1"));
}

}
