#include "driving/analyses/radio/radio.h"

#include "coaching/trigger.h"
#include "driving/analyses/radio/qualifying_place.h"
#include "driving/analyses/radio/race_briefing.h"
#include "driving/tick_maker.h"
#include "telemetry/frame/session_codes.h"

#include <gmock/gmock.h>

using namespace driving;
using telemetry::CarLocation;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// A race over 20 laps, with a car in every place but the driver's
struct RaceRadio : testing::Test, TickMaker {
    Radio radio;

    RaceRadio() {
        frame.session.session_type = telemetry::session_type::race;
        frame.session.total_race_laps = 20;
        frame.lap_number = 2;
        frame.speed = 180;
        tick.race = true;
        for (auto& [name, level] : config.levels) level.enabled = true;
        drive_at(5);
        wait(100);
    }
    void order_cars(std::int32_t position, std::int32_t cars) {
        telemetry::SessionOpponents& standings = tick.standings;
        standings.player_position = position;
        standings.total_cars = cars;
        standings.opponents.resize(static_cast<std::size_t>(cars) - 1);
        std::int32_t place = 0;
        for (telemetry::OpponentData& car : standings.opponents) {
            if (++place == position) ++place;
            if (car.id == 0) car.id = place;
            car.race_position = place;
            car.gap_to_player_seconds = static_cast<float>(position - place) * 4;
        }
    }
    std::vector<std::string> drive_at(std::int32_t position, double seconds = 10, std::int32_t cars = 20) {
        std::vector<std::string> heard;
        for (const double end = tick.now + seconds; tick.now < end; wait(0.1)) {
            order_cars(position, cars);
            tick.place = race_place(tick.standings);
            for (std::string& key : hear(radio)) heard.push_back(std::move(key));
        }
        return heard;
    }
    std::vector<std::string> drive_on(std::int32_t position) {  // in games that tell no other cars
        tick.place.position = position;
        return hear_for(20);
    }
    std::vector<std::string> hear_for(int seconds) {
        std::vector<std::string> heard;
        for (; seconds > 0; --seconds, wait(1))
            for (std::string& key : hear(radio)) heard.push_back(std::move(key));
        return heard;
    }
};

TEST_F(RaceRadio, a_place_is_called_once_it_has_settled) {
    EXPECT_THAT(drive_at(4, 2.9), IsEmpty());
    EXPECT_THAT(drive_at(4), ElementsAre("radio.position_gained"));
    EXPECT_EQ(radio.place().place(), 4);
    EXPECT_THAT(drive_at(5), IsEmpty()) << "to and fro";
    EXPECT_EQ(radio.place().untold().value().to, 5) << "somebody else may tell him";
    EXPECT_THAT(drive_at(6, 20), ElementsAre("radio.position_lost"));
    EXPECT_THAT(drive_at(4, 10, 18), IsEmpty()) << "two cars have gone home";
}

TEST_F(RaceRadio, a_flashback_gives_him_his_place_back_without_a_word) {
    const auto go_back_to = [&](std::int32_t position) {
        frame_tick.events.flashback = true;
        drive_at(position, 0.1);
        frame_tick.events.flashback = false;
    };
    EXPECT_THAT(drive_at(7, 4), ElementsAre("radio.position_lost"));
    EXPECT_THAT(drive_at(9, 6), ElementsAre("radio.position_lost"));
    go_back_to(5);
    EXPECT_THAT(drive_at(5, 60), IsEmpty());
    EXPECT_FALSE(radio.place().untold());
    drive_at(4, 2);
    drive_at(9, 6);
    go_back_to(4);
    EXPECT_THAT(drive_at(4), ElementsAre("radio.position_gained")) << "that he had won before";
}

TEST_F(RaceRadio, a_place_is_that_in_class_where_several_race) {
    const auto words_at = [&](const char* car_class, std::int32_t position) {
        for (const double end = tick.now + 10; tick.now < end; wait(0.1)) {
            order_cars(position, 20);
            tick.place = race_place(tick.standings);
            tick.place.car_class = car_class;
            if (!hear(radio).empty()) return text();
        }
        return std::string();
    };
    EXPECT_THAT(words_at("GT3", 4), testing::HasSubstr("P4 in class"));
    EXPECT_THAT(words_at("", 3), testing::Not(testing::HasSubstr("class")));
}

TEST_F(RaceRadio, the_result_tells_a_place_that_is_won_at_the_flag) {
    frame.lap_number = 20;
    EXPECT_THAT(drive_at(5), ElementsAre("radio.final_lap"));
    tick.laps_to_go = 0.03F;
    EXPECT_THAT(drive_at(4), IsEmpty());
}

