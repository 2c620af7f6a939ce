/*
 * Writes telemetry frames in batches and checks what comes back: which values are kept, limited,
 * emptied or refused, and which other cars are stored. The fixture writes straight through the
 * samples connection. The SampleWriter tests move that connection into a Guarded, so from there on
 * they read through db, where the tables carry the prefix samples. With the writer a frame passes
 * through add, flush and drain before a query can count on it.
 */
#include "database/driving/lap_samples.h"

#include "database/driving/driver.h"
#include "database/driving/sample_writer.h"
#include "simulator/frames.h"
#include "telemetry/told.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace database;
using telemetry::TelemetryData;
using telemetry::Vec3;
using testing::ElementsAre;
using testing::Optional;

namespace {

constexpr float inf = std::numeric_limits<float>::infinity();

class LapSamples : public DrivingTest {
protected:
    // Lap 1 is the default because it is the id of the first lap driven in a test; several tests
    // store samples for it without driving a lap at all.
    static SampleBatchEntry entry(TelemetryData frame, std::int64_t lap = 1) {
        return {lap, std::make_shared<const TelemetryData>(std::move(frame))};
    }
    Result<std::size_t> write(std::vector<TelemetryData> frames) {
        std::vector<SampleBatchEntry> batch;
        batch.reserve(frames.size());
        for (TelemetryData& frame : frames) batch.push_back(entry(std::move(frame)));
        return insert_sample_batch(samples, batch);
    }
    template <class... Columns>
    auto stored(const char* columns) {
        const std::string sql = fmt::format("SELECT {} FROM telemetry_samples", columns);
        return samples.row<Columns...>(Sql::assembled(sql)).value();
    }
    std::int64_t count(const char* table) {
        const std::string sql = fmt::format("SELECT COUNT(*) FROM {}", table);
        return samples.row<std::int64_t>(Sql::assembled(sql)).value();
    }
};

TEST_F(LapSamples, a_driven_lap_reads_back) {
    start({.track = "spa", .car = "Porsche 911 GT3 R"});
    const std::int64_t lap = drive({});
    std::vector<TelemetryData> driven;
    for (TelemetryData& frame : simulator::lap_as_frames(simulator::Drive({.cars = 3}), 2))
        if (driven.empty() || frame.timestamp > driven.back().timestamp + 0.09)
            driven.push_back(std::move(frame));
    ASSERT_GT(driven.size(), 500);
    // Fuel that was not told must come back untold and not as 0, and a kerb vibration comes back
    // only with its published flag set.
    driven[0].fuel = {};
    driven[1].kerb_vibration = 0.4F;
    driven[1].kerb_vibration_published = true;
    ASSERT_THAT(write(driven), Optional(driven.size()));

    const auto read = get_lap_samples(db, lap).value();
    ASSERT_EQ(read.size(), driven.size());
    EXPECT_THAT(count_lap_samples(db, lap), Optional(driven.size()));
    for (std::size_t i = 0; i < read.size(); i += 100) {
        EXPECT_EQ(read[i].timestamp, driven[i].timestamp);
        EXPECT_EQ(read[i].distance, std::trunc(driven[i].distance));
        EXPECT_EQ(read[i].speed, driven[i].speed);
        EXPECT_EQ(read[i].gear, driven[i].gear);
        EXPECT_EQ(read[i].steer_angle, driven[i].steer_angle);
        EXPECT_EQ(told(read[i].tyre_core_temp), told(driven[i].tyre_core_temp));
        EXPECT_EQ(told(read[i].brake_temp), told(driven[i].brake_temp));
        EXPECT_EQ(read[i].player_world_position, driven[i].player_world_position);
        EXPECT_EQ(read[i].sector_index, driven[i].sector_index);
        EXPECT_EQ(read[i].car, "Porsche 911 GT3 R");
    }
    EXPECT_FALSE(read[0].fuel.is_told());
    EXPECT_EQ(told(read[1].fuel), told(driven[1].fuel));
    EXPECT_EQ(read[1].kerb_vibration_opt(), 0.4F);
    // Of three cars two are opponents. A batch keeps them in each frame, whereas SampleWriter
    // thins them out; the meta table has one row for each opponent.
    EXPECT_EQ(count("opponent_samples"), 2 * static_cast<std::int64_t>(driven.size()));
    EXPECT_EQ(count("opponent_meta"), 2);
    EXPECT_FALSE(get_lap_samples(db, 99)) << "a lap without a session";
}

TEST_F(LapSamples, one_bad_frame_costs_nothing_but_itself) {
    start({});
    const std::int64_t lap = drive({});
    const TelemetryData good{.timestamp = 1, .speed = 100};
    TelemetryData bad = good, odd = good;
    // Without a finite speed the whole frame is refused, yet the batch goes on and reports 2 of 3.
    bad.speed = NAN;
    odd.timestamp = 2;
    odd.distance = inf;
    odd.steer_angle = odd.brake = odd.throttle = odd.rpms = odd.g_lat = NAN;
    odd.tc = odd.fuel = NAN;
    odd.tyre_core_temp = telemetry::Wheels{NAN, inf, 80, 81};
    odd.player_world_position = Vec3{1, 2, NAN};
    EXPECT_THAT(write({good, bad, odd}), Optional(2));
    const auto read = get_lap_samples(db, lap).value();
    ASSERT_EQ(read.size(), 2);
    EXPECT_EQ(read[1].steer_angle, 0);
    // A wheel that is not finite becomes 0 beside the others, but a position needs all its
    // coordinates and is dropped for one NAN.
    EXPECT_THAT(told(read[1].tyre_core_temp), ElementsAre(0, 0, 80, 81));
    EXPECT_FALSE(read[0].tyre_core_temp.is_told() || read[0].brake_temp.is_told()) << "0 °C is a figure";
    EXPECT_EQ(read[1].player_world_position, std::nullopt);
}

TEST_F(LapSamples, what_is_derived_from_a_frame) {
    // Values out of range are limited: rpms -50 to 0, g_lat 9.5 to 7, g_lon -12 to -7 and the
    // vertical 250 to 100. The distance loses its fraction, 1234.9 to 1234.
    TelemetryData frame{
        .distance = 1234.9F, .brake = 0.11F, .throttle = 0.1F, .rpms = -50, .g_lat = 9.5F, .g_lon = -12};
    frame.slip_ratio = telemetry::Wheels{0, -0.13F, 0.5F, 0};
    frame.wheel_slip = telemetry::Wheels{0.1F, -0.1F, 0.3F, 0.1F};
    frame.local_acceleration = {0, 250, 0};
    frame.kerb_vibration = 0.4F;  // but the game publishes none
    frame.opponents.gap_to_ahead = inf;
    frame.unsmoothed_gap_to_behind = 1.5F;
    ASSERT_TRUE(write({frame}));
    EXPECT_EQ((stored<int, double, double, double, double>("distance, rpms, g_lat, g_lon, vert_accel_ms2")),
              std::tuple(1234, 0, 7, -7, 100));
    // Slip of -0.13 with the brake at 0.11 is a lockup, but 0.5 with the throttle at 0.1 is no
    // wheelspin.
    EXPECT_EQ((stored<bool, bool>("lockup, wheelspin")), std::tuple(true, false));
    EXPECT_FLOAT_EQ(stored<float>("slip_balance"), 0.1F);
    using Maybe = std::optional<double>;
    EXPECT_EQ((stored<Maybe, Maybe, Maybe>("kerb_vibration, gap_to_ahead_s, gap_to_behind_raw_s")),
              std::tuple(std::nullopt, std::nullopt, 1.5));
}

TEST_F(LapSamples, of_other_cars_the_place_and_the_first_name_are_kept) {
    const telemetry::OpponentData seen{
        .id = 7, .name = "A. First", .is_active = true, .world_position = Vec3{1, 2, 3}};
    auto renamed = seen, gone = seen, nowhere = seen, lost = seen;
    renamed.name = "B. Second";
    renamed.car_number = "12";  // the game told it late
    gone.is_active = false;
    nowhere.world_position.reset();
    lost.world_position = Vec3{1, NAN, 3};
    TelemetryData first, second;
    first.opponents.opponents = {seen, gone, nowhere, lost};
    second.opponents.opponents = {renamed};
    ASSERT_TRUE(write({first, second}));
    // Only seen and renamed leave a row: the others are inactive, have no position or have one
    // with a NAN in it.
    EXPECT_EQ(count("opponent_samples"), 2);
    // A car number that was missing is filled in later, while a name once stored is not replaced.
    EXPECT_THAT((samples.rows<int, std::string, std::string>(
                     "SELECT opponent_id, car_number, name FROM opponent_meta"))
                    .value(),
                ElementsAre(std::tuple(7, "12", "A. First")));
}

TEST_F(LapSamples, a_batch_is_stored_as_a_whole) {
    ASSERT_TRUE(
        samples.run_script("CREATE TRIGGER full BEFORE INSERT ON telemetry_samples WHEN NEW.timestamp = 3 "
                           "BEGIN SELECT RAISE(ABORT, 'disk full'); END"));
    // The third row fails when two precede it, and the empty table shows that they were undone
    // with it.
    EXPECT_EQ(write({{.timestamp = 1}, {.timestamp = 2}, {.timestamp = 3}}).error().text, "disk full");
    EXPECT_EQ(count("telemetry_samples"), 0);
}

TEST_F(LapSamples, the_other_cars_are_in_every_second_frame_and_in_the_first_of_each_lap) {
    Guarded<Database> shared(std::move(samples));
    SampleWriter writer(shared);
    TelemetryData frame;
    frame.opponents.opponents = {{.id = 7, .is_active = true, .world_position = Vec3{1, 2, 3}}};
    // Timestamps run from 1 to 6. Counting starts afresh with each lap, so 1 and 3 are kept of lap
    // 1, 4 of lap 2 and 6 of lap 3.
    for (const std::int64_t lap : {1, 1, 1, 2, 2, 3}) {
        ++frame.timestamp;
        writer.add(lap, std::make_shared<const TelemetryData>(frame));
    }
    writer.flush();
    ASSERT_TRUE(writer.drain(std::chrono::seconds(60)));
    EXPECT_THAT(db.rows<double>("SELECT timestamp FROM samples.opponent_samples").value(),
                ElementsAre(1, 3, 4, 6));
}

TEST_F(LapSamples, no_frame_is_lost_and_the_loop_never_waits_while_the_file_is_in_use) {
    using namespace std::chrono_literals;
    const LogCapture logged;
    Guarded<Database> shared(std::move(samples));
    SampleWriter writer(shared);
    const auto send = [&](double time) {
        writer.add(1, std::make_shared<const TelemetryData>(TelemetryData{.timestamp = time}));
        writer.flush();
    };
    {
        // The open transaction and its DELETE hold the write lock on the samples file, so the
        // writer's connection cannot store anything until this block ends.
        const auto clean_up = db.begin().value();
        ASSERT_TRUE(db.run("DELETE FROM samples.telemetry_samples"));
        send(1);
        send(2);
        while (!logged.has("[TELEMETRY] DB locked, will retry batch insert next cycle")) writer.drain(1ms);
        EXPECT_FALSE(writer.has_written(writer.mark()));
    }
    // Batches that wait for a retry go in before newer ones, hence the order 1, 2, 3 below.
    send(3);
    EXPECT_TRUE(writer.is_empty());
    ASSERT_TRUE(writer.drain(60s));
    EXPECT_THAT(db.rows<double>("SELECT timestamp FROM samples.telemetry_samples").value(),
                ElementsAre(1, 2, 3));

    {
        // Holding the guard keeps the writer from the database. Batches pile up in the channel,
        // and what no longer fits stays in the writer, as flush does not wait.
        const auto somebody_else = shared.lock();
        for (int i = 0; i < 250; ++i) send(4);
        EXPECT_FALSE(writer.is_empty()) << "the channel is full";
    }
    ASSERT_TRUE(writer.drain(60s));
    // The first drain empties the channel; only then can this flush hand over the frames left in
    // the writer, and the second drain sees them stored.
    writer.flush();
    ASSERT_TRUE(writer.drain(60s));
    EXPECT_TRUE(writer.has_written(writer.mark()));
    EXPECT_EQ(db.row<int>("SELECT COUNT(*) - 3 FROM samples.telemetry_samples").value(), 250);

    // A missing table is no lock: the batch is logged as failed and not kept for a retry, so drain
    // still comes to an end.
    ASSERT_TRUE(shared.lock()->run_script("DROP TABLE telemetry_samples"));
    send(5);
    EXPECT_TRUE(writer.drain(60s));
    EXPECT_TRUE(logged.has("Failed to batch insert telemetry: no such table"));
}

}
