/*
 * Tests the stream without a network: a Viewer stands in for the socket and finishes a send only
 * when told to, so a test decides who reads and who stalls. Stream hands a client its next message
 * after the previous one is reported as sent and drops the oldest of those that wait too long in
 * the queue. The tests also cover limits on log lines and on guests, and what a telemetry message
 * contains.
 */
#include "broadcast/server/stream.h"

#include "base/log.h"
#include "broadcast/server/guests.h"
#include "telemetry/frame/telemetry_data.h"

#include <gmock/gmock.h>

namespace broadcast {
namespace {

using names::GameKind;
using testing::HasSubstr;

// Takes a message only when it is told to read.
struct Viewer final : WebSocket {
    Events events;
    std::vector<Text> got;
    bool is_sending = false;

    void listen(Events given) override { events = std::move(given); }
    // A second send before the first is reported as sent breaks the contract of the socket, and
    // the test fails here.
    void send(Text text) override {
        EXPECT_FALSE(std::exchange(is_sending, true));
        got.push_back(std::move(text));
    }
    void close() override {}
    // Each sent() may make the stream call send() again, which sets the flag anew, so the loop
    // runs until nothing is waiting.
    void read_all() {
        while (std::exchange(is_sending, false)) events.sent();
    }
};

const Request upgrade{.method = "GET",
                      .headers = {{"Connection", "keep-alive, Upgrade"},
                                  {"Upgrade", "websocket"},
                                  {"Sec-WebSocket-Version", "13"},
                                  {"Sec-WebSocket-Key", "x"}}};

// Takes the place of the HTTP server, which would hand over the socket after a successful upgrade.
std::shared_ptr<Viewer> join(Stream& stream) {
    auto viewer = std::make_shared<Viewer>();
    stream.ws_handler(upgrade).upgraded(viewer);
    return viewer;
}

TEST(Stream, a_client_that_does_not_read_loses_its_oldest_and_nobody_else_does) {
    const LogCapture log;
    const ManualClock clock;
    Stream stream(clock);
    const auto quick = join(stream), stalled = join(stream);
    for (int tick = 1; tick <= 300; ++tick) {
        stream.send_frame(GameKind::ACC, {.lap_number = tick});
        stream.send_feeds(std::to_string(tick));
        quick->read_all();
    }
    EXPECT_EQ(quick->got.size(), 1U + 600U);
    EXPECT_FALSE(log.has("lagged"));

    stalled->read_all();
    // One message from joining, then what the two queues kept: 256 of 300 frames and 64 of 300
    // feeds. So 44 frames are lost and the first kept is 45, while 236 feeds are lost and the
    // first kept is 237.
    ASSERT_EQ(stalled->got.size(), 1U + 256U + 64U);
    EXPECT_THAT(*stalled->got[1], HasSubstr(R"("lap_number":45,)"));
    EXPECT_EQ(*stalled->got[2], R"({"type":"overlay_data","data":237})");
    // After the message from joining, tick n is at 2n - 1 and 2n, so 599 is the frame of tick 300.
    // The handles are compared, not the strings, which shows that the text was built once.
    EXPECT_EQ(stalled->got.back(), quick->got.at(599)) << "one text for both";
    EXPECT_TRUE(log.has("Client 2 lagged 44 telemetry messages")
                && log.has("Client 2 lagged 236 overlay data messages"));
    EXPECT_EQ(log.count("lagged"), 2U);

    quick->events.ended({});
    EXPECT_TRUE(stream.has_listeners());
    stalled->events.ended({.while_sending = true});
    EXPECT_FALSE(stream.has_listeners());
    EXPECT_EQ(to_json(stream.connections()), R"({"broadcast_capacity":256,"websocket_connections":0})");
}

TEST(Stream, a_stranger_cannot_fill_the_log) {
    const LogCapture log;
    ManualClock clock;
    Stream stream(clock);
    Request stranger = upgrade;
    stranger.headers.emplace_back("Origin", "http://elsewhere.example");
    const auto viewer = join(stream);
    // A thousand rounds of 20 milliseconds make 20 seconds, and each kind of message may leave two
    // lines in that time.
    for (int i = 0; i < 1000; ++i) {
        EXPECT_EQ(stream.ws_handler(stranger).status, 403);
        viewer->events.pinged();
        clock.advance(std::chrono::milliseconds(20));
    }
    EXPECT_EQ(log.count("Rejected WebSocket upgrade"), 2U);
    EXPECT_EQ(log.count("Received ping"), 2U);
}

TEST(Guests, leave_room_for_each_other_and_for_this_machine) {
    Guests guests;
    std::vector<Guests::Place> places;
    const auto admitted = [&](const std::string& address, int times) {
        const std::size_t before = places.size();
        for (int i = 0; i < times; ++i)
            if (auto place = guests.admit({address, address == "here"})) places.push_back(std::move(place));
        return places.size() - before;
    };
    // Each address gets 100 places, and four of them use up the 400 for other machines. The fifth
    // gets none, while this machine isn't counted among them.
    for (const char* address : {"a", "b", "c", "d"}) EXPECT_EQ(admitted(address, 1100), 100U) << address;
    EXPECT_EQ(admitted("e", 1), 0U);
    EXPECT_EQ(admitted("here", 300), 300U);
    // Destroying a Place gives it back, so the address that was turned away now gets its full 100.
    places.clear();
    EXPECT_EQ(admitted("e", 1100), 100U);
}

TEST(Stream, a_frame_has_the_gear_that_the_driver_sees_and_is_always_utf8) {
    telemetry::TelemetryData frame;
    frame.car = "Race Truck \xFF";
    frame.gear = 8;
    // The same frame goes out with gear 4 for RaceRoom and with its own 8 for ACC. The stray byte
    // in the name becomes the replacement character.
    EXPECT_THAT(build_telemetry_ws_message(GameKind::RaceRoom, frame), HasSubstr(R"("gear":4,)"));
    EXPECT_THAT(build_telemetry_ws_message(GameKind::ACC, frame),
                testing::AllOf(HasSubstr(R"("gear":8,)"), HasSubstr("Race Truck \uFFFD")));
}

}
}
