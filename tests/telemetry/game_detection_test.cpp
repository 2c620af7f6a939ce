#include "telemetry/game_detection.h"

#include <gtest/gtest.h>

#include <algorithm>

using namespace telemetry;
using names::GameKind;

namespace {

TEST(GameDetection, weighs_blocks_processes_and_ports) {
    struct Case {
        std::vector<std::string> programs, blocks;
        std::string version;
        bool f1_port;
        std::optional<GameKind> game;
    };
    const Case cases[] = {
        {{"bash"}, {}, "", false, {}},
        {{"AC2-Win64-Shipping.exe"}, {"acpmf_graphics"}, "", false, GameKind::ACC},
        {{"acs.exe"}, {"acpmf_graphics"}, "1.9", false, GameKind::AC},
        {{}, {"acpmf_graphics"}, "1.16.4", false, GameKind::AC},
        {{}, {"acpmf_graphics"}, "1.9.8", false, GameKind::ACC},
        {{}, {"acpmf_graphics"}, "", false, GameKind::ACC},
        {{"acs.exe", "acc.exe"}, {"acpmf_graphics"}, "1.16", false, GameKind::AC},
        {{}, {"acevo_pmf_graphics"}, "", false, GameKind::ACEvo},
        {{"AMS2AVX.exe"}, {}, "", false, GameKind::AMS2},
        {{"ForzaMotorsport.exe"}, {}, "", false, GameKind::Forza},
        {{"F1_25.exe"}, {}, "", true, GameKind::F1},
        {{"F1_25.exe"}, {"$R3E"}, "", false, GameKind::RaceRoom},
        {{"f1_beta.exe", "F1.exe", "f1_.exe"}, {}, "", true, {}},
        {{}, {"IRSDKMemMapFileName"}, "", false, GameKind::IRacing},
        {{}, {"$rFactor2SMMP_Telemetry$"}, "", false, GameKind::LMU},
    };
    for (const Case& c : cases) {
        const auto found = detect_game(GameEvidence{
            .programs = c.programs,
            .block_in_use =
                [&](std::string_view name) { return std::ranges::find(c.blocks, name) != c.blocks.end(); },
            .kunos_version = [&] { return c.version; },
            .f1_port_in_use = [&] { return c.f1_port; }});
        EXPECT_EQ(found, c.game) << (c.programs.empty() ? "" : c.programs[0]) << " "
                                 << (c.blocks.empty() ? "" : c.blocks[0]) << " " << c.version;
    }
}

}
