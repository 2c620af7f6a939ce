#include "coaching/session_intro.h"

#include "base/log.h"
#include "coaching/queue/coach.h"
#include "telemetry/frame/session_codes.h"

#include <gmock/gmock.h>

namespace coaching {
namespace {

settings::CoachingConfig with_levels(std::initializer_list<const char*> levels) {
    settings::CoachingConfig config;
    for (const char* level : levels) config.levels[level].enabled = true;
    return config;
}

TEST(SessionIntro, says_what_help_there_will_be) {
    using namespace telemetry::session_type;
    const struct {
        std::uint8_t session;
        std::initializer_list<const char*> levels;
        std::string_view key;
    } cases[] = {
        {practice, {"1", "2"}, "practice_partial"},
        {practice, {"1", "2", "3"}, "practice_full"},
        {superpole, {"1", "2", "5"}, "quali_full"},
        {qualifying, {"1"}, "quali_partial"},
        {race, {"6"}, "race_engineer"},
        {race, {"1", "6"}, "race_both"},
        {race, {"4"}, "race_coach"},
        {race, {}, "no_features"},
    };
    for (const auto& [session, levels, key] : cases) {
        Coach coach;
        SessionIntro intro;
        telemetry::SessionContext context;
        context.session_type = session;
        const auto outcome = intro.offer(with_levels(levels), coach.queue, context, false, coach.now);
        EXPECT_EQ(outcome,
                  levels.size() ? SessionIntro::Outcome::queued : SessionIntro::Outcome::nothing_to_do);
        EXPECT_TRUE(coach.queue.has_fingerprint(fingerprint(fmt::format("sessionintro.{}", key)))) << key;
        EXPECT_EQ(intro.offer(with_levels(levels), coach.queue, context, false, coach.now),
                  SessionIntro::Outcome::already_done);
    }
}

TEST(SessionIntro, does_not_explain_itself_to_who_knows_it) {
    using namespace telemetry::session_type;
    for (const auto& [session, key] :
         {std::pair(practice, "practice_known"), {qualifying, "quali_partial"}}) {
        Coach coach;
        telemetry::SessionContext context;
        context.session_type = session;
        SessionIntro().offer(with_levels({"1"}), coach.queue, context, true, coach.now);
        EXPECT_TRUE(coach.queue.has_fingerprint(fingerprint(fmt::format("sessionintro.{}", key))));
    }
}

TEST(SessionIntro, adds_how_the_track_is) {
    const LogCapture log;
    for (const bool air_known : {true, false}) {
        Coach coach;
        telemetry::SessionContext context;
        context.track_temp = 31;
        if (air_known) context.ambient_temp = 22;
        SessionIntro().offer(with_levels({"1"}), coach.queue, context, false, coach.now);
        const std::vector<std::string> spoken = coach.drive_until(coach.now + 1);
        ASSERT_EQ(spoken.size(), 1U);
        EXPECT_EQ(spoken[0].find("31") != std::string::npos, air_known) << spoken[0];
    }
    EXPECT_FALSE(log.has("missing key"));
}

}
}
