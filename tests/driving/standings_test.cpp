/*
 * Checks the gaps in seconds between cars, and what is remembered of a car from frame to frame.
 * compute_gaps writes its results into the field it is given, so the first test changes the
 * driver's position and calls it again. The second sends frame after frame to one Standings
 * object, whose answers depend on the earlier ones.
 */
#include "driving/standings/standings.h"

#include <gtest/gtest.h>

using namespace driving;
using telemetry::CarLocation;
using telemetry::OpponentData;

namespace {

OpponentData car(int id, std::optional<int> position, int lap, float fraction) {
    OpponentData car{.id = id, .lap_number = lap, .lap_distance = fraction, .is_active = true};
    car.race_position = position;
    car.speed = 180;
    return car;
}

TEST(Gaps, are_seconds_on_the_road) {
    telemetry::SessionOpponents field{
        .opponents = {car(7, 3, 4, 0.8F), car(5, 1, 5, 0.1F)}, .player_position = 2, .total_cars = 3};
    // 180 km/h are 50 m/s. Car 5 is at 5.1 laps against the driver's 4.9, and 0.2 of 5000 m make
    // 20 s; car 7 at 4.8 is 500 m or 10 s behind.
    const PlaceInRace driver{.lap_fraction = 0.9F, .lap_number = 4, .track_length = 5000};
    compute_gaps(field, driver);
    EXPECT_EQ(field.opponents[0].id, 5);
    EXPECT_NEAR(field.gap_to_ahead.value(), 20, 1e-4);
    EXPECT_NEAR(field.gap_to_leader.value(), 20, 1e-4);
    EXPECT_NEAR(field.gap_to_behind.value(), 10, 1e-4);

    field.player_position = 0;  // unknown: whoever is nearest
    compute_gaps(field, driver);
    EXPECT_NEAR(field.gap_to_ahead.value(), 20, 1e-4);
    EXPECT_NEAR(field.gap_to_behind.value(), 10, 1e-4);

    field.player_position = 1;
    compute_gaps(field, driver);
    EXPECT_FALSE(field.gap_to_ahead || field.gap_to_leader);

    field = {.opponents = {car(7, 3, 4, 0.8F)}, .player_position = 4, .total_cars = 4};
    compute_gaps(field, {.track_length = 0});
    EXPECT_NEAR(field.gap_to_ahead.value(), 0.2, 1e-6) << "by its place alone";
    EXPECT_FALSE(field.gap_to_behind);
}

TEST(Standings, remember_what_a_car_has_told) {
    Standings standings;
    telemetry::TelemetryData frame;
    OpponentData known = car(7, 3, 4, 0.8F);
    known.pit_status = CarLocation::OnTrack;
    known.best_lap_time_ms = 90'000;
    frame.opponents.opponents = {known};
    EXPECT_FALSE(standings.step(frame, 5000).opponents[0].pit_stops);
    // The later frames carry no best lap, so the 90'000 has to come from memory. The stop counts
    // from the pit entry on, and once for the whole way through.
    known.best_lap_time_ms.reset();
    for (const auto place :
         {CarLocation::PitEntry, CarLocation::InPitBox, CarLocation::PitExit, CarLocation::OnTrack}) {
        known.pit_status = place;
        frame.opponents.opponents = {known};
        const auto seen = standings.step(frame, 5000).opponents[0];
        EXPECT_EQ(seen.pit_stops, 1);
        EXPECT_EQ(seen.best_lap_time_ms, 90'000);
    }
}

}
