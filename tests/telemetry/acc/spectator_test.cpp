/*
 * Checks which race events a spectator is told of, and how the reader behaves when it watches
 * other people's cars. The first group of tests writes broadcast records byte by byte, sends them
 * through a local game to a real client, and has the events worked out from what that client
 * knows. Time there is simulated: one frame is 33 ms, so a count of frames stands for a duration,
 * and what one frame showed still counts in the next. The second group runs a whole simulated
 * game, or a reader without a connection, and looks at frames, camera controls and error texts.
 */
#include "base/log.h"
#include "simulator/byte_writer.h"
#include "stand_in_game.h"
#include "telemetry/acc/spectator_events.h"

#include <algorithm>

using namespace telemetry;
using Kind = TelemetryError::Kind;
using Type = BroadcastEventType;
using simulator::ByteWriter;

namespace {

// A race of records written by hand.
struct AccEvents : testing::Test {
    // The order of the fields matters, because many tests fill them by place: {3, 0.5F, 2} is
    // third place, half a lap done, location 2. Location 1 is a car on the road; 2 and 3 are sent
    // for cars that visit the pits.
    struct Racer {
        int position;
        float lap_fraction = 0.5F;
        int location = 1;
        int laps = 3;
        float x = 0;
        int speed = 200;  // km/h
        int driver = 0;   // of those who share the car
    };
    ManualClock clock;
    LogCapture log;
    simulator::Drive drive{{.cars = 10, .laps = 1}};
    simulator::AccBroadcast game{0, ""};
    // Needs the port and the clock, so both the game and the clock have to be declared before it.
    std::unique_ptr<acc::broadcasting::Client> client = *acc::broadcasting::Client::open(game.port(), clock);
    // The rate matches the 33 ms that show adds for each frame, about 30.3 frames a second.
    acc::SpectatorEvents events{1000.0F / 33};
    // Session time in milliseconds. Tests change it by hand to leap over a wait without sending
    // frames; the clock does not follow such a leap.
    std::int32_t now = 60'000;
    int session_type = 10, session_phase = 5;

    AccEvents() {
        EXPECT_TRUE(client->enrol(""));
        game.send(drive.at(0), 0);
        // In each turn the game answers what the client has sent and the client reads the answer.
        // The second turn covers whatever the client asks for on reading the first.
        for (int turn = 0; turn < 2; ++turn) {
            game.answer();
            EXPECT_TRUE(client->update());
        }
    }

