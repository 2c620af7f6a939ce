#include "driving/sessions/session_review.h"

#include "driving/analyses/laps/weaknesses.h"
#include "driving/corners/corner_scores.h"
#include "driving/driven_step.h"
#include "driving/sessions/improvement.h"
#include "driving/tick_maker.h"

#include <gmock/gmock.h>

using namespace driving;
using Keys = std::vector<std::string>;

namespace {

struct Review : DrivenStep {
    Review() {
        config->coaching.levels = settings::first_coaching_levels();
        config->coaching.levels["5"].enabled = true;
    }

    // What the coach says when the driver has left the game.
    std::vector<coaching::CoachingMessage> drive_session(std::int32_t lap_ms) {
        frame = flying_lap();
        for (int lap = 0; lap < 3; ++lap) drive_lap({30'000, 30'000, lap_ms - 60'000});
        drive(0.1);
        EXPECT_TRUE(step.finish_session());
        auto words = *coaching_state.parting_words.get();
        step.reset(telemetry::SessionBreak::disconnected);
        EXPECT_TRUE(coaching_state.parting_words.get()->empty());
        clock.advance(std::chrono::hours(24));
        return words;
    }
    void review(TickMaker& noted) {
        review_session({.session = rows.session.get().value(),
                        .track = noted.track.key,
                        .coaching = config->coaching,
                        .texts = texts,
                        .analyses = noted.analyses,
                        .coaching_state = coaching_state},
                       *store.lock());
    }
    std::string say(const std::vector<coaching::CoachingMessage>& words) {
        std::string text;
        for (const auto& line : words) text += texts.translate(line.key, line.values);
        return text;
    }
};

TEST_F(Review, an_evening_in_the_rain_has_its_lesson_too) {
    frame.session.rain_level = 0.6F;
    frame.session.wetness = 0.8F;
    for (int lap = 0; lap < 6; ++lap) drive_lap({35'000, 35'000, 35'000});
    drive(0.1);
    TickMaker noted;
    noted.analyses.get<Weaknesses>().lap_done(noted.tick);
    for (int fault = 0; fault < 3; ++fault)
        noted.analyses.get<Weaknesses>().note(noted.track.key,
                                              {.kind = "corner_exit", .severity = 0.7F, .loss = 0.3F});
    const auto parting_words = [&] {
        review(noted);
        return *coaching_state.parting_words.get();
    };
    const auto words = parting_words();
    EXPECT_THAT(say(words), testing::HasSubstr(texts.translate("weakness.name.corner_exit")));
    EXPECT_TRUE(coaching_state.training_plan.get()->has_value());
    noted.analyses.get<Weaknesses>().tell(words.at(0).values);
    EXPECT_EQ(say(parting_words()), "") << "he has heard it on the track";
    noted.analyses.get<Weaknesses>().tell({});
    EXPECT_NE(say(parting_words()), "");
    noted.tick.is_coached = true;
    noted.analyses.get<Weaknesses>().lap_done(noted.tick);
    EXPECT_EQ(say(parting_words()), "") << "the corner coach has told him what to work on";
}

// His next evening begins with the corner that costs the most, and the plan must not name another thing.
TEST_F(Review, the_plan_is_about_what_the_corner_coach_begins_with) {
    for (int lap = 0; lap < 6; ++lap) drive_lap({30'000, 30'000, 30'000});
    drive(0.1);
    TickMaker noted;
    const auto corners = std::make_shared<CornerList>();
    corners->corners = {{.corner_number = 1, .corner_name = "La Source"},
                        {.corner_number = 2, .corner_name = "Stavelot"}};
    CornerScores scores;
    for (const double seconds : {5.0, 5.4, 5.4, 5.4})
        for (const names::CornerDefinition& corner : corners->corners) {
            CornerSampler sampler(corner);
            sampler.samples = 10;
            sampler.entry_time = 1;
            sampler.exit_time = corner.corner_number == 1 ? 6 : 1 + seconds;
            scores.judge(sampler, {});
        }
    noted.tick.corners = corners;
    noted.tick.corner_scores = &scores;
    auto& weaknesses = noted.analyses.get<Weaknesses>();
    weaknesses.lap_done(noted.tick);
    const auto has_plan_after_faults_at = [&](const names::CornerDefinition& corner) {
        for (int fault = 0; fault < 3; ++fault)
            weaknesses.note(noted.track.key, {.kind = "corner_exit",
                                              .severity = 0.7F,
                                              .loss = 0.3F,
                                              .corner = corner.corner_number,
                                              .place = corner.corner_name});
        review(noted);
        return coaching_state.training_plan.get()->has_value();
    };
    EXPECT_FALSE(has_plan_after_faults_at(corners->corners[0]));
    for (int i = 0; i < 2; ++i) (void)has_plan_after_faults_at(corners->corners[1]);
    EXPECT_TRUE(coaching_state.training_plan.get()->has_value());
}

TEST_F(Review, from_the_fifth_session_on_the_driver_hears_where_he_is_going) {
    for (const std::int32_t time : {95'000, 94'500, 94'000, 93'600}) EXPECT_EQ(say(drive_session(time)), "");
    EXPECT_EQ(say(drive_session(93'000)), "You're getting faster here, by 2.00 seconds over 5 sessions.");
}

constexpr std::int64_t a_day = 86'400;

// s; an ordinary lap is a second slower than the best, unless it is named.
std::vector<database::SessionLapTimes> evenings(const std::vector<float>& bests,
                                                std::optional<float> ordinary = {}) {
    std::vector<database::SessionLapTimes> sessions;
    for (const float best : bests) {
        const float usual = ordinary.value_or(best + 1);
        const auto evening = static_cast<std::int64_t>(sessions.size());
        sessions.push_back({.started_at = evening * a_day, .lap_times = {usual, best, usual}});
    }
    return sessions;
}
Improvement::Trend trend_of(const std::vector<float>& bests, std::optional<float> ordinary = {}) {
    return improvement_lately(evenings(bests, ordinary)).trend;
}

// Whoever gains or loses less than one evening differs from the next hears nothing of it.
TEST(Improvement, is_told_from_chance) {
    using enum Improvement::Trend;
    EXPECT_EQ(trend_of({148, 147, 146, 145}), insufficient) << "too few";
    EXPECT_EQ(trend_of({148, 147.5F, 147.2F, 146.6F, 146.3F}), improving);
    EXPECT_EQ(trend_of({147, 147.4F, 147.5F, 148, 148.2F}), declining);
    EXPECT_EQ(trend_of({148.4F, 148.5F, 148.4F, 148.6F, 148.1F, 147.8F, 147.9F}, 149.2F), insufficient)
        << "some lucky laps";
    EXPECT_EQ(trend_of({147.3F, 147.1F, 147.6F, 147.2F, 147.3F}), plateau);
    EXPECT_EQ(trend_of({147, 146.98F, 146.97F, 146.95F, 146.94F}), plateau) << "sure, but nothing";
    EXPECT_EQ(trend_of({147.3F, 147.4F, 146.8F, 147.7F, 147.9F, 147.4F, 148}), insufficient);
    EXPECT_EQ(trend_of({148.9F, 146.9F, 148.9F, 149.4F, 148.9F, 148.4F, 147.6F}), insufficient)
        << "so far apart that nobody can say that they are the same";
}

// An update of the game has changed the car, and not him.
TEST(Improvement, is_not_what_an_update_has_changed) {
    const auto after_update = [](float change, std::size_t evenings_since) {
        std::vector<float> bests{147.3F, 147.1F, 147.4F, 147.2F, 147.3F, 147.1F, 147.2F};
        for (const float best : {147.2F, 147.3F, 147.1F, 147.4F, 147.2F, 147.3F, 147.2F, 147.1F})
            if (evenings_since-- > 0)
                bests.push_back(best + change);
            else
                break;
        return improvement_lately(evenings(bests));
    };
    using enum Improvement::Trend;
    for (const std::size_t since : {1U, 2U, 3U, 4U})
        EXPECT_EQ(after_update(2, since).trend, insufficient) << since;
    EXPECT_EQ(after_update(-2, 4).trend, improving);
    for (const float change : {2.F, -2.F}) {
        const Improvement later = after_update(change, 8);
        EXPECT_EQ(later.trend, plateau);
        EXPECT_EQ(later.sessions, 8U) << "he was not level before and after it together";
    }
}

TEST(Improvement, does_not_end_with_a_lone_lap_in_traffic) {
    auto sessions = evenings({148, 147.5F, 147.2F, 146.6F, 146.3F});
    sessions.push_back({.started_at = 5 * a_day, .lap_times = {149.5F}});
    EXPECT_EQ(improvement_lately(sessions).trend, Improvement::Trend::improving);
}

TEST(Improvement, counts_evenings_however_often_he_began_anew) {
    const auto begun_every = [](std::int64_t hours) {
        auto sessions = evenings({155, 154, 153, 152, 151, 150});
        std::int64_t start = 0;
        for (auto& session : sessions) session.started_at = 3600 * hours * start++;
        return sessions;
    };
    EXPECT_EQ(improvement_lately(begun_every(2)).trend, Improvement::Trend::insufficient);
    EXPECT_EQ(improvement_lately(begun_every(5)).trend, Improvement::Trend::improving);
}

// He has the same list, and a pocket calculator.
TEST(Improvement, is_what_his_list_of_sessions_says) {
    const auto total = [](const std::vector<float>& bests) {
        const Improvement found = improvement_lately(evenings(bests));
        EXPECT_NE(found.trend, Improvement::Trend::insufficient);
        EXPECT_EQ(found.sessions, bests.size());
        return found.total;
    };
    EXPECT_EQ(total({155, 153, 151.5F, 150.75F, 150.5F, 150.25F, 150}), -5) << "he learned fast at first";
    EXPECT_EQ(total({155, 153, 151.5F, 150.5F, 150, 150.25F}), -5) << "the last one was not the best";
    EXPECT_EQ(total({147, 147.4F, 147.5F, 148, 148.25F}), 1.25);
}

TEST(Improvement, goes_on_after_a_race) {
    auto sessions = evenings({155, 154, 153, 152, 151, 150});
    sessions.push_back(
        {.started_at = sessions.back().started_at + 3600, .is_race = true, .lap_times = {153}});
    const auto has_gained = [&](double time) {
        const Improvement found = improvement_lately(sessions);
        EXPECT_EQ(found.trend, Improvement::Trend::improving);
        EXPECT_EQ(found.total, -time);
    };
    has_gained(5);
    sessions.back().lap_times = {149.5F};
    has_gained(5.5);
}

// He hears of the sessions that are meant, and no count or time of the others.
TEST(Improvement, of_races_is_not_that_of_practices) {
    const std::vector<float> slower{147, 147.4F, 147.5F, 148, 148.25F};
    const auto is_of_slower_ones = [](const std::vector<database::SessionLapTimes>& sessions) {
        const Improvement found = improvement_lately(sessions);
        EXPECT_EQ(found.trend, Improvement::Trend::declining);
        EXPECT_EQ(found.total, 1.25);
        EXPECT_EQ(found.sessions, 5U);
    };
    auto sessions = evenings({150, 149.5F, 149, 148.5F, 148, 147.5F, 147, 146.5F, 146, 145.5F});
    for (auto race : evenings(slower)) {
        race.is_race = true;
        race.started_at += 10 * a_day;
        sessions.push_back(race);
    }
    is_of_slower_ones(sessions);

    sessions = evenings(slower);
    sessions.push_back({.started_at = 9 * a_day, .is_race = true, .lap_times = {152, 151.5F, 152}});
    is_of_slower_ones(sessions);
}

TEST(Improvement, is_that_of_the_last_months) {
    std::vector<float> bests{151, 150, 149, 148};
    bests.resize(20, 147);
    EXPECT_EQ(trend_of(bests), Improvement::Trend::plateau);
}

}
