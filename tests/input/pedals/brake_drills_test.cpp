#include "input/pedals/brake_drills.h"

#include "base/record/json.h"
#include "database/coaching/brake_attempts.h"
#include "database/driving/car_models.h"
#include "database/driving/driver.h"

#include <cmath>

namespace input {
namespace {

struct BrakeDrills : DrivingTest {
    DrillAttempt attempt(double score) {
        return {.exercise_type = "corner_trail_brake",
                .session_id = session,
                .lap_id = lap,
                .corner = "La \"Source\"",
                .duration_ms = 4000,
                .score = score,
                .accuracy = 100,
                .smoothness = 0,
                .peak_pressure = 1};
    }
    std::string best() { return to_json(database::get_brake_best_scores(db).value()); }

    const std::int64_t session = start({}), lap = drive({.session = session});
};

TEST_F(BrakeDrills, attempts_count_while_their_lap_does) {
    EXPECT_EQ(save_pedal_drill_attempt(db, attempt(40)), 1);
    EXPECT_EQ(save_pedal_drill_attempt(db, attempt(75)), 2);
    EXPECT_EQ(std::get<0>(db.row<std::string, int>("SELECT pressure_trace, 0 FROM brake_attempts").value()),
              R"({"corner":"La \"Source\"","lap_id":1,"model_version":1,"session_id":1})");

    DrillAttempt elsewhere = attempt(90);
    elsewhere.session_id = start({});
    EXPECT_EQ(save_pedal_drill_attempt(db, elsewhere).error().text,
              "Pedal reference lap is no longer available");
    ASSERT_TRUE(database::exclude_lap_from_coaching(db, lap, "off_track", 0));
    EXPECT_EQ(save_pedal_drill_attempt(db, attempt(90)).error().text,
              "Pedal reference lap is no longer available");
    EXPECT_EQ(best(),
              R"([{"exercise_type":"corner_trail_brake","difficulty":"intermediate","best_score":75.0,)"
              R"("attempt_count":2}])");
}

TEST_F(BrakeDrills, each_corner_has_a_best_score_of_its_own_in_each_car) {
    DrillAttempt other_corner = attempt(90);
    other_corner.corner = "Rivage";
    for (const DrillAttempt& each : {attempt(40), attempt(30), other_corner})
        ASSERT_TRUE(save_pedal_drill_attempt(db, each));
    const auto best_in = [&](std::int64_t of_session, const char* corner) {
        const auto scores = database::get_brake_best_scores(db, of_session, corner).value();
        return scores.empty() ? 0 : scores.at(0).best_score;
    };
    EXPECT_EQ(best_in(session, "La \"Source\""), 40);
    EXPECT_EQ(best_in(start({}), "La \"Source\""), 40) << "on another day";
    EXPECT_EQ(best_in(session, "Stavelot"), 0);
    EXPECT_EQ(best_in(start({.car = "another"}), "La \"Source\""), 0);
    for (const std::string entry : {"another", "Porsche 911 GT3 R"})
        ASSERT_TRUE(database::remember_car_model(db, {entry}, "911"));
    EXPECT_EQ(best_in(start({.car = "another"}), "La \"Source\""), 40) << "the same car after all";
}

TEST_F(BrakeDrills, a_result_out_of_bounds_is_not_written) {
    const std::vector<void (*)(DrillAttempt&)> faults{[](auto& a) { a.exercise_type = "target_pressure"; },
                                                      [](auto& a) { a.lap_id = 0; },
                                                      [](auto& a) { a.corner = ""; },
                                                      [](auto& a) { a.corner.assign(201, 'x'); },
                                                      [](auto& a) { a.duration_ms = 99; },
                                                      [](auto& a) { a.duration_ms = 120'001; },
                                                      [](auto& a) { a.score = 100.5; },
                                                      [](auto& a) { a.accuracy = NAN; },
                                                      [](auto& a) { a.smoothness = -1; },
                                                      [](auto& a) { a.peak_pressure = 1.01; }};
    for (const auto fault : faults) {
        DrillAttempt faulty = attempt(50);
        fault(faulty);
        EXPECT_EQ(save_pedal_drill_attempt(db, faulty).error().text, "Invalid pedal drill result")
            << to_json(faulty);
    }
    EXPECT_EQ(best(), "[]");
}

}
}
