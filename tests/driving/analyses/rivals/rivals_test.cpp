/*
 * Drives the two analyses through made-up races and compares the keys of the lines they offer with
 * those expected. The RaceRivals fixture keeps one Rivals alive over a test, because its lines
 * depend on what has changed since it last saw a tick, so the steps of a test cannot be reordered.
 * The TrackPosition tests set place, gaps and laps to go on a fresh TickMaker and let time pass
 * before they expect a line. Silence is tested as much as speech.
 */
#include "driving/analyses/rivals/rivals.h"

#include "driving/analyses/radio/radio.h"
#include "driving/analyses/rivals/aim.h"
#include "driving/analyses/rivals/track_position.h"
#include "driving/tick_maker.h"

#include <gmock/gmock.h>

using namespace driving;
using telemetry::CarLocation;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Fifth of ten, with five seconds between the cars
struct RaceRivals : testing::Test, TickMaker {
    Rivals rivals;

    RaceRivals() {
        frame.speed = 180;
        frame.lap_number = 7;
        tick.race = true;
        frame.session.session_type = 10;
        tick.place = {.position = 5, .field = 10};
        for (std::int32_t place = 1; place <= 10; ++place) {
            telemetry::OpponentData car{
                .id = place, .name = fmt::format("Driver {}", place), .is_active = true};
            car.race_position = place;
            car.car_number = std::to_string(place + 20);
            // Positive gaps lie ahead of the driver and negative ones behind: car 3 gets (5 - 3) *
            // 5 = 10 seconds, car 9 gets -20.
            car.gap_to_player_seconds = static_cast<float>(5 - place) * 5;
            // The driver himself is no opponent, so id 5 is missing from the list and must not be
            // passed to car().
            if (place != 5) tick.standings.opponents.push_back(car);
        }
        // The first look sets the starting point; a status or place that a test alters later then
        // counts as a change.
        ask(rivals);
    }
    telemetry::OpponentData& car(std::int32_t id) {
        return *std::ranges::find(tick.standings.opponents, id, &telemetry::OpponentData::id);
    }
    std::vector<std::string> move(std::int32_t id, CarLocation to, double after_s) {
        wait(after_s);
        car(id).pit_status = to;
        return ask(rivals);
    }
};

TEST_F(RaceRivals, the_stop_of_a_car_a_lap_ahead_is_no_news) {
    car(3).gap_to_player_seconds = 104;
    EXPECT_THAT(move(3, CarLocation::InPitLane, 30), IsEmpty());
}

TEST_F(RaceRivals, who_stops_is_told_at_once_or_not_at_all) {
    using enum CarLocation;
    EXPECT_THAT(move(3, InPitLane, 30), ElementsAre("compintel.pitstop_still_ahead"));
    EXPECT_THAT(text(), testing::HasSubstr("#23"));
    EXPECT_THAT(move(3, OnTrack, 30), ElementsAre("compintel.fresh_tires"));
    move(4, InPitLane, 30);
    car(4).gap_to_player_seconds = -40;
    EXPECT_THAT(move(4, OnTrack, 30), IsEmpty()) << "the next car, and nowhere near";
    EXPECT_THAT(move(9, InPitLane, 30), ElementsAre("compintel.pitstop_dropped_behind"));
    EXPECT_THAT(move(9, OnTrack, 30), IsEmpty()) << "too far behind for its tyres to matter";
    car(2).pit_status = InPitLane;
    // Rivals sees the entry here without being asked. Twelve seconds later the car is out again,
    // and neither the entry nor the exit is worth a line by then.
    rivals.observe(tick);  // the coach may not speak
    EXPECT_THAT(move(2, OnTrack, 12), IsEmpty()) << "old news, and a drive through";
}

// F1 and Automobilista 2 tell the lane as the way to the box, which takes two seconds of a stop.
TEST_F(RaceRivals, a_short_halt_on_a_way_through_the_lane_is_a_stop) {
    using enum CarLocation;
    const auto move_at = [&](float speed, CarLocation to, double after_s) {
        car(3).speed = speed;
        return move(3, to, after_s);
    };
    // Both passes spend 28 seconds between entry and track, as 12 + 2 + 14 or as 14 + 14. Only the
    // first one stands in the box, so it is the halt and not the time that makes a stop.
    for (const bool stops : {true, false}) {
        EXPECT_THAT(move_at(80, PitEntry, 30), ElementsAre("compintel.pitstop_still_ahead"));
        if (stops) move_at(0, InPitBox, 12);
        EXPECT_THAT(move_at(80, PitEntry, stops ? 2 : 14), IsEmpty()) << "he is still in there";
        EXPECT_THAT(move_at(200, OnTrack, 14).size(), stops) << "a drive through takes long, too";
    }
}

