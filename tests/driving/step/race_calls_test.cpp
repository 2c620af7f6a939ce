/*
 * Drives a car lap by lap through the coached step and checks which calls come and which stay
 * away. race() moves the fuel, the clock, the car and its rivals on together and ticks once per
 * step; `found` then holds the lines of the analyses, `queued` the tips, and the store the
 * mistakes. Most tests change the frame between stretches of race(). State carries over from one
 * stretch to the next, so some clear `found` or `queued` to look at one stretch alone.
 */
#include "driving/coached_step.h"
#include "driving/tick_maker.h"
#include "simulator/floats.h"
#include "telemetry/reader/possible.h"

#include <gmock/gmock.h>

#include <cmath>
#include <regex>

using coaching::Priority;
using telemetry::OpponentData;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

// Fifth of ten in laps of 100 s; the others keep their distance.
struct RaceEngineer : CoachedStep {
    std::map<std::int32_t, float> ahead_s;  // by id
    double lap_s = 2, whole_lap_s = 100;
    float litres = 50, litres_per_s = 0.02F;

    RaceEngineer() {
        game = names::GameKind::F1;
        frame.session.session_type = telemetry::session_type::race;
        frame.session.total_race_laps = 20;
        frame.opponents.player_position = 5;
        frame.opponents.total_cars = 10;
    }
    void add_car(std::int32_t id, std::optional<std::int32_t> position, float seconds_ahead) {
        // 252 km/h are 70 m/s, the pace of 7004 m in 100 s. A car 0.8 s ahead is thus 56 m away,
        // which makes 0.8 s again at its speed.
        frame.opponents.opponents.push_back(
            {.id = id, .name = "Rival", .is_active = true, .race_position = position, .speed = 252});
        ahead_s[id] = seconds_ahead;
    }
    void race(double seconds, double step_s = 0.033) {
        for (double time = 0; time < seconds; time += step_s) {
            lap_s += step_s;
            frame.current_lap_time_ms = static_cast<std::int32_t>(lap_s * 1000);
            // What lies beyond the line is carried into the new lap, so long steps do not stretch
            // the laps.
            if (lap_s >= whole_lap_s) {
                cross_finish_line();
                lap_s -= whole_lap_s;
            }
            frame.normalized_position = static_cast<float>(lap_s / whole_lap_s);
            frame.distance = 7004 * *frame.normalized_position;
            // 2.994 instead of 3 keeps the index within 0 to 2, even if the place is rounded up to
            // 1.
            frame.sector_index = static_cast<std::int32_t>(*frame.normalized_position * 2.994F);
            frame.fuel = litres -= static_cast<float>(step_s) * litres_per_s;
            if (auto& left = frame.session.time_remaining_ms) *left -= static_cast<float>(step_s * 1000);
            for (OpponentData& car : frame.opponents.opponents) {
                // Lap and place in one number take a car over the line by themselves. On lap 4 at
                // 99.5 s, a car 0.8 s ahead is at 5.003: lap 5, place 0.003. One behind falls back
                // to the lap before in the same way.
                const double laps = frame.lap_number + (lap_s + ahead_s[car.id]) / whole_lap_s;
                car.lap_number = static_cast<std::int32_t>(laps);
                car.lap_distance = static_cast<float>(laps - car.lap_number);
            }
            // tick() accounts for 33 ms itself, so only the rest is added to clock and timestamp:
            // 217 ms for a step of 0.25 s, nothing for the default step.
            clock.advance(std::chrono::milliseconds(std::lround(step_s * 1000) - 33));
            frame.timestamp += step_s - 0.033;
            tick();
        }
    }
    [[nodiscard]] std::vector<std::string> heard(std::optional<Priority> priority = {}) const {
        std::vector<std::string> texts;
        for (const coaching::Tip& tip : queued)
            if (!priority || tip.priority == static_cast<int>(*priority)) texts.push_back(tip.text);
        return texts;
    }
};

