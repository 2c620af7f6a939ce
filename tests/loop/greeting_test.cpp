/*
 * Checks the opening words of a session against exact sentences, chosen from the driver's history,
 * the voice, the language and a chance number. The phrase for the days gone by is then tested by
 * itself at the edges where its wording changes.
 */
#include "loop/greeting.h"

#include "base/log.h"
#include "base/texts.h"
#include "driving/driver_history.h"

#include <gmock/gmock.h>

using driving::DriverSessionContext;
using driving::IntroType;

namespace {

// Takes the driver by value, so the shared contexts below stay without a best. The time reads
// 2:18.456: 138.4564 less two minutes is 18.4564, and the fourth decimal is dropped.
DriverSessionContext with_best(DriverSessionContext driver, std::int64_t days_old) {
    driver.best = database::PersonalBest{.best_lap_time = 138.4564};
    driver.best_age_days = days_old;
    return driver;
}

// Neighbouring cases mark the limits. On a return a best of today is not mentioned, but one of
// yesterday is; for the expert it is left out at 6 days and told at 7. The same long break appears
// with chance 0 and 1, which pick different wordings.
TEST(Greeting, depends_on_what_lies_behind_the_driver) {
    const LogCapture log;
    const DriverSessionContext long_break{
        .intro = IntroType::LongBreak, .track_laps = 40, .track_sessions = 3, .days_break = 20};
    const DriverSessionContext back{.intro = IntroType::ReturnToTrack, .days_since_track_visit = 50};
    const DriverSessionContext learner{.intro = IntroType::Familiar, .familiarity = 1};
    const DriverSessionContext expert{.intro = IntroType::Familiar, .familiarity = 4};
    const struct {
        DriverSessionContext driver;
        std::string greeting;
        std::uint64_t chance = 0;
    } cases[] = {
        {{.intro = IntroType::FirstEver},
         "Hello, I am Tev, your race engineer. Drive a few laps, and I will get to know you."},
        {{.intro = IntroType::LongBreak, .days_break = 95}, "Welcome back! We last drove 3 months ago."},
        {long_break,
         "Welcome back! We last drove two weeks ago. We have 3 sessions and 40 laps together. Take a lap to "
         "settle in "
         "at Monza."},
        {long_break,
         "Welcome back! We last drove two weeks ago. 40 laps in 3 sessions, that does not get lost. Take it "
         "easy at "
         "Monza first.",
         1},
        {back, "Monza again. We were last here six weeks ago."},
        {{.intro = IntroType::ReturnToTrack}, "Monza again. We were last here a month ago."},
        {with_best(back, 0), "Monza again. We were last here six weeks ago."},
        {with_best(back, 1), "Monza again. We were last here six weeks ago. Your best here is 2:18.456."},
        {with_best(learner, 10),
         "Good to see you. We keep learning this track. Today we work on consistency. Your best is 2:18.456. "
         "It has "
         "stood for a while."},
        {with_best(expert, 6), "Good to see you. You know every stone here."},
        {with_best(expert, 7),
         "Good to see you. You know every stone here. Your best is 2:18.456. It has stood for a while."},
    };
    const Texts texts(1);
    for (const auto& [driver, greeting, chance] : cases)
        EXPECT_EQ(loop::session_intro_line(texts, driver, "Monza", "M13", chance), greeting);
    for (const IntroType intro : {IntroType::NewTrack, IntroType::Familiar})  // the latter without a lap
        EXPECT_THAT(loop::session_intro_line(texts, {.intro = intro}, "Monza", "M13", 0),
                    testing::HasSubstr("Monza"));
    // log was set up before the first text was asked for, so this covers the lines of the whole
    // test.
    EXPECT_FALSE(log.has("missing key"));
}

// The lambda holds texts by reference, so each change of language reaches the next greeting. After
// Italian, the code zz must still yield a name, here Emma.
TEST(Greeting, the_engineer_has_a_name_of_the_users_language) {
    Texts texts(1);
    const auto greeting = [&](std::string_view voice) {
        return loop::session_intro_line(texts, {}, "Monza", voice, 0);
    };
    EXPECT_THAT(greeting("M1"), testing::HasSubstr("James"));
    texts.set_language("it");
    EXPECT_THAT(greeting("M1"), testing::HasSubstr("Marco"));
    texts.set_language("zz");
    EXPECT_THAT(greeting("F1"), testing::HasSubstr("Emma"));
}

// The pairs sit on both sides of a limit: 44 days are still a month, 45 are six weeks. Months are
// whole thirties, so 95 days give 3, and the largest number must pass through without overflowing.
TEST(Greeting, counts_the_time_since_the_last_session) {
    const Texts texts(1);
    for (const auto& [days, phrase] : std::initializer_list<std::pair<std::uint64_t, std::string_view>>{
             {0, "earlier today"},
             {1, "yesterday"},
             {6, "6 days ago"},
             {7, "a week ago"},
             {44, "a month ago"},
             {45, "six weeks ago"},
             {95, "3 months ago"},
             {UINT64_MAX, "614891469123651720 months ago"}})
        EXPECT_EQ(loop::tev_days_phrase(texts, days), phrase);
}

}
