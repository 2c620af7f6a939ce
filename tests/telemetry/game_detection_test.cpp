/*
 * Checks how the game to listen to is found: which games run, judged by program names, shared
 * memory blocks in use and a version; which running game has its telemetry switched off; and when
 * a newly started game replaces the chosen one. The first two are plain tables of evidence and
 * result. The third is a state machine with a clock, driven by StartedGameTest::look, which
 * applies each answer to the choice before the next step. Its tests are therefore stories in which
 * the order of the lines matters.
 */
#include "telemetry/game_detection.h"

#include "telemetry/started_game.h"

#include <gtest/gtest.h>

#include <algorithm>

using namespace telemetry;
using names::GameKind;

namespace {

TEST(GameDetection, weighs_blocks_and_processes) {
    struct Case {
        std::vector<std::string> programs, blocks;
        std::string version;
        // Compared as a whole vector, so the order counts too: AMS2 is expected before F1 although
        // F1_25.exe comes first among the programs.
        std::vector<GameKind> games;
    };
    // AC and ACC share the block acpmf_graphics. With both programs open the version decides:
    // "1.16" gives AC, "1.9.8" or none gives ACC. With acs.exe alone it stays AC even at "1.9".
    // RaceRoom needs its block besides its program, while AMS2, F1, Forza and LMU are found by the
    // program alone.
    const Case cases[] = {
        {{"bash"}, {}, "", {}},
        {{"AC2-Win64-Shipping.exe"}, {"acpmf_graphics"}, "", {GameKind::ACC}},
        {{"acs.exe"}, {"acpmf_graphics"}, "1.9", {GameKind::AC}},
        {{"acs.exe", "acc.exe"}, {"acpmf_graphics"}, "1.16", {GameKind::AC}},
        {{"acs.exe", "acc.exe"}, {"acpmf_graphics"}, "1.9.8", {GameKind::ACC}},
        {{"acs.exe", "acc.exe"}, {"acpmf_graphics"}, "", {GameKind::ACC}},
        {{"AssettoCorsaEVO.exe"}, {"acevo_pmf_graphics"}, "", {GameKind::ACEvo}},
        {{"AMS2AVX.exe"}, {}, "", {GameKind::AMS2}},
        {{"ForzaMotorsport.exe"}, {}, "", {GameKind::Forza}},
        {{"forza_steamworks_release_final.exe"}, {}, "", {GameKind::Forza}},
        {{"forza_gaming.desktop.x64_release_final.exe"}, {}, "", {GameKind::Forza}},
        {{"ForzaHorizon5.exe"}, {}, "", {}},
        {{"F1_25.exe"}, {}, "", {GameKind::F1}},
        {{"F1_25.exe", "AMS2AVX.exe"}, {}, "", {GameKind::AMS2, GameKind::F1}},
        {{"acs.exe"}, {"acpmf_graphics", "$R3E"}, "1.16", {GameKind::AC}},
        {{"f1_beta.exe", "F1.exe", "f1_.exe"}, {}, "", {}},
        {{"iRacingSim64DX11.exe"}, {"IRSDKMemMapFileName"}, "", {GameKind::IRacing}},
        {{"iRacingSim64DX12.exe"}, {"IRSDKMemMapFileName"}, "", {GameKind::IRacing}},
        {{"RRRE64.exe"}, {"$R3E"}, "", {GameKind::RaceRoom}},
        {{"RRRE64.exe"}, {}, "", {}},
        {{"Le Mans Ultimate.exe"}, {}, "", {GameKind::LMU}},  // without the plug-in
        // Another tool for sim racers holds all of them
        {{"dashboard.exe"},
         {"acpmf_graphics", "acevo_pmf_graphics", "IRSDKMemMapFileName", "$rFactor2SMMP_Telemetry$", "$R3E"},
         "1.16",
         {}},
    };
    for (const Case& c : cases) {
        // The lambdas refer to the current case, which outlives the call. Block names have to
        // match exactly.
        const auto found = running_games(GameEvidence{
            .programs = c.programs,
            .block_in_use =
                [&](std::string_view name) { return std::ranges::find(c.blocks, name) != c.blocks.end(); },
            .kunos_version = [&] { return c.version; }});
        EXPECT_EQ(found, c.games) << (c.programs.empty() ? "" : c.programs[0]) << " "
                                  << (c.blocks.empty() ? "" : c.blocks[0]) << " " << c.version;
    }
}

TEST(GameDetection, knows_which_game_is_silent_until_it_is_switched_on) {
    struct Case {
        GameKind game;
        std::string program, block;
        bool was_driven, is_off;
    };
    // A game counts as switched off when its program is open and its block is not in use. F1 has
    // no block here, so having been driven before is what clears it; for AMS2, Forza and LMU that
    // makes no difference. ACC and RaceRoom are not reported even with their programs open and no
    // block.
    const Case cases[] = {
        {GameKind::F1, "F1_25.exe", "", false, true},
        {GameKind::F1, "F1_25.exe", "", true, false},  // he is in its menus
        {GameKind::F1, "bash", "", false, false},
        {GameKind::AMS2, "AMS2AVX.exe", "", true, true},
        {GameKind::AMS2, "AMS2AVX.exe", "$pcars2$", false, false},
        {GameKind::Forza, "ForzaMotorsport.exe", "", true, true},
        {GameKind::Forza, "F1_25.exe", "", false, false},
        {GameKind::LMU, "Le Mans Ultimate.exe", "", true, true},
        {GameKind::LMU, "Le Mans Ultimate.exe", "$rFactor2SMMP_Telemetry$", false, false},
        {GameKind::ACC, "AC2-Win64-Shipping.exe", "", false, false},
        {GameKind::RaceRoom, "RRRE64.exe", "", false, false},
    };
    for (const Case& c : cases) {
        // An empty block in a row stands for none in use, as it equals no name that is asked for.
        const GameEvidence evidence{.programs = {c.program},
                                    .block_in_use = [&](std::string_view name) { return name == c.block; },
                                    .kunos_version = {}};
        EXPECT_EQ(is_telemetry_off(c.game, evidence, c.was_driven), c.is_off) << c.program << " " << c.block;
    }
}

class StartedGameTest : public testing::Test {
protected:
    using Followed = std::optional<GameKind>;
    // The state of the chosen game's car: silent is not heard at all, stands is heard but not
    // driven, moves is both.
    enum Car { silent, stands, moves };