TEST_F(RaceEngineer, a_safety_car_is_heard_whatever_was_just_said_and_with_fuel_to_the_end) {
    frame.ers_store_energy = 1;
    frame.hybrid_mode = telemetry::HybridMode::on;
    race(10);
    ASSERT_THAT(keys("drs."), ElementsAre("drs.ers_full_clear"));
    // 50 l at 2 l a lap last 25 laps in a race of 20, so fuel gives no reason to come in. The
    // missing stop does, and the call has to get through within 2 s.
    frame.session.missing_mandatory_pits = 1;
    frame.session.safety_car_status = telemetry::safety_car::full;
    race(2);
    EXPECT_THAT(heard(Priority::critical), ElementsAre(HasSubstr("Safety car. Box now.")));
}

TEST_F(RaceEngineer, behind_the_green_flag_comes_what_is_still_news) {
    frame.lap_number = 1;
    // Twice the 40 l that 20 laps take. The check below that no fuel warning is heard rests on
    // this.
    litres = 80;
    race(250, 0.25);
    frame.session.safety_car_status = telemetry::safety_car::full;
    race(60, 0.1);
    frame.session.safety_car_status = telemetry::safety_car::none;
    race(80, 0.1);
    EXPECT_THAT(heard(), Contains(HasSubstr("safety car saved you fuel")));
    EXPECT_THAT(heard(), Not(Contains(HasSubstr("Restart from")))) << "that was half a minute ago";
    EXPECT_THAT(heard(), Not(Contains(HasSubstr("Watch your fuel")))) << "he has more than he needs";
}

TEST_F(RaceEngineer, nobody_is_sent_after_a_place_before_the_green_flag) {
    add_car(1, 4, 0.8F);
    frame.lap_number = 4;
    for (int ticks = 0; ticks < 5; ++ticks) {
        frame.session.safety_car_status = telemetry::safety_car::full;
        // Each round lasts 0.7 s longer, so the green flag falls at five different moments of the
        // analyses' rhythm. `found` is cleared just before it, and the flag has to be its first
        // line although a rival is 0.8 s ahead.
        race(40 + 0.7 * ticks, 0.1);
        found.clear();
        frame.session.safety_car_status = telemetry::safety_car::none;
        race(3, 0.1);
        ASSERT_FALSE(found.empty());
        EXPECT_THAT(found.front().key, HasSubstr("green_flag"));
    }
}

TEST_F(RaceEngineer, a_short_race_by_time_needs_no_stop_and_knows_who_laps_the_driver) {
    frame.session.total_race_laps.reset();
    frame.session.time_remaining_ms = 480'000;
    frame.lap_number = 1;
    // 13 l last 6.5 laps or 650 s, longer than the race of 480 s, so neither a stop nor a word
    // about fuel is due.
    litres = 13;
    frame.fuel_estimated_laps = 6.5F;
    frame.track = "A track that nobody knows";  // so a lap counts for 120 s
    // 98 s ahead in laps of 100 s is 2 s behind on the road. That is 0.02 of a lap, which at 120 s
    // a lap is told as 2.4.
    add_car(1, 2, 98);
    frame.session.flag_status = telemetry::flag_status::blue;
    race(2);
    EXPECT_THAT(keys("blueflag."), Contains("blueflag.shown_faster"));
    EXPECT_THAT(heard(), Contains(HasSubstr("2.4")));
    frame.session.flag_status.reset();
    // With the 2 s before, these 470 s end shortly before the race does. The estimate in the frame
    // has to follow the tank at 2 l a lap.
    for (int i = 0; i < 47; ++i) {
        race(10, 0.25);
        frame.fuel_estimated_laps = litres / 2;
    }
    EXPECT_THAT(keys("pitwin."), IsEmpty());
    EXPECT_THAT(keys("fuel."), IsEmpty());
}

TEST_F(RaceEngineer, a_drs_zone_is_called_once) {
    add_car(1, 4, 0.8F);
    race(3);
    // First the zone comes near, then DRS is available. Both are the same zone and must not make
    // two calls.
    frame.drs_activation_distance = 150;
    race(2);
    frame.drs_activation_distance = 0;
    frame.drs_available = true;
    race(20);
    EXPECT_THAT(keys("drs."), ElementsAre("drs.approach_far"));
}

