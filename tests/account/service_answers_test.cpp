/*
 * Runs the linking, the question for the driver and the support reports against a local HTTP
 * server that gives whatever answer a test has set. A test calls say() with a status and a body,
 * calls AccountLink or Support, and compares the message or error code that comes out. Both work
 * on the same LinkedAccount, so a link saved in a test is what the next request uses. The server
 * also records its requests, which shows when nothing was sent. The teardown inherited from
 * AccountFolder checks that the keys of `ours` stay out of the log, even where an answer contains
 * one.
 */
#include "account/account_folder.h"
#include "account/link.h"
#include "account/support_bundle.h"
#include "account/support_report.h"
#include "base/texts.h"
#include "simulator/http_server.h"

#include <gmock/gmock.h>

namespace account {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using simulator::HttpServer;
using testing::StartsWith;

struct Answers : AccountFolder {
    // Members are built in this order: the server's handler reads the answer, the service needs
    // the server's port, and the link and the support need the service, the account and the clock.
    Guarded<HttpServer::Answer> answer;
    HttpServer server{0, [this](const std::string&) { return *answer.lock(); }};
    Service service{fmt::format("http://127.0.0.1:{}/", server.port())};
    ManualClock clock;
    // Without a catalog a key stands for itself.
    Texts texts{1, {{"en-us", {{"cmd.server_error", {"error {status}"}}}}}};
    LinkedAccount linked = start();
    int schedule_resets = 0;
    AccountLink link{service, linked, clock, "1.2.3", [this] { ++schedule_resets; }};
    Support support{service, linked, clock, names::Edition::coaching, home};

