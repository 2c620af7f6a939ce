#include "telemetry/lmu/session.h"

#include "base/text.h"
#include "stand_in_game.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/lmu/standings.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>

using namespace telemetry;
using namespace telemetry::lmu;
using simulator::Happening;
using simulator::WrittenFields;
using Type = BroadcastEventType;

namespace {

// A frame repeats events that were told in earlier frames, so the size of the result is a running
// total and not the number of new events.
std::vector<BroadcastEvent> events_of(const TelemetryData& frame, Type type) {
    std::vector<BroadcastEvent> events;
    std::ranges::copy_if(frame.broadcast_events, std::back_inserter(events),
                         [&](const auto& event) { return event.event_type == type; });
    return events;
}

TEST(LmuRace, numbers_its_classes_and_tells_its_passes) {
    LmuGame game({.kind = simulator::Kind::race, .cars = 20, .laps = 3});
    ASSERT_TRUE(game.connect());
    TelemetryData frame;
    int passes = 0;
    // Stops a second before the drive ends, so that each step still has a frame to give.
    while (game.time < game.drive.end() - 1) {
        frame = game.step(0.25).value();
        for (const BroadcastEvent& told : events_of(frame, Type::Overtake)) {
            // An event stays in the list after its first frame. Its time equals the present one
            // just once, which keeps a pass from being counted again a quarter of a second later.
            if (told.time_ms != std::lround(game.time * 1000)) continue;
            ++passes;
            // The difference must lie within 0.4 s of 0.4 s, so the pass on the track happened
            // between 0 and 0.8 s before it was told. A pass at 10.0 may be told at 10.5 but not
            // at 11.0.
            EXPECT_TRUE(std::ranges::any_of(game.drive.happenings(), [&](const Happening& happening) {
                return happening.what == Happening::What::pass && happening.car == told.car_index
                       && std::fabs(game.time - happening.at - 0.4) < 0.4;
            })) << told.time_ms;
        }

        std::map<std::string, std::map<int, int>> places;  // by class: rank, place
        const SessionOpponents& cars = frame.opponents;
        for (const OpponentData& car : cars.opponents)
            places[*car.car_class][*car.class_position] = *car.race_position;
        // The player is not among the opponents, and without him his class would have a gap in its
        // ranks.
        places[*cars.player_car_class][*cars.player_class_position] = cars.player_position;
        ASSERT_EQ(places.size(), 3U);
        for (const auto& [name, ranks] : places) {
            // Ranks are the keys, so a gap shows as a last key above the size: ranks 1, 2 and 4
            // give a last key of 4 but a size of 3.
            ASSERT_EQ(ranks.rbegin()->first, static_cast<int>(ranks.size())) << name;
            // The map goes through the ranks upwards, so the overall places must rise with them: a
            // better rank in the class never goes with a worse place in the race.
            ASSERT_TRUE(std::ranges::is_sorted(ranks, {}, [](const auto& rank) { return rank.second; }));
        }
    }
    EXPECT_EQ(frame.session.session_type, session_type::race);
    EXPECT_EQ(frame.session.total_race_laps, 3);
    EXPECT_TRUE(frame.opponents.total_cars.is(20));
    EXPECT_GT(passes, 0);
}

// One look after another at a race of three cars, 0.2 s apart
struct LmuEvents : testing::Test {
    LmuGame game{{.kind = simulator::Kind::race, .cars = 3, .laps = 3}};
    // What a test can set for one car. Tests often assign a whole new Standing, and that puts each
    // field they leave out back to the default given here: {.place = 5, .speed = 24} also takes
    // the car out of the pits and clears its penalties.
    struct Standing {
        int place, penalties = 0;
        double best_lap = 0, lap_distance = 1000;
        bool in_pits = false, in_garage = false;
        double speed = 50;  // m/s
        FinishStatus finish = still_racing;
    };
    // Car 0 starts right ahead of car 1, and car 1 ahead of car 2. Places 1 to 3 belong to nobody,
    // so a change among these three does not touch the lead unless a test asks for it.
    std::array<Standing, 3> cars{{{4}, {5}, {6}}};
    std::uint8_t phase = green_flag;
    double session_time = 100;