TEST_F(RaceEngineer, a_car_close_behind_is_told_on_the_first_lap_and_without_a_place) {
    phase = telemetry::LapPhase::OutLap;
    frame.lap_number = 1;
    lap_s = 8;  // the field is still side by side
    add_car(1, std::nullopt, -0.8F);
    // Nothing is said up to 14 s into the lap; by 22 s the car behind has been told. It has no
    // position, so its place on the road has to be enough.
    race(6);
    EXPECT_THAT(keys("gap."), IsEmpty());
    race(8);
    EXPECT_THAT(keys("gap."), ElementsAre("gap.behind_very_close"));
}

TEST_F(RaceEngineer, a_formation_lap_needs_no_phase) {
    phase = telemetry::LapPhase::OutLap;
    frame.lap_number = 1;
    frame.session.session_phase.reset();
    frame.session.safety_car_status = telemetry::safety_car::formation_or_start;
    frame.tyre_core_temp = telemetry::Wheels{40, 40, 40, 40};
    // 20 s to 32 s into the lap, a car so close behind would be told in the test above. Under the
    // formation status it has to stay unsaid.
    lap_s = 20;
    add_car(1, 6, -0.8F);
    race(12);
    EXPECT_THAT(keys("formation."), ElementsAre("formation.tire_warmup"));
    EXPECT_THAT(keys("gap."), IsEmpty());
}

TEST_F(RaceEngineer, what_the_car_brings_along_is_no_news) {
    // Penalty and damage are there from the first tick, so neither is a change. What remains is
    // the reminder of a penalty still owed.
    frame.penalty_type = 1;
    frame.penalty = telemetry::Penalty::to_serve;
    frame.penalty_time_seconds = 5;
    frame.car_damage_front = 60;
    race(8);
    EXPECT_THAT(keys("incident."), ElementsAre("incident.penalty_reminder_time"));
}

TEST_F(RaceEngineer, who_has_a_penalty_to_serve_is_sent_into_no_fight) {
    using enum coaching::Stance;
    add_car(1, 4, 0.8F);
    add_car(2, 6, -0.7F);
    const auto about_fights = [&] {
        found.clear();
        race(250, 0.1);
        // A key may have no entry, hence the test for null. A line counts if its stance shares at
        // least one of the three; radio calls are left out.
        return std::ranges::count_if(found, [](const Found& line) {
            const coaching::Says* says = coaching::what_it_says(line.key);
            return says && share(says->stance, attack | defend | duel) && !line.key.starts_with("radio.");
        });
    };
    // Proves that these two rivals do bring such lines. Without it, the 0 under the penalty would
    // show nothing.
    EXPECT_GT(about_fights(), 0);
    frame.penalty_type = 1;
    frame.penalty = telemetry::Penalty::drive_through;
    EXPECT_EQ(about_fights(), 0);
    EXPECT_THAT(keys("incident."), Contains("incident.penalty_drive_through"));
}

TEST_F(RaceEngineer, who_has_to_come_in_for_a_penalty_is_called_in_on_each_lap_that_leads_into_the_pits) {
    using enum telemetry::Penalty;
    frame.lap_number = 3;
    lap_s = 95;  // too late for this lap
    const auto calls_with = [&](telemetry::Penalty penalty, double seconds) {
        frame.penalty = penalty;
        frame.penalty_type = penalty == none ? 0 : 1;
        queued.clear();
        race(seconds, 0.1);
        // Without its first letter the text matches both "Box" and "box".
        return std::ranges::count_if(
            heard(), [](const std::string& text) { return testing::Value(text, HasSubstr("ox this lap")); });
    };
    // The stretches follow each other on the same track. 50 s from 95 s lead to about 45 s of the
    // next lap, with no call yet. The following 150 s end at 95 s of the lap after it, so two laps
    // bring one call each.
    EXPECT_EQ(calls_with(none, 100), 0);
    EXPECT_EQ(calls_with(drive_through, 50), 0);
    EXPECT_EQ(calls_with(drive_through, 150), 2);
    EXPECT_THAT(heard(), Contains(HasSubstr("ox this lap, and drive through without stopping")))
        << "else it stays owed";
    EXPECT_EQ(calls_with(added_time, 100), 0);
    EXPECT_EQ(calls_with(slow_down, 100), 0);
    // Under a safety car the penalty brings no call of its own. It is tried without and with a
    // missing stop, as the call for that stop is worded differently.
    frame.session.safety_car_status = telemetry::safety_car::full;
    EXPECT_EQ(calls_with(stop_and_go, 100), 0);
    frame.session.missing_mandatory_pits = 1;
    EXPECT_EQ(calls_with(drive_through, 100), 0) << "though he is called in for a cheap stop";
    frame.session.missing_mandatory_pits.reset();
    frame.session.safety_car_status = telemetry::safety_car::none;
    frame.lap_number = 20;
    EXPECT_EQ(calls_with(stop_and_go, 90), 0) << "the last lap";
}

