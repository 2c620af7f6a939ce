/*
 * Checks how the session text of iRacing, which resembles YAML, becomes typed values, and how
 * published sector starts are folded into three. The parser either returns a whole SessionText or
 * fails, so the tests look at single fields after success and at nothing but the failure
 * otherwise. The sector test needs no text and fills in SplitTimeInfo directly.
 */
#include "telemetry/iracing/session_text.h"

#include "base/log.h"

#include <gtest/gtest.h>

using namespace telemetry::iracing;

namespace {

// The span covers the whole string, including a NUL and what follows it. Callers pass temporaries
// and read the result afterwards, so the result must not point into the text.
Result<SessionText> parse(const std::string& text) {
    return parse_session_text(std::as_bytes(std::span(text)));
}

const std::string driver = " - {CarIdx: 3, UserName: Ann, TeamName: , CarNumber: 007, IsSpectator: 0}\n";

TEST(IracingSessionText, is_read_as_far_as_it_is_needed) {
    // The NUL is added as a char because it would end a literal. What follows it, like leftovers
    // of a longer text, must not disturb the parse. An empty TrackConfigName counts as absent, but
    // an empty TeamName as an empty string.
    const auto text = parse(
        "---\nWeekendInfo:\n TrackName: spa up\n TrackConfigName:\n Options: [1, {a: 2}]\n"
        " WeekendOptions:\n  StandingStart: 1\n  IsFixedSetup: 1\n"
        "SessionInfo:\n Sessions:\n - SessionNum: 0\n   ResultsPositions:\n"
        "DriverInfo:\n DriverCarRedLine: 9250.000\n Drivers:\n"
        + driver + "...\n" + '\0' + "old");
    ASSERT_TRUE(text) << text.error().text;
    EXPECT_EQ(text->track(), "spa up");
    EXPECT_FALSE(text->weekend->track_config_name);
    EXPECT_FALSE(text->race_start().value().is_rolling);
    EXPECT_TRUE(text->has_fixed_setup());
    EXPECT_FALSE(text->session(0)->results);
    EXPECT_EQ(text->driver_info->red_line, 9250);
    EXPECT_EQ(text->driver(3)->car_number, "007");
    EXPECT_EQ(text->driver(3)->team, "");
    EXPECT_FALSE(text->driver(4) || text->results(0, 3) || text->split_times);
}

TEST(IracingSessionText, takes_a_name_for_the_rest_of_its_line) {
    for (const std::string name :
         {"? ?", "*Ace", "- Dash", "O'Neil: #1", "\"Doc\" Brown", "[GT] {x}", "null"}) {
        // These names would be syntax in YAML, yet they must come back letter for letter, quotes
        // included. The team's line ends in \r\n, and the \r must not become part of the name.
        const auto text =
            parse("DriverInfo:\n Drivers:\n - CarIdx: 3\n   UserName: " + name + "\n   AbbrevName: " + name
                  + "\n   TeamName: " + name + "\r\n   CarNumber: \"7\"\n   IsSpectator: 0\n");
        ASSERT_TRUE(text) << name << ": " << text.error().text;
        EXPECT_EQ(text->driver(3)->name, name);
        EXPECT_EQ(text->driver(3)->team, name);
    }
}

TEST(IracingSessionText, of_an_old_code_page_keeps_its_letters) {
    // The literal is split because B is a hex digit and would be read as part of \x92. In
    // Windows-1252 that byte is a curly apostrophe and E9 is é, while 81 has no letter and becomes
    // U+FFFD.
    const auto text = parse(
        "WeekendInfo: {TrackName: \"O\x92"
        "Brien \xE9 \x81\"}");
    ASSERT_TRUE(text) << text.error().text;
    EXPECT_EQ(text->track(), "O\u2019Brien \u00E9 \uFFFD");
}

TEST(IracingSessionText, is_refused_whole_when_something_is_wrong) {
    const std::string drivers = "DriverInfo:\n Drivers:\n";
    for (const std::string& wrong :
         {std::string(), std::string("just words"), std::string("WeekendInfo: [1, 2"),
          drivers + " - {CarIdx: 3, UserName: Ann, CarNumber: 7, IsSpectator: 0}\n",  // no team
          drivers + " - {CarIdx: x, UserName: Ann, TeamName: , CarNumber: 7, IsSpectator: 0}\n",
          fmt::format("{0}{1}{0}{1}", drivers, driver), std::string("SessionInfo: 3"),
          std::string("WeekendInfo: &a {TrackName: *a}")})
        EXPECT_FALSE(parse(wrong)) << wrong;
    // Nesting this deep must end in an error and not exhaust the stack.
    EXPECT_FALSE(parse("Deep: " + std::string(100'000, '[')));
}

TEST(IracingSectors, are_the_three_nearest_to_the_thirds) {
    const LogCapture log;
    const auto starts = [](std::initializer_list<float> published) {
        SplitTimeInfo info;
        for (const float start : published) info.sectors.push_back({start});
        return three_sectors(info);
    };
    // The nearest to 1/3 is 0.25 and to 2/3 is 0.75, each 0.083 away, against 0.167 for 0.5.
    EXPECT_EQ(starts({0, 0.25F, 0.5F, 0.75F}), (SectorStarts{0, 0.25F, 0.75F}));
    EXPECT_TRUE(
        log.has("[IRACING] Sector boundaries: [0, 0.25, 0.75] (folded from 4 splits [0, 0.25, 0.5, 0.75])"));
    // One boundary besides 0 is too few, so even thirds are used.
    EXPECT_EQ(starts({0, 0.5F}), (SectorStarts{0, 1.0F / 3, 2.0F / 3}));
    // Starts outside 0 to 1 are dropped and order does not matter. Of 0.3 and 1, the latter is
    // nearer to 2/3, by 0.333 against 0.367.
    EXPECT_EQ(starts({1.5F, -0.1F, 1, 0.3F}), (SectorStarts{0, 0.3F, 1}));
}

}
