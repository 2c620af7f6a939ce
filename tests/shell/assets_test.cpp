#include "shell/assets.h"

#include "shell/packed_pages.h"

#include <gtest/gtest.h>

namespace shell {
namespace {

using packed::shell_pages;

TEST(Assets, answer_requests_by_looking_names_up) {
    struct Case {
        std::string_view request, file;
    };
    for (const auto& [request, file] : {Case{"", "/index.html"},
                                        {"/", "/index.html"},
                                        {"/answer.js", "/answer.js"},
                                        {"/answer.js/", "/answer.js"},
                                        {"/%61nswer.js", "/answer.js"},
                                        {"/guide", "/guide/index.html"},
                                        {"/guide/index", "/guide/index.html"},
                                        {"/settings/voice", "/index.html"},  // a route of the pages' own
                                        {"/../../etc/passwd", "/index.html"},
                                        {"//answer.js", "/index.html"},
                                        {"/%zz%", "/index.html"}})
        EXPECT_EQ(shell_pages.answer_to(request)->path, file) << request;
}

TEST(Assets, come_back_whole_or_not_at_all) {
    EXPECT_EQ(shell_pages.get("/answer.js"), "window.answer = 42;\n");
    EXPECT_EQ(shell_pages.get("/nothing.js"), std::nullopt);
    Asset cut = *shell_pages.find("/answer.js");
    cut.packed.remove_suffix(3);
    EXPECT_EQ(unpack(cut), std::nullopt);
}

TEST(Assets, a_page_admits_its_own_inline_scripts_and_every_script_file) {
    const std::string policy =
        policy_for("default-src 'self'; script-src 'self' 'unsafe-inline'; frame-src 'none'", shell_pages,
                   *shell_pages.find("/index.html"));
    // openssl dgst -sha256 -binary | base64, of the script in index.html and of answer.js
    EXPECT_TRUE(
        policy.starts_with("default-src 'self'; script-src 'self' 'unsafe-inline' "
                           "'sha256-yPgCM2bxjQM/oLjknGIRv6M5R01w81s6JzqPnMzbPSY='"))
        << policy;
    EXPECT_NE(policy.find(" 'sha256-SabqYk0K5UftoSMxVBE+9uPsUwdEMlEqOM1NU1FqGnY='"), std::string::npos);
    EXPECT_TRUE(policy.ends_with("='; frame-src 'none'"));
}

}
}