TEST_F(RaceEngineer, every_impact_is_on_record_also_without_a_dent) {
    game = names::GameKind::LMU;
    frame.session.session_type = telemetry::session_type::practice;
    // 40 s before each hit set it apart from the last one. The force lasts for the few ticks in
    // which the impact is new and is then taken away.
    const auto hit = [&](float magnitude, float g) {
        race(40, 0.25);
        frame.last_impact_time = frame.timestamp;
        frame.last_impact_magnitude = magnitude;
        frame.g_lon = -g;
        race(0.1);
        frame.g_lon = 0;
        race(1);
    };
    // A magnitude of 6 with just 0.5 g and no damage is held to be a phantom.
    hit(6, 0.5F);
    EXPECT_TRUE(log.has("Ignoring phantom impact: magnitude=6.0"));
    frame.damage_total = 1;
    hit(1, 3);
    // The damage stays at 1, so these hits leave no new dent. The cap of six messages silences the
    // seventh, which still gets its row in the store.
    for (int i = 1; i <= 7; ++i) {
        hit(6, 3);
        EXPECT_EQ(log.has("Positive injection after 5 negatives"), i >= 5);
        EXPECT_EQ(log.has("Final message before session cap"), i >= 6);
        EXPECT_EQ(log.has("Session cap reached (6 messages), suppressing"), i >= 7);
    }
    EXPECT_EQ(all<std::string>("SELECT description FROM mistakes"),
              std::vector<std::string>(7, "Impact detected"));
}

TEST_F(RaceEngineer, damage_shows_a_crash_where_the_game_reports_none) {
    game = names::GameKind::ACC;
    race(1);
    // No impact is given in the frame, so the jump of the damage has to reveal the crash.
    frame.car_damage_front = 60;
    race(40, 0.1);
    EXPECT_THAT(all<std::string>("SELECT mistake_type FROM mistakes"), ElementsAre("MajorIncident"));
}

TEST_F(RaceEngineer, a_lost_wing_is_told_as_a_share_of_the_car) {
    race(1);
    frame.lost_part = 1;
    // Damage is a share of 1 here: 0.2 is a moderate loss that leaves the coaching on, 1 a severe
    // one that mutes it.
    frame.car_damage_front = 0.2F;
    race(40, 0.1);
    EXPECT_FALSE(log.has("damage mute on"));
    frame.car_damage_front = 1;
    race(40, 0.1);
    EXPECT_TRUE(log.has("damage mute on")) << "it cannot be compared with its best laps";
    EXPECT_THAT(all<std::string>("SELECT mistake_type FROM mistakes"),
                ElementsAre("Impact", "MajorIncident"));
    EXPECT_THAT(keys("incident."), ElementsAre("incident.aero_moderate", "incident.aero_severe"));
}

TEST_F(RaceEngineer, pressures_are_judged_without_corners_and_begin_anew_with_a_stop) {
    game = names::GameKind::ACC;
    frame.track = "A track that nobody knows";
    // One wheel is 2 above the others, and two are 20 degrees hotter than the other pair, which
    // gives one line of each kind.
    frame.tyre_pressure = telemetry::Wheels{29, 27, 27, 27};
    frame.tyre_core_temp = telemetry::Wheels{100, 100, 80, 80};
    race(120, 0.25);
    EXPECT_THAT(keys("pressure."), ElementsAre("pressure.too_high_high"));
    EXPECT_THAT(keys("tirebal."), ElementsAre("tirebal.severe_front"));
    race(200, 1);
    frame.is_in_pit_lane = true;
    race(20, 1);
    frame.tyre_pressure = simulator::all_wheels(27);
    frame.is_in_pit_lane = false;
    // With 27 all round, the line from before the stop has to remain the only one. The 29 measured
    // earlier must not count any more.
    race(200, 1);
    EXPECT_THAT(keys("pressure."), ElementsAre("pressure.too_high_high"));
}

