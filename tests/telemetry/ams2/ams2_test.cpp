/*
 * Tests how the shared memory page of AMS2 becomes telemetry. The first group writes single fields
 * into a zeroed block and converts it at once, partly by raw offset, so that a field that has
 * moved is noticed. Standings are filled in a second pass over the frame, from the same bytes. The
 * later tests run the simulated game and the real reader in step, because gaps, stops and sector
 * times depend on what was seen earlier. Where the simulated game does not write a value, a test
 * puts the byte into the page between publishing and reading.
 */
#include "base/log.h"
#include "simulator/published_block.h"
#include "telemetry/ams2/frame.h"
#include "telemetry/ams2/standings.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/stand_in/lock_step.h"
#include "telemetry/told.h"

#include <gtest/gtest.h>

#include <limits>

using namespace telemetry;
using namespace telemetry::ams2;
using Kind = TelemetryError::Kind;

namespace {

using Number = Field<float>;
using Whole = Field<std::int32_t>;

struct Ams2Frame : testing::Test {
    std::vector<std::byte> bytes = std::vector<std::byte>(20'700);
    // Writes into the bytes above, which frame then reads, so the vector has to be declared first.
    simulator::WrittenFields fields{bytes};

    [[nodiscard]] TelemetryData frame() const { return car_frame(Fields(bytes), {}); }

    // Cars have to be added in rising order of index, because each call sets the number of cars to
    // its own index + 1.
    void add_car(std::size_t index, Count position, Count race_state, std::string_view car_class) {
        simulator::WrittenFields entry = fields.row(page::participants, index);
        entry.set(participant::is_active, 1);
        entry.set(participant::race_position, position);
        fields.row(page::car_classes, index).set(Utf8Text{0, 64}, car_class);
        // The states of all cars form one field, so it is read, changed in one place and written
        // back; the other cars keep theirs.
        auto states = Fields(bytes)[page::race_states];
        states[index] = race_state;
        fields.set(page::race_states, states);
        fields.set(page::cars, static_cast<std::int32_t>(index) + 1);
    }
};

TEST_F(Ams2Frame, is_converted_exactly) {
    fields.set(Number{6840}, 0.5F);
    fields.set(Number{6872}, 0.5F);
    fields.set(Whole{6808}, 2);
    // Bits 1, 3 and 6 are set, for the three flags checked as true below; bit 6 is the traction
    // control.
    fields.set(Whole{6816}, 0b1001010);
    // The blanks at the ends are cut off and the one inside becomes an underscore.
    fields.set(Utf8Text{6640, 64}, " Grand Prix ");
    // The next three fields hold equal values for the first two wheels, yet the result is
    // mirrored: 99, 85, 80 for the first and 80, 85, 99 for the second.
    fields.set(Field<Wheels>{20'584}, {80, 80, 0, 0});
    fields.set(Field<Wheels>{20'600}, {85, 85, 0, 0});
    fields.set(Field<Wheels>{20'616}, {99, 99, 0, 0});
    fields.set(Field<std::array<std::int32_t, 4>>{7008}, {0, 7, 0, 5});
    // Each axle gets the mean of its two wheels, times ten: (5 + 7) / 2 × 10 = 60 for the first
    // and 80 for the second.
    fields.set(Field<Wheels>{20'636}, {5, 7, 8, 8});
    TelemetryData read = frame();
    EXPECT_FALSE(read.fuel.is_told()) << "half of a tank of which the game does not tell the size";
    EXPECT_EQ(read.steer_angle, 135);
    EXPECT_TRUE(read.is_in_pit && read.is_in_pit_lane);
    EXPECT_TRUE(read.is_engine_running && read.speed_limiter && read.tc_in_action.is(true));
    EXPECT_FALSE(read.engine_overheating);
    EXPECT_EQ(read.track_layout, "Grand_Prix");
    EXPECT_EQ(told(read.tyre_inner_temp)[0], (Vec3{99, 85, 80}));
    EXPECT_EQ(told(read.tyre_inner_temp)[1], (Vec3{80, 85, 99}));
    EXPECT_TRUE(read.is_off_track);
    EXPECT_EQ(read.track_surface, 7);
    EXPECT_EQ(told(read.ride_height), (std::array<float, 2>{60, 80}));
    EXPECT_EQ(read.last_lap_time_ms, -1);
    EXPECT_FALSE(read.normalized_position || read.session.flag_status || read.session.track_grip);
}

TEST_F(Ams2Frame, means_what_the_game_meant) {
    fields.set(page::terrain, {0, 2, 0, 0});  // a bumpy road
    // Comes out in psi: 159 kPa × 0.145 is about 23.06.
    fields.set(page::tyre_pressure, {159, 0, 0, 0});
    // A negative value means that the game does not tell the bias, so it must not appear as a
    // number.
    fields.set(page::brake_bias, -1);
    fields.set(page::cloud_brightness, 2);
    // The nearest float lies just below 3.224. Cutting off the exact product would give 3223 ms,
    // so the conversion has to yield the nearest millisecond.
    fields.set(page::lap_time, 3.224F);
    fields.set(page::flag, 5);
    const TelemetryData read = frame();
    EXPECT_FALSE(read.is_off_track);
    EXPECT_NEAR(told(read.tyre_pressure)[0], 23.06, 0.01);
    EXPECT_FALSE(read.brake_bias.is_told());
    EXPECT_EQ(read.session.clouds, 0);
    EXPECT_EQ(read.current_lap_time_ms, 3224);
    EXPECT_EQ(read.session.flag_status, flag_status::none);
    fields.set(page::flag, 10);
    EXPECT_EQ(frame().session.flag_status, flag_status::black);
}

TEST_F(Ams2Frame, translates_the_codes_of_the_session) {
    fields.set(Whole{12}, 5);
    add_car(0, 1, racing, "");
    fields.set(Whole{6800}, 2);
    fields.set(Whole{20'688}, 3);
    fields.set(Number{7300}, 0.5F);
    SessionContext session = frame().session;
    EXPECT_EQ(session.session_type, session_type::race);
    EXPECT_EQ(session.session_phase, session_phase::running);
    EXPECT_EQ(session.flag_status, flag_status::blue);
    EXPECT_EQ(session.pit_lane, PitLaneRule::LeadLapOnly);
    EXPECT_EQ(session.rain_intensity, 3);
    EXPECT_EQ(session.rain(), Rain::falls);
    EXPECT_EQ(session.road(), Road::unknown);
    // Codes that are not known leave the type, the phase and the pit rule empty, while the flag
    // falls back to none.
    add_car(0, 1, 77, "");
    for (const std::size_t code : {12U, 16U, 6800U, 20'688U}) fields.set(Whole{code}, -1);
    session = frame().session;
    EXPECT_FALSE(session.session_type || session.session_phase || session.pit_lane);
    EXPECT_EQ(session.flag_status, flag_status::none);
}

TEST_F(Ams2Frame, counts_the_garage_as_the_pit_box) {
    struct Row {
        Count mode;
        bool in_lane, in_box;
        CarLocation location;
    };
    fields.set(page::cars, 2);
    for (const std::size_t car : {0U, 1U}) fields.row(page::participants, car).set(participant::is_active, 1);
    for (const Row& row :
         {Row{no_pit, false, false, CarLocation::OnTrack},
          Row{driving_in, true, false, CarLocation::PitEntry}, Row{in_pit, true, true, CarLocation::InPitBox},
          Row{driving_out, true, false, CarLocation::PitExit}, Row{4, true, true, CarLocation::InPitBox},
          Row{5, true, false, CarLocation::PitExit}}) {
        fields.set(page::pit_mode, row.mode);
        // The first car is the viewed one and takes its state from pit_mode; the second is the
        // opponent and takes it from pit_modes. Both ways have to agree.
        fields.set(page::pit_modes, {0, row.mode});
        TelemetryData read = frame();
        Standings().fill(read, Fields(bytes), Instant());
        EXPECT_EQ(read.is_in_pit_lane, row.in_lane) << row.mode;
        EXPECT_EQ(read.is_in_pit, row.in_box) << row.mode;
        EXPECT_EQ(read.opponents.opponents.at(0).pit_status, row.location) << row.mode;
    }
}

// In a race the car in first place decides: once it has finished, the session is over even if
// others still drive. In practice it is over only when no competitor is left driving. The safety
// car's state changes nothing in either case.
TEST_F(Ams2Frame, a_race_is_over_when_its_leader_is_home) {
    struct Row {
        Count kind, first, second, safety_car;
        std::uint8_t phase;
    };
    constexpr Count practice = 1, race = 5;
    using namespace session_phase;
    for (const Row& row :
         {Row{race, not_started, not_started, not_started, starting},
          Row{race, racing, racing, not_started, running}, Row{race, racing, retired, not_started, running},
          Row{race, finished, racing, racing, over}, Row{practice, finished, racing, not_started, running},
          Row{practice, not_started, racing, not_started, running},
          Row{practice, finished, finished, racing, over}}) {
        fields.set(page::session_state, row.kind);
        // Gives the viewed car the state of the second one, so a phase taken from the viewed car
        // instead of the leader would show up as wrong.
        fields.set(page::race_state, row.second);  // of the car in the picture
        add_car(0, 1, row.first, "GT3");
        add_car(1, 2, row.second, "GT3");
        add_car(2, 3, row.safety_car, "SafetyCar");
        EXPECT_EQ(frame().session.session_phase, row.phase) << row.kind << row.first << row.second;
    }
}

TEST_F(Ams2Frame, counts_the_last_laps_of_a_race_by_time) {
    fields.set(page::session_state, 5);
    fields.set(page::laps_after_zero, 1);
    fields.set(page::race_state, racing);
    // The clock has run out, which is told as 0 ms left, not as a negative time, as long as the
    // viewed car still races.
    fields.set(page::time_left, -1);
    add_car(0, 1, finished, "");
    EXPECT_EQ(frame().session.time_remaining_ms, 0);
    EXPECT_EQ(frame().session.laps_after_zero, 1);
    // Once the viewed car itself has finished, there is no time left to tell, and the lap time
    // still in memory must not look like a lap in progress.
    fields.set(page::race_state, finished);
    fields.set(page::lap_time, 35.1F);  // the last lap's
    EXPECT_FALSE(frame().session.time_remaining_ms);
    EXPECT_EQ(frame().current_lap_time_ms, 0);
}

TEST_F(Ams2Frame, gives_places_within_the_class) {
    // Seven formula cars ahead of six others, and the safety car, which is no competitor
    for (std::size_t car = 0; car < 13; ++car)
        add_car(car, static_cast<Count>(car) + 1, racing, car < 7 ? "F-Reiza" : "GT3");
    add_car(13, 14, not_started, "SafetyCar");
    // Index 7 is eighth overall but the first GT3 behind seven formula cars, so the spoken place
    // is 8 − 7 = 1 in a field of 13 − 7 = 6.
    fields.set(page::viewed_car, 7);
    TelemetryData read = frame();
    Standings().fill(read, Fields(bytes), Instant());
    EXPECT_EQ(told(read.opponents.total_cars), 13);
    EXPECT_EQ(read.opponents.player_position, 8);
    const SpokenPosition spoken = read.opponents.spoken_position_and_field();
    EXPECT_EQ(spoken.position, 1);
    EXPECT_EQ(spoken.field, 6);
    EXPECT_EQ(read.opponents.opponents.back().class_position, 6);
}

TEST_F(Ams2Frame, tells_drivers_of_one_name_apart) {
    for (std::size_t car = 0; car < 4; ++car) {
        add_car(car, static_cast<Count>(car) + 1, racing, "GT3");
        fields.row(page::participants, car).set(participant::name, car == 1 ? "Bo Ek" : "Ann Lee");
    }
    fields.set(page::viewed_car, 2);
    TelemetryData read = frame();
    Standings().fill(read, Fields(bytes), Instant());
    std::vector<std::string> names{read.opponents.player_name};
    for (const OpponentData& car : read.opponents.opponents) names.push_back(car.name);
    // The first to bear a name keeps it plain and later ones are numbered in the order of their
    // rows. The viewed car has row 2 and so becomes the second Ann Lee, although it is listed
    // first here.
    EXPECT_EQ(names, (std::vector<std::string>{"Ann Lee (2)", "Ann Lee", "Bo Ek", "Ann Lee (3)"}));
}

TEST_F(Ams2Frame, survives_anything_in_memory) {
    for (std::size_t at = 0; at < bytes.size(); at += 4)
        fields.set(Whole{at}, at % 8 ? -1 : std::numeric_limits<std::int32_t>::min());
    // Neither a negative count nor one beyond the table may lead to a read outside of it.
    for (const std::int32_t cars : {-1, 200}) {
        fields.set(Whole{24}, cars);
        TelemetryData read = frame();
        Standings().fill(read, Fields(bytes), Instant());
        EXPECT_LT(read.opponents.opponents.size(), 64);
    }
    fields.set(Whole{20}, -1);  // whose eyes: the first car's
    fields.set(Utf8Text{29, 64}, "First");
    EXPECT_EQ(viewed_car(Fields(bytes)), 0U);
}

TEST(Ams2SectorTimes, are_those_of_the_clock_where_the_game_errs) {
    struct Row {
        Vec3 published;
        std::int32_t first, second, third;
    };
    // The first sector ends after 30 s, the second 35 s later, the lap after 95 s.
    for (const Row& row : {Row{{30, 35, 0}, 30'000, 35'000, 30'000},
                           Row{{30, 65, 0}, 30'000, 35'000, 30'000},   // counts from the line
                           Row{{350, -1, 0}, 30'000, 35'000, 30'000},  // knows nothing
                           Row{{30, 36, 0}, 30'000, 36'000, 29'000}}) {
        // Each row needs fresh times, since they remember the laps and sectors seen before.
        SectorTimes times;
        const auto at = [&](std::uint32_t lap, std::int32_t sector, float clock) {
            const SectorTimes::Moment now{lap, sector, clock, 95, row.published};
            times.update(now);
            return times.last_sector(now);
        };
        // Starts in the middle of a lap, so that the change to lap 2 is seen and its first sector
        // is timed from the line.
        at(1, 2, 90);
        at(2, 0, 0);
        EXPECT_EQ(at(2, 1, 30), row.first);
        // The published value is believed when it is near the clock's: 36 s against 35 is kept, 65
        // against 35 is replaced.
        EXPECT_EQ(at(2, 2, 65), row.second);
        // The clock is back at 0 by now, so the third sector is what the lap time leaves: 95 − 30
        // − 35 = 30 s, or 95 − 30 − 36 = 29 s in the last row.
        EXPECT_EQ(at(3, 0, 0), row.third);
    }
}

TEST(Ams2Reader, measures_gaps_by_passing_the_same_points) {
    LockStep game("ams2", {.cars = 3, .laps = 1});
    // Each car drives as the first one did 1.4 s earlier, so that they are now far apart and now close.
    game.moment_at = [&](double time) {
        simulator::Moment moment = game.drive.at(time);
        for (int car = 0; car < 3; ++car) {
            // All three cars take the path of the first one, so their gaps in time are known
            // exactly: 1.4 s to the car ahead and 2.8 s from third to first. The place has to be
            // set again, as it is copied along.
            moment.cars[static_cast<std::size_t>(car)] = game.drive.at(time - 1.4 * car).cars[0];
            moment.cars[static_cast<std::size_t>(car)].position = car + 1;
        }
        return moment;
    };
    ASSERT_TRUE(game.connect());
    TelemetryData frame = game.after(0.1);
    EXPECT_FALSE(frame.opponents.gap_to_leader);  // nobody has passed anything yet
    EXPECT_FALSE(frame.opponents.opponents[1].delta_to_leader_ms);
    game.after(40);  // from the grid on
    while (game.time < 140) {
        frame = game.after(0.5);
        ASSERT_NEAR(*frame.opponents.gap_to_ahead, 1.4, 0.05) << game.time;
        ASSERT_NEAR(*frame.opponents.gap_to_leader, 2.8, 0.05) << game.time;
        ASSERT_NEAR(*frame.opponents.opponents[1].delta_to_leader_ms, 1400, 50) << game.time;
        ASSERT_EQ(frame.opponents.opponents[0].delta_to_leader_ms, 0);
    }
    EXPECT_EQ(frame.opponents.opponents[0].pit_status, CarLocation::OnTrack);
}

// Beyond two minutes, and on another lap, nobody has measured anything.
TEST(Ams2Reader, goes_on_telling_how_far_the_leader_draws_away) {
    constexpr double slower = 1.25;
    LockStep game("ams2", {.cars = 2, .laps = 8, .players_pace = slower, .has_stops = false});
    ASSERT_TRUE(game.connect());
    while (game.time < 900) {
        const TelemetryData frame = game.after(1);
        if (game.time > 200) {
            // At time t the player is where the leader was at t / 1.25, so the gap is 0.2 × t: 40
            // s at 200 s, 120 s at 600 s and 180 s at the end.
            ASSERT_NEAR(*frame.opponents.gap_to_leader, game.time * (1 - 1 / slower), 10) << game.time;
        }
    }
}

TEST(Ams2Reader, a_restarted_race_has_no_gaps_of_the_one_before) {
    LockStep game("ams2", {.cars = 2, .laps = 8, .players_pace = 1.25, .has_stops = false});
    ASSERT_TRUE(game.connect());
    // By the same sum the gap should be near 50 s here, far more than the new race may show.
    ASSERT_GT(game.after(250).opponents.gap_to_leader, 30);
    game.restart();
    while (game.time < 30) {
        const SessionOpponents standings = game.after(0.5).opponents;
        // After 30 s the real gap is at most 6 s. A larger one would be left over from the earlier
        // race; none at all is fine too.
        ASSERT_LT(standings.gap_to_leader.value_or(0), 10) << game.time;
    }
}

TEST(Ams2Reader, measures_no_gaps_before_the_line_of_a_race) {
    LockStep game("ams2", {.cars = 3, .laps = 1, .formation_lap = true});
    ASSERT_TRUE(game.connect());
    game.time = 60;
    const SessionOpponents standings = game.after(5).opponents;
    ASSERT_EQ(standings.opponents.size(), 2U);
    for (const OpponentData& car : standings.opponents)
        EXPECT_EQ(car.delta_to_leader_ms.has_value(), car.race_position == 1);
    EXPECT_FALSE(standings.gap_to_ahead || standings.gap_to_behind);
}

// Into the game's page, between two of its own.
void put_byte(const LockStep& game, std::size_t at, unsigned char value) {
    platform::PublishedBlock page("$pcars2$", ams2::page_size, game.folder);
    ASSERT_TRUE(page.open());
    ASSERT_TRUE(page.write(std::as_bytes(std::span(&value, 1)), at));
}

TEST(Ams2Reader, takes_no_page_that_the_game_is_writing) {
    LockStep game("ams2", {.cars = 2, .laps = 1});
    ASSERT_TRUE(game.connect());
    game.go_on(0.1);
    // This byte marks the page as half written. The frame is refused, and the following step, with
    // a fresh page, is read again.
    put_byte(game, 7320, 1);
    EXPECT_EQ(game.active->reader->read_frame().error().kind, Kind::GameNotRunning);
    EXPECT_TRUE(game.step());
}

TEST(Ams2Reader, tells_of_a_mandatory_stop_until_it_is_made) {
    LockStep game("ams2", {.cars = 1, .laps = 7, .stint = 2});
    ASSERT_TRUE(game.connect());
    std::vector<std::int32_t> made_on;  // laps, with the stand-in's stops at the end of every second one
    // Steps through the race second by second and notes the lap on which the number of stops still
    // owed changes; frames that do not tell that number are passed over.
    for (std::optional<std::int32_t> owed = 1; !game.drive.at(game.time).is_over;) {
        game.go_on(1);
        // Names lap 3 for the stop, which is reported as a window that opens at 2.
        put_byte(game, 19'248, 3);
        const auto frame = game.active->reader->read_frame();
        if (!frame || !frame->session.missing_mandatory_pits) continue;
        EXPECT_EQ(frame->session.pit_window_start_lap, 2);
        const auto before = std::exchange(owed, frame->session.missing_mandatory_pits);
        if (before != owed) made_on.push_back(frame->lap_number);
    }
    // Stops come at the end of laps 2, 4 and so on. The first is too early, the second settles the
    // debt, and the number must change just that once.
    ASSERT_EQ(made_on.size(), 1U);
    EXPECT_GE(made_on[0], 4) << "a stop before that lap does not count";
    EXPECT_LE(made_on[0], 5);
}

TEST(Ams2Reader, knows_no_mandatory_stop_where_none_is_named_or_who_may_have_made_it) {
    // The cases are a page that names no stop, one with all bits set, and a reader that joins
    // after 600 s, when the stop may have been made unseen.
    for (const auto& [named, from] : {std::pair{0, 30.0}, {0xFF, 30.0}, {1, 600.0}}) {
        LockStep game("ams2", {.cars = 1, .laps = 7});
        game.time = from;
        ASSERT_TRUE(game.connect());
        game.go_on(1);
        // Fills a whole 32-bit number, lowest byte first: 1 becomes 1, 0, 0, 0, while 0xFF is
        // repeated and reads as −1.
        for (std::size_t i = 0; i < 4; ++i)
            put_byte(game, 19'248 + i, static_cast<unsigned char>(named == 0xFF || i == 0 ? named : 0));
        const auto frame = game.active->reader->read_frame();
        ASSERT_TRUE(frame);
        EXPECT_TRUE(frame->session.is_race());
        EXPECT_FALSE(frame->session.missing_mandatory_pits || frame->session.pit_window_start_lap);
    }
}

TEST(Ams2Reader, believes_no_traction_control_that_works_on_a_standing_car) {
    for (const bool is_always_set : {false, true}) {
        LockStep game("ams2", {.cars = 1, .laps = 1});
        ASSERT_TRUE(game.connect());
        // Publishes a moment at the given speed without throttle, sets or clears bit 6 in the
        // page, and returns whether the frame tells anything about traction control.
        const auto tells_it = [&](double speed, bool is_set) {
            game.moment_at = [&](double time) {
                simulator::Moment moment = game.drive.at(time);
                moment.cars[0].speed = speed;
                moment.cars[0].throttle = 0;
                return moment;
            };
            game.go_on(0.1);
            put_byte(game, 6816, is_set ? 0b1000010 : 0b10);
            return game.active->reader->read_frame().value().tc_in_action.is_told();
        };
        EXPECT_EQ(tells_it(0, is_always_set), !is_always_set);
        // The car moves now and the signal could be real, but a reader that has seen it set at a
        // standstill goes on distrusting it.
        EXPECT_EQ(tells_it(40, true), !is_always_set);
    }
}

TEST(Ams2Reader, tells_menus_silence_and_an_older_game_apart) {
    LockStep game("ams2", {.cars = 2, .laps = 1});
    ASSERT_TRUE(game.connect());
    ASSERT_TRUE(game.step());
    game.screen = simulator::Screen::menu;
    EXPECT_EQ(game.step().error().kind, Kind::GameInMenus);
    game.is_publishing = false;
    EXPECT_EQ(game.step().error().kind, Kind::GameNotRunning);
    // Silence is first taken for a game that is not running; only after ten more seconds does the
    // connection count as stale.
    EXPECT_EQ(game.step(10).error().kind, Kind::ConnectionStale);

    const LogCapture log;
    // Gives up the running game's page, so that one of the same name with an older version number
    // can take its place.
    game.game.reset();
    simulator::PublishedBlock older(game.folder, "$pcars2$", 20'700);
    older.set(Field<std::uint32_t>{0}, 13);
    older.publish();
    EXPECT_EQ(create_telemetry_reader(game.kind, game.options, game.clock).error().kind,
              Kind::GameNotRunning);
    EXPECT_TRUE(log.has("Detected Project CARS 2 (version 13) instead of AMS2 (version 14+)"));
}

}
