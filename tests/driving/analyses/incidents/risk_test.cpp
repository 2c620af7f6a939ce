/*
 * Feeds made-up frames to the hit detector, the risk analysis and the blue flag analysis, and
 * checks which message keys come out and when. A test edits the frame or the tick, lets time pass
 * with wait, and then calls ask, which looks at the lines on offer, or hear, which also has them
 * taken as told. The difference matters: a line that was offered but not taken comes back later,
 * while one that was taken stays quiet until something changes. The analysis keeps its memory
 * through a test, so the order of the calls is part of what is tested.
 */
#include "driving/analyses/incidents/risk.h"

#include "driving/analyses/rivals/blue_flag.h"
#include "driving/in_a_race.h"
#include "driving/readings/impacts.h"

using namespace driving;
using Keys = std::vector<std::string>;

namespace {

TEST(Impacts, only_a_hit_that_hurts_is_one) {
    Impacts impacts;
    telemetry::TelemetryData frame{.damage_total = 0.1F};
    double now = 0;
    // Steps in tenths of a second with the frame left as it is, so that an edit between two calls
    // looks to the detector like one event followed by steady readings.
    const auto drive = [&](double seconds) {
        for (const double end = now + seconds; now < end; now += 0.1) impacts.step(frame, now);
    };
    drive(2);
    // The time of the impact runs on another clock than now, 71.5 against about 2 s, so it is the
    // change of the value that makes a hit. Damage stays at 0.1, and without a rise the hit never
    // becomes a contact.
    frame.last_impact_time = 71.5;
    frame.last_impact_magnitude = 800;
    drive(0.3);
    EXPECT_TRUE(impacts.has_just_hit(now));
    drive(2);
    EXPECT_FALSE(impacts.last_contact(now)) << "a kerb";
    drive(2);
    EXPECT_FALSE(impacts.has_just_hit(now));

    // The damage of one hit arrives in two parts, 0.1 to 0.6 and then to 1.3, both after the
    // impact itself. The contact must add them up to 1.2 and not report the last rise of 0.7
    // alone.
    frame.last_impact_time = 80;
    drive(0.3);
    frame.damage_total = 0.6F;
    drive(0.3);
    frame.damage_total = 1.3F;
    drive(0.6);
    ASSERT_TRUE(impacts.last_contact(now));
    EXPECT_FLOAT_EQ(impacts.last_contact(now)->damage, 1.2F) << "all that it has done";
    drive(10);
    EXPECT_FALSE(impacts.last_contact(now));
}

struct RaceRisk : testing::Test, InARace {
    Risk analysis;
};

TEST_F(RaceRisk, a_hit_and_its_damage) {
    EXPECT_EQ(hear(analysis), Keys{});
    tick.contact = Contact{.at = 1, .damage = 1.2F};
    frame.car_damage_front = frame.car_damage_rear = frame.car_damage_left = frame.car_damage_right = 40;
    EXPECT_EQ(ask(analysis), (Keys{"risk.impact_moderate", "risk.damage_high_pit"}));
    // The line about the impact comes first, so the one about the damage, which carries the repair
    // time, is at index 1.
    EXPECT_EQ(lines.waiting()[1].line.values, (NamedValues{{"repair", "45"}}));
    EXPECT_EQ(ask(analysis), Keys{});
    wait(15);
    EXPECT_EQ(hear(analysis), Keys{"risk.damage_high_pit"}) << "nobody heard it";
    wait(20);
    EXPECT_EQ(hear(analysis), Keys{}) << "the driver knows";
    // One side at 100 lifts the damage from high to critical, which is news although the driver
    // has already heard of damage. The 6.4 laps to go are rounded up to 7 in the text.
    frame.car_damage_front = 100;
    tick.laps_to_go = 6.4F;
    EXPECT_EQ(hear(analysis), Keys{"risk.damage_critical_laps"});
    EXPECT_EQ(text(), "Heavy damage, 7 laps to go. Nurse it home.");
}

TEST_F(RaceRisk, nobody_nurses_home_a_car_that_has_its_stop_before_it) {
    frame.session.missing_mandatory_pits = 1;
    frame.session.pit_window_start_lap = 9;
    frame.session.pit_window_end_lap = 14;
    tick.laps_driven = 6.5F;
    frame.car_damage_front = frame.car_damage_rear = frame.car_damage_left = frame.car_damage_right = 60;
    tick.laps_to_go = 17;
    EXPECT_EQ(hear(analysis), Keys{"risk.damage_high_pit"});
    wait(100);
    EXPECT_EQ(hear(analysis), Keys{});
    // The damage is still 60 on all sides. What changes is that lap 10 lies within the window of
    // laps 9 to 14, and that alone turns the high warning into a critical one and makes it worth
    // saying again.
    frame.lap_number = 10;
    tick.laps_driven = 9.5F;
    tick.laps_to_go = 14;
    EXPECT_EQ(hear(analysis), Keys{"risk.damage_critical_pit"}) << "the window is open";
    wait(100);
    EXPECT_EQ(hear(analysis), Keys{});
}

TEST_F(RaceRisk, damage_that_was_refused_is_told_when_a_lesser_one_is_taken_late) {
    // Asks without taking, and returns a copy of the line so that a test can take it later. The 15
    // seconds let an offer that nobody took be made again.
    const auto line_about = [&](float damage) {
        wait(15);
        frame.car_damage_front = frame.car_damage_rear = frame.car_damage_left = frame.car_damage_right =
            damage;
        EXPECT_EQ(ask(analysis).size(), 1U);
        return lines.waiting().at(0);
    };
    const auto waits_for_queue = line_about(20);
    std::ignore = line_about(60);
    // The line about 20 is taken after the one about 60 was offered and left. Taking it may mark
    // only the damage it spoke of as told. If it marked the latest damage instead, the driver
    // would never hear of the 60.
    take(waits_for_queue, analysis);
    wait(15);
    EXPECT_EQ(ask(analysis).size(), 1U);
}

TEST_F(RaceRisk, near_the_flag_nobody_has_a_dent_repaired) {
    // The same 0.5 is worth a warning in the next test, which sets no laps to go. Here 2.4 laps
    // remain, and that silences it.
    frame.suspension_damage[1] = 0.5F;
    tick.laps_to_go = 2.4F;
    EXPECT_EQ(hear(analysis), Keys{});
}

TEST_F(RaceRisk, a_repaired_car_can_be_damaged_again) {
    frame.suspension_damage[1] = 0.5F;
    EXPECT_EQ(hear(analysis), Keys{"risk.damage_moderate"});
    // A reading of zero must clear what was told. Otherwise the 0.4 that follows, being less than
    // the 0.5 already heard of, would pass as old news.
    frame.suspension_damage[1] = 0;
    wait(60);
    EXPECT_EQ(hear(analysis), Keys{});
    frame.suspension_damage[2] = 0.4F;
    EXPECT_EQ(hear(analysis), Keys{"risk.damage_moderate"});
    wait(60);
    tick.game = names::GameKind::LMU;
    frame.suspension_damage[2] = 1;
    EXPECT_EQ(hear(analysis), Keys{}) << "nobody knows how long its repair takes";
}

TEST_F(RaceRisk, a_tyre_unlike_the_others) {
    const struct {
        telemetry::Wheels temperatures;
        const char *key, *degrees;
    } cases[] = {
        {{80, 82, 81, 100}, nullptr, nullptr},
        {{80, 82, 81, 102}, "risk.tire_hot", "15"},
        {{60, 82, 81, 82}, "risk.tire_cold", "16"},
        {{94, 95, 62, 61}, nullptr, nullptr},  // front-wheel drive
        {{118, 95, 62, 61}, "risk.tire_hot", "34"},
    };
    for (const auto& [temperatures, key, degrees] : cases) {
        // A fresh analysis for each row, or a warning from the row before could silence this one.
        analysis = {};
        frame.tyre_core_temp = temperatures;
        EXPECT_EQ(ask(analysis), key ? Keys{key} : Keys{}) << temperatures[0];
        if (key) {
            EXPECT_EQ(line().values[1].value, degrees);
        }
    }
}

TEST_F(RaceRisk, laps_lost_to_track_limits) {
    // Asks once with a valid lap and once with the result, because it is the change from valid to
    // invalid that counts. A lap that stays invalid is not counted again, as the last ask of this
    // test shows.
    const auto lap = [&](bool ends_valid, bool by_rollback = false) {
        frame.is_valid_lap = true;
        ask(analysis);
        frame.is_valid_lap = ends_valid;
        frame.lap_invalidated_by_rollback = by_rollback;
        return ask(analysis);
    };
    EXPECT_EQ(lap(false), Keys{}) << "once is nothing";
    EXPECT_EQ(lap(true), Keys{});
    // A lap lost to a rollback does not count, so the next real one is the second, and the text
    // says 2 laps rather than 3.
    EXPECT_EQ(lap(false, true), Keys{});
    EXPECT_EQ(lap(false), Keys{"risk.track_limits"});
    EXPECT_EQ(text().substr(0, 6), "2 laps");
    EXPECT_EQ(ask(analysis), Keys{});
}

struct BlueFlags : testing::Test, InARace {
    BlueFlag analysis;
    telemetry::OpponentData leader{
        .id = 1, .lap_number = 8, .lap_distance = 0.476F, .is_active = true, .race_position = 1};