TEST_F(RaceRadio, a_place_that_a_stop_has_given_is_no_merit) {
    auto& cars = tick.standings.opponents;
    cars[0].pit_status = CarLocation::InPitLane;
    drive_at(5, 5);
    std::rotate(cars.begin(), cars.begin() + 1, cars.begin() + 10);  // the leader comes back as tenth
    EXPECT_THAT(drive_at(4), ElementsAre("radio.position_rival_pitted"));
    EXPECT_THAT(drive_at(3), ElementsAre("radio.position_gained")) << "the next one is";
}

TEST_F(RaceRadio, after_his_own_stop_he_hears_his_place_once) {
    tick.in_pits = true;
    radio.observe(tick);
    tick.in_pits = false;
    tick.analysis_enabled = false;
    EXPECT_THAT(drive_at(9, 20), ElementsAre("radio.position_after_stop"));
    EXPECT_THAT(drive_at(11, 10), IsEmpty()) << "the others come by, or stop as well";
    EXPECT_THAT(drive_at(12, 15), IsEmpty());
    EXPECT_THAT(drive_at(12, 10), ElementsAre("radio.position_lost")) << "since he heard of P9";
    wait(20);
    EXPECT_THAT(drive_at(11), ElementsAre("radio.position_gained")) << "on the out lap, too";
}

TEST_F(RaceRadio, a_place_that_is_counted_at_sector_ends_is_told_behind_one) {
    tick.in_pits = true;
    tick.place.position = 16;
    frame.sector_index = 2;
    radio.observe(tick);
    tick.in_pits = false;
    tick.standings = {.total_cars = 20};
    EXPECT_THAT(drive_on(16), IsEmpty());
    frame.lap_number = 20;
    EXPECT_THAT(drive_on(16), ElementsAre("radio.final_lap_alone")) << "that cannot wait";
    frame.sector_index = 1;
    EXPECT_THAT(drive_on(17), ElementsAre("radio.position_now")) << "and he has long been back";
}

TEST_F(RaceRadio, a_place_that_is_counted_at_the_line_is_told_behind_it) {
    tick.game = names::GameKind::AC;
    tick.in_pits = true;
    tick.place.position = 5;
    radio.observe(tick);
    tick.in_pits = false;
    tick.standings = {.total_cars = 20};
    for (const std::int32_t sector : {0, 1, 2}) {
        frame.sector_index = sector;
        EXPECT_THAT(drive_on(5), IsEmpty()) << "nobody has come to the line since";
    }
    EXPECT_THAT(drive_on(9), IsEmpty()) << "the others do, before him";
    ++frame.lap_number;
    frame.sector_index = 0;
    EXPECT_THAT(drive_on(12), ElementsAre("radio.position_now"));
}

TEST_F(RaceRadio, a_place_that_changes_while_he_stands_is_told_as_he_comes_out) {
    tick.standings = {.total_cars = 20};
    tick.in_pits = true;
    for (const std::int32_t position : {5, 16}) {
        tick.place.position = position;
        radio.observe(tick);
        wait(10);
    }
    tick.in_pits = false;
    EXPECT_THAT(hear_for(7), ElementsAre("radio.position_after_stop"));
}

TEST_F(RaceRadio, after_his_own_stop_the_final_lap_tells_his_place) {
    tick.in_pits = true;
    radio.observe(tick);
    tick.in_pits = false;
    frame.lap_number = 20;
    EXPECT_THAT(drive_at(9, 30), ElementsAre("radio.final_lap"));
}

TEST_F(RaceRadio, places_are_counted_behind_the_first_corners) {
    frame.lap_number = 1;
    frame.session.session_phase = telemetry::session_phase::running;
    for (const std::int32_t seconds : {20, 60}) {
        frame.current_lap_time_ms = seconds * 1000;
        EXPECT_EQ(Radio::is_on(tick), seconds == 60);
    }
    frame.session.session_phase = telemetry::session_phase::formation_lap;
    EXPECT_FALSE(Radio::is_on(tick));
}

TEST_F(RaceRadio, places_of_the_first_corners_are_told_behind_them) {
    radio = {};
    frame.lap_number = 1;
    frame.current_lap_time_ms = 60'000;
    order_cars(10, 20);
    tick.place = race_place(tick.standings);
    radio.observe(tick);
    wait(40);
    EXPECT_THAT(drive_at(12), ElementsAre("radio.position_lost"));

    radio = {};
    for (const std::int32_t place : {10, 2}) {
        order_cars(place, 20);
        tick.place = race_place(tick.standings);
        radio.observe(tick);
        wait(20);
    }
    EXPECT_THAT(drive_at(8), ElementsAre("radio.position_now")) << "up from the grid, but he was second";
}

