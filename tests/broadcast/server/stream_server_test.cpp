/*
 * Drives the whole server through real sockets: raw HTTP requests, WebSocket frames written byte
 * by byte, restarts and a port that is taken. The fixture sets the PIN and starts the server
 * before each test, on a port that the system picks. Plain requests ask for the connection to be
 * closed, because the helper reads until the server hangs up. What happens on the server's own
 * threads is awaited with comes_true, not checked at once.
 */
#include "broadcast/studio.h"
#include "simulator/tcp_client.h"

#include <gmock/gmock.h>

#include <random>

namespace broadcast {
namespace {

using simulator::TcpClient;
using testing::AllOf;
using testing::HasSubstr;
using testing::StartsWith;

struct Server : testing::Test, Studio {
    // Studio is complete by now with port 0 in its settings, so port() gives a real number only
    // after this start.
    Server() {
        configure([](auto& config) { config.race_control_pin = "1234"; });
        server.start_overlay_server();
    }

    // Reads to the end of the connection, so a request has to carry "Connection: close" or be one
    // after which the server closes by itself.
    std::string answer_to(const std::string& request) const {
        const TcpClient client(port());
        client.send(request);
        return client.read_until();
    }
};

std::string get(std::string_view target, std::string_view method = "GET") {
    return fmt::format("{} {} HTTP/1.1\r\nConnection: close\r\n\r\n", method, target);
}
// The odd case and the charset in Content-Type are deliberate: each POST in these tests also shows
// that such a header is accepted. The PIN is the one set by the fixture.
std::string post(std::string_view path, std::string_view body) {
    return fmt::format(
        "POST {} HTTP/1.1\r\nConnection: close\r\nContent-Type: Application/JSON; charset=utf-8\r\n"
        "X-Race-Control-Pin: 1234\r\nContent-Length: {}\r\n\r\n{}",
        path, body.size(), body);
}

TEST_F(Server, refuses_what_it_cannot_read_and_goes_on) {
    const std::string focus = "/api/camera/focus", ten_megabytes(10 << 20, 'x');
    const std::string malformed = "Failed to parse the request body as JSON: ",
                      misfit = "Failed to deserialize the JSON body into the target type: ";
    // Text that isn't JSON gives 400, while JSON of the wrong shape gives 422. For instance 3.0 is
    // no car index, and 1e39 is beyond the range of a 32-bit float. In the track paths %2F is
    // decoded after the path is split, so "a%2Fb" is one unknown track with a JSON answer, while
    // "a/b" matches no route and gets an empty body.
    const std::tuple<std::string, int, std::string> cases[] = {
        {"nonsense\r\n\r\n", 400, ""},
        {"GET / HTTP/1.1\r\nCookie: " + ten_megabytes + "\r\n\r\n", 431, ""},
        {post(focus, ten_megabytes), 413, "Failed to buffer the request body: "},
        {get("/health/"), 404, "Content-Length: 0"},
        {get("//health"), 404, ""},
        {get("/page.html"), 404, ""},
        {get("/fonts/../page.html"), 404, ""},
        {get("/api/track/briefing/"), 404, "Content-Length: 0"},
        {get("/api/track/briefing/a/b"), 404, "Content-Length: 0"},
        {get("/api/track/briefing/a%2Fb%20%C3%BC"), 404, R"({"error":"unknown_track","query":"a/b ü"})"},
        {get("/api/track/briefing/%FF"), 400, "Invalid URL: "},
        {get("/images/manufacturers/BMW.svg"), 404, ""},
        {get("/images/manufacturers/bmw.svg"), 200, "Content-Length: 345"},
        {get("/spectator/track_map?bg=0"), 200, "Cache-Control: no-store"},
        {get(focus), 405, "Allow: POST"},
        {get("/nothing", "OPTIONS"), 200, "content-type,x-race-control-pin"},
        {get("/ws"), 400, "Connection header did not include 'upgrade'"},
        {get("/api/race-control/poll-penalties?since=1.5"), 400, "Failed to deserialize query string: "},
        {get("/api/race-control/poll-penalties?other=x&since=-5"), 200, "sharing_disabled"},
        {post(focus, "{\"car_index\":1,\"camera\":\"\xFF\"}"), 400, malformed},
        {post(focus, R"({"car_index":1} rest)"), 400, malformed},
        {post(focus, R"({"car_index":3.0})"), 422, misfit},
        {post(focus, R"({"car_index":null})"), 422, misfit},
        {post(focus, R"({"car_index":-1})"), 422, misfit},
        {post("/api/camera/replay", R"({"start_session_time":1e39,"duration_ms":5})"), 422, misfit},
        {post("/api/chat", "{}"), 422, "missing field `message`"},
        {post("/api/chat", R"({"message":"Hello"})"), 400, R"({"error":"Proxy feature not enabled"})"}};
    // A failure prints just the first 200 bytes, as some of these requests hold ten megabytes.
    for (const auto& [request, status, text] : cases)
        EXPECT_THAT(answer_to(request),
                    AllOf(StartsWith(fmt::format("HTTP/1.1 {} ", status)), HasSubstr(text)))
            << request.substr(0, 200);
    // None of the refused camera requests may have reached the game.
    EXPECT_FALSE(log.has("command sent"));
}

TEST_F(Server, tells_its_pages_the_broadcasters_units) {
    EXPECT_THAT(answer_to(get("/spectator/weather_conditions")), HasSubstr(R"(data-units="metric")"));
    // Stays open to the end of the test, so the disconnect awaited below is the server's doing.
    // Units are written into the page, and an open page has to load again to get the new ones.
    TcpClient on_air(port());
    ASSERT_TRUE(on_air.join_stream());
    ASSERT_TRUE(
        store->change([](settings::Config& config) { config.ui.units = settings::DisplayUnits::imperial; }));
    EXPECT_TRUE(comes_true([&] { return log.has("disconnected (id: 1, remaining: 0)"); })) << "it asks again";
    EXPECT_THAT(answer_to(get("/spectator/weather_conditions")), HasSubstr(R"(data-units="imperial")"));
}

TEST_F(Server, drops_whatever_a_websocket_client_sends) {
    std::optional<TcpClient> client(port());
    ASSERT_TRUE(client->join_stream());
    const std::string no_mask(4, '\0');
    // A masked text frame: 0xFF is the mask bit plus 127, which announces an eight-byte length,
    // here 0x200000 = 2 << 20. The length is given as a counted string because it contains zero
    // bytes. The mask of zeros leaves the payload as it is.
    client->send("\x81\xFF" + std::string("\0\0\0\0\0\x20\0\0", 8) + no_mask + std::string(2 << 20, 'x'));
    client->send("\x89\x84" + no_mask + "ping");
    // The pong proves that the two megabytes were read past and the connection survived. It
    // carries no mask, as frames from a server don't.
    EXPECT_EQ(client->read_until("ping"), "\x8A\x04ping");
    EXPECT_TRUE(log.has("Received ping from client 1"));

    server.send_feeds('"' + std::string(60'000, 'x') + "end\"");
    // 0x7E announces a two-byte length. The feed has 60005 bytes and its wrapper 31, together
    // 60036 = 0xEA84, so 0xEA is the high byte of the whole message and not of a fragment.
    EXPECT_THAT(client->read_until("end"), StartsWith("\x81\x7E\xEA")) << "in one frame";
    // These bytes break the protocol, so the server ends the connection. Reading to the end first
    // makes sure that it was the server, and not the reset below.
    client->send("no frame");
    client->read_until();
    client.reset();
    EXPECT_TRUE(comes_true([&] { return log.has("disconnected (id: 1, remaining: 0)"); }));
    EXPECT_TRUE(log.has("WebSocket error for client 1: "));
}

TEST_F(Server, a_restart_ends_idle_connections_and_switching_off_ends_the_stream) {
    const TcpClient idle(port()), viewer(port());
    idle.send("GET /health HTTP/1.1\r\n\r\n");
    // Waits for the whole answer, so that the connection is idle, but still open, when the restart
    // comes.
    idle.read_until("}");
    ASSERT_TRUE(viewer.join_stream());
    ASSERT_TRUE(server.restart_overlay_server());
    idle.send(get("/health"));
    EXPECT_EQ(idle.read_until(), "");
    // The viewer joined before the restart and gets this without joining again, unlike the idle
    // HTTP connection.
    server.send_feeds("7");
    EXPECT_THAT(viewer.read_until("7}"), HasSubstr("overlay_data"));

    // Taken before the switch-off, because the last line needs the port on which the server used
    // to listen.
    const std::uint16_t last_port = port();
    configure([](auto& config) { config.enabled = false; });
    ASSERT_TRUE(server.restart_overlay_server());
    EXPECT_TRUE(comes_true([&] { return !server.has_listeners(); }));
    EXPECT_FALSE(TcpClient(last_port).is_connected());
}

TEST_F(Server, listens_as_soon_as_another_program_has_left_its_port) {
    // Holds the port until the reset below. While it does, trying again must leave the error in
    // place.
    std::optional<HttpServer> another(std::in_place, [](const Request&, const Reply&) {});
    const std::uint16_t taken = another->listen("127.0.0.1", 0).value();
    configure([&](auto& config) { config.port = taken; });
    ASSERT_FALSE(server.restart_overlay_server());
    server.listen_if_port_is_free();
    EXPECT_TRUE(server.status().error);
    another.reset();
    server.listen_if_port_is_free();
    EXPECT_TRUE(server.status().running);
    EXPECT_THAT(answer_to(get("/health")), HasSubstr("200 OK"));
}

// For the thread sanitizer.
TEST_F(Server, frames_clients_restarts_and_settings_all_at_once) {
    // Pins the port that the system chose. With 0 in the settings a restart could move to another
    // one, and the visitors would knock at the old.
    const std::uint16_t same_port = port();
    configure([&](auto& config) { config.port = same_port; });
    const auto visit = [&](const std::stop_token& stop, unsigned seed) {
        const std::string requests[] = {
            get("/api/connections"), get("/api/race-control/poll-penalties"),
            post("/api/race-control/vsc/start", "{}"),
            post("/api/camera/replay", R"({"start_session_time":1,"duration_ms":5})")};
        for (std::minstd_rand random(seed); sleep_unless_stopped(stop, std::chrono::milliseconds(1));) {
            const TcpClient client(same_port);
            if (random() % 3 == 0) {
                client.join_stream();
            } else {
                client.send(requests[random() % std::size(requests)]);
                // Half of the requests are abandoned unread, so the server also has to cope with
                // clients that leave during an answer.
                if (random() % 2 == 0) client.read_until();
            }
        }
    };
    const TcpClient viewer(same_port);
    ASSERT_TRUE(viewer.join_stream());
    {
        // The threads live in this inner block because a jthread asks its function to stop and
        // joins at the end of its scope. The visitors have therefore left before the connections
        // are counted.
        const std::jthread one(visit, 1U), other(visit, 2U), loop([&](const std::stop_token&stop) {
            while (sleep_unless_stopped(stop, std::chrono::milliseconds(2))) {
                server.send_frame(names::GameKind::ACC, std::make_shared<const telemetry::TelemetryData>());
                server.send_feeds("{}");
                server.tell_safety_car_stopped();
            }
        });
        for (std::uint16_t round = 0; round < 30; ++round) {
            configure(
                [&](auto& config) { config.vsc.speed_limit_kmh = round, config.bind_lan = round % 3 == 0; });
            ASSERT_TRUE(server.restart_overlay_server());
            // The same viewer has to go on receiving after each of the thirty restarts.
            EXPECT_TRUE(viewer.skip(20'000));
        }
    }
    // Only the viewer is left. The count is awaited because the server may notice the last
    // departures a little later.
    EXPECT_TRUE(comes_true([&] { return answer_to(get("/api/connections")).ends_with(":1}"); }));
}

}
}
