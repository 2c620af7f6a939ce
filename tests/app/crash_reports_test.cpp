/*
 * Sends reports to a local HTTP server and reads the event back from the last line of the request
 * body. The tests drive both ways into a report, a slow command and a contained exception, and
 * check which tags stay with one report and which go along with later ones. The rest covers the
 * parsing of the service address, the place in the source that is named for an exception, and the
 * cutting of long backtraces.
 */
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
    // The limit itself is still quick: 1000 ms passes silently and 1001 ms is told, which leaves
    // one request and one log line.
    for (const auto took : {1000ms, 1001ms}) {
        const auto call = calls.begin("get_config");
        clock.advance(took);
        calls.end(*call);
    }
    // The requests are looked at only after this, so that what was filed has had its time to
    // arrive.
    reports.finish(10s);
    ASSERT_EQ(server.requests.lock()->size(), 1U);
    const std::string request = server.requests.lock()->front();
    // The path /team/42 is split at its last part: 42 is the project, and /team stays in front of
    // /api/42/envelope/. What stands before the @ goes along as sentry_key.
    EXPECT_TRUE(request.starts_with("POST /team/api/42/envelope/ HTTP/1.1\r\n")) << request;
    EXPECT_NE(request.find("sentry_key=0123abcd"), std::string::npos);
    // Starting at size - 2 steps over a newline that ends the body; otherwise the search could
    // stop there and leave an empty line to parse.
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
    // Besides texts that are no address, these lack the key, the project's path, or the project
    // behind the slash.
    for (const char* dsn : {"", "nonsense", "https://host/42", "https://key@host", "https://key@host/"})
        EXPECT_FALSE(report_service(dsn)) << dsn;
    EXPECT_EQ(report_service("https://key@host/42")->address, "https://host/api/42/envelope/");
}

TEST(CrashReports, a_known_failure_explains_itself_now_and_in_every_later_report) {
    const LogCapture log;
    simulator::HttpServer server(0, [](const std::string&) { return simulator::HttpServer::Answer{}; });
    CrashReports reports(report_service(fmt::format("http://key@127.0.0.1:{}/42", server.port())));
    // The exception does not leave contain: it is filed under the name given here, which comes
    // back as panic.thread.
    contain("focus-engine", [] {
        throw std::runtime_error("comparison function does not correctly implement a total order");
    });
    file_report({.message = "something else"});
    reports.finish(10s);
    const auto event = [&](std::size_t number) {
        const std::string request = server.requests.lock()->at(number);
        return parse_json(request.substr(request.rfind('\n', request.size() - 2) + 1)).value();
    };
    // Numbered in the order of filing: the contained failure first, then the unrelated message.
    const Json failure = event(0), other = event(1);
    EXPECT_EQ(failure["tags"], (Json{{"panic.thread", "focus-engine"}, {"panic.kind", "sort_total_order"}}));
    EXPECT_TRUE(failure["extra"]["panic.location"].get<std::string>().find("crash_reports_test.cpp:")
                != std::string::npos)
        << failure;
    EXPECT_TRUE(failure["extra"]["panic.backtrace_forced"].get<std::string>().find("crash_reports_test.cpp:")
                != std::string::npos);
    // The kind stays for later reports, as a tag and a breadcrumb, while thread and location
    // belong to the failing report alone.
    EXPECT_EQ(other["tags"], (Json{{"panic.kind", "sort_total_order"}}));
    EXPECT_FALSE(other["extra"].contains("panic.location"));
    EXPECT_EQ(other["breadcrumbs"]["values"][0]["category"], "panic.sort");
}

// These tests are linked as the program is, which hides its functions from the libraries.
TEST(Failures, that_a_library_notices_are_found_where_we_caused_them) {
    const LogCapture log;
    contain("first", [] { throw std::runtime_error("ours"); });
    // The number has to be that of the very next line, so nothing may come between the two. The
    // exception is thrown inside the library by at(), yet the log must name our call.
    const int here = __LINE__ + 1;
    contain("second", [] { (void)std::vector<int>(3).at(7); });
    EXPECT_TRUE(log.has(fmt::format(" (tests/app/crash_reports_test.cpp:{})", here))) << log.text();
}

TEST(Failures, that_are_known_say_more) {
    ReportScope scope;
    const WallTime now{};
    EXPECT_FALSE(explain_failure({.message = "loop ended by: no such file"}, now, scope));
    EXPECT_TRUE(scope.tags.empty());
    EXPECT_TRUE(explain_failure({.message = "main: cannot move state from Destroyed"}, now, scope));
    // The result does not tell whether a failure is known: this one gives false and still leaves
    // its kind in the scope.
    EXPECT_FALSE(explain_failure({.message = "main ended by: Not implemented"}, now, scope));
    EXPECT_EQ(scope.tags["panic.kind"], "hresult_e_notimpl");

    EXPECT_EQ(cut_backtrace(std::string(16'000, 'x')), std::string(16'000, 'x'));
    // The last letter takes two bytes, which makes 16'001, one too many. Cutting at 16'000 would
    // split it, so it goes as a whole and 15'999 bytes remain.
    EXPECT_EQ(cut_backtrace(std::string(15'999, 'x') + "é"), std::string(15'999, 'x') + "\n... (truncated)");
}

}
}