TEST_F(RaceRivals, whose_stop_wins_a_place_is_told_with_that_place) {
    wait(30);
    ask(rivals);
    // Driver and car 4 swap places, and the car turns into the pits one second later. The stop
    // gets no line of its own, because it belongs to the news of the place won.
    car(4).race_position = 5;
    tick.place.position = 4;
    EXPECT_THAT(move(4, CarLocation::InPitLane, 1), IsEmpty());
    wait(30);
    ask(rivals);
    // The gap shrinks from 10 to 8 seconds within one second, a sign that the car is already
    // losing its place.
    car(3).gap_to_player_seconds = 8;
    EXPECT_THAT(move(3, CarLocation::InPitLane, 1), IsEmpty()) << "it will be his in a moment";

    // An unknown place between two looks must not pass for a place ahead of the driver. Car 6
    // comes back as sixth, still behind, so its stop is told as usual.
    car(6).race_position.reset();
    wait(30);
    ask(rivals);
    car(6).race_position = 6;
    EXPECT_THAT(move(6, CarLocation::InPitLane, 1), ElementsAre("compintel.pitstop_dropped_behind"))
        << "he was never ahead";
}

TEST_F(RaceRivals, who_still_has_to_stop) {
    frame.session.pit_window_start_seconds = 600;
    frame.session.pit_window_end_seconds = 1200;
    wait(30);
    car(6).pit_stops = 0;
    EXPECT_THAT(ask(rivals), IsEmpty()) << "so has the driver";
    // Zero and an empty value differ: zero means that the car is known not to have stopped, empty
    // that nobody can say.
    car(6).pit_stops.reset();
    tick.own_pits.stops = 1;
    EXPECT_THAT(ask(rivals), IsEmpty()) << "nobody knows who has stopped";
    for (auto& other : tick.standings.opponents) other.pit_stops = other.id == 6 ? 0 : 1;
    car(6).name = "Ana";
    EXPECT_THAT(ask(rivals), ElementsAre("compintel.must_pit"));
    wait(30);
    // A new name under the same number 26 is the same car, and it has been told. The new number 99
    // makes it another one, although the id stays 6.
    car(6).name = "Her team-mate";
    EXPECT_THAT(ask(rivals), IsEmpty());
    car(6).name = "A newcomer";
    car(6).car_number = "99";
    EXPECT_THAT(ask(rivals), ElementsAre("compintel.must_pit"));
}

TEST_F(RaceRivals, a_train_ahead_is_told_once) {
    wait(30);
    // Cars 2, 3 and 4 end up 6, 5 and 4 seconds ahead. The line counts three cars and gives 6 - 4
    // = 2.0 as the gap, the length of the train.
    for (const std::int32_t id : {2, 3, 4}) car(id).gap_to_player_seconds = 8 - static_cast<float>(id);
    EXPECT_THAT(ask(rivals), ElementsAre("compintel.bunched_field"));
    EXPECT_EQ(lines.waiting()[0].line.values, (NamedValues{{"count", "3"}, {"gap", "2.0"}}));
    wait(30);
    EXPECT_THAT(ask(rivals), IsEmpty());
}

TEST_F(RaceRivals, cars_that_queue_in_the_pit_lane_are_no_train) {
    const auto all_are = [&](CarLocation place) {
        for (const std::int32_t id : {2, 3, 4}) {
            car(id).pit_status = place;
            car(id).gap_to_player_seconds = 3 - static_cast<float>(id) / 10;
        }
        rivals = {};
        return ask(rivals);
    };
    EXPECT_THAT(all_are(CarLocation::InPitLane), IsEmpty());
    EXPECT_THAT(all_are(CarLocation::OnTrack), ElementsAre("compintel.bunched_field"));
}