TEST_F(RaceRadio, a_pole_from_qualifying_is_no_place_on_the_grid) {
    radio = {};
    frame.lap_number = 1;
    frame.session.session_phase = telemetry::session_phase::formation_lap;
    for (const std::int32_t place : {1, 6}) {
        order_cars(place, 20);
        tick.place = race_place(tick.standings);
        radio.observe(tick);
        wait(20);
    }
    frame.session.session_phase = telemetry::session_phase::running;
    frame.current_lap_time_ms = 60'000;
    EXPECT_THAT(drive_at(6), IsEmpty()) << "some games still tell the old one for a moment";
    EXPECT_THAT(drive_at(7), ElementsAre("radio.position_lost"));
}

TEST_F(RaceRadio, the_gaps_come_every_few_laps_and_the_final_lap_at_once) {
    frame.lap_number = 5;
    EXPECT_THAT(drive_at(5), IsEmpty());
    frame.lap_number = 6;
    frame.session.safety_car_status = telemetry::safety_car::full;
    EXPECT_THAT(drive_at(5), IsEmpty());
    frame.session.safety_car_status.reset();
    EXPECT_THAT(drive_at(5), ElementsAre("radio.gap_battle"));
    frame.lap_number = 11;
    EXPECT_THAT(drive_at(5, 60), IsEmpty());
    frame.lap_number = 20;
    config.levels["6"].enabled = false;
    EXPECT_THAT(drive_at(5, 60), ElementsAre("radio.final_lap"));
    frame.lap_number = 21;
    EXPECT_THAT(drive_at(5, 60), IsEmpty());
}

TEST_F(RaceRadio, gaps_that_the_queue_has_no_room_for_are_told_a_little_later) {
    frame.lap_number = 6;
    ask(radio);
    wait(2);  // behind the line
    EXPECT_THAT(ask(radio), ElementsAre("radio.gap_battle"));
    EXPECT_THAT(drive_at(5, 60), ElementsAre("radio.gap_battle"));
}

TEST_F(RaceRadio, the_final_lap_is_told_once_though_its_number_comes_late) {
    frame.session.total_race_laps.reset();
    tick.is_time_up = true;
    frame.normalized_position = 0.001F;
    tick.laps_to_go = 0.999F;
    frame.lap_number = 6;
    EXPECT_THAT(drive_at(5, 0.2), ElementsAre("radio.final_lap"));
    frame.lap_number = 7;
    EXPECT_THAT(drive_at(5, 40), IsEmpty());
}

TEST_F(RaceRadio, the_gap_call_tells_where_the_gap_goes) {
    const auto call = [&](float gap) {
        tick.place = {.position = 5, .field = 20, .ahead = Neighbour{.id = 4, .gap = gap}};
        ask(radio);
        wait(2);  // at the line itself, some cars are still a lap off
        ask(radio);
    };
    frame.lap_number = 5;
    call(12.8F);
    frame.lap_number = 6;
    call(11.6F);
    EXPECT_THAT(text(), testing::HasSubstr("12 seconds to the car ahead and closing"));
}

TEST_F(RaceRadio, nobody_is_near_only_when_nobody_is) {
    struct Case {
        std::int32_t position;
        std::optional<Neighbour> behind, next_behind;
        bool is_alone;
        std::vector<std::string> heard;
    };
    const Case cases[] = {{2, Neighbour{3, 0.8F}, Neighbour{3, 0.8F}, false, {"radio.gap_behind"}},
                          {1, std::nullopt, Neighbour{3, 0.8F}, false, {"radio.gap_behind"}},
                          {1, Neighbour{2, 4}, Neighbour{2, 4}, false, {"radio.gap_leader_behind"}},
                          {2, std::nullopt, std::nullopt, true, {"radio.gap_solo"}},
                          {1, std::nullopt, std::nullopt, true, {"radio.gap_leader"}},
                          {2, std::nullopt, std::nullopt, false, {}}};
    for (const auto& [position, behind, next_behind, is_alone, heard] : cases) {
        radio = {};
        frame.lap_number = 6;
        tick.place = {.position = position,
                      .field = 20,
                      .behind = behind,
                      .next_behind = next_behind,
                      .is_alone = is_alone};
        EXPECT_THAT(ask(radio), IsEmpty());
        wait(2);
        EXPECT_EQ(ask(radio), heard) << position;
    }
    tick.place.is_alone = true;
    EXPECT_THAT(ask(radio), ElementsAre("radio.gap_solo")) << "the lapped car has gone";
}

