/*
 * Turns short tables of corners into lap-by-lap passes, runs them through corner_traits and
 * issue_from_traits, and compares the finding as one line of text. The second test reads the log
 * instead, for a trait that is reported there while the returned list stays empty.
 */
#include "setups/issues/corner_traits.h"

#include "base/log.h"
#include "base/texts.h"

#include <gtest/gtest.h>

namespace setups {
namespace {

struct Corner {
    float slip, loss = 0.3F;
    int laps = 30, laps_the_other_way = 0;
};

std::string finding_of(const std::vector<Corner>& corners) {
    std::vector<database::CornerTechnique> passes;
    // Corners are numbered from 1 by their place in the table, so the third is reported as T3.
    std::uint8_t number = 0;
    for (const Corner& corner : corners) {
        ++number;
        for (int lap = 0; lap < corner.laps; ++lap)
            passes.push_back({.corner_number = number,
                              .time_loss_vs_pb = corner.loss,
                              .slip_balance = lap < corner.laps_the_other_way ? -corner.slip : corner.slip});
    }
    const auto issue = issue_from_traits(corner_traits(passes), Texts(1, {}));
    if (!issue) return "none";
    return fmt::format("{} {} {}", issue->affected_area, issue->description, issue->confidence);
}

TEST(CornerTraits, corners_that_agree_blame_a_bar_and_one_that_does_not_the_driver) {
    // A third corner with only 7 laps, a loss of 0.09 or 7 of its 30 laps the other way leaves two
    // that agree, which is too few for a finding.
    for (const auto& [corners, finding] : std::vector<std::pair<std::vector<Corner>, std::string>>{
             {{{-0.1F}, {-0.1F}, {-0.1F}}, "Front ARB setup.desc.corner_balance_understeer 100"},
             {{{0.1F}, {0.1F}, {0.1F, 0.2F, 8}, {-0.1F, 0.2F}},
              "Rear ARB setup.desc.corner_balance_oversteer 70"},
             {{{-0.1F}, {-0.1F}, {0.1F}}, "T3 setup.desc.corner_trait_car_oversteers 100"},
             {{{-0.035F}, {-0.035F}, {-0.035F}}, "none"},
             {{{-0.1F}, {-0.1F}, {-0.1F, 0.3F, 7}}, "none"},
             {{{-0.1F}, {-0.1F}, {-0.1F, 0.09F}}, "none"},
             {{{-0.1F}, {-0.1F}, {-0.1F, 0.3F, 30, 7}}, "none"},
             {{{-0.1F}, {-0.1F}, {NAN}}, "none"}})
        EXPECT_EQ(finding_of(corners), finding);
}

TEST(CornerTraits, a_loss_that_grows_with_an_aid_is_logged) {
    std::vector<database::CornerTechnique> passes;
    // The loss rises by 0.02 a lap in step with the third value, and its mean over twelve laps is
    // 0.1 + 5.5 / 50 = 0.21, as logged.
    for (float lap = 0; lap < 12; ++lap) passes.push_back({4, 0.1F + lap / 50, lap, 5});
    const LogCapture log;
    EXPECT_TRUE(corner_traits(passes).empty());
    EXPECT_TRUE(log.has("T4 TC-limited, costing 0.21s (corr 1.00, conf 50)")) << log.text();
}

}
}
