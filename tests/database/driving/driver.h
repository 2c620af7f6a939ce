/*
 * Tests derive from this fixture to write sessions and laps through the same calls that the store
 * offers, naming only what matters to them. A session is started first, and its id is then given
 * to the laps driven in it. Failures are reported with EXPECT, since ASSERT cannot be used in a
 * function that returns a value.
 */
#pragma once
#include "database/driving/lap_samples.h"
#include "database/driving/sessions_and_laps.h"
#include "database/store.h"

// A driver whose sessions and laps a test writes down in few words.
class DrivingTest : public StoreTest {
protected:
    struct Session {
        std::string track = "spa";
        std::string car = "Porsche 911 GT3 R";
        std::optional<std::string> game = "acc";
        std::uint8_t type = 0;
    };
    std::int64_t start(const Session& session) {
        // Each session starts an hour after the last, so sessions can be ordered by time.
        clock.advance(std::chrono::hours(1));
        return database::create_session(db, {{session.track}, {session.car}, session.type, session.game})
            .value();
    }

    struct Lap {
        // Fits a test with a single session, if that is the first one in an empty table.
        std::int64_t session = 1;
        double time = 100;  // 0: still open
        int number = 2;
        double start_speed = 180;
        bool pits = false, valid = true;
        const char* excluded = nullptr;
        std::optional<std::string> layout = {};
        std::string car = {};
        std::optional<int> rain = {};
        bool weather_turned = false;
        int samples = 0;
    };
    std::int64_t drive(const Lap& lap) {
        using namespace database;
        const std::int64_t id =
            create_lap(db, {lap.session, lap.number, lap.start_speed, lap.layout, {lap.car}}).value();
        // An open lap skips completion but still gets its validity and conditions.
        if (lap.time > 0) {
            EXPECT_TRUE(complete_lap(db, id, {lap.time, lap.pits}));
        }
        EXPECT_TRUE(set_lap_valid(db, id, lap.valid));
        EXPECT_TRUE(record_lap_conditions(
            db, id, {.rain_intensity_max = lap.rain, .weather_turned = lap.weather_turned}));
        if (lap.excluded) {
            EXPECT_TRUE(exclude_lap_from_coaching(db, id, lap.excluded, 0));
        }
        // Each sample is a batch of its own, 10 further along than the last: 12 samples run from 0
        // to 110.
        for (int i = 0; i < lap.samples; ++i) {
            telemetry::TelemetryData frame;
            frame.timestamp = i;
            frame.distance = static_cast<float>(i) * 10;
            frame.is_valid_lap = true;
            frame.player_world_position = telemetry::Vec3{static_cast<float>(i), 2, 3};
            EXPECT_TRUE(insert_sample_batch(
                samples, std::array{SampleBatchEntry{
                             id, std::make_shared<const telemetry::TelemetryData>(std::move(frame))}}));
        }
        return id;
    }
};