    // Advances the clock, takes one step and adopts the answer as the new choice, so the next call
    // sees the switch as done. An empty result means that the choice stays.
    Followed look(const std::vector<GameKind>& open, Car car = silent,
                  std::chrono::seconds later = std::chrono::seconds(3)) {
        now_ += later;
        // is_other_driven compares with an optional, so an empty driven_unheard matches no game.
        const auto follow =
            started_.step({.open = open,
                           .chosen = chosen,
                           .is_heard = car != silent,
                           .is_driven = car == moves,
                           .is_other_driven = [&](GameKind game) { return game == driven_unheard; }},
                          now_);
        chosen = follow.value_or(chosen);
        return follow;
    }

    // Tests assign this directly to play a driver who chooses by hand; StartedGame learns of it at
    // the next step.
    GameKind chosen = GameKind::ACC;
    // The one game that is reported as driven although it is not the chosen one.
    Followed driven_unheard;

private:
    StartedGame started_;
    Instant now_ = {};
};

using enum GameKind;
// Stands for a wait that has run out, against the 3 seconds of an ordinary step.
constexpr std::chrono::minutes long_after{10};

TEST_F(StartedGameTest, is_followed_once_and_not_against_the_driver) {
    EXPECT_EQ(look({}), Followed());
    EXPECT_EQ(look({LMU}), Followed(LMU));
    EXPECT_EQ(look({LMU}), Followed());
    // LMU stays open, so its start is used up and the choice by hand holds. It has to be missing
    // from one look before it counts as started again.
    chosen = F1;  // by hand
    EXPECT_EQ(look({LMU}), Followed());
    EXPECT_EQ(look({}), Followed());
    EXPECT_EQ(look({LMU}), Followed(LMU)) << "started again";
}

TEST_F(StartedGameTest, is_followed_while_the_last_one_is_still_open) {
    chosen = RaceRoom;
    EXPECT_EQ(look({RaceRoom, LMU}), Followed()) << "nobody knows which was the last";
    // ACC was missing from the look before, so it is the new one, and a chosen car that merely
    // stands does not hold it back.
    EXPECT_EQ(look({ACC, RaceRoom, LMU}, stands), Followed(ACC));
    EXPECT_EQ(look({ACC, RaceRoom, LMU}), Followed());
    chosen = RaceRoom;  // by hand
    EXPECT_EQ(look({ACC, RaceRoom}), Followed());
    EXPECT_EQ(look({ACC, RaceRoom}, moves), Followed());
    // The chosen RaceRoom has just closed, so the moving car can't be its own any more and ACC,
    // still open, takes over.
    EXPECT_EQ(look({ACC}, moves), Followed(ACC)) << "what was heard last is seconds old";
}

TEST_F(StartedGameTest, never_takes_the_place_of_a_car_that_moves) {
    EXPECT_EQ(look({ACC}, moves), Followed());
    // LMU starts while the car moves. The start is kept, not dropped, and takes effect at the next
    // look, when the car stands.
    EXPECT_EQ(look({ACC, LMU}, moves), Followed());
    EXPECT_EQ(look({ACC, LMU}, stands), Followed(LMU)) << "it took a while to load";

    chosen = ACC;
    // This look without LMU makes its next appearance a new start. After ten minutes of driving,
    // silence no longer leads to it; closing ACC does.
    EXPECT_EQ(look({ACC}, moves), Followed());
    EXPECT_EQ(look({ACC, LMU}, moves), Followed());
    EXPECT_EQ(look({ACC, LMU}, moves, long_after), Followed());
    EXPECT_EQ(look({ACC, LMU}), Followed()) << "in a pause";
    EXPECT_EQ(look({LMU}), Followed(LMU));
}

TEST_F(StartedGameTest, is_the_driven_one_of_those_that_are_left_open) {
    EXPECT_EQ(look({ACC, LMU}), Followed());
    EXPECT_EQ(look({ACC, LMU}, silent, long_after), Followed()) << "both rest in their menus";
    driven_unheard = LMU;
    // ACC has been silent for over ten minutes by now, yet this look does not switch. The wait
    // runs anew once another game is driven.
    EXPECT_EQ(look({ACC, LMU}), Followed()) << "the chosen one may be heard any moment";
    EXPECT_EQ(look({ACC, LMU}, silent, long_after), Followed(LMU));
    driven_unheard = {};
    EXPECT_EQ(look({ACC, LMU, F1}, stands), Followed(F1));
    driven_unheard = LMU;
    // F1 is heard but not driven, while LMU is driven. That too takes the long wait before the
    // choice goes back.
    EXPECT_EQ(look({ACC, LMU, F1}, stands), Followed());
    EXPECT_EQ(look({ACC, LMU, F1}, stands, long_after), Followed(LMU)) << "he only had a look at it";
    EXPECT_EQ(look({ACC, LMU, F1}, moves), Followed());
    EXPECT_EQ(look({ACC, LMU, F1}, stands), Followed()) << "its start was followed before";
}

TEST_F(StartedGameTest, is_followed_right_behind_another_one) {
    EXPECT_EQ(look({ACC}, stands), Followed());
    EXPECT_EQ(look({ACC, F1}), Followed(F1));
    // F1 closes in the same look in which LMU appears. The choice first falls back to ACC, and the
    // start of LMU is kept for the following look.
    EXPECT_EQ(look({ACC, LMU}), Followed(ACC)) << "what was left open";
    EXPECT_EQ(look({ACC, LMU}), Followed(LMU));
    EXPECT_EQ(look({ACC, LMU}), Followed());
}

TEST_F(StartedGameTest, is_not_looked_for_against_the_driver) {
    EXPECT_EQ(look({ACC, RaceRoom, LMU}), Followed());
    // Same evidence as in the test of the driven game, but the choice was made by hand, so even
    // the long wait does not move it to LMU.
    chosen = RaceRoom;  // by hand
    driven_unheard = LMU;
    EXPECT_EQ(look({ACC, RaceRoom, LMU}), Followed());
    EXPECT_EQ(look({ACC, RaceRoom, LMU}, silent, long_after), Followed());
}

TEST_F(StartedGameTest, leaves_a_race_on_a_console_alone) {
    // F1 is heard though it is not among the open programs, so LMU, open since the first look,
    // does not replace it, even after a long silence. A game that starts later does.
    chosen = F1;
    EXPECT_EQ(look({LMU}, moves), Followed());
    EXPECT_EQ(look({LMU}), Followed()) << "in a pause";
    EXPECT_EQ(look({LMU}, silent, long_after), Followed());
    EXPECT_EQ(look({LMU, ACC}), Followed(ACC));
}

}
