/*
 * Checks when a loss of grip is assumed and how it then shifts what is expected of a pass.
 * lost_grip judges by the shares of several corners; with_grip puts such a share on a single pass
 * before rule_causes looks at it.
 */
#include "coaching/segments/grip.h"

#include "coaching/practice/focus.h"
#include "coaching/segments/passes.h"

#include <gtest/gtest.h>

namespace coaching {
namespace {

TEST(LostGrip, shows_in_most_corners_alike_and_on_the_brake_too) {
    constexpr GripShare worn{0.95, 1.08}, as_ever{0.99, 1.01};
    const auto is_lost = [](const std::vector<GripShare>& corners) { return lost_grip(corners).has_value(); };
    EXPECT_TRUE(is_lost({worn, worn, as_ever, worn, worn, as_ever, worn}));
    EXPECT_FALSE(is_lost({worn, as_ever, as_ever, worn, as_ever}));
    EXPECT_FALSE(is_lost({worn, worn, worn, worn})) << "too few corners to tell";
    // A number and a share don't make a list of shares here, so this is seven equal corners. Speed
    // and braking must both be worse; one alone proves nothing.
    EXPECT_FALSE(is_lost({7, GripShare{0.95, 1}})) << "he brakes as late as ever, and too much";
    EXPECT_FALSE(is_lost({7, GripShare{1, 1.2}})) << "he only brakes early";
}

TEST(LostGrip, is_no_cause_and_what_goes_beyond_it_is) {
    constexpr GripShare left{.speed = 0.95, .braking = 1.1};
    const std::pair<Way, std::string_view> cases[] = {
        {{.brake_m = 125, .lowest_kmh = 75}, ""},
        {{.brake_m = 125, .lowest_kmh = 75, .gear = 1}, ""},
        {{.brake_m = 106, .lowest_kmh = 75}, "brake_later 20"},
        {{.brake_m = 85, .lowest_kmh = 75}, "brake_later 25"},  // nobody dares more at once
        {{.brake_m = 125}, ""},                                 // as quick as ever at the apex, this once
        {{.brake_m = 120}, "brake_later 11"},
        {{.brake_m = 125, .lowest_kmh = 64}, "carry_speed 10"},
        {{.brake_m = 125, .throttle_m = 340, .lowest_kmh = 75}, "throttle_earlier 17"},
        {{.brake_m = 125, .throttle_m = 327, .lowest_kmh = 75}, ""},
        {{.brake_m = 162}, "brake_earlier 12"},
    };
    // Each cause is followed by the first value of its focus items. 106 plus 20 gives 126 as the
    // brake point; from 85 that would be 41 m, but 25 is the most asked for.
    for (const auto& [way, expected] : cases) {
        std::string found;
        for (const SegmentCause& cause : rule_causes(with_grip(compared(way), left)))
            found += loop_action_key_sided(cause.advice).substr(12) + ' '
                     + build_corner_focus_items(cause)->front().value;
        EXPECT_EQ(found, expected);
    }
}

}
}
