/*
 * Three analyses are driven through scripted races: the car behind, the air of the car ahead, and
 * the start or restart. Their fixtures set the tick, let time pass and collect the keys. The way
 * of asking matters: ask returns what the analysis would say, while hear also counts it as told to
 * the driver, after which text gives the spoken words. Much of what is expected depends on earlier
 * calls, so the order and the waits within a test are part of the case.
 */
#include "driving/analyses/radio/formation.h"
#include "driving/analyses/rivals/defending.h"
#include "driving/analyses/rivals/dirty_air.h"
#include "driving/in_a_race.h"

using namespace driving;
using Keys = std::vector<std::string>;

namespace {

struct CarBehind : testing::Test, InARace {
    Defending analysis;

    // The car behind has number 7 here whatever the gap. Tests that need another car, or a call
    // that the driver doesn't get to hear, set the tick themselves and use ask.
    Keys drive(std::optional<float> gap, double seconds = 1) {
        wait(seconds);
        tick.place = {.position = 5, .field = 20};
        if (gap) tick.place.behind = Neighbour{7, *gap};
        return Defending::matters(tick) ? hear(analysis) : Keys{};
    }
};

TEST_F(CarBehind, comes_nearer_and_stays) {
    EXPECT_EQ(drive(3), Keys{}) << "nobody to think of";
    EXPECT_EQ(drive(1.4F), Keys{"def.trans_defensive"});
    // The place is that of the car behind, one after the driver's fifth.
    EXPECT_EQ(text(), "P6 is 1.4 seconds behind. Cover the inside.");
    EXPECT_EQ(drive(0.7F), Keys{}) << "one call in 45 seconds";
    EXPECT_EQ(drive(1.4F), Keys{});
    // The comparison is with the 1.4 that was told, not with the 0.7 in between, so 1.0 is closer.
    EXPECT_EQ(drive(1, 45), Keys{"def.closing"});
    drive(0.7F);
    for (int i = 0; i < 5; ++i) EXPECT_EQ(drive(0.7F), Keys{});
    // This comes 51 seconds after the last call: one for the step to 0.7, five in the loop and 45
    // here. The driver knows of the car by now, so he is reminded and not told of a change.
    EXPECT_EQ(drive(0.6F, 45), Keys{"def.critical_reminder"});
    EXPECT_EQ(drive(0.6F, 45), Keys{}) << "once a lap";
    EXPECT_EQ(drive(2, 45), Keys{"def.trans_ease"});
    EXPECT_EQ(drive(0.05F, 45), Keys{}) << "side by side";
    frame.session.safety_car_status = telemetry::safety_car::full;
    EXPECT_EQ(drive(0.5F, 45), Keys{}) << "nobody may overtake";
}

TEST_F(CarBehind, drops_back_from_what_was_told) {
    EXPECT_EQ(drive(1.9F), Keys{"def.mode_awareness"});
    EXPECT_EQ(drive(1.4F, 10), Keys{});
    // The gap has grown since the 1.4, but the driver only heard 1.9, and against that 1.6 is no
    // easing.
    EXPECT_EQ(drive(1.6F, 45), Keys{}) << "that is nearer than before";
}

TEST_F(CarBehind, is_not_still_there_for_who_has_not_heard_of_it) {
    drive(3);
    tick.place.behind = Neighbour{7, 0.5F};
    // With ask the call is made but not heard. That is why 45 seconds later the mode is told from
    // the beginning and not as a reminder.
    EXPECT_EQ(ask(analysis), Keys{"def.trans_critical"}) << "the queue has no room for it";
    for (int i = 0; i < 5; ++i) EXPECT_EQ(ask(analysis), Keys{});
    wait(45);
    EXPECT_EQ(ask(analysis), Keys{"def.mode_critical"});
}

TEST_F(CarBehind, how_near_it_is) {
    const std::pair<float, const char*> cases[] = {
        {0.79F, "def.mode_critical"}, {0.8F, "def.mode_defensive"}, {1.5F, "def.mode_awareness"}, {3, ""}};
    for (const auto& [gap, key] : cases) {
        // Ending the lap also lifts the pause of 45 seconds, as the cases are just one second
        // apart. A limit belongs to the wider range: 0.79 is critical, 0.8 is defensive, and 1.5
        // is already mere awareness.
        analysis.lap_done(tick);
        EXPECT_EQ(drive(gap), *key ? Keys{key} : Keys{}) << gap;
    }
    frame.lap_number = 2;
    analysis.lap_done(tick);
    EXPECT_EQ(drive(0.5F), Keys{}) << "the first laps are busy enough";
}

TEST_F(CarBehind, is_compared_with_itself_only) {
    drive(1);
    // From 1.0 to 2.3 would be an easing if it were the same car. The number of the neighbour
    // tells the two apart, which is why it is set by hand here.
    tick.place.behind = Neighbour{8, 2.3F};  // the other one has gone past
    wait(46);
    EXPECT_EQ(ask(analysis), Keys{}) << "it has not dropped back";
    tick.place.behind->gap = 1.2F;
    EXPECT_EQ(ask(analysis), Keys{"def.trans_defensive"});

    tick.place.behind = Neighbour{9, 0.4F};  // whom he has just passed
    for (int i = 0; i < 5; ++i) EXPECT_EQ(ask(analysis), Keys{});
    // This goes past the 45 seconds, so a new car right behind is told as it stands, with neither
    // a change nor a reminder.
    wait(46);
    EXPECT_EQ(ask(analysis), Keys{"def.mode_critical"}) << "he is not \"still\" there";
}

// It follows the car ahead on the road, who need not be the one ahead in the race.
struct CarAhead : testing::Test, InARace {
    DirtyAir analysis;