TEST_F(RaceEngineer, a_lift_in_a_fast_corner_is_on_record_whatever_the_coach_may_say) {
    // These levels bear on what is said. The lift, from full throttle to none at 1.5 g, has to be
    // recorded whatever they are.
    config->coaching.levels = settings::first_coaching_levels();
    frame.g_lat = 1.5F;
    frame.throttle = 1;
    race(1);
    frame.throttle = 0;
    race(1);
    EXPECT_EQ(corners_with(coaching::LoopAction::lift_gently).size(), 1);
}

TEST(AnalysisTable, the_chase_is_told_before_the_wear_of_the_tyres) {
    const auto row = [](std::string_view name) {
        return std::ranges::find(driving::analysis_table(), name, &driving::Analysis::name);
    };
    // Both iterators point into the same table, so the comparison is one of row order.
    EXPECT_TRUE(row("race_pace_predictor") < row("tire_saving_advisor"))
        << "of one family the first line wins";
}

TEST(AnalysisTable, a_flat_tyre_and_a_hot_engine_are_told_on_a_lap_out_of_the_pits) {
    TickMaker race;
    // With analysis off and on an out lap, both gates must still be open. Being in the pits has to
    // be enough to close them.
    race.tick.analysis_enabled = false;
    race.tick.phase = telemetry::LapPhase::OutLap;
    for (const std::string_view name : {"tire_pressure_analyzer", "engine_temp"}) {
        const auto row = std::ranges::find(driving::analysis_table(), name, &driving::Analysis::name);
        race.tick.in_pits = false;
        EXPECT_TRUE(row->gate.when(race.tick)) << name;
        race.tick.in_pits = true;
        EXPECT_FALSE(row->gate.when(race.tick)) << name;
    }
}

// Spoils the number that comes `skip` after this one. False: there are not that many.
bool spoil(const records::Type& type, void* value, int& skip, double with) {
    using records::Kind;
    // `skip` is shared by the whole recursion and goes down by one at each number met. The number
    // that finds it at 0 is spoilt and leaves it at -1.
    if (type.kind == Kind::real && skip-- == 0) {
        if (type.bytes == sizeof(float))
            *static_cast<float*>(value) = static_cast<float>(with);
        else
            *static_cast<double*>(value) = with;
        return true;
    }
    // A whole number cannot be NaN or infinite, so an optional one is emptied instead. It counts
    // as a number even when it is empty already.
    if (type.kind == Kind::optional && type.element->kind == Kind::whole && skip-- == 0)
        return type.reset(value), true;
    for (const records::Field& field : type.fields)
        if (spoil(*field.type, field.member(value), skip, with)) return true;
    if (type.kind != Kind::optional && type.kind != Kind::list) return false;
    // each() takes a captureless function and a context pointer, so the elements are gathered
    // first. They come as const, but belong to a value that was handed in as mutable.
    std::vector<void*> elements;
    type.each(value, &elements, [](void* all, std::string_view, const void* element) {
        static_cast<std::vector<void*>*>(all)->push_back(const_cast<void*>(element));
    });
    const bool is_spoilt =
        std::ranges::any_of(elements, [&](void* each) { return spoil(*type.element, each, skip, with); });
    // With 0, an optional that holds the spoilt number is emptied, which stands for a missing
    // value. A number outside any optional becomes 0.
    if (is_spoilt && with == 0 && type.kind == Kind::optional) type.reset(value);
    return is_spoilt;
}

