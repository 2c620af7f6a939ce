/*
 * Checks when TyreHeat calls tyres cold, hot or good, for several games, cars and compounds. drive
 * holds four temperatures for ten seconds and listens at both ends, since a temperature has to
 * last before it counts; next_lap does the same one lap and 100 seconds later. The analysis
 * remembers what the driver has heard, so the order of calls within a test matters.
 */
#include "driving/analyses/car/tyre_heat.h"

#include "driving/tick_maker.h"

using namespace driving;
using Keys = std::vector<std::string>;

namespace {

// A GT3 car, whose dry tyres want 80 to 95 °C
struct HotAndColdTyres : testing::Test, TickMaker {
    TyreHeat analysis;

    HotAndColdTyres() {
        frame.lap_number = 2;
        frame.speed = 150;
        frame.car = "porsche_992_gt3_r";
        frame.tyre_compound_name = "dry_compound";
    }
    // For longer than a corner lasts
    Keys drive(telemetry::Wheels temperatures) {
        frame.tyre_core_temp = temperatures;
        // A tick that matters turns down does not reach the analysis and leaves no trace in it.
        if (!TyreHeat::matters(tick)) return {};
        const Keys at_once = hear(analysis);
        wait(10);
        return at_once.empty() ? hear(analysis) : at_once;
    }
    Keys next_lap(telemetry::Wheels temperatures) {
        wait(100);
        ++frame.lap_number;
        return drive(temperatures);
    }
};

TEST_F(HotAndColdTyres, without_a_name_may_be_of_either_kind_in_the_rain) {
    frame.session.rain_level = frame.session.wetness = 0.9F;
    // 88 °C is right for dry tyres and too hot for wets. Without a name they could be either, so
    // nothing is said.
    for (const auto& [compound, expected] : {std::pair("", Keys{}), {"rain", Keys{"tire.all_hot"}}}) {
        frame.tyre_compound_name = compound;
        EXPECT_EQ(drive({88, 88, 88, 88}), expected) << compound;
    }
}

TEST_F(HotAndColdTyres, without_a_name_may_be_wets_until_they_are_warm) {
    frame.tyre_compound_name = "";
    frame.session.wetness = 0.9F;
    EXPECT_EQ(drive({50, 50, 50, 50}), Keys{});
    frame.session.wetness = 0;
    // The road is dry now, but tyres this cold may still be wets. 85 °C settles that they are not,
    // and from then on 50 °C is cold.
    EXPECT_EQ(drive({50, 50, 50, 50}), Keys{});
    EXPECT_EQ(drive({85, 85, 85, 85}), Keys{"tire.optimal"});
    EXPECT_EQ(next_lap({50, 50, 50, 50}), Keys{"tire.all_cold"});
}

TEST_F(HotAndColdTyres, of_an_unknown_car_have_to_show_first_that_they_get_warm) {
    tick.game = names::GameKind::AC;
    frame.car = "lotus_49";
    EXPECT_EQ(drive({63, 63, 63, 63}), Keys{});
    EXPECT_EQ(next_lap({85, 85, 85, 85}), Keys{"tire.optimal"});
    EXPECT_EQ(next_lap({63, 63, 63, 63}), Keys{"tire.all_cold"});
}

TEST_F(HotAndColdTyres, are_so_by_the_words_of_the_game) {
    tick.game = names::GameKind::RaceRoom;
    frame.tyre_working_temps = {.cold = 45, .best = 70, .hot = 95};
    // 66 °C lies below the 80 that this car's tyres want otherwise, but close enough to the game's
    // own best of 70 to be good.
    EXPECT_EQ(drive({66, 66, 66, 66}), Keys{"tire.optimal"});
    EXPECT_EQ(next_lap({96, 96, 96, 96}), Keys{"tire.all_hot"});
}

TEST_F(HotAndColdTyres, a_first_stint) {
    tick.phase = telemetry::LapPhase::OutLap;
    tick.analysis_enabled = false;
    EXPECT_EQ(drive({40, 40, 42, 42}), Keys{}) << "they are cold on every way out";
    tick.phase = telemetry::LapPhase::HotLap;
    tick.analysis_enabled = true;
    EXPECT_EQ(next_lap({60, 61, 62, 61}), Keys{"tire.all_cold"});
    // 61 is the mean of 60, 61, 62 and 61, and 80 is the lower end of the window.
    EXPECT_EQ(lines.waiting()[0].line.values, (NamedValues{{"temp", "61"}, {"target", "80"}}));
    EXPECT_EQ(drive({60, 61, 62, 61}), Keys{});
    EXPECT_EQ(next_lap({61, 63, 60, 62}), Keys{}) << "he knows";
    EXPECT_EQ(next_lap({82, 82, 55, 82}), Keys{"tire.cold_single"});
    EXPECT_EQ(lines.waiting()[0].line.priority, coaching::Priority::low);
    EXPECT_EQ(next_lap({45, 45, 45, 45}), Keys{}) << "twice is enough";
    EXPECT_EQ(next_lap({85, 85, 86.4F, 86}), Keys{}) << "good news only for who has heard no bad ones";
    // Front left is too hot as well, but the line picks the hotter rear right, and its 104.6 is
    // given as 105.
    EXPECT_EQ(next_lap({101, 90, 90, 104.6F}), Keys{"tire.hot_rear"});
    EXPECT_EQ(text().substr(0, 15), "Rear right tire");
    EXPECT_EQ(lines.waiting()[0].line.values[1].value, "105");
    wait(30);
    ++frame.lap_number;
    // drive listens 30 and 40 seconds after the line before, both within the minute. next_lap
    // waits another 100 seconds and gets past it.
    EXPECT_EQ(drive({101, 101, 101, 102}), Keys{}) << "a minute after the first";
    EXPECT_EQ(next_lap({101, 101, 101, 102}), Keys{"tire.all_hot"});
    EXPECT_EQ(next_lap({101, 101, 101, 102}), Keys{});
}

TEST_F(HotAndColdTyres, nobody_can_ease_off_in_the_pits) {
    for (const auto& [in_pits, speed] : {std::pair(true, 80.0F), {false, 0.0F}}) {
        tick.in_pits = in_pits;
        frame.speed = speed;
        EXPECT_EQ(drive({110, 110, 110, 110}), Keys{}) << speed;
    }
}

TEST_F(HotAndColdTyres, one_corner_says_nothing_of_them) {
    // Each extreme lasts six seconds, less than the ten of drive, before the tyres go back towards
    // the window, so five rounds of it do not add up to a line.
    for (int corner = 0; corner < 5; ++corner) {
        frame.tyre_core_temp = telemetry::Wheels{85, 64, 85, 102};
        EXPECT_EQ(hear(analysis), Keys{});
        wait(6);
        EXPECT_EQ(hear(analysis), Keys{});
        frame.tyre_core_temp = telemetry::Wheels{85, 74, 85, 98};
        EXPECT_EQ(hear(analysis), Keys{});
        wait(6);
    }
}

TEST_F(HotAndColdTyres, nobody_works_them_on_the_way_home) {
    tick.takes_it_easy = true;
    EXPECT_EQ(drive({50, 50, 50, 50}), Keys{});
}

TEST_F(HotAndColdTyres, good_tyres_are_praised_once) {
    EXPECT_EQ(drive({85, 85, 85, 85}), Keys{"tire.optimal"});
    EXPECT_EQ(next_lap({85, 85, 85, 85}), Keys{});
}

TEST_F(HotAndColdTyres, a_wheel_stays_cold_until_it_is_clearly_warmer) {
    drive({64, 85, 85, 85});
    // 68 °C is still short of 80, so the wheel is neither praised nor complained of again. 58 °C,
    // colder than the first 64, is worth a second line.
    EXPECT_EQ(next_lap({68, 85, 85, 85}), Keys{});
    EXPECT_EQ(next_lap({58, 85, 85, 85}), Keys{"tire.cold_single"});
}

TEST_F(HotAndColdTyres, what_the_queue_refused_was_not_said) {
    frame.tyre_core_temp = telemetry::Wheels{110, 110, 110, 110};
    // Starts the ten seconds. ask, unlike hear, leaves a line untaken, so it returns on all four
    // laps, although they are only 31 seconds apart and a line that was heard would rest for a
    // minute.
    ask(analysis);
    wait(10);
    for (int lap = 0; lap < 4; ++lap) {
        EXPECT_EQ(ask(analysis), Keys{"tire.all_hot"}) << lap;
        wait(31);
        ++frame.lap_number;
    }
}

TEST_F(HotAndColdTyres, other_tyres_want_other_temperatures) {
    const struct {
        names::GameKind game;
        const char *car, *compound;
        bool race;
        float temperature;
        const char* expected;
    } cases[] = {
        {names::GameKind::ACC, "bmw_m4_gt3", "dry_compound", false, 99, ""},
        {names::GameKind::ACC, "bmw_m4_gt3", "dry_compound", true, 104, ""},
        {names::GameKind::ACC, "bmw_m4_gt3", "dry_compound", true, 106, "tire.all_hot"},
        {names::GameKind::ACC, "bmw_m4_gt4", "dry_compound", false, 63, ""},
        {names::GameKind::ACC, "bmw_m4_gt3", "wet_compound", false, 20, ""},
        {names::GameKind::ACC, "bmw_m4_gt3", "wet_compound", false, 81, "tire.all_hot"},
        {names::GameKind::F1, "Ferrari", "soft", false, 116, "tire.all_hot"},
        {names::GameKind::F1, "Ferrari", "inter", false, 50, "tire.all_cold"},
        {names::GameKind::F1, "Ferrari", "wet", false, 50, "tire.optimal"},
    };
    for (const auto& [game, car, compound, race, temperature, expected] : cases) {
        // Forgets the case before, whose lines would otherwise count against this one.
        analysis = {};
        tick.game = game;
        tick.race = race;
        frame.car = car;
        frame.tyre_compound_name = compound;
        const Keys keys = drive({temperature, temperature, temperature, temperature});
        EXPECT_EQ(keys, *expected ? Keys{expected} : Keys{}) << car << ", " << compound << temperature;
    }
    tick.wet = true;
    EXPECT_EQ(drive({30, 30, 30, 30}), Keys{}) << "slicks in the rain";
}

}