    LmuEvents() {
        // Reads the members anew at each step, so a test only assigns to cars, phase or
        // session_time and the next step shows it.
        game.blocks.retouch = [this] {
            game.blocks.scoring.set(scoring::phase, phase);
            game.blocks.scoring.set(scoring::now, session_time);
            for (std::size_t i = 0; i < cars.size(); ++i) {
                WrittenFields row = game.blocks.scoring.row(scoring::cars, i);
                row.set(scoring::place, static_cast<std::uint8_t>(cars[i].place));
                row.set(scoring::penalties, static_cast<std::int16_t>(cars[i].penalties));
                row.set(scoring::best_lap, cars[i].best_lap);
                row.set(scoring::lap_distance, cars[i].lap_distance);
                row.set(scoring::in_pits, cars[i].in_pits);
                row.set(scoring::in_garage, cars[i].in_garage);
                row.set(scoring::finish, static_cast<std::int8_t>(cars[i].finish));
                // The speed goes in as a negative third component; the other two stay 0.
                row.set(scoring::velocity, {0, 0, -cars[i].speed});
            }
        };
        EXPECT_TRUE(game.connect());
        // Shows the reader the starting order once. Changes in the tests are measured against this
        // look.
        look();
    }
    // Moves the session clock before the step, so a pass set just before a look is first seen at
    // the new time. Returns all events the frame holds, old ones included.
    std::vector<BroadcastEvent> look(double later = 0.2) {
        session_time += later;
        return game.step().value().broadcast_events;
    }
    // Takes a step without moving the session clock, so counting adds no waiting time to a pass
    // that is still pending.
    std::size_t count(Type type) { return events_of(game.step().value(), type).size(); }
};

TEST_F(LmuEvents, a_pass_on_the_road_is_told_once_and_a_little_later) {
    // Only the places change; both cars keep their speed and lap distance, so nothing but the
    // order speaks for a pass.
    cars[0].place = 5, cars[1].place = 4;
    EXPECT_TRUE(look().empty());
    EXPECT_TRUE(look().empty());
    // The third look comes 0.4 s after the first one that showed the new order. Until then the
    // pass is held back, as the two empty looks before show.
    const auto told = look();
    ASSERT_EQ(told.size(), 1U);
    EXPECT_EQ(told[0].event_type, Type::Overtake);
    EXPECT_EQ(told[0].car_index, 1);
    EXPECT_EQ(told[0].detail, "P5->P4");
    EXPECT_EQ(told[0].places->from, 5);
    EXPECT_EQ(told[0].places->to, 4);
    EXPECT_EQ(told[0].driver2_name, game.step()->opponents.opponents[0].name);
    // The old order returns for one look of 0.2 s, too short to be told. When car 1 is ahead
    // again, the reader has already told that place, so the 4 s that follow add no second event.
    cars[0].place = 4, cars[1].place = 5;
    look();
    cars[0].place = 5, cars[1].place = 4;
    for (int i = 0; i < 20; ++i) look();
    EXPECT_EQ(count(Type::Overtake), 1U) << "he is where he was told to be";
}

TEST_F(LmuEvents, who_passes_the_same_car_again_is_told_again) {
    std::size_t told = 0;
    // Each round swaps the two cars, so they take turns at passing, after ever longer breaks. The
    // count must reach 5 after 205 s of session time, so the first event has to be still in the
    // list by then.
    for (const double later : {0, 5, 30, 60, 90}) {
        session_time += later;
        std::swap(cars[0].place, cars[1].place);
        for (int i = 0; i < 20; ++i) look();
        EXPECT_EQ(count(Type::Overtake), ++told) << later;
    }
}

TEST_F(LmuEvents, who_drives_past_a_wreck_has_passed_nobody_unless_he_leads_now) {
    // Car 0 does 24 m/s against the 50 of the others. Losing a place at that speed is not a pass
    // for car 1, even after four looks.
    cars[0] = {.place = 5, .speed = 24}, cars[1].place = 4;
    for (int i = 0; i < 4; ++i) look();
    EXPECT_EQ(count(Type::Overtake), 0U);
    // This order lasts for one look and is not told. It only brings the two cars to the front, so
    // that the next change is one for the lead.
    cars[1].place = 1, cars[2].place = 2;
    look();
    // Car 2 takes first place from a car that stands still. The one event counted is this change
    // of the lead; the same change further back would be left out.
    cars[1] = {.place = 2, .speed = 0}, cars[2].place = 1;
    for (int i = 0; i < 20; ++i) look();
    EXPECT_EQ(count(Type::Overtake), 1U);
}

TEST_F(LmuEvents, who_drives_past_a_car_that_spins_has_passed_nobody) {
    // At 40 m/s the car is slower than the others but not yet slow enough to settle the matter.
    // Four looks would do for a pass at full speed; here the pass has to wait, because the car
    // stops soon after.
    cars[0] = {.place = 5, .speed = 40}, cars[1].place = 4;  // he still slides
    for (int i = 0; i < 4; ++i) look();
    cars[0].speed = 0;
    for (int i = 0; i < 20; ++i) look();
    EXPECT_EQ(count(Type::Overtake), 0U);
}

TEST_F(LmuEvents, who_drives_past_a_car_that_slows_for_the_pits_has_passed_nobody) {
    // Plays the same loss of a place twice, with a car that has slowed to 40 m/s. After eight
    // looks the pass must still be undecided, or turning into the pits could not undo it. By the
    // end of the twelve looks that follow it must be decided, or the second call would find
    // nothing.
    const auto passed_by_second = [&](bool turns_in) {
        cars[0] = {.place = 5, .speed = 40}, cars[1].place = 4;
        for (int i = 0; i < 8; ++i) look();
        cars[0].in_pits = turns_in;
        for (int i = 0; i < 12; ++i) look();
        return count(Type::Overtake);
    };
    EXPECT_EQ(passed_by_second(true), 0U);
    // Puts the old order back and stops the race for a look. The stop drops the change that is
    // still pending, so the way back is not counted as a pass of car 0 and the second call starts
    // from the order of the first.
    cars[0] = {4}, cars[1] = {5};
    look();
    phase = session_stopped;
    look();
    phase = green_flag;
    look();
    EXPECT_EQ(passed_by_second(false), 1U);
}

TEST_F(LmuEvents, no_pass_through_the_pits_from_afar_or_before_a_stopped_race) {
    // First case: the car that loses the place is in the pits.
    cars[0] = {.place = 5, .in_pits = true}, cars[1].place = 4;
    for (int i = 0; i < 4; ++i) look();
    // Second case: cars 1 and 2 change places while their lap distances, 1200 and 1000, lie too
    // far apart for a pass on the road.
    cars[1] = {.place = 6, .lap_distance = 1200}, cars[2].place = 4;
    for (int i = 0; i < 4; ++i) look();
    // Third case: the same two are now 100 apart and change places twice, each order lasting one
    // look. The last change is still pending when the session stops, and it must not come out once
    // the track is green again.
    cars[2].place = 6, cars[1] = {.place = 4, .lap_distance = 1100};
    look();
    cars[1].place = 6, cars[2].place = 4;
    look();
    phase = session_stopped;
    look();
    phase = green_flag;
    for (int i = 0; i < 4; ++i) look();
    EXPECT_EQ(count(Type::Overtake), 0U);
}

TEST_F(LmuEvents, a_disqualification_is_told_once_and_a_finish_is_none) {
    cars[0].finish = finished;
    cars[1].finish = disqualified;
    // The penalty count rises along with the disqualification, and the car drives into the pits
    // one look later. Neither may add an event of its own, so the list holds one entry and not
    // three. The finish of car 0 adds none either.
    cars[1].penalties = 1;
    look();
    cars[1].in_pits = true;
    const auto told = look();
    ASSERT_EQ(told.size(), 1U);
    EXPECT_EQ(told[0].car_index, 1);
    EXPECT_EQ(told[0].detail, "Disqualified");
    EXPECT_TRUE(told[0].is_disqualification);
}

TEST_F(LmuEvents, go_on_behind_the_winner_for_who_still_races) {
    // The session is over as soon as the winner is in, but cars 1 and 2 have not finished. Their
    // change of places still counts as a pass, while car 0 entering the pits tells nothing.
    phase = session_over;
    cars[0].finish = finished;
    look();
    cars[0].in_pits = true;
    cars[1].place = 6, cars[2].place = 5;
    for (int i = 0; i < 4; ++i) look();
    EXPECT_EQ(count(Type::Overtake), 1U);
    EXPECT_EQ(count(Type::PitEntry), 0U) << "behind the flag everybody drives in";
}

TEST_F(LmuEvents, penalties_pits_and_best_laps) {
    cars[0].penalties = 1;
    cars[1].in_pits = true;
    cars[2].best_lap = 95.4;
    look();
    // 95.3998 s is 95'400 ms once rounded, the same as the 95.4 s of car 2, so no second best lap
    // is told. The new row also sets the penalties back to 0, and a falling count is no event.
    cars[0] = {.place = 4, .best_lap = 95.3998};  // no quicker, as far as anybody can see
    cars[1] = {.place = 5, .in_pits = true, .in_garage = true};
    look();
    // The car goes from the garage to the road without a look at it in the pit lane. That must not
    // be told as a pit exit.
    cars[1] = {.place = 5};  // out of its garage
    auto events = look();
    EXPECT_EQ(count(Type::Penalty), 1U);
    EXPECT_EQ(count(Type::PitEntry), 1U);
    EXPECT_EQ(count(Type::PitExit), 0U);
    const auto best = events_of(game.step().value(), Type::BestSessionLap);
    ASSERT_EQ(best.size(), 1U);
    EXPECT_EQ(best[0].detail, "1:35.400");
    EXPECT_EQ(best[0].lap_time_ms, 95'400);

    // The session clock falls from above 100 to 10.2, and with that the events told so far are
    // dropped.
    session_time = 10;  // a restart
    EXPECT_TRUE(look().empty());
    // NaN stays NaN when look adds to it, and comparisons of order with it are false. The frame
    // must still come out, with no event in it.
    session_time = std::numeric_limits<double>::quiet_NaN();
    EXPECT_TRUE(look().empty());
}

struct LmuSession : testing::Test {
    LmuGame game{{.kind = simulator::Kind::practice, .cars = 4, .laps = 2}};
    LiveValues live;

    // Of blocks that `change` has had its way with
    template <class Answer>
    Answer look(const std::function<void()>& change, Answer (*answer)(const Scene&, const LiveValues&)) {
        // Has to come before go_on: the function left from the call before may refer to a loop
        // variable that no longer exists. The blocks are then opened afresh from the game's folder
        // and copied, so the answer rests on this one moment.
        game.blocks.retouch = change;
        game.go_on(0.1);
        Blocks blocks(game.folder);
        blocks.motion.copy();
        blocks.scoring.copy();
        return answer(*Scene::of(blocks, {}), live);
    }
    SessionContext context(const std::function<void()>& change) { return look(change, session_context); }
    SessionOpponents cars(const std::function<void()>& change) {
        // The type is spelled out because a lambda does not match a function pointer while the
        // template argument is being deduced. For the same reason the lambda captures nothing and
        // gets the live values as a parameter. RoadPositions starts empty at each call, so nothing
        // carries over from one look to the next.
        return look<SessionOpponents>(change, [](const Scene& scene, const LiveValues& values) {
            RoadPositions road;
            road.step(scene);
            return standings(scene, road, *values.standings).opponents;
        });
    }
};

TEST_F(LmuSession, translates_the_games_codes) {
    struct Case {
        std::int32_t session;
        std::uint8_t phase;
        double track_temp;
        std::int32_t laps;
        std::uint8_t type, expected_phase;
        std::optional<std::uint8_t> expected_temp;
        std::optional<std::int32_t> expected_laps;
    };
    // In the order of the fields above. Track temperatures of 0.4 and -3 give no value, 25.9 is
    // cut to 25 and 300 is held at 255. Lap limits of 0, -1 and 1001 count as no limit, while 1000
    // is still taken as one. Sessions 10 and 13 both come out as type 10.
    constexpr std::array cases{Case{5, 6, 0.4, 0, 4, 5, {}, {}}, Case{9, 8, -3, 1001, 0, 6, {}, {}},
                               Case{10, 7, 300, 1000, 10, 5, 255, 1000},
                               Case{13, 3, 25.9, -1, 10, 3, 25, {}}};
    for (const Case& each : cases) {
        const SessionContext session = context([&] {
            game.blocks.scoring.set(scoring::session, each.session);
            game.blocks.scoring.set(scoring::phase, each.phase);
            game.blocks.scoring.set(scoring::track_temp, each.track_temp);
            game.blocks.scoring.set(scoring::max_laps, each.laps);
        });
        EXPECT_EQ(session.session_type, each.type);
        EXPECT_EQ(session.session_phase, each.expected_phase);
        EXPECT_EQ(session.track_temp, each.expected_temp);
        EXPECT_EQ(session.total_race_laps, each.expected_laps);
    }
}

TEST_F(LmuSession, is_under_caution_until_the_track_is_green) {
    struct Case {
        std::uint8_t phase;
        std::int8_t yellow;
        std::uint8_t expected_car;
        std::optional<PitLaneRule> expected_rule;
    };
    // The yellow state alone is enough for a caution, even while the phase still says green.
    // States 1 to 4 also settle who may enter the pits; at 5 the caution goes on, but no rule is
    // given.
    constexpr std::array cases{Case{green_flag, 0, safety_car::none, {}},
                               Case{green_flag, 1, safety_car::full, PitLaneRule::Closed},
                               Case{full_course_yellow, 2, safety_car::full, PitLaneRule::Closed},
                               Case{full_course_yellow, 3, safety_car::full, PitLaneRule::LeadLapOnly},
                               Case{full_course_yellow, 4, safety_car::full, PitLaneRule::Open},
                               Case{full_course_yellow, 5, safety_car::full, {}}};
    for (const Case& each : cases) {
        const SessionContext session = context([&] {
            game.blocks.scoring.set(scoring::phase, each.phase);
            game.blocks.scoring.set(scoring::yellow, each.yellow);
        });
        EXPECT_EQ(session.safety_car_status, each.expected_car);
        EXPECT_EQ(session.global_yellow, each.expected_car != safety_car::none);
        EXPECT_EQ(session.pit_lane, each.expected_rule);
    }
}

TEST_F(LmuSession, reads_the_forecast_between_its_nodes) {
    WeatherTable weather;
    // Only the first two nodes of table 0 are filled; the others stay empty.
    weather[0][0] = {.rain_chance = 40, .sky = 1};
    weather[0][1] = {.rain_chance = 80, .sky = 3};
    live.weather = std::make_shared<const WeatherTable>(weather);
    // Asks at a given second of a session that lasts 3600 s, so ten minutes ahead of 0 is second
    // 600 and thirty minutes ahead is second 1800.
    const auto at = [&](std::int32_t session, double now) {
        return context([&, session, now] {
            game.blocks.scoring.set(scoring::session, session);
            game.blocks.scoring.set(scoring::now, now);
            game.blocks.scoring.set(scoring::end, 3600);
        });
    };
    EXPECT_EQ(at(2, 0).rain_in_10min, 3);
    EXPECT_EQ(at(2, 0).rain_in_30min, std::nullopt);  // no node there
    weather[0][0]->rain_chance = 0;
    // The table is copied when it is shared, so the change to the first node counts only after it
    // has been handed over again.
    live.weather = std::make_shared<const WeatherTable>(weather);
    EXPECT_EQ(at(2, 0).rain_in_10min, 3);
    // Ten minutes after -400 is second 200, which is dry like the first node now is. Second 600
    // still gets its rain from the second node.
    EXPECT_EQ(at(2, -400).rain_in_10min, 0);
    // Table 0 serves session 2. Sessions 9 and 10 do not fall back on it and get no forecast.
    EXPECT_EQ(at(9, 0).rain_in_10min, std::nullopt);
    EXPECT_EQ(at(10, 0).rain_in_10min, std::nullopt);
}

TEST_F(LmuSession, takes_numbers_and_teams_from_the_games_own_standings) {
    const auto name = [](int car) {
        return simulator::driver_of(car).first_name + " " + simulator::driver_of(car).last_name;
    };
    const auto unnamed_class = [&] { game.blocks.scoring.row(scoring::cars, 1).set(scoring::car_class, ""); };
    live.standings = std::make_shared<const StandingRows>(
        StandingRows{{.slot = 1, .car_number = "7", .car_class = "Hyper", .team = "Sevens"},
                     {.slot = 3, .car_number = "3"}});
    SessionOpponents joined = cars(unnamed_class);
    // Rows are joined to cars by slot: slot 1 is opponents[1], and slot 3 is the player, whose
    // number goes into a field of its own.
    EXPECT_EQ(joined.opponents[1].car_number, "7");
    EXPECT_EQ(joined.opponents[1].team_name, "Sevens");
    EXPECT_EQ(joined.opponents[1].car_class, "Hyper");
    EXPECT_EQ(joined.player_car_number, "3");

    // Without ids a name must be the only one.
    live.standings =
        std::make_shared<const StandingRows>(StandingRows{{.driver = lower_ascii(name(0)), .car_number = "1"},
                                                          {.driver = name(1), .car_number = "2"},
                                                          {.driver = name(1), .car_number = "3"}});
    joined = cars(unnamed_class);
    // Car 0 is found although its row has the name in lower case. The name of car 1 stands in two
    // rows, so its number could be 2 or 3, and none is given.
    EXPECT_EQ(joined.opponents[0].car_number, "1");
    EXPECT_EQ(joined.opponents[1].car_number, std::nullopt);
}

TEST_F(LmuSession, leaves_out_who_has_retired_but_not_who_is_done_with_qualifying) {
    // The same three states are read once in session 5 and once in a race: car 0 has finished, car
    // 1 did not finish and car 2 is in its garage. Car 3 is the player.
    for (const std::int32_t session : {5, first_race}) {
        const SessionOpponents left = cars([&] {
            auto& scoring = game.blocks.scoring;
            scoring.set(scoring::session, session);
            scoring.row(scoring::cars, 0).set(scoring::finish, finished);
            scoring.row(scoring::cars, 1).set(scoring::finish, did_not_finish);
            scoring.row(scoring::cars, 2).set(scoring::in_garage, 1);
        });
        const bool race = session == first_race;
        // In the race a car in its garage counts as retired too, so car 0 alone is left. In
        // session 5 car 2 stays as well. The total adds the player: 1 + 1 or 2 + 1.
        ASSERT_EQ(left.opponents.size(), race ? 1U : 2U);
        EXPECT_TRUE(left.opponents[0].id == 0 && left.opponents[0].has_finished == true);
        EXPECT_TRUE(left.total_cars.is(race ? 2 : 3));
        if (race) continue;
        EXPECT_TRUE(left.opponents[1].is_active);
        EXPECT_EQ(left.opponents[1].pit_status, CarLocation::InPitBox);
    }
}

// The player drives in the first sector.
TEST(LmuYellowFlag, is_for_who_drives_there_or_comes_there_next) {
    // The game's code for the third sector is 0, not 3.
    constexpr std::int8_t first = 1, second = 2, third = 0;
    struct Case {
        std::array<std::int8_t, 3> flags;
        std::optional<std::int8_t> standing_car;
        std::uint8_t shown;
    };
    // The flags {0, 0, 1} appear with each place of the standing car: in the first or second
    // sector it means yellow for the player, in the third it does not concern him. With no
    // standing car to go by, the flag is shown. Two flags reach him even if the car stands in the
    // third sector.
    for (const auto& [flags, standing_car, shown] : {Case{{0, 0, 0}, third, flag_status::green},
                                                     {{0, 0, 1}, first, flag_status::yellow},
                                                     {{0, 0, 1}, second, flag_status::yellow},
                                                     {{0, 0, 1}, third, flag_status::green},
                                                     {{0, 1, 1}, third, flag_status::yellow},
                                                     {{0, 0, 1}, {}, flag_status::yellow}}) {
        LmuGame game({.kind = simulator::Kind::race, .cars = 3, .laps = 3});
        ASSERT_TRUE(game.connect());
        game.after(30);
        game.blocks.retouch = [&] {
            game.blocks.scoring.set(scoring::sector_flags, flags);
            // Takes car 0, or car 1 if the player is in car 0, so that it is never the player
            // himself who stands still.
            auto car = game.blocks.scoring.row(scoring::cars, game.drive.at(game.time).player == 0 ? 1 : 0);
            if (standing_car) car.set(scoring::sector, *standing_car);
            if (standing_car) car.set(scoring::velocity, {0, 0, 0});
        };
        const SessionContext session = game.step()->session;
        EXPECT_EQ(session.flag_status, shown) << int{standing_car.value_or(-1)};
        // A yellow flag in a sector is no full caution.
        EXPECT_EQ(session.safety_car_status, safety_car::none);
    }
}

// Frames of a race in which the phases change
TEST(LmuPhases, neither_a_pause_nor_a_red_flag_ends_a_race) {
    LmuGame game({.kind = simulator::Kind::race, .cars = 3, .laps = 3});
    ASSERT_TRUE(game.connect());
    game.after(15);
    std::uint8_t phase = green_flag;
    game.blocks.retouch = [&] { game.blocks.scoring.set(scoring::phase, phase); };
    // The mark of the session before any change. It has to stay the same through all four phases,
    // or the race would be taken for a new one.
    const auto session = game.step()->signs.session;
    for (const auto& [next, status] : {std::pair(paused, GameSessionStatus::Paused),
                                       {green_flag, GameSessionStatus::Active},
                                       {session_stopped, GameSessionStatus::Active},
                                       {green_flag, GameSessionStatus::Active}}) {
        phase = next;
        const TelemetryData frame = game.step().value();
        // The session phase stays at running even for paused and session_stopped. A pause shows
        // only in the status and in is_paused, and a stopped session counts as active.
        EXPECT_EQ(frame.session.session_phase, session_phase::running) << int{next};
        EXPECT_EQ(frame.game_session_status, status) << int{next};
        EXPECT_EQ(frame.signs.session, session);
        EXPECT_EQ(game.active->reader->is_paused(), next == paused);
    }
}

}