TEST_F(RaceRivals, a_train_ahead_waits_for_the_place_that_the_driver_has_just_won) {
    auto& radio = analyses.get<Radio>();
    const auto train = [&] {
        radio.observe(tick);
        return ask(rivals);
    };
    EXPECT_THAT(train(), IsEmpty());
    wait(30);
    for (const std::int32_t id : {1, 2, 3}) car(id).gap_to_player_seconds = 6 - static_cast<float>(id);
    car(4).race_position = 5;
    tick.place.position = 4;
    // The place is brand new, which holds back a train of cars 5, 4 and 3 seconds ahead. Ten
    // seconds later the same train is told.
    tick.place_held_s = 0;
    EXPECT_THAT(train(), IsEmpty());
    wait(10);
    EXPECT_THAT(train(), ElementsAre("compintel.bunched_field"));
}

TEST(TrackPosition, depends_on_place_laps_and_tyres) {
    struct Case {
        std::int32_t position;
        float laps, behind, tyres;
        std::string_view heard;
        std::string_view compound = {};
    };
    // Rows differ in few values, so that a limit shows: 0.4 seconds behind is marginal and 0.6 is
    // protect at the same place. Core temperatures of 118 or 110 bring up the tyres, 85 does not,
    // and 55 on a wet compound does not either.
    constexpr Case cases[] = {{11, 8, 9, 85, "trackpos.worth_points"},
                              {5, 3, 0.4F, 85, "trackpos.marginal_points"},
                              {5, 3, 0.6F, 85, "trackpos.protect_points"},
                              {2, 3, 2, 85, "trackpos.protect_podium"},
                              {2, 3, 9, 85, ""},
                              {6, 12, 9, 118, "trackpos.protect_tires"},
                              {6, 12, 9, 85, "trackpos.worth_gap_chase"},
                              {6, 12, 0.7F, 110, "trackpos.marginal_tires"},
                              {14, 3, 2, 85, "trackpos.marginal_gap_behind_manage"},
                              {6, 12, 9, 55, "trackpos.worth_gap_chase", "Wet"}};
    for (const Case& now : cases) {
        SCOPED_TRACE(now.heard);
        TickMaker maker;
        maker.frame.tyre_core_temp = telemetry::Wheels{now.tyres, now.tyres, now.tyres, now.tyres};
        maker.frame.tyre_compound_name = now.compound;
        maker.tick.laps_to_go = now.laps;
        maker.tick.place = {
            .position = now.position, .ahead = Neighbour{1, 2.5F}, .behind = Neighbour{2, now.behind}};
        TrackPosition advice;
        // The first ask in a new place is silent. After ten seconds the line comes, and after 61
        // more the unchanged situation brings nothing.
        EXPECT_THAT(maker.ask(advice), IsEmpty()) << "he has just come there";
        maker.wait(10);
        if (now.heard.empty())
            EXPECT_THAT(maker.ask(advice), IsEmpty());
        else
            EXPECT_THAT(maker.ask(advice), ElementsAre(now.heard));
        maker.wait(61);
        EXPECT_THAT(maker.ask(advice), IsEmpty());
    }
}

TEST(TrackPosition, nobody_is_sent_to_attack_who_has_to_hold_back) {
    TickMaker maker;
    maker.tick.laps_to_go = 3;
    maker.tick.place = {.position = 6, .ahead = Neighbour{1, 0.7F}, .behind = Neighbour{2, 2}};
    // Attack must be open to him at first, or the two refusals below would prove nothing.
    EXPECT_TRUE(may_attack(maker.tick, maker.analyses.get<Rivals>()));
    EXPECT_EQ(aim_of(maker.tick, maker.analyses.get<Rivals>()), Aim::attack);
    const auto expect_no_attack = [&](const char* why) {
        EXPECT_FALSE(may_attack(maker.tick, maker.analyses.get<Rivals>())) << why;
        EXPECT_EQ(aim_of(maker.tick, maker.analyses.get<Rivals>()), Aim::protect) << why;
    };
    maker.tick.saves_fuel = true;
    expect_no_attack("he saves fuel");
    maker.tick.saves_fuel = false;
    maker.frame.session.wetness = 0.8F;
    maker.frame.tyre_compound_name = "dry_compound";
    expect_no_attack("he is on slicks in the wet");
}

