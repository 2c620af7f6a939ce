/*
 * Runs a ServerList against a local HTTP server whose one answer a test can swap, with settings,
 * account and clock under the test's control. A fetch or a change of settings passes through the
 * list into the block that the game reads, and the tests compare the names read back from there,
 * the counts and the log. The last two tests need none of this and call the checks on custom
 * servers directly.
 */
#include "lan_servers/server_list.h"

#include "account/account_folder.h"
#include "account/service.h"
#include "base/record/json.h"
#include "lan_servers/custom_servers.h"
#include "settings/temporary_settings.h"
#include "simulator/http_server.h"

#include <gmock/gmock.h>

namespace lan_servers {
namespace {

using namespace std::chrono_literals;
using Answer = simulator::HttpServer::Answer;
using Names = std::vector<std::string>;

// The last entry has no address, so it counts as upcoming and does not reach the block.
constexpr const char* five = R"({"servers":[
    {"type":"practice","name":"beta","ip":"203.0.113.1","port":9600,"password":"pitlane"},
    {"type":"competition","name":"Zolder","ip":"203.0.113.2","port":9600},
    {"type":"competition","name":"alpha","ip":"203.0.113.3","port":9600},
    {"type":"hotlap","name":"Monza","ip":"203.0.113.4","port":9600},
    {"type":"competition","name":"later","port":9600}]})";

struct List : account::AccountFolder {
    // The order of the members matters: web answers from next, service needs the port of web, and
    // list is built from members above it and destroyed before them.
    Guarded<Answer> next{Answer{five}};
    simulator::HttpServer web{0, [this](const std::string&) { return *next.lock(); }};
    account::Service service{fmt::format("http://127.0.0.1:{}", web.port())};
    settings::TemporarySettings folder;
    std::unique_ptr<settings::SettingsStore> store = folder.start();
    account::LinkedAccount linked = start();
    platform::GameBlocks games;
    ServerBlock block{games, home.string()};
    ServerList list{*store, service, linked, block, folder.clock};

    void SetUp() override {
        ASSERT_TRUE(linked.save(ours));
        configure([](auto& config) {
            // Double has the address and port of alpha in the service's answer, so it shows only
            // while alpha does not. Off is disabled by its last field.
            config.custom_servers = {{"Home", "192.168.1.20", 9600},
                                     {"Double", "203.0.113.3", 9600},
                                     {"Off", "192.168.1.21", 9600, false}};
        });
    }
    template <class Edit>
    void configure(Edit edit) {
        ASSERT_TRUE(store->change([&](settings::Config& config) { edit(config.lan_servers); }));
    }
    // What the game sees
    [[nodiscard]] Names shown() const {
        // The byte at 8 is the count, and the entries start at 16, 1040 bytes apart, each
        // beginning with its name up to a NUL: entry 2 starts at 16 + 2 * 1040 = 2096. One byte is
        // enough for the count because the list is cut to 100.
        const std::string bytes =
            settings::TemporarySettings::content((home / "CorvexLumoraServers").string());
        Names names;
        for (std::size_t i = 0; i < static_cast<std::size_t>(bytes.at(8)); ++i)
            names.emplace_back(&bytes.at(16 + 1040 * i));
        return names;
    }
    std::size_t fetches_after(std::chrono::seconds time) {
        folder.clock.advance(time);
        // Cleared just before the refresh, so that the size returned covers this one call and no
        // earlier fetch.
        web.requests.lock()->clear();
        list.refresh_if_due();
        return web.requests.lock()->size();
    }
};

TEST_F(List, has_the_services_servers_in_order_then_the_own_and_follows_the_settings) {
    EXPECT_EQ(list.fetch_lan_servers(), 5U);
    EXPECT_THAT(web.requests.lock()->at(0),
                testing::HasSubstr("X-CXL-Key: CXL-ABCDEF\r\nX-VAL-Key: VAL-234567"));
    // Competition comes first, then hotlap, then practice, with the own servers last. Within a
    // type the case of letters is ignored, or Zolder would stand before alpha.
    EXPECT_EQ(shown(), (Names{"alpha", "Zolder", "Monza", "beta", "Home"}));
    EXPECT_TRUE(log.has("4 live API + 1 custom = 5 total (1 upcoming)"));
    EXPECT_TRUE(
        log.has(R"(name=beta, type=Practice, ip=Some("203.0.113.1"), port=Some(9600), is_live=true)"));
    // The password is part of beta's entry in the answer, but must not get into the log.
    EXPECT_FALSE(log.has("pitlane"));

    configure([](auto& config) { config.hide_practice_servers = true; });
    // The change takes effect without another fetch. Of the 5 entries from the service 3 are now
    // live, and the other 2, the hidden beta among them, are counted as upcoming; with Home the
    // total in the status is 5 + 1 = 6.
    EXPECT_TRUE(log.has("3 live API + 1 custom = 4 total (2 upcoming)"));
    EXPECT_EQ(list.status().total_server_count, 6U);

    linked.clear_account();
    EXPECT_TRUE(list.status().api_servers.empty());
    EXPECT_EQ(fetches_after(30s), 0U);
    // With alpha gone its address is free again, so Double appears.
    EXPECT_EQ(shown(), (Names{"Home", "Double"}));
    configure([](auto& config) { config.enabled = false; });
    EXPECT_EQ(shown(), Names{});
}

