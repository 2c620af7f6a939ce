/*
 * Checks the sentence a driver is greeted with and the words for the time since his last session.
 * Made-up texts show which parts are joined for which past, the built-in texts show that each of
 * these cases has words, and the captured log shows that no key was missed. Two smaller tests hold
 * the name of the voice against the language, and the phrases for days against their limits.
 */
#include "loop/coach/greeting_words.h"

#include "base/log.h"
#include "base/texts.h"
#include "driving/sessions/driver_history.h"

#include <gmock/gmock.h>

using driving::DriverSessionContext;
using driving::IntroType;

namespace {

// The words themselves do not matter here.
Texts plain_texts() {
    return Texts(1, {{"en-us",
                      {{"tevintro.first_ever", {"first time, {name}"}},
                       {"tevintro.new_track", {"{track} is new"}},
                       {"tevintro.long_break", {"back after {time}"}},
                       {"tevintro.long_break_sessions", {", {sessions} sessions at {track}"}},
                       {"tevintro.long_break_laps", {", {laps} laps at {track}"}},
                       {"tevintro.return_track", {"{track}, last {time}"}},
                       {"tevintro.return_pb", {", best {pb}"}},
                       {"tevintro.good_to_see_you", {"hello, "}},
                       {"tevintro.familiar_learning", {"learning"}},
                       {"tevintro.familiar_comfortable", {"comfortable"}},
                       {"tevintro.familiar_expert", {"expert"}},
                       {"tevintro.familiar_focus", {", on {focus}"}},
                       {"tevintro.focus.consistency", {"consistency"}},
                       {"tevintro.familiar_pb", {", old best {pb}"}},
                       {"tevintro.time.two_weeks", {"two weeks"}},
                       {"tevintro.time.month", {"a month"}},
                       {"tevintro.time.six_weeks", {"six weeks"}}}}});
}

// The time has a fourth decimal that must not be heard: 138.4564 s are 2 minutes and 18.4564 s,
// told as 2:18.456.
DriverSessionContext with_best(DriverSessionContext driver, std::int64_t days_old) {
    driver.best = database::PersonalBest{.best_lap_time = 138.4564};
    driver.best_age_days = days_old;
    return driver;
}

TEST(Greeting, depends_on_what_lies_behind_the_driver) {
    // Must exist before the first greeting, or a key missed early would not be found at the end.
    const LogCapture log;
    // Four sessions are told as 3, one fewer than the count, so a count of 1 leaves the tail out.
    // With chance 1 the same driver hears of his 40 laps instead.
    const DriverSessionContext long_break{
        .intro = IntroType::LongBreak, .track_laps = 40, .track_sessions = 4, .days_break = 20};
    // 50 days are told as six weeks; with no number of days given, the phrase is "a month".
    const DriverSessionContext back{.intro = IntroType::ReturnToTrack, .days_since_track_visit = 50};
    const DriverSessionContext learner{.intro = IntroType::Familiar, .familiarity = 1};
    // For a familiar driver a best lap of 6 days is too fresh to mention and one of 7 is not; who
    // returns to a track hears of it from 1 day on.
    const DriverSessionContext expert{.intro = IntroType::Familiar, .familiarity = 4};
    // has_been_here takes away the "hello, " and leaves the rest.
    const DriverSessionContext still_here{
        .intro = IntroType::Familiar, .familiarity = 4, .has_been_here = true, .track_laps = 600};
    // At 90 days the lap is old enough to be told; what keeps it out is is_best_out_of_reach.
    DriverSessionContext in_slower_car = with_best({.intro = IntroType::Familiar, .familiarity = 3}, 90);
    in_slower_car.is_best_out_of_reach = true;
    const struct {
        DriverSessionContext driver;
        std::string_view greeting;
        std::uint64_t chance = 0;
    } cases[] = {
        {{.intro = IntroType::FirstEver}, "first time, Tev"},
        {{.intro = IntroType::NewTrack}, "Monza is new"},
        {{.intro = IntroType::LongBreak, .track_sessions = 1, .days_break = 14}, "back after two weeks"},
        {long_break, "back after two weeks, 3 sessions at Monza"},
        {long_break, "back after two weeks, 40 laps at Monza", 1},
        {back, "Monza, last six weeks"},
        {{.intro = IntroType::ReturnToTrack}, "Monza, last a month"},
        {with_best(back, 0), "Monza, last six weeks"},
        {with_best(back, 1), "Monza, last six weeks, best 2:18.456"},
        {{.intro = IntroType::Familiar}, "Monza is new"},
        {with_best(learner, 10), "hello, learning, on consistency, old best 2:18.456"},
        {{.intro = IntroType::Familiar, .familiarity = 1, .drives_evenly = true}, "hello, learning"},
        {with_best(expert, 6), "hello, expert"},
        {still_here, "expert"},
        {with_best(expert, 7), "hello, expert, old best 2:18.456"},
        {in_slower_car, "hello, comfortable"},
    };
    const Texts texts = plain_texts(), built_in(1);
    for (const auto& [driver, greeting, chance] : cases) {
        EXPECT_EQ(loop::session_intro_line(texts, driver, "Monza", "M13", false, chance), greeting);
        EXPECT_NE(loop::session_intro_line(built_in, driver, "Monza", "M13", false, chance), "");
    }
    EXPECT_EQ(loop::session_intro_line(texts, learner, "Monza", "M13", true, 0), "hello, learning")
        << "a race is no lesson";
    // Familiarity 1 and no lap count: here the flag leaves nothing to say, whereas still_here
    // keeps "expert".
    const DriverSessionContext reconnected{
        .intro = IntroType::Familiar, .familiarity = 1, .has_been_here = true};
    EXPECT_EQ(loop::session_intro_line(texts, reconnected, "Monza", "M13", false, 0), "");
    EXPECT_FALSE(log.has("missing key"));
}

TEST(Greeting, the_engineer_has_a_name_of_the_users_language) {
    Texts texts(1);
    // Holds the texts by reference, so a change of language counts from the next call on.
    const auto greeting = [&](std::string_view voice) {
        return loop::session_intro_line(texts, {}, "Monza", voice, false, 0);
    };
    EXPECT_THAT(greeting("M1"), testing::HasSubstr("James"));
    texts.set_language("it");
    EXPECT_THAT(greeting("M1"), testing::HasSubstr("Marco"));
    texts.set_language("zz");
    EXPECT_THAT(greeting("F1"), testing::HasSubstr("Emma"));
}

// Neighbours such as 6 and 7 or 44 and 45 stand on both sides of a limit. Months are whole
// thirties: 95 days give 3, and the largest number gives 614891469123651720, which a detour
// through a double or a narrower type would spoil.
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
