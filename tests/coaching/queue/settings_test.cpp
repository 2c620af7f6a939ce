/*
 * Checks what the coaching settings let through and what pace they set. A config either answers
 * directly whether a level and category may speak, or goes through intensity_of and pacing_for,
 * which turn its words into seconds and caps. Modes keeps state between calls, so its tests depend
 * on the order of their lines.
 */
#include "base/log.h"
#include "coaching/queue/modes.h"
#include "coaching/queue/pacing.h"

#include <gmock/gmock.h>

#include <limits>

namespace coaching {
namespace {

using testing::ElementsAre;

TEST(Levels, allow_what_the_user_has_switched_on) {
    const LogCapture log;
    settings::CoachingConfig config{.levels = settings::first_coaching_levels()};
    config.levels["1"].categories["sector_feedback"] = false;
    config.levels.erase("6");
    EXPECT_TRUE(coaching_level_category_allowed(config, 1, "not_listed"));
    // Three rounds make nine refusals but only three log lines: a refusal is logged once with its
    // reason, and asking again adds nothing.
    for (int i = 0; i < 3; ++i) {
        EXPECT_FALSE(coaching_level_category_allowed(config, 1, "sector_feedback"));
        EXPECT_FALSE(coaching_level_category_allowed(config, 2, "level2_gears"));
        EXPECT_FALSE(coaching_level_category_allowed(config, 6, "level6_comms"));
    }
    EXPECT_EQ(log.text(),
              "INFO [COACHING_GATE] Level 1 category 'sector_feedback' refused: category set to false\n"
              "INFO [COACHING_GATE] Level 2 category 'level2_gears' refused: level disabled\n"
              "INFO [COACHING_GATE] Level 6 category 'level6_comms' refused: level not in config\n");
    // With no levels at all the category is allowed, unlike level 6 above, which was missing among
    // others; enabled = false overrules even that.
    config.levels.clear();
    EXPECT_TRUE(coaching_level_category_allowed(config, 1, "sector_feedback"));
    config.enabled = false;
    EXPECT_FALSE(coaching_level_category_allowed(config, 1, "sector_feedback"));
}

TEST(Pacing, follows_the_intensity) {
    const LogCapture log;
    const settings::CoachingConfig normal{.levels = settings::first_coaching_levels()};
    EXPECT_THAT(pacing_for(intensity_of(normal)).per_level_caps, ElementsAre(0, 3, 2, 3, 2, 2, 3));
    EXPECT_TRUE(
        log.has("min_interval=3.0s, category_cooldown=30.0s, corner_cooldown=30.0s, rate_limit=6/min, "
                "speech_limit=18.0s/min"));

    settings::CoachingConfig mixed{.intensity = "Beginner"};
    // Levels 4 and 5 rise to a cap of 3, where normal has 2. The unknown "extreme" leaves level 6
    // at the beginner's 2, one below normal like levels 1 to 3.
    mixed.levels["4"].intensity = mixed.levels["5"].intensity = "high";
    mixed.levels["6"].intensity = "extreme";
    const Pacing pacing = pacing_for(intensity_of(mixed));
    EXPECT_EQ(pacing.min_interval_s, 4);
    EXPECT_EQ(pacing.category_cooldown_s, 60);
    EXPECT_THAT(pacing.per_level_caps, ElementsAre(0, 2, 1, 2, 3, 3, 2));
    EXPECT_EQ(pacing.dynamic_share, 1.5);
    EXPECT_EQ(pacing.dynamic_lines_per_lap, 3);
}

TEST(Pacing, survives_any_setting) {
    const double nan = std::numeric_limits<double>::quiet_NaN();
    // NaN compares false with every number, so a plain std::clamp would hand it on; it has to end
    // as the normal 3 and 30 s.
    for (const Intensity& odd : {Intensity{nan, 0, 0, {}, nan, nan}, Intensity{nan, -1, -5, {}, nan, nan},
                                 Intensity{nan, nan, 1, {}, nan, nan}}) {
        const Pacing pacing = pacing_for(odd);
        EXPECT_EQ(pacing.min_interval_s, 3);
        EXPECT_EQ(pacing.category_cooldown_s, 30);
        EXPECT_EQ(pacing.rate_limit, 1U);
        EXPECT_EQ(pacing.repeat_cooldown_s, 120);
    }
    EXPECT_EQ(pacing_for({.min_interval_s = -3}).min_interval_s, 0.1);
}

TEST(Modes, take_a_new_surface_after_ten_seconds) {
    Modes modes;
    double now = 0;
    const auto report = [&](TrackSurface surface, double seconds) {
        std::vector<TrackSurface> taken;
        // The clock runs on from one report to the next, and a change counts once, however long
        // the surface then stays.
        for (const double end = now + seconds; now < end; now += 0.033)
            if (const auto change = modes.set_conditions_mode(surface, now)) taken.push_back(*change);
        return taken;
    };
    using enum TrackSurface;
    EXPECT_THAT(report(dry, 5), ElementsAre());
    EXPECT_THAT(report(wet, 9), ElementsAre());
    EXPECT_THAT(report(dry, 5), ElementsAre());
    EXPECT_THAT(report(wet, 11), ElementsAre(wet));
    EXPECT_THAT(report(dry, 11), ElementsAre(dry));
    EXPECT_TRUE(modes.post_wet_hold);
    // The hold ends only when both conditions are met: 103 against 100 is too much, 101 fails for
    // the false, and 102 with true releases it.
    EXPECT_FALSE(modes.check_post_wet_release(103, true, 100));
    EXPECT_FALSE(modes.check_post_wet_release(101, false, 100));
    EXPECT_TRUE(modes.check_post_wet_release(102, true, 100));
    EXPECT_FALSE(modes.post_wet_hold);
}

TEST(Modes, stretch_the_cooldowns) {
    Modes modes;
    modes.set_state_of_mind(MentalState::tilt);
    EXPECT_EQ(modes.mind_factor, 1.5);
    // Both thresholds belong to the higher step. NaN comes after 70 on the same object, so it must
    // also bring the factor back down to 1.
    for (const auto& [wear, factor] :
         {std::pair{39.9, 1.0}, {40.0, 1.2}, {70.0, 1.4}, {std::numeric_limits<double>::quiet_NaN(), 1.0}}) {
        modes.set_tire_wear(wear);
        EXPECT_EQ(modes.tire_factor, factor) << wear;
    }
}

}
}