TEST(TrackPosition, nobody_is_sent_after_a_car_that_drives_away) {
    struct Case {
        std::int32_t best_s, last_s;
        bool is_within_reach;
    };
    // His own best lap is 100 seconds. A rival with 97 is in reach, one with 90 is not, and a last
    // lap of 125 does not change that: one slow lap does not make a fast car catchable.
    for (const auto& [best_s, last_s, is_within_reach] :
         {Case{99, 99, true}, {90, 90, false}, {90, 125, false}, {97, 100, true}}) {
        TickMaker maker;
        maker.tick.laps_to_go = 12;
        maker.tick.place = {.position = 6, .ahead = Neighbour{1, 1.7F}, .behind = Neighbour{2, 9}};
        maker.tick.standings.player_best_lap_time_ms = 100'000;
        maker.tick.standings.player_last_lap_time_ms = 101'000;
        maker.tick.standings.opponents = {
            {.id = 1, .last_lap_time_ms = last_s * 1000, .best_lap_time_ms = best_s * 1000}};
        EXPECT_EQ(may_attack(maker.tick, maker.analyses.get<Rivals>()), is_within_reach)
            << best_s << ' ' << last_s;
        TrackPosition advice;
        maker.ask(advice);
        maker.wait(10);
        EXPECT_EQ(maker.ask(advice).empty(), !is_within_reach) << best_s << ' ' << last_s;
    }
}

TEST(TrackPosition, the_same_is_not_told_again_when_a_car_has_come_and_gone) {
    TickMaker maker;
    maker.tick.laps_to_go = 3;
    TrackPosition advice;
    const auto drive = [&](float behind) {
        // 61 seconds pass before each ask, so a repeat is not held back merely because the last
        // line is recent. The third call returns to the first gap of 2 seconds and still brings
        // nothing, since protect_points has been told before.
        maker.wait(61);
        maker.analyses.heard(Radio::laps_told(99), {});
        maker.tick.place = {.position = 5, .ahead = Neighbour{1, 4}, .behind = Neighbour{2, behind}};
        return maker.ask(advice);
    };
    EXPECT_THAT(drive(2), ElementsAre("trackpos.protect_points"));
    EXPECT_THAT(drive(0.4F), ElementsAre("trackpos.marginal_points"));
    EXPECT_THAT(drive(2), IsEmpty());
}

TEST(TrackPosition, nobody_is_warned_of_an_attack_on_a_car_out_of_sight) {
    for (const std::int32_t position : {3, 14})
        for (const float ahead : {4.0F, 15.0F}) {
            TickMaker maker;
            maker.tick.laps_to_go = position == 3 ? 5 : 3;
            // No car behind is set, so the gap ahead decides alone: 4 seconds brings one line, 15
            // brings none.
            maker.tick.place = {.position = position, .field = 20, .ahead = Neighbour{1, ahead}};
            maker.wait(10);
            TrackPosition advice;
            EXPECT_EQ(maker.ask(advice).size(), ahead < 5) << position << " " << ahead;
        }
}

TEST(TrackPosition, a_guess_of_the_laps_to_go_is_not_told) {
    for (const std::int32_t position : {2, 6}) {
        TickMaker maker;
        maker.tick.laps_to_go = 34;
        maker.tick.end_is_guessed = true;
        maker.tick.place = {.position = position, .ahead = Neighbour{1, 2.5F}};
        maker.wait(10);
        TrackPosition advice;
        // Second place would hear a line that rests on the guess and stays silent; sixth hears of
        // the gap. Once the number is certain it is the other way round, for sixth has had his
        // line.
        EXPECT_EQ(maker.hear(advice).size(), position == 6) << "that line is about the gap";
        maker.tick.laps_to_go = 38;
        maker.tick.end_is_guessed = false;
        maker.wait(61);
        EXPECT_EQ(maker.hear(advice).size(), position == 2);
    }
}

TEST(TrackPosition, who_knows_how_many_laps_are_left_still_hears_of_spent_tires) {
    TickMaker maker;
    maker.frame.tyre_core_temp = telemetry::Wheels{118, 118, 118, 118};
    maker.tick.laps_to_go = 3;
    maker.tick.place = {.position = 5, .behind = Neighbour{2, 1.2F}};
    maker.analyses.heard(Radio::laps_told(3), {});
    maker.wait(10);
    TrackPosition advice;
    EXPECT_THAT(maker.ask(advice), ElementsAre("trackpos.tire_yield"));
}

}