    // Evaluated each second
    Keys drive(std::optional<float> gap, int seconds) {
        Keys heard;
        // Time passes before the gap is set, and one question is asked for each second, so the
        // length of a drive is also the number of looks the analysis gets.
        for (; seconds > 0; --seconds) {
            wait(1);
            tick.place.ahead_on_road = gap ? std::optional(Neighbour{3, *gap}) : std::nullopt;
            for (const std::string& key : ask(analysis)) heard.push_back(key);
        }
        return heard;
    }
};

TEST_F(CarAhead, close_behind_it_and_away_again) {
    // Two seconds at 1.2 are too short to count as following.
    EXPECT_EQ(drive(1.2F, 2), Keys{});
    // The curvature picks the ending of the key: 0.01 is a corner, 0.001 a straight.
    tick.curvature = 0.01F;
    EXPECT_EQ(drive(1.2F, 30), Keys{"dirty.moderate_corner"});
    tick.curvature = 0.001F;
    EXPECT_EQ(drive(0.8F, 45), Keys{"dirty.severe_straight"});
    EXPECT_EQ(drive(0.8F, 200), (Keys{"dirty.severe_repeat", "dirty.severe_repeat"}))
        << "then the driver knows";
    EXPECT_EQ(drive(1.5F, 5), Keys{"dirty.moderate_easing"});
    EXPECT_EQ(drive(1.6F, 100), Keys{});
    // At 2.6 the driver is out of it, while 2.5 further down still gets the light call.
    EXPECT_EQ(drive(2.6F, 5), Keys{"dirty.clear"});
    EXPECT_EQ(drive(std::nullopt, 5), Keys{});
    EXPECT_EQ(drive(2.5F, 60), Keys{"dirty.light_straight"});
}

TEST_F(CarAhead, who_follows_for_eight_laps_is_told_once) {
    Keys heard = drive(0.7F, 100);
    // Eight rounds of one second without the car and 99 with it make 900 seconds in all with the
    // first hundred. If one lost second began a new chase, the calls would start over on every
    // lap.
    for (int lap = 0; lap < 8; ++lap) {
        for (const std::string& key : drive(std::nullopt, 1)) heard.push_back(key);  // a slip at the line
        for (const std::string& key : drive(0.7F, 99)) heard.push_back(key);
    }
    EXPECT_EQ(heard, (Keys{"dirty.severe_straight", "dirty.severe_repeat", "dirty.severe_repeat"}));
}

TEST_F(CarAhead, who_has_passed_it_is_told_his_place_and_not_the_air) {
    EXPECT_EQ(drive(0.7F, 50), (Keys{"dirty.severe_straight", "dirty.severe_repeat"}));
    wait(45);
    // A place that has just changed explains why the car is gone. Without it, a gap that opens
    // like this could bring the clear call, as 2.6 does above.
    tick.place_held_s = 0;
    EXPECT_EQ(drive(4.0F, 60), Keys{});
}

TEST_F(CarAhead, that_is_caught_again_is_no_news) {
    // A round takes 90 seconds, so the fourth chase begins 270 after the first, and only then is
    // the call news again. Forty seconds at 0.7 end before the first repeat, which 50 seconds do
    // reach.
    for (const auto& heard : {Keys{"dirty.severe_straight"}, Keys{}, Keys{}, Keys{"dirty.severe_straight"}}) {
        EXPECT_EQ(drive(0.7F, 40), heard);
        drive(std::nullopt, 50);
    }
}

TEST_F(CarAhead, is_no_topic_in_qualifying_nor_on_the_way_home) {
    tick.analysis_enabled = true;
    tick.race = false;
    EXPECT_TRUE(DirtyAir::matters(tick));
    tick.takes_it_easy = true;
    EXPECT_FALSE(DirtyAir::matters(tick));
    // This is taken back so that qualifying alone has to turn the topic off.
    tick.takes_it_easy = false;
    tick.qualifying = true;
    EXPECT_FALSE(DirtyAir::matters(tick));
}

TEST_F(CarAhead, side_by_side_there_is_nothing_to_say) {
    EXPECT_EQ(drive(0.05F, 10), Keys{});
    EXPECT_EQ(drive(0.5F, 1), Keys{"dirty.severe_straight"});
}

// The car stands before the start with the general analysis switched off, and Formation has to
// speak all the same.
struct StartOfRace : testing::Test, InARace {
    Formation analysis;

