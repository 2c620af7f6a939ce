/*
 * Sends commands through a Runner and checks the JSON that comes back, for good calls, wrong
 * calls, odd texts, slow bodies and changes that follow each other closely. A test adds its
 * commands first and then calls ask, which builds the Runner on first use, hands it the call and
 * returns a future for the answer. Durations are measured on a clock that the bodies move by hand,
 * and log lines and reports are captured and compared.
 */
#include "commands/run.h"

#include "base/log.h"
#include "base/reports.h"
#include "commands/all.h"
#include "names/edition.h"

#include <gmock/gmock.h>

#include <future>

using namespace std::chrono_literals;

namespace commands {
namespace {

struct Pin {
    std::string label;
    std::uint16_t port = 0;
    std::optional<float> level;
    std::string pin;
};
constexpr auto description(Of<Pin>) {
    // The page sends label under the name overlayName, and faults use that name too. A field
    // marked secret keeps its value out of the fault text: a pin of 4711 is refused as "invalid
    // type: integer", while a wrong port is quoted with its number.
    return record("Pin", field<&Pin::label>("overlayName"), field<&Pin::port>(), field<&Pin::level>(),
                  field<&Pin::pin>(secret));
}
struct SupportFault {
    std::string code;
    std::optional<std::string> message;
};
constexpr auto description(Of<SupportFault>) {
    return record("SupportFault", field<&SupportFault::code>(), field<&SupportFault::message>());
}

class Run : public testing::Test {
protected:
    // What a test asks for without adding it, such as get_app_mode or frontend_log, is registered
    // here.
    Run() { add_program(commands); }
    std::future<std::string> ask(std::string command, std::string arguments = "{}") {
        // Both callbacks share one promise, which outlives this call because each of them holds a
        // copy of the pointer. A promise takes one value only, so a call that both succeeded and
        // was refused would throw here. The prefix "refused: " lets a test tell the two outcomes
        // apart in one string.
        auto answer = std::make_shared<std::promise<std::string>>();
        runner().run(
            {.window = "overlay-fuel",
             .command = std::move(command),
             .arguments = std::move(arguments),
             .succeed = [answer](const std::string& json) { answer->set_value(json); },
             .refuse = [answer](const std::string& json) { answer->set_value("refused: " + json); }});
        return answer->get_future();
    }
    Runner& runner() {
        // The commands move into the Runner at the first ask, so a test has to add all of its own
        // before that. The function given as the third argument runs its work at once, on whatever
        // thread hands it over.
        if (!runner_)
            runner_.emplace(
                std::move(commands), Modules(edition), [](const auto& work) { work(); }, clock);
        return *runner_;
    }