    // Plays one frame: a session record, a record for each car in the map, one update of the
    // client and one of the events. The keys are the simulator's car indexes, from which the ids
    // are made. A car that is left out of the map gets no record, which is how tests let it leave
    // the race.
    void show(const std::map<int, Racer>& racers) {
        ByteWriter session;
        session.byte(2)
            .number(std::uint16_t{0})
            .number(std::uint16_t{0})
            .byte(session_type)
            .byte(session_phase);
        session.number(static_cast<float>(now))
            .number(1e6F)
            .number(std::int32_t{0})
            .text("")
            .text("")
            .text("");
        session.byte(0).number(0.0F).byte(20).byte(20).byte(0).byte(0).byte(0);
        // An empty lap of 4 + 4 + 1 + 4 = 13 bytes. The session record ends with one and a car
        // record holds three; a wrong length would shift everything that is read after it.
        const auto lap = [](ByteWriter& out) {
            out.number(std::int32_t{0}).number(std::uint32_t{0}).byte(0).number(std::uint32_t{0});
        };
        lap(session);
        game.send_to_all(session.bytes);
        for (const auto& [index, racer] : racers) {
            // The records hold these values in 16 bits, so the int fields of Racer have to be
            // narrowed before they are written.
            const auto word = [](int value) { return static_cast<std::uint16_t>(value); };
            ByteWriter car;
            car.byte(3)
                .number(word(simulator::acc_car_id(static_cast<std::size_t>(index))))
                .number(word(racer.driver))
                .byte(1)
                .byte(4)
                .number(racer.x)
                .number(0.0F)
                .number(0.0F);
            car.byte(racer.location)
                .number(word(racer.speed))
                .number(word(racer.position))
                .number(word(1))
                .number(word(1));
            car.number(racer.lap_fraction).number(word(racer.laps)).number(std::int32_t{0});
            for (int i = 0; i < 3; ++i) lap(car);
            game.send_to_all(car.bytes);
        }
        EXPECT_TRUE(client->update());
        // Time moves on only after the client has read the records. The events are therefore
        // judged at a time 33 ms later than the one in the session record.
        clock.advance(std::chrono::milliseconds(33));
        now += 33;
        events.update(*client, now);
    }
    [[nodiscard]] const std::deque<BroadcastEvent>& found() const { return events.recent().all(); }
};

TEST_F(AccEvents, an_overtake_counts_on_the_ninth_frame_and_its_answer_once_it_has_lasted) {
    // Cars 7 and 2 swap both their places and their lap fractions, so the game's order and the
    // road agree that one has passed the other.
    const std::map<int, Racer> before{{7, {4}}, {2, {3, 0.51F}}}, after{{7, {3, 0.51F}}, {2, {4}}};
    show(before);
    // Eight frames in the new order are not enough; the ninth, after 9 × 33 = 297 ms, brings the
    // event.
    for (int frame = 0; frame < 8; ++frame) show(after);
    EXPECT_TRUE(found().empty());
    show(after);
    ASSERT_EQ(found().size(), 1U);
    const BroadcastEvent& event = found()[0];
    EXPECT_EQ(event.event_type, Type::Overtake);
    EXPECT_EQ(event.detail, "P4→P3");
    EXPECT_EQ(event.places->from, 4);
    EXPECT_EQ(event.places->to, 3);
    EXPECT_EQ(event.driver_name, "Hugo Huber");
    EXPECT_EQ(event.driver2_name, "Chloé Castelli");
    EXPECT_EQ(event.message, "Hugo Huber P4→P3");

    // Passing back straight away is held to a longer wait than the first move. After 80 frames
    // (2.64 s) nothing is told, and by 110 frames (3.63 s) it is.
    now += 4000;
    for (int frame = 0; frame < 80; ++frame) show(before);
    EXPECT_EQ(found().size(), 1U);
    for (int frame = 0; frame < 30; ++frame) show(before);
    ASSERT_EQ(found().size(), 2U);
    EXPECT_EQ(found()[1].driver_name, "Chloé Castelli");
    // Twenty frames (0.66 s) are too short for another answer, and the return to the order last
    // told is no news either.
    for (int frame = 0; frame < 20; ++frame) show(after);
    for (int frame = 0; frame < 120; ++frame) show(before);
    EXPECT_EQ(found().size(), 2U) << "he is where he was told to be";
}

TEST_F(AccEvents, name_who_drives_the_car_at_that_time) {
    constexpr int accident = 5, entry = 6, event = 7;
    const auto shared = static_cast<std::uint16_t>(simulator::acc_car_id(2));
    ByteWriter car;
    // Gives the car two drivers in place of those it had. The driver number in a car record picks
    // from this list: 0 is Ann, 1 is Bea.
    car.byte(entry).number(shared).byte(0).text("Team").number(std::int32_t{7}).byte(0).byte(0);
    car.number(std::uint16_t{0}).byte(2);
    for (const char* name : {"Ann", "Bea"})
        car.text(name).text("Lee").text("LEE").byte(0).number(std::uint16_t{0});
    game.send_to_all(car.bytes);
    show({{2, {3}}});
    ByteWriter crash;
    crash.byte(event).byte(accident).text("").number(now).number(std::int32_t{shared});
    // The crash waits unread until the next show updates the client, when Ann is still at the
    // wheel.
    game.send_to_all(crash.bytes);
    show({{2, {.position = 3, .location = 2}}});
    // The drivers change while the car stands at location 2, so the entry belongs to Ann and the
    // exit to Bea.
    show({{2, {.position = 3, .location = 2, .driver = 1}}});
    show({{2, {.position = 3, .driver = 1}}});
    ASSERT_EQ(found().size(), 2U);
    EXPECT_EQ(found()[0].driver_name, "Ann Lee");
    EXPECT_EQ(found()[1].driver_name, "Bea Lee");
    // Asked only after Bea has taken over, the accident still carries the name of the driver who
    // had it.
    EXPECT_EQ(acc::game_events(*client, clock.now()).at(0).driver_name, "Ann Lee");
}

TEST_F(AccEvents, a_disqualification_is_told_from_other_penalties) {
    constexpr int event = 7, penalty = 3;
    show({{2, {3}}});
    // Both records carry the same penalty code, so only the text can tell them apart.
    for (const char* message : {"Drive through", "Disqualified: track limits"}) {
        ByteWriter told;
        told.byte(event).byte(penalty).text(message).number(now);
        game.send_to_all(told.number(std::int32_t{simulator::acc_car_id(2)}).bytes);
    }
    // These events are taken straight from the client, so its update is enough and no frame has to
    // be shown.
    EXPECT_TRUE(client->update());
    const std::vector<BroadcastEvent> told = acc::game_events(*client, clock.now());
    ASSERT_EQ(told.size(), 2U);
    for (const BroadcastEvent& each : told)
        EXPECT_EQ(each.is_disqualification, each.message != "Drive through") << each.message;
}

TEST_F(AccEvents, who_only_swaps_places_behind_the_line_has_passed_nobody) {
    // In both maps car 7 is behind on the road, at 0.01 of a lap against 0.02. In the second one
    // the game nevertheless lists it ahead.
    const std::map<int, Racer> right{{7, {4, 0.01F}}, {2, {3, 0.02F}}},
        wrong{{7, {3, 0.01F}}, {2, {4, 0.02F}}};
    show(right);
    for (int frame = 0; frame < 60; ++frame) show(wrong);
    for (int frame = 0; frame < 100; ++frame) show(right);
    EXPECT_TRUE(found().empty());
    now += 12'000;
    for (int frame = 0; frame < 30; ++frame) show(wrong);
    // Now the road agrees with the list, as car 7 is at 0.035 and car 2 at 0.025, and the pass
    // counts once.
    for (int frame = 0; frame < 100; ++frame) show({{7, {3, 0.035F}}, {2, {4, 0.025F}}});
    EXPECT_EQ(found().size(), 1U) << "he has drawn level, and then ahead";
}

TEST_F(AccEvents, who_gains_a_place_because_another_pits_has_passed_nobody) {
    // Car 1 goes to location 2 and falls from first to third. The other two move up a place each,
    // but keep their order and their distance.
    const std::map<int, Racer> before{{1, {1, 0.52F}}, {2, {2, 0.515F}}, {7, {3, 0.51F}}},
        after{{1, {3, 0.5F, 2}}, {2, {1, 0.515F}}, {7, {2, 0.51F}}};
    show(before);
    for (int frame = 0; frame < 20; ++frame) show(after);
    // Other events may come up here, such as the pit entry itself, so only overtakes are ruled
    // out.
    for (const BroadcastEvent& event : found()) EXPECT_NE(event.event_type, Type::Overtake);
}

TEST_F(AccEvents, who_gains_a_place_because_another_leaves_has_passed_nobody) {
    show({{1, {1, 0.52F}}, {2, {2, 0.515F}}, {7, {3, 0.51F}}});
    // Car 2 is missing from the map. Twenty frames are well beyond the nine that an overtake
    // takes, and well short of the 91 that a battle takes.
    for (int frame = 0; frame < 20; ++frame) show({{1, {1, 0.52F}}, {7, {2, 0.51F}}});
    EXPECT_TRUE(found().empty());
}

TEST_F(AccEvents, who_gains_two_places_because_two_leave_has_passed_nobody) {
    show({{1, {1, 0.62F}}, {2, {2, 0.6F}}, {7, {3, 0.51F}}, {5, {4, 0.505F}}});
    // Both remaining cars gain two places at once, so a check that allows for only one departure
    // would report them.
    for (int frame = 0; frame < 20; ++frame) show({{7, {1, 0.51F}}, {5, {2, 0.505F}}});
    EXPECT_TRUE(found().empty());
}

TEST_F(AccEvents, who_gains_two_places_because_two_pit_has_passed_nobody) {
    show({{1, {1, 0.52F}}, {2, {2, 0.515F}}, {7, {3, 0.51F}}, {5, {4, 0.505F}}});
    for (int frame = 0; frame < 20; ++frame)
        show({{1, {3, 0.5F, 2}}, {2, {4, 0.5F, 2}}, {7, {1, 0.51F}}, {5, {2, 0.505F}}});
    for (const BroadcastEvent& event : found()) EXPECT_NE(event.event_type, Type::Overtake);
}

TEST_F(AccEvents, who_drives_past_a_wreck_has_passed_nobody_unless_he_leads_now) {
    // Lets a car take a place from the one with the next index and returns the number of overtakes
    // so far, a running total. Each call uses a fresh pair of cars and its own part of the lap, so
    // that the pairs do not mix. Only overtakes are counted, as two cars side by side for 120
    // frames may also be told as a battle.
    const auto pass = [&](int car, int place, float at, int speed_of_other) {
        const int other = car + 1;
        show({{car, {.position = place + 1, .lap_fraction = at}}, {other, {place, at}}});
        for (int frame = 0; frame < 120; ++frame)
            show({{car, {.position = place, .lap_fraction = at}},
                  {other, {.position = place + 1, .lap_fraction = at, .speed = speed_of_other}}});
        return std::ranges::count(found(), Type::Overtake, &BroadcastEvent::event_type);
    };
    // The limit lies between 99 and 101 km/h: the slower car is taken for a wreck, the faster one
    // for a rival. Taking first place counts even when the other car stands still.
    EXPECT_EQ(pass(2, 3, 0.2F, 99), 0);
    EXPECT_EQ(pass(4, 5, 0.4F, 101), 1);
    EXPECT_EQ(pass(6, 1, 0.6F, 0), 2);
    show({{8, {8}}, {9, {7}}});
    // The other car still does 150 km/h at first and stops only afterwards. The total has to stay
    // at 2, so the pass must not be told before the stop shows what it was.
    for (int frame = 0; frame < 20; ++frame) show({{8, {7}}, {9, {.position = 8, .speed = 150}}});
    for (int frame = 0; frame < 120; ++frame) show({{8, {7}}, {9, {.position = 8, .speed = 0}}});
    EXPECT_EQ(std::ranges::count(found(), Type::Overtake, &BroadcastEvent::event_type), 2);
}

TEST_F(AccEvents, who_drives_past_a_car_that_slows_for_the_pits_has_passed_nobody) {
    show({{2, {4}}, {7, {3}}});
    // For 60 frames (1.98 s) this looks like a lost place on the road. No overtake may be told in
    // that time, as the car then turns out to be on its way to the pits.
    for (int frame = 0; frame < 60; ++frame) show({{2, {3}}, {7, {.position = 4, .speed = 150}}});
    show({{2, {3}}, {7, {.position = 4, .location = 3, .speed = 80}}});
    for (int frame = 0; frame < 60; ++frame)
        show({{2, {3}}, {7, {.position = 4, .location = 2, .speed = 60}}});
    // Going from location 1 over 3 to 2 is one visit, so the entry is told once.
    ASSERT_EQ(found().size(), 1U);
    EXPECT_EQ(found()[0].event_type, Type::PitEntry);
}

TEST_F(AccEvents, pit_visits_are_driven_not_jumped) {
    session_type = 0;
    show({{1, {1}}, {2, {2}}, {3, {3, 0.5F, 2}}});
    // Car 1 drives in, while car 2 is suddenly 51 further along x within a single frame and so
    // gets no entry. Car 3 is in the pits from the first frame to the last and has neither entry
    // nor exit.
    show({{1, {1, 0.5F, 3}}, {2, {2, 0.5F, 2, 3, 51}}, {3, {3, 0.5F, 2}}});
    // Car 2 comes from location 2 and is told as leaving. Car 1 turns back from location 3 without
    // having reached 2, so no exit is told for it.
    show({{1, {1, 0.5F, 1}}, {2, {2, 0.5F, 1}}, {3, {3, 0.5F, 2}}});
    std::vector<std::string> messages;
    for (const BroadcastEvent& event : found()) messages.push_back(event.message);
    EXPECT_EQ(messages, (std::vector<std::string>{"Bruno Bergström pit entry", "Chloé Castelli pit exit"}));
}

TEST_F(AccEvents, a_battle_begins_close_and_may_widen) {
    const auto apart = [&](float distance, int frames) {
        for (int frame = 0; frame < frames; ++frame) show({{1, {1, 0.5F + distance}}, {2, {2, 0.5F}}});
        return found().size();
    };
    now = 10'000;
    EXPECT_EQ(apart(0.001F, 100), 0U) << "behind the start everybody is close";
    now = 60'000;
    EXPECT_EQ(apart(0.006F, 100), 0U);
    // A gap of 0.006 of a lap starts nothing, one of 0.004 does, but only on the 91st frame in a
    // row, after about 3 s.
    EXPECT_EQ(apart(0.004F, 90), 0U);
    EXPECT_EQ(apart(0.004F, 1), 1U);
    EXPECT_EQ(found()[0].message, "Chloé Castelli battling Bruno Bergström");
    // The battle is told again after about 30 s: 29,000 + 20 × 33 = 29,660 ms is too early, 20
    // frames more make 30,320. The gap of 0.007 would be too wide to begin a battle, but does not
    // end one.
    now += 29'000;
    EXPECT_EQ(apart(0.007F, 20), 1U);
    EXPECT_EQ(apart(0.007F, 20), 2U);
    now = 0;  // a restart
    // Session time that runs backwards empties the list of events.
    show({});
    EXPECT_TRUE(found().empty());
}

TEST_F(AccEvents, nobody_fights_who_is_home) {
    const auto drive = [&](int laps_of_leader, int laps_of_others) {
        for (int frame = 0; frame < 120; ++frame)
            show({{1, {.position = 1, .laps = laps_of_leader}},
                  {2, {.position = 2, .lap_fraction = 0.3F, .laps = laps_of_others}},
                  {3, {.position = 3, .lap_fraction = 0.3F, .laps = laps_of_others}}});
        return found().size();
    };
    now = 100'000;
    session_phase = 6;  // the time is up
    EXPECT_EQ(drive(4, 4), 1U);
    now += 40'000;
    EXPECT_EQ(drive(5, 4), 2U) << "the leader is home, and they have still to come";
    now += 40'000;
    // The others have now finished a further lap after the time ran out, as the leader had before,
    // so nothing is added.
    EXPECT_EQ(drive(5, 5), 2U);
}

TEST(AccSpectator, follows_the_camera_and_steers_it) {
    StandInGame game({.cars = 8, .laps = 3});
    game.options.spectator_mode = true;
    ASSERT_TRUE(game.connect());
    TelemetryData frame = game.after(20);
    EXPECT_EQ(frame.opponents.focused_car_id, simulator::acc_car_id(4));
    EXPECT_EQ(frame.opponents.opponents.size(), 8U);
    EXPECT_EQ(frame.track, "Spa-Francorchamps");
    EXPECT_TRUE(frame.session.clocks_events && frame.session.tells_results) << "the commentary needs both";
    EXPECT_EQ(frame.opponents.player_position, game.drive.at(game.time).cars[4].position);

    SpectatorControls& controls = *game.reader->spectator();
    EXPECT_TRUE(controls.focus_car_with_camera(simulator::acc_car_id(6), "set1", "Cam1"));
    // The command has to reach the game and its answer has to come back, which happens while the
    // game publishes; hence a second of driving before the check.
    frame = game.after(1);
    EXPECT_EQ(frame.car, "Greta García");
    EXPECT_EQ(frame.opponents.player_position, 7);
    const SpectatorState state = controls.spectator_state();
    EXPECT_TRUE(state.camera_control_available);
    EXPECT_EQ(state.active_camera, "Cam1");
    EXPECT_EQ(state.camera_sets[1].name, "set1");
    EXPECT_EQ(state.current_hud_page, "Blank");
}

TEST(AccSpectator, shows_no_cars_without_their_session) {
    StandInGame game({.cars = 8, .laps = 3});
    game.options.spectator_mode = true;
    ASSERT_TRUE(game.connect());
    game.after(20);
    // Only the broadcast falls silent; the shared memory pages are still published.
    game.is_broadcasting = false;
    EXPECT_TRUE(game.step(4)) << "a moment of silence ends nothing";
    // Frames may stop at any moment here, but one that does come has to know its session. After 4
    // + 4 × 1 + 0.1 = 8.1 s of silence there must be none.
    for (int second = 0; second < 4; ++second) {
        const auto frame = game.step(1);
        EXPECT_TRUE(!frame || frame->session.session_type);
    }
    EXPECT_FALSE(game.step(0.1));
}

TEST(AccSpectator, takes_the_games_order_when_it_joins_behind_the_flag) {
    StandInGame game({.cars = 20, .laps = 3});
    game.options.spectator_mode = true;
    game.time = 580;  // all are home, and roll out
    ASSERT_TRUE(game.connect());
    const TelemetryData frame = game.after(45);
    const auto& cars = game.drive.at(game.time).cars;
    for (std::size_t i = 0; i < cars.size(); ++i) {
        // Cars are looked up by id, since the list need not be in the order of the simulator.
        const auto shown =
            std::ranges::find(frame.opponents.opponents, simulator::acc_car_id(i), &OpponentData::id);
        ASSERT_NE(shown, frame.opponents.opponents.end());
        EXPECT_EQ(shown->race_position, cars[i].position);
    }
}

TEST(AccSpectator, says_why_there_is_nothing_to_steer) {
    ManualClock clock;
    const auto reader = acc::make_reader({}, clock);
    SpectatorControls& controls = *reader->spectator();
    EXPECT_EQ(controls.set_camera_focus(7).error().text(),
              "Feature not supported: Broadcasting client not initialized");
    EXPECT_EQ(controls.set_hud_page("x").error().text(),
              "Feature not supported: Broadcasting client not connected");
    EXPECT_FALSE(controls.spectator_state().camera_control_available);

    // The password goes to the game but not into the reader's options, so the connection succeeds
    // while the broadcast refuses to register the reader.
    StandInGame game({.cars = 2, .laps = 1}, "secret");
    ASSERT_TRUE(game.connect());
    EXPECT_EQ(game.reader->spectator()->set_camera_focus(7).error().text(),
              "Connection failed: Broadcasting API not registered - ensure ACC is in an active session");
    EXPECT_EQ(game.reader->spectator()->set_camera("a", "b").error().text(),
              "Connection failed: Failed to set camera: Not connected to ACC Broadcasting");
}

}
