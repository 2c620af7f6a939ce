#include "base/log.h"
#include "simulator/published_block.h"
#include "simulator/udp_server.h"
#include "telemetry/forza/datagram.h"
#include "telemetry/forza/frame.h"
#include "telemetry/stand_in/lock_step.h"
#include "telemetry/told.h"

#include <gtest/gtest.h>

using namespace telemetry;
using namespace telemetry::forza;
using Kind = TelemetryError::Kind;

namespace {

using Number = Field<float>;
using Byte = Field<std::uint8_t>;

struct ForzaFrame : testing::Test {
    std::vector<std::byte> bytes = std::vector<std::byte>(331);
    simulator::WrittenFields fields{bytes};
    Laps laps;

    std::string track_at(std::uint16_t lap, float travelled, std::int32_t ordinal) {
        fields.set(Field<std::uint16_t>{300}, lap);
        fields.set(Number{280}, travelled);
        fields.set(Field<std::int32_t>{327}, ordinal);
        laps.follow(Fields(bytes));
        return laps.track().key;
    }
};

TEST_F(ForzaFrame, is_converted_exactly) {
    fields.set(Field<std::int8_t>{308}, 127);
    fields.set(Byte{303}, 255);
    fields.set(Field<Wheels>{256}, {212, 32, 32, 32});
    fields.set(Field<Wheels>{132}, {1, 1, 1, 0});
    fields.set(Field<std::array<std::int32_t, 4>>{116}, {0, 0, 0, 1});
    fields.set(Field<std::int32_t>{216}, 4);
    fields.set(Number{284}, 90);
    fields.set(Number{292}, 91.5F);
    laps.follow(Fields(bytes));
    const TelemetryData read = car_frame(Fields(bytes), laps);
    EXPECT_EQ(read.gear, -1);
    EXPECT_EQ(read.steer_angle, 180);
    EXPECT_EQ(read.throttle, 1);
    EXPECT_EQ(told(read.tyre_core_temp), (Wheels{100, 0, 0, 0}));
    EXPECT_EQ(read.session.wetness, 0.75F);
    EXPECT_EQ(read.surface_grip, 0.5F);
    EXPECT_EQ(read.kerb_vibration, 1);
    EXPECT_EQ(read.vehicle_class, "S1");
}

TEST_F(ForzaFrame, believes_a_track_that_is_as_long_as_it_should_be) {
    const LogCapture log;
    EXPECT_EQ(track_at(2, 0, 21), "forza_21");
    EXPECT_EQ(track_at(3, 4000, 21), "forza_21");  // seen from its middle
    EXPECT_EQ(log.count("Track ordinal"), 0U);
    EXPECT_EQ(track_at(4, 9880, 21), "forza_21");  // laps of one session keep one track
    EXPECT_TRUE(
        log.has("[FORZA] Track ordinal 21 confirmed: measured lap 5880 m matches Silverstone Racing "
                "Circuit Grand Prix Circuit (5890 m)"));
    EXPECT_EQ(track_at(1, 0, 21), "Silverstone");
    EXPECT_EQ(laps.track().layout, "Grand Prix Circuit");

    track_at(2, 0, 21);
    EXPECT_EQ(track_at(3, 5000, 21), "forza_21");
    EXPECT_EQ(track_at(4, 10'890, 21), "forza_21");  // once rejected, always rejected
    EXPECT_EQ(track_at(1, 0, 21), "forza_21");
    EXPECT_EQ(log.count("[FORZA] Track ordinal 21 rejected"), 1U);
}

TEST_F(ForzaFrame, names_a_track_that_only_this_game_has) {
    const auto after_a_lap = [&](std::int32_t ordinal, float length) {
        track_at(1, 0, ordinal);
        track_at(2, 100, ordinal);
        track_at(3, 100 + length, ordinal);
        return track_at(1, 0, ordinal);
    };
    EXPECT_EQ(after_a_lap(67, 4800), "Maple Valley Full Circuit");
    EXPECT_EQ(after_a_lap(78, 16'400), "forza_78");  // Fujimi Kaido, which would be taken for Fuji
    EXPECT_EQ(after_a_lap(9999, 4800), "forza_9999");
}

TEST_F(ForzaFrame, measures_no_lap_that_it_has_not_seen_whole) {
    const LogCapture log;
    track_at(1, 0, 0);
    track_at(2, 100, 0);
    track_at(4, 9000, 0);
    track_at(5, 9500, 0);
    EXPECT_EQ(log.count("Track ordinal"), 0U);
}

TEST(ForzaReader, hints_now_and_then_at_another_format) {
    ManualClock clock;
    ReaderOptions options;
    auto active = create_telemetry_reader(names::GameKind::Forza, options, clock);
    ASSERT_TRUE(active);
    const simulator::UdpServer game(0);
    const LogCapture log;
    const auto send = [&](std::size_t size) {
        game.send({.sin_family = AF_INET,
                   .sin_port = htons(options.forza_udp_port),
                   .sin_addr = {htonl(INADDR_LOOPBACK)},
                   .sin_zero = {}},
                  std::vector<std::byte>(size));
        EXPECT_FALSE(active->reader->read_frame());
    };
    send(324);
    send(324);
    EXPECT_EQ(active->reader->read_frame().error().kind, Kind::GameNotRunning);
    EXPECT_EQ(log.count("[FORZA] Ignoring 324-byte packet, Forza Horizon format."), 1U);
    send(311);
    EXPECT_EQ(log.count("[FORZA] Ignoring"), 1U);
    clock.advance(std::chrono::seconds(10));
    send(311);
    EXPECT_TRUE(log.has("setting (3 refused)"));
    EXPECT_EQ(log.count("[FORZA] Ignoring 311-byte packet, expected 331 bytes."), 1U);
    send(331);  // in a menu
}

TEST(ForzaReader, keeps_the_last_frame_for_three_seconds) {
    LockStep game("forza", {.cars = 2, .laps = 1});
    ASSERT_TRUE(game.connect());
    ASSERT_TRUE(game.step());
    game.screen = simulator::Screen::menu;
    EXPECT_TRUE(game.step());
    EXPECT_EQ(game.step(3).error().kind, Kind::ConnectionStale);
    game.screen = simulator::Screen::driving;
    EXPECT_TRUE(game.step());
}

}
