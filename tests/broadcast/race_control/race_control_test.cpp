/*
 * Runs race control against a real HTTP server on this machine, whose next reply each test
 * chooses, and checks both what callers get back and which requests went out. The fixture joins a
 * room at that server's address, so a test sets `next`, calls a method and then reads the list of
 * requests. Counting them proves that a refusal came before anything was sent. Time comes from the
 * manual clock, so nothing depends on how fast a test runs.
 */
#include "broadcast/studio.h"
#include "simulator/http_server.h"

#include <gmock/gmock.h>

namespace broadcast {
namespace {

using Answer = simulator::HttpServer::Answer;
using testing::HasSubstr;
using testing::StartsWith;

// `next` comes before `web` because the server's handler reads it, so it has to be built first and
// destroyed last. The handler copies the answer under the lock, since a test replaces it from its
// own thread.
struct RoomService {
    Guarded<Answer> next{Answer{R"({"ok":true})"}};
    simulator::HttpServer web{0, [this](const std::string&) { return *next.lock(); }};
};

// The order of the bases matters: RoomService is built before Studio, so its port is known when
// the service address is put together, and it outlives whatever in Studio may still call it.
struct Stewards : testing::Test, RoomService, Studio {
    const std::string token = "s3cret-token";

    Stewards() : Studio(fmt::format("http://127.0.0.1:{}", web.port())) { join("sunday", token); }
    // Runs after each test of this fixture, so no path, failing or not, may write the room token
    // to the log.
    void TearDown() override { EXPECT_FALSE(log.has(token)) << log.text(); }