TEST_F(List, stays_whole_when_the_service_fails) {
    // This asks whether there is a result at all, not whether the count is above zero.
    ASSERT_TRUE(list.fetch_lan_servers());
    // In turn: a refused key, which the message must mask, an error inside a readable answer, a
    // server type that is not known, and 2 MiB of spaces, which is over the length limit.
    const std::pair<Answer, const char*> cases[] = {
        {{"bad key " + ours.key_1, 401}, "API returned HTTP 401: bad key **********"},
        {{R"({"servers":[],"error":"closed"})"}, "API error: closed"},
        {{R"({"servers":[{"type":"league","name":"x"}]})"}, "Failed to parse API response: unknown variant"},
        {{std::string(2 << 20, ' ')}, "Failed to parse API response: Longer than"}};
    for (const auto& [answer, error] : cases) {
        *next.lock() = answer;
        // The fetch still gives the count of the servers kept from before; the failure shows only
        // in last_error.
        EXPECT_EQ(list.fetch_lan_servers(), 5U);
        EXPECT_THAT(list.status().last_error.value_or(""), testing::StartsWith(error));
    }
    *next.lock() = {R"({"servers":[{"type":"hotlap","name":"x","ip":"race.example","port":1}]})"};
    // A host name in place of an address makes the fetch itself fail, yet the block keeps its five
    // names.
    EXPECT_EQ(list.fetch_lan_servers().error().text, "Invalid IP address: race.example");
    EXPECT_EQ(shown().size(), 5U);
}

TEST_F(List, is_cut_to_what_the_game_takes) {
    *next.lock() = {
        to_json(ServersResponse{std::vector<ApiServer>(120, {ServerType::hotlap, "x", "203.0.113.1", 1})})};
    // Own servers come after those of the service, so the cut at 100 drops them along with 20 of
    // the 120.
    EXPECT_EQ(list.fetch_lan_servers(), 100U);
    EXPECT_TRUE(log.has("Too many servers (120), truncating to 100") && log.has("100 live API + 0 custom"));
}

TEST_F(List, is_fetched_at_the_services_interval_and_a_minute_after_a_failure) {
    // The first refresh is due at once. The answer names no interval, and the next fetch comes
    // after 299 + 1 = 300 seconds; that one fails, which makes the following one due after 59 + 1
    // = 60.
    EXPECT_EQ(fetches_after(30s), 1U);
    EXPECT_EQ(fetches_after(299s), 0U);
    *next.lock() = {"", 500};
    EXPECT_EQ(fetches_after(1s), 1U);
    EXPECT_EQ(fetches_after(59s), 0U);
    *next.lock() = {R"({"servers":[],"refresh_interval":18446744073709551615})"};
    EXPECT_EQ(fetches_after(1s), 1U);
    // The interval is the largest 64-bit number of seconds. Added to the clock it must not wrap
    // round to a time already past, which would cause a fetch here.
    EXPECT_EQ(fetches_after(24h), 0U);
    list.reset_fetch_schedule();
    *next.lock() = {"", 500};
    // After the reset a fetch is due without the clock moving at all.
    EXPECT_EQ(fetches_after(0s), 1U);
    EXPECT_EQ(fetches_after(60s), 1U);
}

TEST(CustomServers, are_checked_before_they_are_added) {
    const std::string reserved = "IP address is in a reserved range that is not valid for a remote server";
    // The name of 256 bytes is one over the limit, C2 9F is the UTF-8 form of a single control
    // character, and Again is a duplicate by address and port although its name is new.
    const std::pair<LanServerEntry, std::string> cases[] = {
        {{"a", "::1", 1}, "Invalid IP address format (IPv4 required)"},
        {{"a", "0.1.2.3", 1}, reserved},
        {{"a", "127.0.0.1", 1}, reserved},
        {{"a", "169.254.0.1", 1}, reserved},
        {{"a", "224.0.0.1", 1}, reserved},
        {{"a", "10.0.0.1", 0}, "server.port_nonzero"},
        {{std::string(256, 'n'), "10.0.0.1", 1}, "Server name exceeds 255-byte limit"},
        {{" \t", "10.0.0.1", 1}, "server name is empty or whitespace only"},
        {{"a\xC2\x9Fz", "10.0.0.1", 1}, "server name contains control characters"},
        {{"Again", "223.0.0.1", 9600}, "server.duplicate"}};
    CustomServers servers;
    ASSERT_TRUE(add_custom_server(servers, {" Home ", "223.0.0.1", 9600}));
    for (const auto& [server, error] : cases)
        EXPECT_EQ(add_custom_server(servers, server).error().text, error);
    // Home and these 99 ports make 100 servers, so the next one meets the limit.
    for (std::uint16_t port = 1; port < 100; ++port)
        ASSERT_TRUE(add_custom_server(servers, {"a", "223.0.0.1", port}));
    EXPECT_EQ(add_custom_server(servers, {"a", "10.0.0.1", 1}).error().text,
              "Cannot add server: 100 already configured (limit)");

    EXPECT_EQ(remove_custom_server(servers, 100).error().text, "server.invalid_index");
    // Activating one server disables the others, which is why only Home survives the erase. Its
    // name was trimmed when it was added.
    ASSERT_TRUE(set_active_server(servers, 0));
    std::erase_if(servers, [](const auto& server) { return !server.enabled; });
    EXPECT_EQ(to_json(servers), R"([{"name":"Home","ip":"223.0.0.1","port":9600,"enabled":true}])");
}

TEST(CustomServers, a_whole_list_loses_only_its_bad_names) {
    const std::string longest(1023, 'n');
    // Names are trimmed before they are measured: the first has 1024 bytes and is dropped, the
    // second has 1023 once its space is gone and stays. The third is dropped for the tab inside
    // it.
    const auto kept = filter_server_names({{longest + "n"}, {" " + longest}, {"a\tb"}});
    ASSERT_EQ(kept.size(), 1U);
    EXPECT_EQ(kept[0].name, longest);
}

}
}