    // What the server answers, and the message that the user is told for it.
    struct Case {
        int status;
        std::string body, told;
    };
    // The answer holds for the requests that follow, until the next call.
    void say(int status, std::string body) { *answer.lock() = {.body = std::move(body), .status = status}; }
    std::size_t calls() { return server.requests.lock()->size(); }
    // Returns the error of an upload. If the upload succeeds, the message is "no failure", so a
    // comparison fails with a readable text instead of reading an error that is not there.
    SupportError failure_of_report(std::optional<std::string> email = {}) {
        const auto ticket = support.upload_log_bundle({.email = std::move(email)}, texts);
        return ticket ? SupportError{.message = "no failure"} : ticket.error();
    }
};

TEST_F(Answers, only_a_private_address_is_a_service) {
    // The slash at the end of the base address is not doubled.
    EXPECT_EQ(Service("https://a.example/").address_of("/profile"), "https://a.example/profile");
    // In a URL, what stands before the @ is user information, so the host here is other.example
    // and not localhost. Such a service keeps no address, and a call to it fails with an error.
    const Service none("http://localhost:1@other.example");
    EXPECT_TRUE(log.has("there is no service"));
    EXPECT_EQ(none.address_of("/profile"), "");
    EXPECT_EQ(call_service(none, {.path = "/cxl/verify"}).error().text, "no service configured");
}

TEST_F(Answers, to_a_link) {
    const std::string verified = R"({"success":true,"data":{"verified":true}})";
    // The status is judged first, so a 400 fails even with a perfect body. After that "success"
    // must be a boolean and "verified" must be present, and an error that is not text gives way to
    // a general sentence. One body carries a key of `ours`, which must not be logged.
    for (const Case& each : std::vector<Case>{
             {400, verified, "Invalid request. Please check your keys."},
             {429, "", "Too many attempts. Please wait a few minutes and try again."},
             {500, "", "Server error: 500 Internal Server Error"},
             {200, R"({"data":{"verified":true}})", "Invalid response from server"},
             {200, R"({"success":true,"data":{}})", "Invalid response from server"},
             {200, R"({"success":"CXL-ABCDEF"})", "Invalid response from server"},
             {200, R"({"success":false,"error":7})", "Verification failed"},
             {200, R"({"success":true,"data":{"verified":false}})",
              "Invalid linking keys. Please check your keys and try again."},
         }) {
        say(each.status, each.body);
        EXPECT_EQ(link.verify_cxm_keys(ours.keys(), texts).error, each.told);
    }
    EXPECT_FALSE(linked.is_linked());
    // 201 is accepted as well as 200.
    say(201, verified);
    EXPECT_TRUE(link.verify_cxm_keys(ours.keys(), texts).success);
    EXPECT_EQ(linked.current_account(), ours);

    // With the folder gone and the keyring locked the verified pair cannot be stored, so linking
    // fails although the server agreed. The schedule was reset once, by the link that succeeded.
    fs::remove_all(home);
    keyring->is_locked = true;
    EXPECT_EQ(link.verify_cxm_keys(other.keys(), texts).error,
              "Failed to save credentials securely: cmd.credentials_save_failed");
    EXPECT_EQ(schedule_resets, 1);
}

TEST_F(Answers, to_the_question_for_the_driver) {
    EXPECT_EQ(link.get_driver_info(texts).error().text, "cmd.cxm_not_linked");
    ASSERT_TRUE(linked.save(ours));
    // An unverified pair under status 200 counts as an expired session, just like a 401. The
    // server's own error text is passed on word for word, here with a key in it, which still must
    // not reach the log.
    for (const Case& each : std::vector<Case>{
             {401, "", "cmd.session_expired"},
             {429, "", "cmd.too_many_requests"},
             {503, "", "error 503 Service Unavailable"},
             {200, "<html>", "cmd.invalid_server_response"},
             {200, R"({"success":false})", "Session expired. Please link your account again."},
             {200, R"({"success":false,"error":"No VAL-234567"})", "No VAL-234567"},
             {200, R"({"success":true,"data":null})", "cmd.no_data_returned"},
             {200, R"({"success":true,"data":{"verified":false}})", "cmd.session_expired"},
         }) {
        say(each.status, each.body);
        EXPECT_EQ(link.get_driver_info(texts).error().text, each.told);
    }
    say(200, R"({"success":true,"data":{"verified":true,"elo":1523.5,"communities":[]}})");
    EXPECT_EQ(link.get_driver_info(texts).value().elo, 1523.5);
}

TEST_F(Answers, of_support_are_judged_by_their_body_and_then_by_their_status) {
    // Without a log folder the upload would fail before the server is asked.
    write("logs/a.log", "");
    ASSERT_TRUE(linked.save(ours));
    struct Both {
        int status;
        std::string body, upload, list;
    };
    // An error text in the body wins over the status: a 403 with "Banned" says so, and a 403 with
    // HTML gets the sentence for its status. A ticket without its fields spoils the list.
    for (const Both& each : std::vector<Both>{
             {200, R"({"success":false})", "Unexpected error uploading", "Couldn't load your reports"},
             {200, R"({"success":true,"data":{"tickets":[{}]}})", "Unexpected error uploading",
              "Couldn't load your"},
             {403, "<html>", "The upload was rejected", "Couldn't load your reports"},
             {403, R"({"success":false,"error":"Banned"})", "Banned", "Banned"},
             {404, "", "The support endpoint is unavailable", "The support endpoint is unavailable"},
             {429, "", "Too many uploads", "Too many requests"},
             {500, "", "The support server hit an error", "The support server hit an error"},
             {504, "", "The support server is temporarily", "The support server is temporarily"},
         }) {
        say(each.status, each.body);
        const SupportError upload = failure_of_report(), list = support.list_support_tickets().error();
        EXPECT_THAT(upload.message, StartsWith(each.upload));
        EXPECT_THAT(list.message, StartsWith(each.list));
        // Of these answers 429 alone is throttled, and the others are plain failures.
        EXPECT_EQ(upload.code, each.status == 429 ? SupportErrorCode::throttled : SupportErrorCode::failed);
    }
    // The body wins here too: despite the 401, the upload counts as accepted though no ticket came
    // back, and the list is simply empty.
    say(401, R"({"success":true})");
    EXPECT_THAT(failure_of_report().message, StartsWith("The server accepted the upload but"));
    EXPECT_TRUE(support.list_support_tickets().value().empty());
}

TEST_F(Answers, a_rejected_pair_is_not_sent_again_but_another_is) {
    write("logs/a.log", "");
    say(401, "");
    EXPECT_EQ(failure_of_report("a@b.de").code, SupportErrorCode::keys_rejected);
    EXPECT_EQ(calls(), 1U) << "there were no keys to leave out";
    ASSERT_TRUE(linked.save(ours));
    // This is the second request, and its 401 marks the pair as rejected. The error goes out as a
    // code without a message.
    EXPECT_EQ(to_json(support.list_support_tickets().error()), R"({"code":"keys_rejected"})");
    // Saving the same pair again does not lift the rejection: the report below fails with the
    // count still at 2. A different pair is sent, which makes 3.
    ASSERT_TRUE(linked.save(ours));
    EXPECT_EQ(failure_of_report().code, SupportErrorCode::keys_rejected);
    EXPECT_EQ(calls(), 2U);
    ASSERT_TRUE(linked.save(other));
    EXPECT_FALSE(support.list_support_tickets());
    EXPECT_EQ(calls(), 3U);
}

TEST_F(Answers, a_report_needs_somebody_to_answer_to) {
    // An address of nothing but spaces counts as none.
    EXPECT_EQ(failure_of_report("  ").message, "cmd.support_need_contact");
    EXPECT_THAT(support.list_support_tickets().error().message, StartsWith("Not linked to"));
    ASSERT_TRUE(linked.save(ours));
    // Refused are inner spaces, separators, control characters, a no-break space, a second @, an
    // empty name, a domain without a dot or with an empty part, and a length of 255 characters.
    for (const std::string& email : std::vector<std::string>{
             "a b@c.de", "a@b@c.de", "a,b@c.de", "a;@c.de", "a\nb@c.de", "a\u0080@c.de", "a\u00A0b@c.de",
             "@c.de", "a@de", "a@c..de", "a@c.de.", std::string(250, 'a') + "@c.de"})
        EXPECT_EQ(failure_of_report(email).message, "cmd.support_email_invalid") << email;
    // Spaces and line breaks around the address are trimmed and an umlaut is allowed, so this one
    // gets as far as the missing log folder. The address is therefore checked before the logs, and
    // nothing has been sent yet.
    EXPECT_EQ(failure_of_report(" jörg@c.de\n").message, "Log directory does not exist");
    EXPECT_EQ(calls(), 0U);

    // In this edition the linked keys do not count as a contact, and they are left out of the
    // request even though the account still holds them.
    support.edition = names::Edition::broadcast;
    EXPECT_EQ(failure_of_report().message, "cmd.support_need_contact");
    EXPECT_THAT(support.list_support_tickets().error().message, StartsWith("Corvex Castora has no account"));
    write("logs/a.log", "");
    failure_of_report("a@b.de");
    EXPECT_THAT(server.requests.lock()->at(0), testing::Not(testing::HasSubstr("key_1")));
}

TEST_F(Answers, the_bundle_takes_plain_logs_of_two_days) {
    const auto now = std::chrono::file_clock::from_sys(clock.wall_now());
    // Exactly 48 hours is still taken and one second more is not. The third file is new, but its
    // name is not valid UTF-8. With the folder and the symbolic link below also passed over, one
    // file is left.
    for (const auto& [name, age] : {std::pair{"in.log", 48h + 0s}, {"out.log", 48h + 1s}, {"\xFF.log", 0s}}) {
        write(Path("logs") / name, "text");
        fs::last_write_time(home / "logs" / name, now - age);
    }
    fs::create_directory(home / "logs/folder.log");
    fs::create_symlink("in.log", home / "logs/link.log");
    EXPECT_EQ(build_support_bundle(home, clock.wall_now()).value().log_files, 1U);
    // A folder in place of the settings file cannot be read as one, and that fails the whole
    // bundle.
    fs::create_directory(home / "settings.toml");
    EXPECT_THAT(build_support_bundle(home, clock.wall_now()).error().text,
                StartsWith("Failed to open settings: "));
}

}
}