TEST_F(RaceEngineer, a_track_that_dries_is_not_getting_damp) {
    // 0.4 comes twice and must be told in two ways: damp on the way up from 0, drying on the way
    // down from 0.6.
    for (const float wetness : {0.0F, 0.4F, 0.6F, 0.4F}) {
        frame.session.wetness = wetness;
        race(30);
    }
    const auto about_track = [](const std::string& text) { return text.find("track is") != text.npos; };
    std::vector<std::string> told;
    std::ranges::copy_if(heard(), std::back_inserter(told), about_track);
    EXPECT_THAT(told, ElementsAre("The track is getting damp. Brake a little earlier.",
                                  "The track is wet now. Forget your dry references, and be smooth.",
                                  "The track is drying."));
}

TEST_F(RaceEngineer, no_number_that_is_missing_or_broken_is_ever_spoken) {
    const simulator::Drive race({.kind = simulator::Kind::race, .cars = 2, .laps = 40});
    double time = 0;
    // One number at a time is broken, for 8 frames or 4 s. spoil() leaves `skip` at -1 as long as
    // there is such a number; when there is none, it is set to 0, which ends the round for this
    // kind of value.
    for (const double with : {0.0, double{NAN}, double{INFINITY}})
        for (int number = 0, skip = -1; skip < 0; ++number)
            for (int i = 0; i < 8; ++i) {
                time += 0.5;
                // With the 33 ms of tick() this makes the 0.5 s by which the race moves on.
                clock.advance(std::chrono::milliseconds(467));
                frame = simulator::frame_of(race.at(time));
                frame.session.rain_level = frame.session.wetness = 0.7F;
                frame.tyre_wear = simulator::all_wheels(static_cast<float>(time / 50));
                frame.pads_left = frame.discs_left = simulator::all_wheels(65);
                frame.water_temp = frame.oil_temp = 125;
                skip = number;
                if (!spoil(records::type_of<telemetry::TelemetryData>, &frame, skip, with)) skip = 0;
                // Has to come between the spoiling and the tick, so that the analyses meet what
                // this filter leaves of a broken frame.
                telemetry::drop_impossible(frame);
                tick();
            }
    EXPECT_GT(found.size(), 40);
    // The word boundaries let a word like "financial" pass, though it contains "nan". A brace
    // counts wherever it stands.
    const std::regex nonsense(R"(\b(nan|inf)s?\b|[{}])", std::regex::icase);
    for (const std::string& text : heard()) EXPECT_FALSE(std::regex_search(text, nonsense)) << text;
    EXPECT_FALSE(log.has("Braces in the text"));
    EXPECT_FALSE(log.has("ERROR"));
}

TEST_F(RaceEngineer, the_queue_takes_no_line_with_a_broken_figure_and_no_brace) {
    const auto push = [&](std::string wear) {
        return queue.lock()->push(
            {.key = "compound.wear_critical", .values = {{"W", wear}}, .priority = Priority::critical}, 1);
    };
    EXPECT_FALSE(push("-nan"));
    EXPECT_FALSE(push("infs"));
    // "nan" inside a word is no broken figure, so this line is taken. Its brace, however, must not
    // reach the driver.
    EXPECT_TRUE(push("{left} financial"));
    tick();
    EXPECT_THAT(heard(), Contains(testing::AllOf(HasSubstr("inancial"), Not(HasSubstr("left}")))));
}

// One of several drives in a test
struct Driver : RaceEngineer {
    // testing::Test leaves this pure virtual. With a body, a Driver can be built as a plain
    // object, and a test can have a new one for each case.
    void TestBody() override {}
};

