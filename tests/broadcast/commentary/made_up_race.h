#pragma once
#include "broadcast/commentary/booth_bench.h"

#include <gtest/gtest.h>

namespace commentary {

struct MadeUpRace : testing::Test, BoothBench {
    // Six cars, if there are none yet. What is said to the start is forgotten.
    void start_race() {
        if (race.frame.opponents.opponents.empty()) set_order({0, 1, 2, 3, 4, 5});
        race.frame.session.session_phase = telemetry::session_phase::starting;  // without a grid read-out
        tick();
        race.frame.session.session_phase = telemetry::session_phase::running;
        tick();
        EXPECT_EQ(said.size(), 2U);
        said.clear();
        memory = {.picker = LinePicker(pools, 1)};
    }
};

}