    StartOfRace() {
        frame.lap_number = 1;
        frame.car = "Porsche 911 GT3 R";
        tick.game = names::GameKind::LMU;
        tick.phase = telemetry::LapPhase::PreSession;
        tick.analysis_enabled = false;
    }
    // Speed follows from the phase: zero on the grid and 80 km/h elsewhere. Tyres of 0 mean that
    // no temperatures are known, which keeps the tyre calls out of tests about the place on the
    // track.
    Keys drive(std::uint8_t phase, float tyres, double seconds = 8) {
        frame.session.session_phase = phase;
        frame.speed = phase == telemetry::session_phase::starting ? 0 : 80;
        frame.tyre_core_temp = {};
        if (tyres > 0) frame.tyre_core_temp = telemetry::Wheels{tyres, tyres, tyres, tyres};
        wait(seconds);
        return Formation::matters(tick) ? hear(analysis) : Keys{};
    }
};

TEST_F(StartOfRace, from_the_grid_to_the_first_corner) {
    using namespace telemetry::session_phase;
    CornerList corners;
    // The nearer corner stands second in the list, so the distance has to come from the smallest
    // entry and not from the first one. Its 430 meters are spoken as 450.
    corners.corners = {{.distance_entry = 900}, {.distance_entry = 430}};
    tick.corners = std::make_shared<CornerList>(corners);
    EXPECT_EQ(drive(starting, 60), Keys{"formation.grid_launch"});
    EXPECT_EQ(text(), "Get ready for the start. Smooth on the throttle. 450 meters to the first corner.");
    EXPECT_EQ(drive(starting, 60), Keys{}) << "nobody can warm them there";
    // Before a rolling start there is still a lap on which to warm the tyres, so the same 60
    // degrees are now worth a call.
    frame.session.race_start = telemetry::RaceStart{.is_rolling = true};
    EXPECT_EQ(drive(starting, 60), Keys{"formation.cold_tires"});
    EXPECT_EQ(drive(starting, 57), Keys{}) << "no news";
    frame.session.race_start.reset();
    // Four degrees lost in eight seconds is a fall of half a degree a second.
    EXPECT_EQ(drive(formation_lap, 53), Keys{"warmup.rate_cooling"});
    EXPECT_EQ(drive(formation_lap, 70), Keys{"formation.tire_warmup"});
    EXPECT_EQ(drive(formation_lap, 86), Keys{"formation.tires_ready"});
    EXPECT_EQ(drive(formation_lap, 80), Keys{});
    EXPECT_EQ(drive(running, 50), Keys{}) << "now the driver has to drive";
}

TEST_F(StartOfRace, on_a_grid_is_near_where_no_formation_lap_comes_first) {
    frame.session.race_start = telemetry::RaceStart{.is_rolling = true};
    EXPECT_EQ(drive(telemetry::session_phase::starting, 0), Keys{});
    frame.session.race_start.reset();
    EXPECT_EQ(drive(telemetry::session_phase::starting, 0), Keys{"formation.grid_launch"});
}

TEST_F(StartOfRace, behind_a_formation_lap_of_the_last_corners_alone) {
    frame.session.race_start = telemetry::RaceStart{.is_rolling = true, .green_from = 0.89F};
    // The car is first seen here, just before the 0.89 where the race goes green, and must not be
    // taken for one that still has a whole lap to go.
    frame.normalized_position = 0.87F;
    EXPECT_EQ(drive(telemetry::session_phase::formation_lap, 0), Keys{"formation.grid_launch"});
}

TEST_F(StartOfRace, behind_a_formation_lap) {
    using namespace telemetry::session_phase;
    const struct {
        std::optional<telemetry::RaceStart> start;
        float nearly, near;  // at 80 km/h
    } cases[] = {{std::nullopt, 0.95F, 0.96F}, {telemetry::RaceStart{true, 0.89F}, 0.84F, 0.85F}};
    // The call is due about 15 seconds before green. On 7004 meters at 22.2 m/s, 0.05 of a lap
    // takes 15.8 seconds and is too early, while 0.04 takes 12.6 and is near enough. With green at
    // 0.89 the same distances give 0.84 and 0.85.
    for (const auto& [start, nearly, near] : cases) {
        analysis = {};
        frame.session.race_start = start;
        frame.normalized_position = 0.99F;
        EXPECT_EQ(drive(pre_formation, 0), Keys{}) << "still minutes to go";
        // The first 0.99 lies before the line, with the formation lap still to come. Half way
        // round shows the analysis that the lap is under way.
        for (const float place : {0.99F, 0.5F, nearly}) {
            frame.normalized_position = place;
            EXPECT_EQ(drive(formation_lap, 0), Keys{}) << place;
        }
        frame.normalized_position = near;
        wait(8);
        // The question alone doesn't use the call up, so it comes once more when it can be heard,
        // and then no more.
        EXPECT_EQ(ask(analysis), Keys{"formation.grid_launch"});
        EXPECT_EQ(drive(formation_lap, 0), Keys{"formation.grid_launch"}) << "there was no room for it";
        EXPECT_EQ(drive(formation_lap, 0), Keys{});
    }
}

TEST_F(StartOfRace, nobody_weaves_on_the_grid) {
    frame.session.race_start = telemetry::RaceStart{.is_rolling = true};
    frame.session.session_phase = telemetry::session_phase::formation_lap;
    frame.tyre_core_temp = telemetry::Wheels{60, 60, 60, 60};
    // With drive the car would roll at 80 km/h in this phase, so the frame is filled by hand.
    frame.speed = 0;
    EXPECT_EQ(ask(analysis), Keys{"formation.cold_tires"});
}

TEST_F(StartOfRace, behind_a_formation_lap_that_ends_on_the_grid) {
    using namespace telemetry::session_phase;
    frame.session.race_start = telemetry::RaceStart{.is_rolling = false};
    // Even at 0.98 nothing is said, because this lap ends with a stop. What brings the call is
    // standing still, not the place.
    for (const float place : {0.99F, 0.5F, 0.98F}) {
        frame.normalized_position = place;
        EXPECT_EQ(drive(formation_lap, 0), Keys{}) << place;
    }
    frame.speed = 0;
    wait(8);
    EXPECT_EQ(ask(analysis), Keys{"formation.grid_launch"});
}

TEST_F(StartOfRace, behind_a_formation_lap_without_a_place_on_it) {
    frame.normalized_position.reset();
    double rolled_s = 0;  // at 80 km/h, around 7004 m
    while (drive(telemetry::session_phase::formation_lap, 0, 1).empty() && rolled_s < 400) ++rolled_s;
    // A lap takes about 315 seconds, so the call is due after 300, give or take ten. Had it not
    // come, the loop would have stopped at 400 and failed here.
    EXPECT_NEAR(rolled_s, 7004 / (80 / 3.6) - 15, 10);
}

TEST_F(StartOfRace, a_restart) {
    const struct {
        std::int32_t position;
        float tyres;
        const char* expected;
    } cases[] = {{2, 60, "formation.restart_cold"},
                 {2, 90, "formation.restart_front"},
                 {6, 90, "formation.restart_mid"},
                 {6, 0, "formation.restart_front"},
                 {12, 90, "formation.restart_back"}};
    constexpr std::uint8_t running = telemetry::session_phase::running;
    for (const auto& [position, tyres, expected] : cases) {
        analysis = {};
        tick.place.position = position;
        tick.place_held_s = 0;
        // The analysis has to see the safety car first, since a restart is the change from full to
        // none.
        frame.session.safety_car_status = telemetry::safety_car::full;
        EXPECT_EQ(drive(running, tyres, 0), Keys{});
        frame.session.safety_car_status = telemetry::safety_car::none;
        EXPECT_EQ(drive(running, tyres, 1), Keys{}) << "places still change";
        EXPECT_EQ(drive(running, tyres, 4), Keys{expected});
        EXPECT_EQ(drive(running, tyres, 4), Keys{});
    }
    EXPECT_EQ(drive(running, 90, 60), Keys{}) << "by then it is a race like any other";
    // A virtual safety car leaves the cars where they are, so its end is no restart, however often
    // one asks.
    frame.session.safety_car_status = telemetry::safety_car::virtual_car;
    drive(running, 90, 0);
    frame.session.safety_car_status = telemetry::safety_car::none;
    for (int i = 0; i < 4; ++i) EXPECT_EQ(drive(running, 90, 3), Keys{}) << "he goes on where he was";
}

TEST_F(StartOfRace, a_restart_is_not_for_who_is_in_the_pits) {
    constexpr std::uint8_t running = telemetry::session_phase::running;
    tick.place.position = 2;
    // The place has been held long enough, so the silence can't come from places that still
    // change. Leaving the pits a second later doesn't bring the call back either.
    tick.place_held_s = 30;
    frame.session.safety_car_status = telemetry::safety_car::full;
    drive(running, 90, 0);
    frame.session.safety_car_status = telemetry::safety_car::none;
    tick.in_pits = true;
    EXPECT_EQ(drive(running, 90, 1), Keys{});
    tick.in_pits = false;
    EXPECT_EQ(drive(running, 90, 1), Keys{});
}

TEST_F(StartOfRace, whoever_joins_late_has_missed_it) {
    // One active opponent on lap 3 proves that the race has long begun, though the phase still
    // says it is starting.
    tick.standings.opponents = {{.lap_number = 3, .is_active = true}};
    EXPECT_EQ(drive(telemetry::session_phase::starting, 20), Keys{});
}

}