TEST_F(RaceRadio, who_starts_from_the_pit_lane_has_not_stopped) {
    radio = {};
    frame.speed = 180;
    tick.in_pits = true;
    radio.observe(tick);
    tick.in_pits = false;
    drive_at(19);
    EXPECT_THAT(drive_at(18), ElementsAre("radio.position_gained"));
}

TEST_F(RaceRadio, of_too_many_calls_the_oldest_goes) {
    using enum coaching::Priority;
    for (const char* kind : {"first", "second", "third"}) radio_calls.add({.kind = kind});
    radio_calls.add({.priority = high, .kind = "urgent"});
    for (const char* kind : {"fifth", "sixth"}) radio_calls.add({.kind = kind});
    std::vector<std::string> kinds;
    while (const RadioCall* call = radio_calls.next()) radio_calls.forget(kinds.emplace_back(call->kind));
    EXPECT_THAT(kinds, ElementsAre("urgent", "second", "third", "fifth", "sixth"));
}

TEST_F(RaceRadio, the_pit_wall_waits_for_its_turn_unless_it_is_urgent) {
    drive_at(4);
    const auto call = [&](coaching::Priority priority) {
        radio_calls.add({.key = "radio.pit_call", .priority = priority, .kind = "pit"});
    };
    call(coaching::Priority::medium);
    EXPECT_THAT(drive_at(4), IsEmpty());
    call(coaching::Priority::high);
    EXPECT_THAT(drive_at(4), ElementsAre("radio.pit_call"));
    EXPECT_THAT(drive_at(4, 60), ElementsAre("radio.pit_call"));
    call(coaching::Priority::high);
    wait(3);
    EXPECT_THAT(ask(radio), ElementsAre("radio.pit_call"));
    wait(3);
    EXPECT_THAT(hear(radio), ElementsAre("radio.pit_call")) << "there was no room for it";
    EXPECT_THAT(drive_at(4, 60), IsEmpty());
    call(coaching::Priority::high);
    ASSERT_THAT(ask(radio), ElementsAre("radio.pit_call"));
    const Lines::Found heard_late = lines.waiting()[0];
    ask(radio);
    take(heard_late, radio);
    EXPECT_THAT(drive_at(4, 60), IsEmpty()) << "somebody else had the queue for a tick";
    radio_calls.add({.key = "radio.pit_call", .priority = coaching::Priority::high, .kind = "pitcall"});
    for (const auto trigger : {coaching::Trigger::none, coaching::Trigger::pit_call}) {
        ASSERT_THAT(ask(radio), ElementsAre("radio.pit_call"));
        EXPECT_EQ(lines.waiting()[0].line.trigger, trigger) << "at first it lets others finish";
        wait(20);
    }
    tick.laps_to_go = 0.9F;
    EXPECT_THAT(drive_at(4, 60), ElementsAre("radio.final_lap")) << "a lap down, and nobody is called in";
}

TEST_F(RaceRadio, whoever_asks_hears_how_the_race_stands) {
    RaceBriefing briefing;
    const auto ask_for_it = [&] {
        coaching_state.race_update_wanted = true;
        return ask(briefing);
    };
    frame.lap_number = 7;
    tick.place = {.position = 3, .field = 20, .ahead = Neighbour{2, 1.2F}, .behind = Neighbour{4, 0.8F}};
    EXPECT_THAT(ask(briefing), IsEmpty());
    EXPECT_THAT(ask_for_it(), ElementsAre("radio.briefing"));
    EXPECT_EQ(text(), "P3. 1.2 seconds to the car ahead. 0.8 seconds to the car behind. Lap 7 of 20.");
    wait(3);
    EXPECT_THAT(ask_for_it(), IsEmpty()) << "pressed twice";
    wait(3);
    tick.place = {.position = 1};
    frame.session.total_race_laps.reset();
    EXPECT_THAT(ask_for_it(), IsEmpty()) << "the driver knows the place";
}

