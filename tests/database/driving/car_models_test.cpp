/*
 * A car may appear under many livery names, and these tests check that its history is shared once
 * the names are known to be one model. One helper writes an evening's worth of data under a name,
 * the other reads it all back as a row of nine figures. The car's lap time doubles as the value of
 * its pressures and steering, so a figure also tells whose data was found. The row is compared
 * before and after the models are remembered.
 */
#include "database/driving/car_models.h"

#include "database/coaching/consistency.h"
#include "database/coaching/focus_outcomes.h"
#include "database/coaching/steering_baselines.h"
#include "database/corners/corner_performance.h"
#include "database/driving/driver.h"
#include "database/driving/personal_bests.h"
#include "database/driving/reference_laps.h"
#include "database/driving/session_history.h"
#include "database/setups/history.h"
#include "database/setups/snapshots.h"
#include "database/setups/tyre_pressures.h"

#include <gmock/gmock.h>

namespace database {
namespace {

using testing::ElementsAre;

const std::string corvette = "TF Sport 2025 #81:LM", other_livery = "TF Sport 2025 #33:WEC";
const std::string own_livery = "Corvette Custom Team 2025 #397";  // stored without what follows the model
const std::string another_car = "Inter Europol Competition #88:ELMS25";

struct CarModels : DrivingTest {
    // An evening with one good lap, one lesson and one setup.
    void drive_in(const std::string& car, double time) {
        db.set_active_game("lmu");
        const std::int64_t session = start({.car = car, .game = "lmu"});
        // Lap 2 is the quickest, as the distance from 2 is added to the time: 130 gives laps of
        // 131, 130, 131 and 132.
        for (const int number : {1, 2, 3, 4}) {
            const std::int64_t lap = drive({.session = session,
                                            .time = time + std::abs(number - 2),
                                            .number = number,
                                            .car = car,
                                            .samples = 12});
            EXPECT_TRUE(update_personal_best(db, {.track = {"spa"},
                                                  .car = {car},
                                                  .lap_id = lap,
                                                  .lap_time = time + std::abs(number - 2),
                                                  .game = "lmu"}));
            EXPECT_TRUE(insert_corner_performance(db,
                                                  {.track_name = "spa",
                                                   .car_name = car,
                                                   .corner_number = 1,
                                                   .lap_id = lap,
                                                   .entry_speed = 200,
                                                   .apex_speed = 90,
                                                   .exit_speed = 120,
                                                   .time_in_corner = static_cast<float>(time)},
                                                  {}));
        }
        // The practice is filed under the display name, which is why the reader below looks its
        // losses up by that name too.
        const PracticeKey practice{session, CarName{car}.display_name(), "spa"};
        EXPECT_TRUE(ensure_session_loss_context(db, practice));
        EXPECT_TRUE(upsert_session_cause_loss(db, practice,
                                              {.segment = 1,
                                               .cause_kind = "loop.action.no_coast",
                                               .measured_loss_s = 2,
                                               .ranked_first_count = 3}));
        EXPECT_TRUE(insert_setup_snapshot(
            db, {.car = car, .track = "spa", .session_id = std::to_string(session), .setup_hash = car}));
        EXPECT_TRUE(save_setup_history(
            db, {.car = car, .track = "spa", .condition_key = "practice_dry_dry", .total_laps = 4}));
        const auto figure = static_cast<float>(time);
        EXPECT_TRUE(save_tire_pressure_reference(
            db, {.key = {car, "spa", "dry"}, .cold_pressure = {figure, 20, 20, 20}}, 0));
        EXPECT_TRUE(save_steering_baseline(db, {"spa"}, {car}, {figure, 30}));
        // A day between evenings gives them a clear order, so that "the latest" has one answer.
        clock.advance(std::chrono::hours(24));
    }

    // What he finds again in this car: evenings, his best lap, the laps to learn from, passes of a corner,
    // lessons, setups and what is known of them, tire pressures and how he steers.
    std::vector<double> found_again(const std::string& name) {
        // Some tables are asked by the full name and others by the display name, so both forms are
        // kept at hand.
        const CarName car{name}, stored{car.display_name()};
        // Each call opens a session of its own, from which the losses of an earlier one are looked
        // up. These sessions have no laps and do not raise the count of evenings.
        const std::int64_t now = start({.car = name, .game = "lmu"});
        const auto best = get_personal_best(db, {.track = {"spa"}, .car = car}).value();
        const auto corner = get_corner_comparison(db, {{"spa"}, {}, stored, 1}, 20).value();
        const auto count = [](const auto& rows) { return static_cast<double>(rows.value().size()); };
        // Whatever is missing becomes 0, so a car without history gives nine zeros. The order here
        // is the order of the expected figures in the test.
        return {count(get_consistency_trend(db, {"spa"}, stored, 20, {}, {})),
                best ? best->best_lap_time : 0,
                count(find_reference_laps(db, {.track = {"spa"}, .car = car, .most_laps = 20})),
                corner ? corner->best.time_in_corner : 0,
                count(load_last_session_losses(db, {now, stored.text, "spa"})),
                count(get_setup_snapshots(db, car, {"spa"})),
                count(get_setup_history_ending_in(db, {car, {"spa"}}, "")),
                get_tire_pressure_reference(db, {name, "spa", "dry"})
                    .value()
                    .value_or(TirePressureReference())
                    .cold_pressure[0],
                load_steering_baseline(db, {"spa"}, car, 0)
                    .value()
                    .value_or(SteeringBaseline())
                    .median_correction_rate};
    }
};

TEST_F(CarModels, a_car_in_another_livery_is_the_same_car) {
    drive_in(corvette, 130);
    drive_in(own_livery, 131);
    drive_in(another_car, 125);
    // No model is known yet: the car finds its own evening only, and another livery of it finds
    // nothing.
    EXPECT_THAT(found_again(corvette), ElementsAre(1, 130, 2, 130, 1, 1, 1, 130, 130));
    EXPECT_THAT(found_again(other_livery), ElementsAre(0, 0, 0, 0, 0, 0, 0, 0, 0));

    // The third livery never drove, yet it must find the same history as the two that did.
    for (const std::string& car : {corvette, other_livery, own_livery})
        ASSERT_TRUE(remember_car_model(db, {car}, "Chevrolet_Corvette_Z06_GT3R GT3"));
    ASSERT_TRUE(remember_car_model(db, {another_car}, "Ligier_JSP325 LMP3"));
    for (const std::string& car : {corvette, other_livery, own_livery})
        EXPECT_THAT(found_again(car), ElementsAre(2, 130, 4, 130, 1, 2, 2, 131, 131)) << car;
    // The car of another model keeps its single evening, untouched by the merging.
    EXPECT_THAT(found_again(another_car), ElementsAre(1, 125, 2, 125, 1, 1, 1, 125, 125));

    // The answer tells whether anything changed: true for a model that differs from the remembered
    // one, false when the same is said again.
    EXPECT_TRUE(remember_car_model(db, {other_livery}, "Chevrolet_Corvette_Z06_LMGTE GTE").value());
    EXPECT_FALSE(remember_car_model(db, {other_livery}, "Chevrolet_Corvette_Z06_LMGTE GTE").value())
        << "no news";
    ASSERT_TRUE(remember_car_model(db, {"Team WRT 2024 #31:LM"}, "BMW_M4_LMGT3_2023 GT3"));
    // A similar model name is not enough to join two cars, so this name stands for itself alone.
    EXPECT_EQ(names_of_car(db, "bmw_m4_gt3").value(), R"(["bmw_m4_gt3"])") << "that of another game";
}

}
}