    Commands commands;
    ManualClock clock;
    const names::Edition edition = names::Edition::broadcast;

private:
    // Declared last and so destroyed first, while the clock and the edition that it was given
    // still exist.
    std::optional<Runner> runner_;
};

TEST(Needs, a_module_that_nobody_offers_is_named_before_any_call) {
    Commands commands;
    commands.add(In::order, "read", [](const Pin& pin) { return pin.port; });
    commands.add(In::order, "write", [](Pin& pin) { pin.port = 7; });
    Pin pin;
    EXPECT_TRUE(commands.check_needs(Modules(pin)));
    // Constness decides what a module can serve: read takes a const Pin and is content, write
    // takes a mutable one and is not.
    EXPECT_EQ(commands.check_needs(Modules(std::as_const(pin))).error().text,
              "The command write needs a commands::{anonymous}::Pin, which no subsystem offers");
    commands.find("write")->run({.arguments = "{}"}, Modules(pin));
    // Both calls work on the same Pin and not on copies, so read sees the 7 that write left there.
    EXPECT_EQ(commands.find("read")->run({.arguments = "{}"}, Modules(pin)).json, "7");
}

TEST_F(Run, a_body_answers_with_whatever_it_returns) {
    commands.add(In::order, "nothing", [] {});
    commands.add(In::pool, "none", [] { return std::optional<int>(); });
    commands.add(In::pool, "result", []() -> Result<int> { return 5; });
    commands.add(In::settings, "fails", []() -> Result<> { return fail("server.duplicate"); });
    // The error of a body may be a record of its own. It reaches the page as a JSON object, in
    // which an empty optional is written as null.
    commands.add(In::pool, "fails_with_a_record", []() -> tl::expected<int, SupportFault> {
        return tl::unexpected(SupportFault{.code = "too_large"});
    });
    commands.add(In::pool, "throws", [] { throw std::runtime_error("broken"); });
    commands.add(In::window, "window", [](AskingWindow window) { return std::string(window.label); });
    // The type given to add is the one that the arguments are parsed into. The asking window comes
    // from the call itself and needs no argument.
    commands.add<Pin>(In::order, "both", [](const Pin& pin, AskingWindow window) {
        return pin.label + std::string(window.label);
    });
    const LogCapture log;
    EXPECT_EQ(ask("nothing").get(), "null");
    EXPECT_EQ(ask("none").get(), "null");
    EXPECT_EQ(ask("result").get(), "5");
    EXPECT_EQ(ask("fails").get(), R"(refused: "server.duplicate")");
    EXPECT_EQ(ask("fails_with_a_record").get(), R"(refused: {"code":"too_large","message":null})");
    EXPECT_EQ(ask("throws").get(), R"(refused: "broken")");
    EXPECT_EQ(ask("window").get(), R"("overlay-fuel")");
    EXPECT_EQ(ask("both", R"({"overlayName":"a ","port":1,"pin":""})").get(), R"("a overlay-fuel")");
}

TEST_F(Run, a_wrong_call_reaches_no_body_and_names_its_fault) {
    commands.add<Pin>(In::order, "save", [](const Pin&) { ADD_FAILURE() << "the body ran"; });
    // Fields are checked in the order of the description, and the first fault ends the check: the
    // calls with a wrong port also lack the pin, but only the port is named. A level may be
    // missing, since it is optional. 70000 is above the 65535 that 16 bits hold, and 1e99 is
    // beyond the range of a float. The last text has 17 MB, just over the limit.
    const std::pair<std::string, const char*> cases[] = {
        {"{}", "invalid args `overlayName` for command `save`: missing field `overlayName`"},
        {R"({"overlayName":null})",
         "invalid args `overlayName` for command `save`: invalid type: null, expected a string"},
        {R"({"overlayName":"a","port":70000})",
         "invalid args `port` for command `save`: invalid value: integer `70000`, expected u16"},
        {R"({"overlayName":"a","port":1.5})",
         "invalid args `port` for command `save`: invalid type: floating point `1.5`, expected u16"},
        {R"({"overlayName":"a","port":1,"level":1e99})",
         "invalid args `level` for command `save`: invalid value: floating point `1e+99`, expected f32"},
        {R"({"overlayName":"a","port":1,"pin":4711})",
         "invalid args `pin` for command `save`: invalid type: integer, expected a string"},
        {"null", "invalid args for command `save`: they are no object"},
        {"[1,2]", "invalid args for command `save`: they are no object"},
        {"\"" + std::string(17U << 20U, 'x') + "\"",
         "invalid args for command `save`: they are longer than 16 MB"},
    };
    for (const auto& [arguments, text] : cases)
        EXPECT_EQ(ask("save", arguments).get(), "refused: " + json_quoted(text));
    // 1e999 is too large even for a double. Only the start of the answer is compared, as the rest
    // is left open.
    EXPECT_TRUE(
        ask("save", R"({"overlayName":"a","port":1e999})").get().starts_with("refused: \"invalid args"));
    EXPECT_EQ(ask("sav").get(), R"(refused: "unknown command `sav`")");
}

TEST_F(Run, texts_arrive_as_utf8_that_any_function_can_take) {
    commands.add<Pin>(In::order, "label", [](const Pin& pin) { return pin.label; });
    // A surrogate without its partner becomes U+FFFD, also when a space parts the two halves. A
    // NUL is replaced as well, because C functions would end the text there. In the third case the
    // first two backslashes are one escaped backslash, so the u0000 behind them is plain text,
    // while the third backslash near the end does begin an escape.
    const std::pair<const char*, const char*> cases[] = {
        {R"(\ud83d\ude00 \ud83d \ude00 \ud83d\u0041)", "😀 \uFFFD \uFFFD \uFFFDA"},
        {R"(a\u0000b)", "a\uFFFDb"},
        {R"(\\u0000 \\\ud800)", R"(\\u0000 \\)"
                                "\uFFFD"},
        {"\xFF", "\uFFFD"},
    };
    for (const auto& [sent, arrived] : cases)
        EXPECT_EQ(ask("label", fmt::format(R"({{"overlayName":"{}","port":1,"pin":""}})", sent)).get(),
                  fmt::format("\"{}\"", arrived));
}

TEST_F(Run, slow_commands_hold_up_nobody) {
    std::promise<void> release;
    const std::shared_future<void> released = release.get_future().share();
    commands.add(In::pool, "slow", [released] { released.wait(); });
    commands.add(In::settings, "slow_save", [released] { released.wait(); });
    std::array<std::future<std::string>, 10> slow;
    // Ten waiting calls in the pool and one in the settings are all blocked before the quick one
    // is asked.
    for (auto& answer : slow) answer = ask("slow");
    const auto saved = ask("slow_save");
    // This get comes before the release, so the test would hang here if the quick command had to
    // wait behind the slow ones.
    EXPECT_EQ(ask("get_app_mode").get(), R"("broadcast")");
    release.set_value();
    for (auto& answer : slow) EXPECT_EQ(answer.get(), "null");
    saved.wait();
}

TEST_F(Run, of_two_changes_the_later_one_holds) {
    Guarded<std::vector<int>> written;
    commands.add<Pin>(In::settings, "save", [&](const Pin& pin) {
        // Every seventh body dawdles, so that its successors would overtake it if two saves ever
        // ran side by side. The list of ports is then no longer 0 to 99 in order.
        if (pin.port % 7 == 0) std::this_thread::sleep_for(1ms);
        written.lock()->push_back(pin.port);
    });
    std::vector<std::future<std::string>> answers;
    std::vector<int> sent;
    for (int i = 0; i < 100; ++i) {
        sent.push_back(i);
        answers.push_back(ask("save", fmt::format(R"({{"overlayName":"","port":{},"pin":""}})", i)));
    }
    for (auto& answer : answers) answer.wait();
    EXPECT_EQ(*written.lock(), sent);
}

TEST_F(Run, only_a_timed_call_of_more_than_a_second_is_reported) {
    // Exactly 1000 ms is not yet slow; 1001 ms is.
    commands.add(In::order, "get_config", [&] { clock.advance(1000ms); });
    commands.add(In::order, "update_config", [&]() -> Result<> {
        clock.advance(1001ms);
        return fail("disk full");
    });
    // This one takes five seconds and is still not reported. It is not counted either, which makes
    // update_config call 2 although it is asked third.
    commands.add(In::order, "scan_acc_liveries", [&] { clock.advance(5s); });
    const LogCapture log;
    Guarded<std::vector<Report>> reports;
    set_report_listener([&](const Report& report) { reports.lock()->push_back(report); });
    for (const char* command : {"get_config", "scan_acc_liveries", "update_config"}) ask(command).wait();
    // The listener refers to a local variable, so it has to go before that does.
    set_report_listener({});
    EXPECT_EQ(log.text(), "INFO [IPC] update_config took 1001ms (slow)\n");
    const auto filed = reports.lock();
    ASSERT_EQ(filed->size(), 1U);
    const Report& report = filed->front();
    EXPECT_TRUE(report.message.ends_with("update_config took 1001ms (call #2)")) << report.message;
    using Pairs = std::vector<std::pair<std::string, std::string>>;
    EXPECT_EQ(report.tags, (Pairs{{"slow_ipc", "true"}, {"ipc_command", "update_config"}}));
    // The time since the start covers the untimed call too: 1000 + 5000 + 1001 = 7001 ms.
    EXPECT_EQ(report.extras,
              (Pairs{{"call_number", "2"}, {"duration_ms", "1001"}, {"since_startup_ms", "7001"}}));
}

TEST_F(Run, a_page_writes_one_line_into_the_log) {
    const LogCapture log;
    const std::string message = "[DEBUG] a\\nb " + std::string(10'000, 'x');
    EXPECT_EQ(ask("frontend_log", fmt::format(R"({{"message":"{}"}})", message)).get(), "null");
    // Beyond its frame the line has room for 8192 characters, so the message of more than 10,000
    // is cut.
    EXPECT_EQ(log.text().size(), std::string("INFO [FRONTEND] \n").size() + 8192);
}

TEST_F(Run, the_pages_are_told_what_the_coach_speaks) {
    EXPECT_THAT(ask("get_coaching_languages").get(),
                testing::AllOf(testing::StartsWith(R"([["en-us","English"],["es","Spanish"],)"),
                               testing::Not(testing::HasSubstr("Japanese"))));
}

}
}
