#include "app/crash_reports.h"

#include "app/failures.h"
#include "base/log.h"
#include "base/record/json_tree.h"
#include "commands/timing.h"
#include "simulator/http_server.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace app {
namespace {

TEST(CrashReports, a_slow_command_is_told_once_and_a_quick_one_never) {
    const LogCapture log;
    simulator::HttpServer server(0, [](const std::string&) { return simulator::HttpServer::Answer{}; });
    CrashReports reports(report_service(fmt::format("http://0123abcd@127.0.0.1:{}/team/42", server.port())));
    ManualClock clock;
    commands::SlowCalls calls(clock);
    for (const auto took : {1000ms, 1001ms}) {
        const auto call = calls.begin("get_config");
        clock.advance(took);
        calls.end(*call);
    }
    reports.finish(10s);
    ASSERT_EQ(server.requests.lock()->size(), 1U);
    const std::string request = server.requests.lock()->front();
    EXPECT_TRUE(request.starts_with("POST /team/api/42/envelope/ HTTP/1.1\r\n")) << request;
    EXPECT_NE(request.find("sentry_key=0123abcd"), std::string::npos);
    const std::string last_line = request.substr(request.rfind('\n', request.size() - 2) + 1);
    const Json event = parse_json(last_line).value();
    EXPECT_EQ(event["level"], "warning");
    EXPECT_EQ(event["server_name"], "redacted");
    EXPECT_EQ(event["release"], "corvex-lumora@1.7.0");
    EXPECT_EQ(event["tags"], (Json{{"slow_ipc", "true"}, {"ipc_command", "get_config"}}));
    EXPECT_EQ(event["extra"]["duration_ms"], 1001);
    EXPECT_EQ(log.count("[IPC] get_config took"), 1U);
    EXPECT_TRUE(log.has("[IPC] get_config took 1001ms (slow)"));
}

TEST(CrashReports, need_an_address_with_a_key_and_a_project) {
    for (const char* dsn : {"", "nonsense", "https://host/42", "https://key@host", "https://key@host/"})
        EXPECT_FALSE(report_service(dsn)) << dsn;
    EXPECT_EQ(report_service("https://key@host/42")->address, "https://host/api/42/envelope/");
}

TEST(Failures, that_are_known_say_more) {
    Report sort{.message = "loop ended by: comparison function does not correctly implement a total order"};
    EXPECT_FALSE(explain_failure(sort));
    ASSERT_EQ(sort.tags.size(), 1U);
    EXPECT_EQ(sort.tags[0].second, "sort_total_order");
    EXPECT_EQ(sort.extras.back().first, "panic.backtrace_forced");
    Report other{.message = "loop ended by: no such file"};
    EXPECT_FALSE(explain_failure(other));
    EXPECT_TRUE(other.tags.empty());
    Report race{.message = "main ended by: cannot move state from Destroyed"};
    EXPECT_TRUE(explain_failure(race));

    EXPECT_EQ(cut_backtrace(std::string(16'000, 'x')), std::string(16'000, 'x'));
    EXPECT_EQ(cut_backtrace(std::string(15'999, 'x') + "é"), std::string(15'999, 'x') + "\n... (truncated)");
}

}
}