TEST(RacePlace, who_has_just_been_passed_is_no_longer_ahead) {
    const auto car = [](std::int32_t place, float gap) {
        telemetry::OpponentData car{.id = place, .race_position = place};
        car.gap_to_player_seconds = gap;
        return car;
    };
    telemetry::SessionOpponents standings{
        .opponents = {car(4, 3), car(5, -0.4F), car(7, -2)}, .player_position = 6, .total_cars = 7};
    EXPECT_EQ(race_place(standings).ahead.value().id, 4);
    standings.opponents[0].speed = 0;
    EXPECT_FALSE(race_place(standings).ahead || race_place(standings).ahead_on_road) << "a wreck";
    EXPECT_FALSE(race_place(standings).is_alone);
    standings.opponents.erase(standings.opponents.begin(), standings.opponents.begin() + 2);
    EXPECT_FALSE(race_place(standings).is_alone);
    standings.opponents[0].gap_to_player_seconds = -99;  // a lap down
    standings.opponents[0].lap_distance = 0.51F;
    EXPECT_TRUE(race_place(standings).is_alone);
    EXPECT_FALSE(race_place(standings, 0.5F, 100).is_alone) << "but on the same piece of road";
    EXPECT_EQ(race_place(standings, 0.5F, 100).ahead_on_road.value().id, 7);
}

TEST(RacePlace, a_game_may_tell_the_gaps_alone) {
    telemetry::SessionOpponents standings{.player_position = 3, .total_cars = 10};
    standings.gap_to_ahead = 1.2F;
    standings.gap_to_behind = 70;
    const RacePlace place = race_place(standings);
    EXPECT_EQ(place.ahead.value().id, 2);
    EXPECT_EQ(place.ahead->gap, 1.2F);
    EXPECT_FALSE(place.behind) << "too far away to matter";
    EXPECT_FALSE(place.is_alone) << "nobody knows";
}

TEST(RacePlace, with_several_classes_his_own_counts) {
    const auto car = [](std::int32_t id, std::int32_t place, std::string car_class, float gap) {
        telemetry::OpponentData car{.id = id, .race_position = id};
        car.class_position = place;
        car.car_class = std::move(car_class);
        car.gap_to_player_seconds = gap;
        return car;
    };
    telemetry::SessionOpponents standings{
        .opponents = {car(1, 1, "GT3", 70), car(2, 1, "GT4", 30), car(3, 2, "GT3", 1), car(5, 3, "GT4", -2)},
        .player_position = 4,
        .total_cars = 5,
        .player_class_position = 2,
        .player_car_class = "GT4"};
    RacePlace place = race_place(standings);
    EXPECT_EQ(place.position, 2);
    EXPECT_EQ(place.field, 3);
    EXPECT_EQ(place.ahead.value().id, 2);
    EXPECT_EQ(place.behind.value().id, 5);
    standings.player_car_class.reset();
    standings.opponents[3].pit_status = CarLocation::InPitLane;
    place = race_place(standings);
    EXPECT_EQ(place.position, 4);
    EXPECT_EQ(place.ahead.value().id, 3);
    EXPECT_FALSE(place.behind) << "in the pits";
    EXPECT_FALSE(place.leader) << "far away";
}

TEST_F(RaceRadio, in_qualifying_he_hears_what_his_time_was_worth) {
    frame.session.session_type = telemetry::session_type::qualifying;
    tick.race = false;
    tick.qualifying = true;
    tick.phase = telemetry::LapPhase::InLap;
    QualifyingPlace analysis;
    const auto hears = [&](std::int32_t place, std::optional<std::int32_t> best_ms) {
        std::vector<std::string> heard;
        for (int tenths = 0; tenths < 200; ++tenths, wait(0.1)) {
            order_cars(place, 20);
            tick.standings.player_best_lap_time_ms = best_ms;
            tick.place = race_place(tick.standings);
            for (const std::string& key : hear(analysis)) heard.push_back(key + " " + text());
        }
        return heard;
    };
    const auto told = [](const char* text) { return ElementsAre(std::string("radio.position_now ") + text); };
    EXPECT_TRUE(QualifyingPlace::matters(tick));
    EXPECT_THAT(hears(12, {}), IsEmpty());
    EXPECT_THAT(hears(4, 90'000), told("You're P4."));
    EXPECT_THAT(hears(5, 90'000), IsEmpty()) << "he drives, and can do nothing about it";
    tick.phase = telemetry::LapPhase::HotLap;
    EXPECT_THAT(hears(3, 89'500), IsEmpty()) << "the next flying lap";
    tick.phase = telemetry::LapPhase::InLap;
    EXPECT_THAT(hears(3, 89'500), told("You're P3."));
    tick.phase = telemetry::LapPhase::HotLap;
    frame.signs.has_finished = true;
    EXPECT_THAT(hears(3, 89'500), told("You're P3."));
    EXPECT_THAT(hears(4, 89'500), told("You're P4.")) << "somebody was still on his lap";
    EXPECT_THAT(hears(4, 89'500), IsEmpty());
}

}