    void join(const std::string& id, const std::string& with, bool shares = true) {
        configure([&](auto& config) {
            config.race_control_room_id = id;
            config.race_control_room_token = with;
            config.race_control_share_to_website = shares;
        });
    }
    RaceControlRoom room_answering(Answer answer) {
        *next.lock() = std::move(answer);
        return get_race_control_room(service, *store);
    }
    std::vector<std::string> requests() { return *web.requests.lock(); }
};

TEST_F(Stewards, a_claim_says_why_it_failed) {
    // Each text is the beginning of the expected error. In the 409 body the line break becomes a
    // space and the twelve characters of the token become twelve asterisks. The blank body has 2
    // << 20 = 2097152 bytes, twice the limit.
    const std::pair<Answer, std::string> cases[] = {
        {{R"({"ok":false})"}, "Server rejected claim"},
        {{R"({"ok":false,"error":"Room is taken"})"}, "Room is taken"},
        {{R"({"created_at_ms":5})"}, "Invalid response from server: missing field `ok`"},
        {{"<html>"}, "Invalid response from server: "},
        {{std::string(2 << 20, ' ')}, "Invalid response from server: Longer than 1048576 bytes"},
        {{"no\n" + token + std::string(900, 'x'), 409}, "HTTP 409: no ************xxx"},
        {{.status = 307, .header = "Location: /elsewhere"}, "HTTP 307: "}};
    for (const auto& [answer, text] : cases) {
        const std::string error = room_answering(answer).claim().error().text;
        EXPECT_THAT(error, StartsWith(text));
        // The 409 body has 900 letters after the token, so a server's text must be cut before it
        // goes into the error.
        EXPECT_LT(error.size(), 520U);
    }
    EXPECT_EQ(room_answering({R"({"ok":true,"created_at_ms":5})"}).claim(), 5);

    const auto refusal = [](const RaceControlRoom& room) { return room.claim().error().text; };
    EXPECT_EQ(refusal({service, "", ""}), "Empty room id");
    EXPECT_EQ(refusal({service, "a", ""}), "Empty room token");
    EXPECT_EQ(refusal({service, "a", "b\r\nHost: evil"}), "Network error: invalid header value");
    EXPECT_EQ(refusal({account::Service(""), "a", "b"}), "Network error: no service configured");
    // The seven cases and the successful claim make eight requests; the four refusals above add
    // none.
    EXPECT_EQ(requests().size(), std::size(cases) + 1);
}

TEST_F(Stewards, a_room_is_valid_by_the_clock_of_the_service) {
    using enum RoomStatus;
    // Both times come from the reply: expiry at 1001 is valid when the server's time is 1000,
    // while 1000 against 1000 is expired. An existing room without an expiry time is valid even
    // when `ok` is false.
    const std::pair<Answer, RoomStatus> cases[] = {
        {{R"({"ok":true,"exists":true,"expires_at_ms":1001,"server_ts_ms":1000})"}, valid},
        {{R"({"ok":true,"exists":true,"expires_at_ms":1000,"server_ts_ms":1000})"}, expired},
        {{R"({"ok":false,"exists":true,"server_ts_ms":1000})"}, valid},
        {{R"({"ok":true,"expires_at_ms":1001})"}, missing},
        {{"", 403}, invalid_credentials},
        {{"", 500}, network_error}};
    for (const auto& [answer, status] : cases) {
        const auto found = room_answering(answer).verify();
        EXPECT_EQ(found.status, status) << answer.body;
        EXPECT_EQ(found.valid, status == valid);
        EXPECT_EQ(found.error.has_value(), answer.status != 200);
    }
    // Without a token the room is missing at once, so the count of requests stays at the six from
    // the loop.
    join("sunday", "");
    EXPECT_EQ(room_answering({}).verify().status, missing);
    EXPECT_EQ(requests().size(), std::size(cases));
}

TEST_F(Stewards, nothing_leaves_while_sharing_is_off_but_the_end_of_the_room) {
    join("sunday", token, false);
    EXPECT_EQ(to_json(race_control.publish_penalty({})), R"({"ok":false,"reason":"sharing_disabled"})");
    EXPECT_EQ(to_json(race_control.poll_penalties({})),
              R"({"ok":true,"reason":"sharing_disabled","server_ts_ms":0,"penalties":[]})");
    // Sharing is still off here, yet without a service the poll reports an error instead of an
    // empty list.
    const account::Service none("");
    EXPECT_NE(RaceControl(none, *store, safety_car, clock, kept_safety_car).poll_penalties({}).error,
              std::nullopt)
        << "a steward has to know that no room will help";
    EXPECT_TRUE(race_control.vsc_start({}).status.active);
    EXPECT_TRUE(requests().empty());
    EXPECT_EQ(to_json(race_control.end_session()), R"({"ok":true})");
    EXPECT_THAT(requests().at(0), StartsWith("POST /race-control/end "));
}

TEST_F(Stewards, a_service_that_fails_stops_neither_the_safety_car_nor_forgetting_the_token) {
    *next.lock() = {token, 500};
    EXPECT_EQ(to_json(race_control.poll_penalties({{7}})),
              R"({"ok":false,"error":"HTTP 500: ************","server_ts_ms":0,"penalties":[]})");
    // Stopping succeeds although the service answers 500 and no safety car was out. The
    // announcement is still tried, and its failure goes to the log.
    EXPECT_TRUE(race_control.vsc_stop().ok);
    EXPECT_THAT(
        requests().back(),
        HasSubstr(
            R"({"id":"vsc_end-1773480605000","ts_ms":0,"race_number":"","command":"vsc_end","label":"VSC",)"
            R"("label_long":"Virtual Safety Car ending.","reason":"","lap":null,"sector":null,"pp":null})"));
    EXPECT_TRUE(log.has("[VSC] Announcement publish failed (vsc_end): HTTP 500"));

    // Without this check the later one could pass because the token had never been stored.
    ASSERT_TRUE(folder.secrets.entries.contains("room_token"));
    end_race_control_session(service, *store);
    EXPECT_FALSE(folder.secrets.entries.contains("room_token"));
    EXPECT_EQ(store->get()->ui.overlay_server.race_control_room_id, "sunday");
}

TEST_F(Stewards, the_first_poll_of_a_run_hears_the_whole_evening) {
    *next.lock() = {"", 500};
    // The caller asks for 7, but 0 is sent until a poll has succeeded. This one fails, so the next
    // sends 0 again, and the third sends its own 8.
    std::ignore = race_control.poll_penalties({{7}});
    *next.lock() = {R"({"ok":true,"server_ts_ms":9})"};
    for (const std::int64_t since : {7, 8}) std::ignore = race_control.poll_penalties({{since}});
    EXPECT_THAT(requests(), testing::ElementsAre(HasSubstr(R"({"since":0})"), HasSubstr(R"({"since":0})"),
                                                 HasSubstr(R"({"since":8})")));
}

TEST_F(Stewards, a_safety_car_stays_out_when_the_program_is_started_again) {
    // Builds a new RaceControl around a fresh safety car, so an active status here can come only
    // from the kept file.
    const auto after_restart = [&] {
        Guarded<overlays::VirtualSafetyCar> fresh;
        return RaceControl(service, *store, fresh, clock, kept_safety_car).vsc_status().status;
    };
    EXPECT_FALSE(after_restart().active);
    const auto out = race_control.vsc_start({.speed_limit_kmh = 60}).status;
    EXPECT_TRUE(same_record(after_restart(), out));
    clock.advance(std::chrono::hours(24));
    EXPECT_FALSE(after_restart().active) << "the next evening";
    std::ignore = race_control.vsc_start({});
    std::ignore = race_control.vsc_stop();
    EXPECT_FALSE(after_restart().active);
}

TEST_F(Stewards, the_limits_follow_the_settings_between_two_safety_cars) {
    const auto limit = [&] { return race_control.vsc_status().status.speed_limit_kmh; };
    configure([](auto& config) { config.vsc.speed_limit_kmh = 80; });
    EXPECT_EQ(limit(), 80);
    std::ignore = race_control.vsc_start({.speed_limit_kmh = 60});
    // Changed while the safety car is out, so the running 60 stays. The later change to bind_lan
    // doesn't bring in the 100 either.
    configure([](auto& config) { config.vsc.speed_limit_kmh = 100; });
    std::ignore = race_control.vsc_stop();
    configure([](auto& config) { config.bind_lan = true; });
    EXPECT_EQ(limit(), 60);
}

}
}