TEST(RaceEngineers, tell_the_last_lap_of_a_race_by_time_on_no_other) {
    struct Race {
        float seconds, leader_ahead_s;
        double first_lap_s;
        std::int32_t last_lap;
    };
    // The leader decides whether there is another lap. In the fourth row the driver ends lap 3 at
    // 330 s, but the leader does so at 327 s, before the 329 s are over, so both drive a lap 4. In
    // the eighth he is 1.3 laps ahead and on lap 6 at 405 s; he ends it while the driver is on lap
    // 5, which is therefore the driver's last.
    constexpr Race races[] = {
        {210, 0, 101, 3}, {261, 0, 130, 3},  {346, 0, 130, 4},   {329, 3, 130, 4}, {397, 15, 115, 4},
        {405, 3, 101, 5}, {278, 60, 130, 4}, {405, 130, 101, 5}, {499, 3, 101, 6},
    };
    for (const Race& race : races) {
        SCOPED_TRACE(fmt::format("{} s, leader {} s ahead, first lap {} s", race.seconds, race.leader_ahead_s,
                                 race.first_lap_s));
        Driver driver;
        driver.game = names::GameKind::ACC;
        driver.frame.lap_number = 1;
        driver.frame.session.total_race_laps.reset();
        driver.frame.session.time_remaining_ms = race.seconds * 1000;
        driver.frame.opponents.player_position = race.leader_ahead_s > 0 ? 2 : 1;
        if (race.leader_ahead_s > 0) driver.add_car(1, 1, race.leader_ahead_s);
        driver.lap_s = 0;
        driver.whole_lap_s = race.first_lap_s;
        // Ends with the call, or one lap too late if none has come. The check below so fails for a
        // call that is early, late or absent.
        while (driver.frame.lap_number <= race.last_lap && driver.keys("radio.final_lap").empty()) {
            driver.race(1, 0.25);
            if (driver.frame.lap_number > 1) driver.whole_lap_s = 100;
            // race() counts on below 0, so the time is set back to 0 after each stretch once it
            // has run out.
            if (*driver.frame.session.time_remaining_ms > 0) continue;
            driver.frame.session.time_remaining_ms = 0;
            driver.frame.session.session_phase = telemetry::session_phase::over;
        }
        EXPECT_EQ(driver.frame.lap_number, race.last_lap);
    }
}

TEST(RaceEngineers, remind_him_while_saving_still_spares_the_stop_of_a_short_race) {
    Driver driver;
    driver.frame.lap_number = 1;
    driver.frame.session.total_race_laps = 8;
    // 23.1 l for 8 laps that take 24 l at 3 l each. The 0.9 l can be saved, and the 550 s, five
    // and a half laps, have room for two reminders.
    driver.litres = 7.7F * 3;
    driver.litres_per_s = 0.03F;
    driver.race(550, 0.5);
    EXPECT_THAT(driver.keys("fuel."), ElementsAre("fuel.marginal", "fuel.marginal"));
}

TEST(RaceEngineers, remind_who_saves_too_little_until_he_has_to_stop) {
    for (const float burn : {0.8F, 1.2F, 3.0F})  // l a lap
        for (const float done : {0.0F, 0.5F}) {  // of what he is asked to save
            SCOPED_TRACE(fmt::format("{} l a lap, saves {}", burn, done));
            Driver driver;
            driver.frame.lap_number = 1;
            driver.frame.session.total_race_laps = 35;
            // 85 % of what 35 laps take. At 1.2 l a lap that is 35.7 l instead of 42 l, enough for
            // 29.75 laps if nothing is saved.
            driver.litres = 0.85F * burn * 35;
            std::vector<std::int32_t> told_on;
            std::size_t heard = 0;
            float saves = 0;
            for (bool stops = false; !stops && driver.frame.lap_number < 35;) {
                driver.litres_per_s = (burn - saves) / 100;
                driver.race(10, 0.5);
                // `heard` stays where the last stretch ended, so each tip is looked at once.
                for (; heard < driver.queued.size(); ++heard) {
                    const coaching::Tip& tip = driver.queued[heard];
                    if (!tip.key.starts_with("fuel.") && !tip.key.starts_with("pitwin.")) continue;
                    told_on.push_back(driver.frame.lap_number);
                    stops |= tip.key.starts_with("fuel.impossible") || tip.key.starts_with("pitwin.");
                }
                // The last figure asked for wins, and the driver saves none or half of it. The
                // next 10 s burn that much less, so advice and tank act on each other.
                for (const auto& line : driver.found)
                    for (const NamedValue& value : line.values)
                        if (value.name == "save" && value.figure) saves = done * *value.figure;
            }
            ASSERT_GT(told_on.size(), 4);
            EXPECT_LE(told_on.front(), 4);
            for (std::size_t i = 1; i < told_on.size(); ++i) EXPECT_LE(told_on[i] - told_on[i - 1], 5);
        }
}

}