    // Copies leader into the standings at each call, so a test moves that car by editing the
    // member between calls. The car at 0.49 is closer behind than the leader at 0.476, and must
    // still not be the one named.
    Keys drive(std::optional<std::uint8_t> flag) {
        frame.session.flag_status = flag;
        tick.standings.opponents = {
            {.id = 2, .lap_number = 7, .lap_distance = 0.51F, .is_active = true, .race_position = 4},
            {.id = 3, .lap_number = 7, .lap_distance = 0.49F, .is_active = true, .race_position = 6},
            leader};
        return InARace::drive(analysis, BlueFlag::is_shown(tick));
    }
};

TEST_F(BlueFlags, the_leader_comes_and_goes) {
    using namespace telemetry::flag_status;
    EXPECT_EQ(drive(green), Keys{});
    EXPECT_EQ(drive(blue), Keys{"blueflag.shown_leader"}) << "not those whom the driver fights";
    // The gap is the part of a lap between the two cars times a lap of 100 seconds: 0.5 less 0.476
    // is 0.024, which gives 2.4.
    EXPECT_EQ(line().values, (NamedValues{{"gap", "2.4"}}));
    EXPECT_EQ(drive(blue), Keys{}) << "first he hears of the flag";
    wait(8);
    EXPECT_EQ(drive(blue), Keys{"blueflag.yield_corner_exit"});
    EXPECT_EQ(text().substr(0, 7), "Let the") << text();
    // The gap halves to 1.2 seconds, and the warning comes at once, without the wait that the
    // reminder before it needed.
    leader.lap_distance = 0.488F;
    EXPECT_EQ(drive(blue), Keys{"blueflag.imminent_car"});
    wait(2);
    EXPECT_EQ(drive(blue), Keys{});
    leader.lap_distance = 0.52F;
    EXPECT_EQ(drive(none), Keys{});
    wait(60);
    leader = {.lap_number = 7, .lap_distance = 0.471F, .is_active = true, .race_position = 2};
    EXPECT_EQ(drive(blue), Keys{"blueflag.shown_faster"}) << "every time";
    wait(60);
    EXPECT_EQ(drive(none), Keys{});
    tick.pace.reset();
    EXPECT_EQ(drive(blue), Keys{"blueflag.shown_generic"});
}

TEST_F(BlueFlags, on_the_lap_out_of_the_pits) {
    tick.analysis_enabled = false;
    tick.phase = telemetry::LapPhase::OutLap;
    tick.in_pits = true;
    EXPECT_EQ(drive(telemetry::flag_status::blue), Keys{});
    // Analysis is still disabled and it is still an out lap. Leaving the pits is enough for the
    // flag to be told.
    tick.in_pits = false;
    EXPECT_EQ(drive(telemetry::flag_status::blue), Keys{"blueflag.shown_leader"});
}

TEST_F(BlueFlags, near_the_line) {
    // The leader is behind across the line. 0.01 less 0.99 is -0.98, which has to be wrapped by a
    // whole lap to 0.02, and so to 2.0 seconds.
    frame.normalized_position = 0.01F;
    leader.lap_distance = 0.99F;
    EXPECT_EQ(drive(telemetry::flag_status::blue), Keys{"blueflag.shown_leader"});
    EXPECT_EQ(line().values[0].value, "2.0");
}

}
