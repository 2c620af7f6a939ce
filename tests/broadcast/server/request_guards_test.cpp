/*
 * Checks which page origins get a WebSocket or may read an answer, and when a PIN is accepted. The
 * origin checks depend on the request alone, so tables of headers cover them. PinGuard remembers
 * wrong PINs for each machine across its two entry points, so the order of calls matters in its
 * tests, and they move the manual clock by hand.
 */
#include "broadcast/studio.h"

#include <gtest/gtest.h>

namespace broadcast {
namespace {

using namespace std::chrono_literals;

TEST(Origins, only_our_own_pages_get_a_websocket) {
    // Each row is origin, Host header and verdict. Letter case doesn't matter. A LAN address
    // passes when origin and host agree, but a name such as stream-pc is refused even then.
    const std::tuple<const char*, const char*, bool> cases[] = {
        {"HTTP://LOCALHOST:1420", "anything", true},
        {"app://localhost", "localhost:5175", true},
        {"http://LocalHost:5175", "localhost:5175", true},
        {"http://192.168.1.20:5175", "192.168.1.20:5175", true},
        {"http://[::1]:5175", "[::1]:5175", true},
        {"http://192.168.1.20:5175", "localhost:5175", false},
        {"http://localhost:8080", "localhost:5175", false},
        {"http://stream-pc:5175", "stream-pc:5175", false},
        {"http://127.0.0.1.evil.example", "127.0.0.1.evil.example", false},
        {"http://[::1:5175", "[::1:5175", false},
        {"h\xC3\xA4://localhost", "localhost", false},
        {"http://", "", false},
        {"null", "localhost:5175", false}};
    for (const auto& [origin, host, is_allowed] : cases)
        EXPECT_EQ(is_ws_origin_allowed({.headers = {{"origin", origin}, {"Host", host}}}), is_allowed)
            << origin;
    EXPECT_TRUE(is_ws_origin_allowed({}));
}

TEST(Origins, other_pages_may_not_read_our_answers) {
    const auto permitted = [](const char* origin) {
        // The headers of the answer go into a Request just to use its lookup by name.
        const Request answer{.headers = cors_headers({.headers = {{"Origin", origin}}, .port = 5175})};
        return answer.header("Access-Control-Allow-Origin") == origin;
    };
    EXPECT_TRUE(permitted("http://localhost:5175") && permitted("http://127.0.0.1:5175"));
    EXPECT_FALSE(permitted("http://localhost:5176") || permitted("http://192.168.1.20:5175"));
}

struct Pin : testing::Test, Studio {
    const Peer here{"127.0.0.1", true}, tablet{"192.168.1.30"}, laptop{"192.168.1.31"};
    PinGuard guard{*store, clock};

    void set(const char* pin) {
        configure([&](auto& config) { config.race_control_pin = pin; });
    }
    // Gives the body of the refusal, or an empty string when the guard lets the request through.
    std::string refusal(const Peer& peer, const std::string& given) {
        return guard.check_race_control_pin({.headers = {{"x-race-control-pin", given}}, .peer = peer})
            .value_or(Response{})
            .body;
    }
    std::string verify(const Peer& peer, const char* typed) {
        return guard.verify_pin({.peer = peer}, {typed}).body;
    }
};

constexpr std::string_view wrong = R"({"error":"Invalid or missing X-Race-Control-Pin header"})";

TEST_F(Pin, must_be_set_and_match_byte_for_byte) {
    // With no PIN set, verify_pin accepts whatever is typed, while the header check refuses even
    // this machine.
    EXPECT_EQ(verify(tablet, "any"), R"({"ok":true})");
    EXPECT_EQ(refusal(here, ""),
              R"({"error":"Race control PIN not configured. Set one in Settings to enable chat/camera"})");
    set("Pit7");
    EXPECT_EQ(refusal(here, "Pit7"), "");
    for (const char* given : {"", "Pit", "Pit77", "pit7"}) EXPECT_EQ(refusal(here, given), wrong) << given;
    EXPECT_EQ(verify(here, "Pit8"), R"({"error":"Invalid PIN"})");
    set("Bär");
    // A PIN with a non-ASCII letter is refused in the header although both sides hold the same
    // bytes.
    EXPECT_EQ(refusal(here, "Bär"), wrong);
}

TEST_F(Pin, ten_wrong_ones_within_a_minute_lock_that_machine_out_for_a_minute) {
    set("1234");
    for (int i = 0; i < 9; ++i) refusal(tablet, "0000");
    // The first nine have expired after 60 seconds, so the next nine still don't reach ten.
    clock.advance(60s);
    for (int i = 0; i < 9; ++i) refusal(tablet, "0000");
    // Neither a missing PIN nor wrong ones from this machine add to the tablet's count.
    for (int i = 0; i < 20; ++i) refusal(tablet, ""), refusal(here, "0000");
    clock.advance(30s);
    EXPECT_EQ(refusal(tablet, "1234"), "");

    // This is the tenth wrong one within the minute: the correct PIN just before didn't reset the
    // count, and both entry points add to it. The lock starts here, holds at 59 seconds and is
    // gone at 60.
    verify(tablet, "0000");
    clock.advance(59s);
    // No 403, behind which a page forgets its PIN
    const std::string_view locked_out = R"({"error":"Too many wrong PINs: wait a minute."})";
    EXPECT_EQ(guard.verify_pin({.peer = tablet}, {"1234"}).status, 429);
    EXPECT_EQ(refusal(tablet, "1234"), locked_out);
    EXPECT_EQ(verify(tablet, "1234"), locked_out);
    EXPECT_EQ(refusal(laptop, "1234") + refusal(here, "1234"), "");
    clock.advance(1s);
    EXPECT_EQ(refusal(tablet, "1234"), "");
}

}
}
