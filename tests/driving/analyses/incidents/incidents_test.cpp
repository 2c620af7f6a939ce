/*
 * Checks what the driver hears after a spin, a contact, damage, a penalty or a lost lap, and how
 * often. The first fixture lets time run in steps of 0.1 s while the frame stays as the test has
 * set it, and gathers the keys that Incidents says. The analysis remembers what went before, so a
 * step in a test depends on the earlier ones. PenaltyWatch is stepped on its own, and the second
 * fixture turns valid laps into lost ones to question TrackLimits, in one test beside Risk.
 */
#include "driving/analyses/incidents/incidents.h"

#include "coaching/trigger.h"
#include "driving/analyses/incidents/risk.h"
#include "driving/analyses/incidents/track_limits.h"
#include "driving/in_a_race.h"

using namespace driving;
using Keys = std::vector<std::string>;

namespace {

struct AfterIncident : testing::Test, InARace {
    Incidents analysis;
    coaching::Trigger last_trigger{};

    AfterIncident() {
        config.levels["6"].enabled = true;
        // With this category on, Incidents leaves a contact in the race without a line, as
        // one_contact_one_line shows.
        config.levels["6"].categories["level6_risk_assessment"] = false;
    }
    // Every tick is seen, but only some have a word.
    Keys drive(double seconds) {
        // The order is observe, watch, judge. judge gets each fifth tick of a call, about every
        // half second, and only if that tick matters. What is said goes into fresh Lines on each
        // tick and is taken at once, so no line is counted twice.
        Keys heard;
        for (int ticks = 1; seconds > 0; seconds -= 0.1, ++ticks) {
            wait(0.1);
            analysis.observe(tick);
            if (!Incidents::matter(tick)) continue;
            Lines said;
            analysis.watch(tick, said);
            if (ticks % 5 == 0) analysis.judge(tick, said);
            for (const auto& found : said.waiting()) {
                heard.push_back(found.line.key);
                last_trigger = found.line.trigger;
                take(found, analysis);
            }
        }
        return heard;
    }
    // The sideways pull swings from -1.2 to 1.1 g while the speed drops from 120 to 40. The half
    // second before the swing must be silent, and it is the caller's next drive that gets to see
    // it.
    void spin() {
        frame.speed = 120;
        frame.g_lat = -1.2F;
        EXPECT_EQ(drive(0.5), Keys{});
        frame.g_lat = 1.1F;
        frame.speed = 40;
    }
};

TEST_F(AfterIncident, a_spin_into_the_grass) {
    spin();
    frame.is_off_track = true;
    frame.tyre_dirty_level = {0.9F, 0.2F, 0.8F, 0.1F};
    // The tyres are dirty from the start, but the spin has the first word and they follow in the
    // next 9 s.
    EXPECT_EQ(drive(9), Keys{"incident.spin"});
    EXPECT_EQ(drive(9), Keys{"incident.dirty_very"});
    frame.is_off_track = false;
    frame.speed = 120;
    frame.tyre_dirty_level = {};
    EXPECT_EQ(drive(30), Keys{});
    spin();
    EXPECT_EQ(drive(2), Keys{"incident.spin"});
}

TEST_F(AfterIncident, who_leaves_the_car_in_a_fast_corner_has_not_spun) {
    // The speed and the 2.3 g vanish together, without a pull to the other side, which sets this
    // apart from spin().
    frame.speed = 160;
    frame.g_lat = 2.3F;
    EXPECT_EQ(drive(2), Keys{});
    frame.speed = frame.g_lat = 0;
    EXPECT_EQ(drive(2), Keys{});
}

TEST_F(AfterIncident, repairs_that_the_game_asks_for) {
    // The same value is silent at the start and told at the end, where it follows a time without
    // repairs and so is news.
    frame.repairs = telemetry::Repairs::would_help;
    EXPECT_EQ(drive(10), Keys{}) << "so the car came";
    frame.repairs = telemetry::Repairs::required;
    EXPECT_EQ(drive(10), Keys{"incident.repairs_required"});
    frame.repairs = telemetry::Repairs::none;
    EXPECT_EQ(drive(10), Keys{});
    frame.repairs = telemetry::Repairs::would_help;
    EXPECT_EQ(drive(10), Keys{"incident.repairs_would_help"});
}

TEST_F(AfterIncident, what_he_has_to_know_is_told_each_time) {
    drive(1);
    const auto happens_again = [&](auto& sign, auto bad, const char* key) {
        for (int time = 1; time <= 3; ++time) {
            // sign refers to a field of the frame itself, so the exchange sets the bad value there
            // and keeps the good one for later.
            const auto good = std::exchange(sign, bad);
            EXPECT_EQ(drive(20), Keys{key}) << time;
            sign = good;  // a repair
            EXPECT_EQ(drive(20), Keys{});
        }
    };
    happens_again(frame.car_damage_front, 80.0F, "incident.aero_severe");
    happens_again(frame.repairs, telemetry::Repairs::required, "incident.repairs_required");
    happens_again(frame.repairs, telemetry::Repairs::would_help, "incident.repairs_would_help");
    for (int time = 1; time <= 3; ++time) {
        spin();
        EXPECT_EQ(drive(20), Keys{"incident.spin"}) << time;
    }
}

TEST_F(AfterIncident, few_words_in_a_bad_race) {
    // The new time makes this a new contact. The damage picks the words: in these tests 0.5 is
    // minor, 1.5 moderate and 2.5 severe.
    const auto hit = [&](float damage) {
        tick.contact = Contact{.at = tick.now, .damage = damage, .magnitude = 3};
        return drive(20);
    };
    EXPECT_EQ(hit(0.5F), Keys{"incident.contact_minor"});
    EXPECT_EQ(hit(0.5F), Keys{"incident.dedup_fallback"});
    EXPECT_EQ(hit(0.5F), Keys{"incident.contact_minor"});
    EXPECT_EQ(hit(0.5F), Keys{}) << "the driver has heard three";
    frame.car_damage_front = 80;
    EXPECT_EQ(drive(20), Keys{"incident.aero_severe"}) << "which he has to know";
    EXPECT_EQ(hit(2.5F), Keys{"incident.contact_severe"});
    frame.penalty_type = 1;
    frame.penalty_time_seconds = 10;
    EXPECT_EQ(drive(5), Keys{"incident.penalty_time"});
}

TEST_F(AfterIncident, a_new_front_wing_is_fitted_at_the_stop_that_he_owes) {
    tick.game = names::GameKind::F1;
    frame.lost_part = 1;
    frame.session.total_race_laps = 19;
    frame.session.missing_mandatory_pits = 1;
    // 12.5 of the 19 laps are left and a stop is still owed, so the wing can be changed then.
    // Without that stop the same damage gets no line.
    tick.laps_driven = 6.5F;
    EXPECT_EQ(drive(5), Keys{});
    frame.car_damage_left = 0.8F;
    frame.car_damage_front = 0.4F;
    EXPECT_EQ(drive(20), Keys{"incident.front_wing_box"});
    frame.session.missing_mandatory_pits = 0;
    EXPECT_EQ(drive(20), Keys{}) << "he drives on with it";
}

TEST_F(AfterIncident, one_contact_one_line) {
    config.levels["6"].categories["level6_risk_assessment"] = config.levels["6"].enabled = true;
    tick.contact = Contact{.at = 1, .damage = 1.5F, .magnitude = 3};
    EXPECT_EQ(drive(5), Keys{}) << "the risks are told";
    tick.race = false;
    tick.qualifying = true;
    tick.contact->at = 2;
    EXPECT_EQ(drive(5), Keys{"incident.contact_moderate"});
}

TEST_F(AfterIncident, a_wheel_over_the_kerb_is_none) {
    frame.is_off_track = true;
    // 0.4 s off the track is forgiven and 2 s are not; coming back is silent in both cases.
    EXPECT_EQ(drive(0.4), Keys{});
    frame.is_off_track = false;
    EXPECT_EQ(drive(2), Keys{});
    frame.is_off_track = true;
    EXPECT_EQ(drive(2), Keys{"incident.offtrack"});
    tick.in_pits = true;
    frame.is_off_track = false;
    EXPECT_EQ(drive(2), Keys{});
}

TEST_F(AfterIncident, only_a_penalty_that_can_be_served_is_told_again) {
    using enum telemetry::Penalty;
    // Each penalty is held for 100 s, in which one that can be served is told and recalled once.
    // The cases share one analysis, so the disqualification at the end is silent because the
    // earlier one has been told, although a time without a penalty lay between them.
    const struct {
        telemetry::Penalty penalty;
        Keys heard;
    } cases[] = {
        {to_serve, {"incident.penalty_no_time", "incident.penalty_reminder_no_time"}},
        {slow_down, {"incident.penalty_no_time", "incident.penalty_reminder_no_time"}},
        {drive_through, {"incident.penalty_drive_through", "incident.penalty_reminder_drive_through"}},
        {stop_and_go, {"incident.penalty_stop", "incident.penalty_reminder_stop"}},
        {best_lap, {"incident.best_lap_deleted"}},
        {added_time, {"incident.penalty_no_time"}},
        {disqualification, {"incident.disqualified"}},
        {none, {}},
        {disqualification, {}}};
    drive(1);
    for (const auto& [penalty, heard] : cases) {
        frame.penalty = penalty;
        frame.penalty_type = static_cast<std::uint8_t>(penalty);
        EXPECT_EQ(drive(100), heard) << int{frame.penalty_type};
    }
    analysis = {};  // a session has only so many reminders
    drive(1);
    frame.penalties_add_up = true;
    frame.penalty = drive_through;
    frame.penalty_type = 8;
    frame.penalty_time_seconds = 5;
    EXPECT_EQ(drive(100), (Keys{"incident.penalty_time", "incident.penalty_reminder_drive_through"}))
        << "a drive-through, and seconds that are added at the flag";
}

TEST_F(AfterIncident, what_he_has_to_come_in_for_is_told_whatever_he_wants_to_hear) {
    // With the level switched off the spin is silent, while required repairs and the drive-through
    // still get their lines.
    config.levels["6"].enabled = false;
    spin();
    EXPECT_EQ(drive(9), Keys{});
    frame.repairs = telemetry::Repairs::required;
    EXPECT_EQ(drive(9), Keys{"incident.repairs_required"});
    frame.penalty = telemetry::Penalty::drive_through;
    frame.penalty_type = 1;
    EXPECT_EQ(drive(9), Keys{"incident.penalty_drive_through"});
}

TEST_F(AfterIncident, a_penalty_is_told_on_each_lap_on_which_he_can_serve_it) {
    drive(1);
    frame.penalty = telemetry::Penalty::drive_through;
    frame.penalty_type = 1;
    EXPECT_EQ(drive(59), Keys{"incident.penalty_drive_through"});
    const Keys reminder{"incident.penalty_reminder_drive_through"};
    // The lap number goes up before each round, and a new lap brings one reminder. The loop ends
    // with the number at 12, so the silence under the safety car that follows is on a new lap too.
    while (++frame.lap_number < 12) {
        EXPECT_EQ(drive(60), reminder) << frame.lap_number;
        EXPECT_EQ(last_trigger, coaching::Trigger::post_incident_penalty) << "which nothing keeps from him";
    }
    frame.session.safety_car_status = telemetry::safety_car::full;
    EXPECT_EQ(drive(100), Keys{});
}

TEST(Penalties, one_at_a_time_or_added_up) {
    // Expected are the seconds that are new: from 5 to 10 is 5 if penalties add up, and no value
    // if they don't and the type is the same. A new type without new seconds gives 0, which is
    // still a penalty, unlike no value.
    const struct {
        bool add_up;
        std::uint8_t type;
        float seconds;
        std::optional<float> expected;
    } cases[] = {{true, 1, 5, 5},   {true, 1, 10, 5}, {true, 1, 10, {}},  {true, 2, 10, 0},
                 {true, 0, 0, {}},  {false, 1, 5, 5}, {false, 1, 10, {}}, {false, 3, 10, 10},
                 {false, 0, 0, {}}, {false, 3, 0, 0}};
    PenaltyWatch penalties;
    telemetry::TelemetryData frame;
    for (const auto& [add_up, type, seconds, expected] : cases) {
        frame.penalties_add_up = add_up;
        frame.penalty_type = type;
        frame.penalty_time_seconds = seconds;
        EXPECT_EQ(penalties.step(frame), expected) << int{type} << ", " << seconds;
    }
}

struct LimitsOfTheTrack : testing::Test, InARace {
    TrackLimits analysis;

    // The valid tick comes first so that the loss is a change, and it has to be silent itself.
    Keys lose_lap() {
        frame.is_valid_lap = true;
        EXPECT_EQ(ask(analysis), Keys{});
        frame.is_valid_lap = false;
        return ask(analysis);
    }
};

TEST_F(LimitsOfTheTrack, a_lost_lap) {
    EXPECT_EQ(lose_lap(), Keys{"session.track_limits"});
    EXPECT_EQ(lose_lap(), Keys{"session.track_limits"}) << "each may bring a penalty";
    tick.has_just_hit = true;
    EXPECT_EQ(lose_lap(), Keys{}) << "somebody has pushed the driver";
    tick.has_just_hit = false;
    tick.race = false;
    EXPECT_EQ(lose_lap(), Keys{"track.lap_invalidated"});
    EXPECT_EQ(lose_lap(), Keys{"session.track_limits"});
    wait(45);
    frame.lap_invalidated_by_rollback = true;
    EXPECT_EQ(lose_lap(), Keys{});
}

TEST_F(LimitsOfTheTrack, in_a_practice_lost_laps_are_counted_in_one_line) {
    Risk risk;
    tick.race = false;
    frame.session.session_type = telemetry::session_type::practice;
    // Risk is asked on the valid tick and again after the loss, so it sees the same change as
    // TrackLimits. The second lost lap is told by Risk, and TrackLimits has to be silent then, or
    // two keys would come back.
    const auto lose = [&] {
        frame.is_valid_lap = true;
        ask(risk);
        Keys heard = lose_lap();
        std::ranges::copy(ask(risk), std::back_inserter(heard));
        wait(100);
        return heard;
    };
    config.levels["2"].enabled = config.levels["6"].enabled = true;
    EXPECT_EQ(lose(), Keys{"track.lap_invalidated"});
    EXPECT_EQ(lose(), Keys{"risk.track_limits"});
    config.levels["6"].enabled = false;
    EXPECT_EQ(lose_lap(), Keys{"track.lap_invalidated"}) << "whose topic is off";
}

TEST_F(LimitsOfTheTrack, the_last_corner_counts_twice) {
    CornerList corners;
    corners.corners = {{.distance_entry = 500}, {.distance_entry = 3000}};
    tick.corners = std::make_shared<CornerList>(corners);
    tick.race = false;
    frame.track_edge = 6;
    tick.in_corner = &tick.corners->corners[0];
    EXPECT_EQ(lose_lap(), Keys{"track.wide_warning"});
    EXPECT_EQ(line().priority, coaching::Priority::medium);
    wait(45);
    tick.in_corner = &tick.corners->corners[1];
    lose_lap();
    EXPECT_EQ(line().priority, coaching::Priority::high);
    tick.race = true;
    lose_lap();
    EXPECT_EQ(line().priority, coaching::Priority::critical);
    EXPECT_FALSE(line().reason.empty()) << "in a race it may cost a penalty";
}

TEST_F(LimitsOfTheTrack, a_road_that_is_not_used) {
    // One corner is three ticks, a second apart: 0.8 g at the widest place, 0.6 g at 1 m, and no
    // load at 0.5 m. The sign of the lateral place is turned, so the car is on the negative side
    // throughout.
    const auto corners = [&](int count, float widest) {
        Keys heard;
        for (int i = 0; i < count; ++i)
            for (const auto& [g, lateral] : {std::pair{0.8F, widest}, {0.6F, 1.0F}, {0.0F, 0.5F}}) {
                frame.g_lat = g;
                frame.path_lateral = -lateral;
                wait(1);
                for (const std::string& key : ask(analysis)) heard.push_back(key);
            }
        return heard;
    };
    EXPECT_EQ(corners(4, 3), Keys{});
    // Four corners at 3 m are too few, and the line comes within the next three.
    EXPECT_EQ(corners(3, 3), Keys{"track.width_underuse"});
    EXPECT_EQ(corners(5, 4.5F), Keys{});
    wait(60);
    // After another 60 s five corners at 4.5 m still bring no line, so it is the width that keeps
    // it silent and not the time since the last one.
    EXPECT_EQ(corners(5, 4.5F), Keys{});
}

}
