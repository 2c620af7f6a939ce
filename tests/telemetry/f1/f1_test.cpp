/*
 * Checks how F1 packets become telemetry, on two levels. The F1Frame tests write single fields
 * into packets of zeros, hand them to Packets and look at what car_frame() makes of them; Packets
 * remembers earlier packets, so some tests depend on the order of their calls. The F1Reader tests
 * mostly run a whole simulated game through F1Game, which speaks one of three formats, and look at
 * what shows only over time: pauses, the flag, flashbacks and restarts. Fields are addressed by
 * their offset, and the cars begin after a header of 29 bytes.
 */
#include "simulator/f1.h"

#include "base/log.h"
#include "base/record/json.h"
#include "simulator/published_block.h"
#include "telemetry/f1/frame.h"
#include "telemetry/f1/names.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/stand_in/lock_step.h"
#include "telemetry/told.h"

#include <gtest/gtest.h>

using namespace telemetry;
using namespace telemetry::f1;
using Kind = TelemetryError::Kind;

namespace {

// One packet of the format of 2024, written by byte
struct Packet {
    // The fields write into bytes, so bytes has to be declared first. What a test doesn't set
    // stays 0, which makes car 0 the player's until a test writes byte 27.
    Packet(std::uint8_t id, std::size_t size) : bytes(size) {
        fields.set(Field<std::uint16_t>{0}, 2024);
        fields.set(Field<std::uint8_t>{6}, id);
        fields.set(Field<std::uint64_t>{7}, 1);
    }
    std::vector<std::byte> bytes;
    simulator::WrittenFields fields{bytes};
};

struct F1Frame : testing::Test {
    Packet laps{2, 1285}, telemetry{6, 1352}, status{7, 1239}, session{1, 753}, damage{10, 953};
    Packets packets;

    TelemetryData frame() {
        // All five go in again at each call, so a test can change one field and ask for the next
        // frame. What Packets has kept from earlier calls stays.
        for (const Packet* packet : {&laps, &telemetry, &status, &session, &damage})
            EXPECT_TRUE(packets.take(packet->bytes));
        return car_frame(packets);
    }
    // Byte 32 of car 2 in the lap packet, with 57 bytes to a car, is at 29 + 2 * 57 + 32 = 175. A
    // plain 29 + n elsewhere is the same for car 0.
    static std::size_t car(std::size_t index, std::size_t size, std::size_t offset) {
        return 29 + index * size + offset;
    }
};
using Byte = Field<std::uint8_t>;
using Number = Field<float>;

TEST_F(F1Frame, is_converted_exactly) {
    telemetry.fields.set(Number{29 + 6}, 0.5F);
    telemetry.fields.set(Byte{29 + 14}, 50);
    telemetry.fields.set(Field<std::uint16_t>{29 + 16}, 101);
    telemetry.fields.set(Field<std::uint16_t>{29 + 38}, 121);
    // The packet begins with the rear wheels and Wheels with the front ones, so the two pairs have
    // to change places.
    telemetry.fields.set(Field<std::array<std::uint16_t, 4>>{29 + 22}, {300, 310, 400, 410});
    status.fields.set(Number{29 + 5}, 55);
    status.fields.set(Number{29 + 9}, 110);
    laps.fields.set(Byte{29 + 36}, 2);
    // The time comes in two parts, milliseconds and whole minutes: 1 * 60'000 + 5'000 = 65'000.
    laps.fields.set(Field<std::uint16_t>{29 + 11}, 5'000);
    laps.fields.set(Byte{29 + 13}, 1);
    // The two add up to 300, which is held at 255; cut down to a byte it would be 44.
    laps.fields.set(Byte{29 + 41}, 200);
    laps.fields.set(Byte{29 + 42}, 100);
    // 50 in this byte alone, with its neighbours at 0, is 0.25 of damage at the front and not 0.5.
    damage.fields.set(Byte{29 + 24}, 50);
    TelemetryData read = frame();
    EXPECT_EQ(read.steer_angle, 90);
    EXPECT_EQ(read.clutch, 0.5F);
    EXPECT_TRUE(read.is_engine_running && read.engine_overheating);
    EXPECT_EQ(read.game_session_status, GameSessionStatus::Active);
    EXPECT_EQ(told(read.brake_temp), (Wheels{400, 410, 300, 310}));
    // 55 of 110 is written as 0.5 of a capacity of 1.0. That is a share and no amount, so the
    // field itself counts as not told.
    EXPECT_FALSE(read.fuel.is_told());
    EXPECT_NE(to_json(read).find(R"("fuel":0.5)"), std::string::npos);
    EXPECT_NE(to_json(read).find(R"("fuel_capacity":1.0)"), std::string::npos);
    EXPECT_EQ(read.last_sector_time, 65'000);
    EXPECT_EQ(read.penalty_type, 255);
    EXPECT_EQ(read.car_damage_front, 0.25F);

    // With no fuel capacity and at 100 rpm, one less than the 101 that passed for a running
    // engine, the car is taken to be in a menu.
    status.fields.set(Number{29 + 9}, 0);
    telemetry.fields.set(Field<std::uint16_t>{29 + 16}, 100);
    read = frame();
    EXPECT_EQ(read.game_session_status, GameSessionStatus::MenuOrInactive);
}

// Real cars: two of F1 24, whose engines are said to turn at 13,999, then those of F1 25 (13,099)
TEST_F(F1Frame, says_when_to_shift_as_the_games_own_lights_do) {
    struct Car {
        std::uint16_t rpm;
        std::uint8_t lit;
        float shift_rpm;
    };
    // With no light on there is no answer, and 0 is expected even right after a frame that had
    // one. The last two samples are of one line: 59 percent more light for 1'444 rpm is about 24.5
    // rpm for each percent, so the 29 percent missing at 11'521 lead to some 12'231, within the 10
    // allowed.
    for (const auto& [rpm, lit, shift_rpm] : {Car{9'094, 0, 0}, Car{10'864, 45, 12'200}, Car{8'474, 0, 0},
                                              Car{10'077, 12, 12'234}, Car{11'521, 71, 12'234}}) {
        telemetry.fields.set(Field<std::uint16_t>{29 + 16}, rpm);
        telemetry.fields.set(Byte{29 + 19}, lit);
        EXPECT_NEAR(frame().shift_rpm, shift_rpm, 10);
    }
    telemetry.fields.set(Field<std::uint16_t>{29 + 16}, 12'234);
    telemetry.fields.set(Byte{29 + 19}, 100);
    EXPECT_EQ(frame().shift_rpm, frame().rpms) << "all are on";
}

TEST_F(F1Frame, knows_the_sessions_tracks_and_teams) {
    using namespace session_type;
    // All codes go through one fixture, so the type has to follow the newest session packet and
    // not the first.
    for (const auto& [code, type] : {std::pair{4, practice},
                                     {5, qualifying},
                                     {10, qualifying},
                                     {14, qualifying},
                                     {15, race},
                                     {17, race},
                                     {18, practice}}) {
        session.fields.set(f1::session::type, static_cast<std::uint8_t>(code));
        EXPECT_EQ(frame().session.session_type, type) << code;
    }
    EXPECT_EQ(track_name(40), "Austria (Reverse)");
    EXPECT_EQ(track_name(42), "Madrid");
    EXPECT_EQ(track_name(43), "Unknown");
    struct Team {
        std::uint16_t id;
        std::string_view name, car;
    };
    // An id without an entry is called by its number, as 195 and 490 are. Ids 9 and 194 share a
    // team name but not a car, so the two lookups are checked separately.
    for (const auto& [id, name, car] : {Team{9, "Sauber", "Alfa Romeo"},
                                        {168, "Invicta", "Invicta F2 2024"},
                                        {194, "Sauber", "Sauber 2024"},
                                        {195, "Team 195", "Team 195"},
                                        {255, "My Team", "My Team"},
                                        {465, "ART", "ART F2 2025"},
                                        {486, "Cadillac", "Cadillac 2026"},
                                        {490, "Team 490", "Team 490"}}) {
        EXPECT_EQ(team_name(id), name);
        EXPECT_EQ(player_car_name(id), car);
    }
}

// The program may be started in the middle of a race.
TEST_F(F1Frame, has_no_laps_of_fuel_before_it_knows_the_session) {
    status.fields.set(Number{29 + 13}, 0.5F);
    // The session packet is held back, and car_frame() has to do without it. The same 0.5 comes
    // through as soon as frame() brings the fifth packet.
    for (const Packet* packet : {&laps, &telemetry, &status, &damage})
        ASSERT_TRUE(packets.take(packet->bytes));
    EXPECT_EQ(car_frame(packets).fuel_estimated_laps, 0);
    EXPECT_EQ(frame().fuel_estimated_laps, 0.5F);
}

TEST_F(F1Frame, tells_no_more_than_the_game) {
    session.fields.set(f1::session::laps, 20);
    session.fields.set(f1::session::time_left, 7'000);
    session.fields.set(f1::session::weather, 3);  // light rain
    session.fields.set(f1::session::type, 15);
    // In a race the number of laps is passed on and the clock is not; in qualifying, further down,
    // it is the other way round, and 7'000 s become 7'000'000 ms.
    SessionContext race = frame().session;
    EXPECT_EQ(race.total_race_laps, 20);
    EXPECT_FALSE(race.time_remaining_ms);  // it says nothing about the end
    EXPECT_EQ(race.rain(), Rain::falls);
    EXPECT_EQ(race.road(), Road::unknown);
    // On lap 3 of 20 there are 18 laps to drive, this one included. The fuel ends half a lap
    // before the flag, so it lasts for 18 - 0.5 = 17.5.
    status.fields.set(Number{29 + 13}, -0.5F);  // laps at the flag
    laps.fields.set(Byte{29 + 33}, 3);
    EXPECT_EQ(frame().fuel_estimated_laps, 17.5F);
    session.fields.set(f1::session::type, 5);
    const SessionContext qualifying = frame().session;
    EXPECT_FALSE(qualifying.total_race_laps);
    EXPECT_EQ(qualifying.time_remaining_ms, 7'000'000);
}

TEST_F(F1Frame, looks_ahead_to_the_rain_of_its_own_session) {
    session.fields.set(f1::session::type, 15);
    session.fields.set(f1::session::laps, 44);
    EXPECT_FALSE(frame().session.rain_in_10min);
    struct Forecast {
        std::uint8_t type, minutes, weather;
    };
    // Entries follow each other every 8 bytes from here. The last two are of another session type
    // and promise dry weather for the same 10 and 30 minutes; if the type were not compared, they
    // could hide the rain of the race.
    std::size_t at = 156;
    for (const auto& [type, minutes, weather] :
         {Forecast{15, 0, 0}, {15, 5, 1}, {15, 10, 3}, {15, 30, 4}, {5, 10, 0}, {5, 30, 0}}) {
        session.fields.set(Byte{at}, type);
        session.fields.set(Byte{at + 1}, minutes);
        session.fields.set(Byte{at + 2}, weather);
        at += 8;
    }
    session.fields.set(f1::session::forecasts, 6);
    EXPECT_EQ(frame().session.rain_in_10min, 2);
    EXPECT_EQ(frame().session.rain_in_30min, 4);
    // The entry for 30 minutes is the fourth. It is still in the packet but beyond the count, and
    // the count decides.
    session.fields.set(f1::session::forecasts, 3);
    EXPECT_FALSE(frame().session.rain_in_30min) << "the race is over by then";
}

// What the rules ask for, and the game leaves out
TEST_F(F1Frame, owes_another_compound_in_a_dry_race_of_some_length) {
    struct Case {
        std::string_view what;
        int laps, seconds, compound, stops;
        std::int32_t owed;
    };
    constexpr int medium = 17, intermediate = 7;
    // The later cases differ from the first by a stop, by few laps, by a shorter session as well,
    // or by tyres for the wet. No history of stints has arrived in this test, so one stop is
    // enough to settle the debt; the next test has a history.
    for (const Case& now :
         {Case{"a full race", 44, 7'200, medium, 0, 1}, Case{"after the stop", 44, 7'200, medium, 1, 0},
          Case{"5 laps", 5, 7'200, medium, 0, 0}, Case{"a sprint", 15, 3'600, medium, 0, 0},
          Case{"in the wet", 22, 7'200, intermediate, 0, 0}}) {
        session.fields.set(f1::session::type, 15);
        session.fields.set(f1::session::laps, static_cast<std::uint8_t>(now.laps));
        session.fields.set(f1::session::duration, static_cast<std::uint16_t>(now.seconds));
        status.fields.set(Byte{29 + 26}, static_cast<std::uint8_t>(now.compound));
        laps.fields.set(Byte{29 + 35}, static_cast<std::uint8_t>(now.stops));
        EXPECT_EQ(frame().session.missing_mandatory_pits_count(), now.owed) << now.what;
    }
    // Outside a race the number is not told at all, which is something else than an owed 0.
    session.fields.set(f1::session::type, 5);
    EXPECT_FALSE(frame().session.missing_mandatory_pits);
}

TEST_F(F1Frame, a_stop_without_another_compound_is_still_owed) {
    session.fields.set(f1::session::type, 15);
    session.fields.set(f1::session::laps, 44);
    status.fields.set(Byte{29 + 26}, 17);
    laps.fields.set(Byte{29 + 35}, 1);
    Packet history{11, 1460};
    const auto owed_after = [&](std::vector<std::uint8_t> compounds) {
        // A stint takes three bytes from 1436 on, with the compound as the last: that of stint 2
        // is at 1436 + 6 + 2 = 1444. The history outlives the call, so a shorter list would leave
        // later stints of the list before it in place.
        for (std::size_t stint = 0; stint < compounds.size(); ++stint)
            history.fields.set(Byte{1436 + 3 * stint + 2}, compounds[stint]);
        EXPECT_TRUE(packets.take(history.bytes));
        return frame().session.missing_mandatory_pits_count();
    };
    // The lap packet says one stop all along, and only the compounds make the difference: 17 twice
    // is no change, 18 is one, and a stint on 7 lifts the duty.
    EXPECT_EQ(owed_after({17, 17}), 1) << "a new nose, and mediums again";
    EXPECT_EQ(owed_after({17, 17, 18}), 0);
    EXPECT_EQ(owed_after({7, 17, 0}), 0) << "it has rained";
}

TEST_F(F1Frame, places_who_comes_out_of_the_garage_on_the_track) {
    session.fields.set(f1::session::track_length, 5'000);
    laps.fields.set(Byte{29 + 33}, 2);
    // The length of the track is added until the distance is no longer negative, and player_lap
    // goes down by one each time: -4'900 + 5'000 = 100 on lap 1, and -5'100 + 2 * 5'000 = 4'900 on
    // lap 0. lap_number stays the 2 that the game sent.
    for (const auto& [sent, lap, place] : {std::tuple{-4'900.0F, 1, 100.0F},
                                           {-5'100.0F, 0, 4'900.0F},  // the garage lies before the line
                                           {0.0F, 2, 0.0F},
                                           {4'999.0F, 2, 4'999.0F}}) {
        laps.fields.set(Number{29 + 20}, sent);
        const TelemetryData read = frame();
        EXPECT_EQ(read.distance, place);
        EXPECT_EQ(read.lap_number, 2);
        EXPECT_EQ(read.opponents.player_lap, lap);
    }
}

TEST_F(F1Frame, lists_who_takes_part) {
    const auto set = [&](std::size_t index, int position, int result, int lap, float distance) {
        laps.fields.set(Byte{car(index, 57, 32)}, static_cast<std::uint8_t>(position));
        laps.fields.set(Byte{car(index, 57, 45)}, static_cast<std::uint8_t>(result));
        laps.fields.set(Byte{car(index, 57, 33)}, static_cast<std::uint8_t>(lap));
        laps.fields.set(Number{car(index, 57, 20)}, distance);
        telemetry.fields.set(Field<std::uint16_t>{car(index, 60, 0)}, 180);
    };
    session.fields.set(Field<std::uint16_t>{33}, 5000);
    set(0, 2, 2, 3, 1000);
    set(1, 1, 3, 4, 2500);
    set(2, 3, 2, 3, 1100);
    set(3, 4, 4, 1, 0);  // gave up
    // This is car 2's own gap to the car before it in the race, in ms. The player is second and
    // car 2 third, so it comes back as the player's gap_to_behind.
    laps.fields.set(Field<std::uint16_t>{car(2, 57, 14)}, 1'500);
    const SessionOpponents read = frame().opponents;
    // Result 3 still takes part and 4 no longer does, and the player's own car is kept out of the
    // list: two of the four are left.
    ASSERT_EQ(read.opponents.size(), 2U);
    EXPECT_EQ(read.opponents[0].name, "") << "names come later";
    EXPECT_FALSE(read.opponents[0].gap_to_player_seconds);
    // The leader has driven 3 * 5'000 + 2'500 = 17'500 m and car 2 has driven 2 * 5'000 + 1'100 =
    // 11'100 m. The 6'400 m between them hold one whole lap.
    EXPECT_EQ(read.opponents[1].laps_behind_leader, 1);
    // Car 2 is behind in the race but 100 m further round the track, and 180 km/h is 50 m/s, hence
    // 2 s. This gap goes by the place on the track, gap_to_behind by the order of the race.
    EXPECT_EQ(read.opponents[1].gap_to_player_seconds, 2);
    EXPECT_EQ(read.gap_to_behind, 1.5F);
    EXPECT_FALSE(read.gap_to_leader || read.gap_to_ahead);
}

// Online, who hides his name is called "Player".
TEST_F(F1Frame, tells_drivers_of_one_name_apart_for_the_whole_session) {
    // Without this result the cars would not be listed, and their names would not show.
    for (const std::size_t index : {0U, 1U, 2U, 3U}) laps.fields.set(Byte{car(index, 57, 45)}, 2);
    const auto names = [&](std::initializer_list<const char*> told) {
        Packet participants(4, 1350);
        for (std::size_t index = 0; const char* name : told)
            participants.fields.set(Utf8Text{30 + index++ * 60 + 7, 48}, name);
        EXPECT_TRUE(packets.take(participants.bytes));
        const SessionOpponents read = frame().opponents;
        std::string all = read.player_name;
        for (const OpponentData& other : read.opponents) all += ", " + other.name;
        return all;
    };
    // The number is the index of the car plus one, so it doesn't depend on who else is there. The
    // second call needs the Packets of the first: its empty names must neither wipe out the known
    // ones nor turn "Player 1" back into "Player".
    EXPECT_EQ(names({"Player", "Powerware", "Player", "Player"}), "Player 1, Powerware, Player 3, Player 4");
    EXPECT_EQ(names({"Player", "Powerware", "", ""}), "Player 1, Powerware, Player 3, Player 4")
        << "they left";
}

TEST_F(F1Frame, takes_best_laps_from_the_histories) {
    laps.fields.set(Byte{car(2, 57, 45)}, 2);
    const auto history_of = [&](std::uint8_t index, std::uint8_t best, std::uint32_t time) {
        Packet history(11, 1460);
        history.fields.set(Byte{29}, index);
        history.fields.set(Byte{32}, best);
        // Lap 100 is at 36 + 14 * 99 = 1'422, and one more would be at 1'436, where the stints
        // begin. For 101 no time is written; take() still has to accept the packet.
        if (best > 0 && best <= 100) history.fields.set(Field<std::uint32_t>{36 + 14 * (best - 1U)}, time);
        EXPECT_TRUE(packets.take(history.bytes));
    };
    history_of(0, 0, 0);
    history_of(2, 100, 83'561);
    history_of(3, 101, 1);  // there is no such lap
    // Car 2 alone has the result that puts it on the list, so it is found at place 0. The list is
    // not addressed by the index of the car.
    const SessionOpponents read = frame().opponents;
    EXPECT_FALSE(read.player_best_lap_time_ms);
    EXPECT_EQ(read.opponents.at(0).best_lap_time_ms, 83'561);
}

TEST_F(F1Frame, knows_the_phase_of_a_race_by_its_leader) {
    session.fields.set(Byte{35}, 15);
    laps.fields.set(Byte{car(7, 57, 32)}, 1);
    laps.fields.set(Byte{car(7, 57, 33)}, 1);
    const auto phase = [&](std::uint8_t safety_car, std::uint32_t lap_time, std::uint8_t result) {
        session.fields.set(Byte{153}, safety_car);
        laps.fields.set(Field<std::uint32_t>{car(7, 57, 4)}, lap_time);
        laps.fields.set(Byte{car(7, 57, 45)}, result);
        return frame().session.session_phase;
    };
    // The first and the third call send the same bytes and expect different phases: a leader whose
    // lap time stands at 0 is before the formation lap until one has been seen, and after it he
    // waits for the start. The order of these lines is part of the test.
    EXPECT_EQ(phase(0, 0, 2), session_phase::pre_formation);
    EXPECT_EQ(phase(3, 0, 2), session_phase::formation_lap);
    EXPECT_EQ(phase(0, 0, 2), session_phase::pre_session);
    EXPECT_EQ(phase(0, 100, 2), session_phase::running);
    EXPECT_EQ(phase(0, 0, 3), session_phase::over);
    // The same zeros that mean waiting in a race mean running here, for the phases before the
    // start belong to races.
    session.fields.set(Byte{35}, 5);
    EXPECT_EQ(phase(0, 0, 2), session_phase::running) << "qualifying";
}

TEST_F(F1Frame, is_of_the_car_in_the_picture_while_somebody_watches) {
    // 255 is no car's index. Bytes 44 and 45 of the session then say that somebody watches, and
    // which car, so speed and position have to come from car 2.
    for (Packet* packet : {&laps, &telemetry, &status, &session, &damage}) packet->fields.set(Byte{27}, 255);
    session.fields.set(Byte{44}, 1);
    session.fields.set(Byte{45}, 2);
    laps.fields.set(Byte{car(2, 57, 32)}, 7);
    telemetry.fields.set(Field<std::uint16_t>{car(2, 60, 0)}, 84);
    const TelemetryData read = frame();
    EXPECT_EQ(std::tuple(read.speed, read.opponents.player_position, read.opponents.focused_car_id),
              std::tuple(84, 7, 2));
}

TEST(F1Packets, are_checked_by_format) {
    Packets packets;
    const auto take = [&](std::size_t size, std::uint16_t format = 2024, std::uint8_t id = 0) {
        // The header can only be written into 29 bytes, so a shorter packet is made in full and
        // cut down afterwards.
        Packet packet(id, std::max<std::size_t>(size, 29));
        packet.fields.set(Field<std::uint16_t>{0}, format);
        packet.bytes.resize(size);
        const auto taken = packets.take(packet.bytes);
        return taken ? "" : taken.error().text;
    };
    EXPECT_EQ(take(28), "Packet too small");
    // Id 3 is held to no size beyond its header, unlike the motion and participants packets below.
    EXPECT_EQ(take(29, 2024, 3), "");
    EXPECT_EQ(take(29, 2023), "Unsupported packet format 2023: this build reads 2024, 2025 and 2026.");
    // In 2024 the size is a minimum, so 1'400 bytes pass; in 2026 the same packet must have
    // exactly 1'325. Likewise 1'284 bytes of participants will do for 2025 but not for 2024, so
    // the size can't be judged before the format is known.
    EXPECT_EQ(take(1348), "Motion packet too small");
    EXPECT_EQ(take(1400), "");
    EXPECT_EQ(take(1284, 2025, 4), "");
    EXPECT_EQ(take(1284, 2024, 4), "Participants packet too small");
    EXPECT_EQ(take(1326, 2026), "F1 26 motion packet is 1326 bytes, expected exactly 1325");
    EXPECT_EQ(take(1325, 2026), "");
}

// Puts a simulator of the wanted format in the place of the game. That happens in the body of the
// constructor, because the port comes from the options of the base, which exist only then;
// connect() must come later.
struct F1Game : LockStep {
    explicit F1Game(Format format, const simulator::Plan& plan = {.cars = 12, .laps = 2})
        : LockStep("f1", plan) {
        game = std::make_unique<simulator::F1>(options.f1_udp_port, format);
    }
};

TEST(F1Reader, makes_the_same_of_every_format) {
    std::array<std::string, 3> frames;
    // The index is cast to Format, so its values have to follow the years: the last one is
    // expected to name a car of 2026.
    for (std::size_t format = 0; format < 3; ++format) {
        F1Game game(static_cast<Format>(format));
        ASSERT_TRUE(game.connect());
        game.time = 100;
        TelemetryData frame = game.after(5);  // until it has named everybody
        EXPECT_EQ(frame.car, format < 2 ? "Aston Martin" : "Aston Martin 2026");
        // Names of cars and teams may differ from format to format. Once they are cleared, the
        // rest must agree to the last character of the JSON.
        frame.car.clear();
        for (OpponentData& car : frame.opponents.opponents) car.team_name = car.car_model = "";
        frames[format] = to_json(frame);
    }
    EXPECT_NE(frames[0].find("\"name\":\"Chloé Castelli\""), std::string::npos) << frames[0];
    EXPECT_EQ(frames[0], frames[1]);
    EXPECT_EQ(frames[0], frames[2]);
}

TEST(F1Reader, has_room_for_24_cars_in_the_newest_format) {
    F1Game game(Format::f1_26, {.kind = simulator::Kind::practice, .cars = 24, .laps = 2});
    // moment_at changes what the simulator sends. 23 is the last index of 24 cars, so a table that
    // is too short anywhere on the way would show here.
    game.moment_at = [&](double time) {
        simulator::Moment moment = game.drive.at(time);
        moment.player = 23;
        return moment;
    };
    ASSERT_TRUE(game.connect());
    const TelemetryData frame = game.after(5);
    EXPECT_EQ(frame.opponents.player_car_number, std::to_string(simulator::driver_of(23).number));
    EXPECT_EQ(frame.opponents.opponents.size(), 23U);

    game.moment_at = [&](double time) {
        simulator::Moment moment = game.drive.at(time);
        // With no word of anybody watching, 255 is an error and not a reason to look for another
        // car.
        moment.player = 255;  // nobody's
        return moment;
    };
    EXPECT_EQ(game.step().error().text(), "Data parse error: Invalid player car index");
}

TEST(F1Reader, who_only_watches_drives_no_laps_of_his_own) {
    for (const bool spectator_mode : {false, true}) {
        F1Game game(Format::f1_25);
        game.options.spectator_mode = spectator_mode;
        game.moment_at = [&](double time) {
            simulator::Moment moment = game.drive.at(time);
            moment.is_watched = true;
            return moment;
        };
        ASSERT_TRUE(game.connect());
        // The car is read in both runs. Only the status says whether its driving counts, and only
        // spectator_mode changes that.
        game.time = 100;
        const TelemetryData frame = game.after(1);
        EXPECT_GT(frame.speed, 5);
        EXPECT_EQ(frame.game_session_status,
                  spectator_mode ? GameSessionStatus::Active : GameSessionStatus::MenuOrInactive);
    }
}

TEST(F1Reader, a_silent_game_is_paused_unless_it_has_said_that_the_session_is_over) {
    F1Game game(Format::f1_25);
    ASSERT_TRUE(game.connect());
    ASSERT_TRUE(game.step());
    game.screen = simulator::Screen::pause;
    EXPECT_TRUE(game.step(1));
    // Three minutes of silence after the pause screen are still a pause, whereas three seconds
    // after the menu, below, are a lost connection. The kind of error and is_paused() have to
    // agree in both cases.
    EXPECT_EQ(game.step(180).error().kind, Kind::NoNewData);
    EXPECT_TRUE(game.active->reader->is_paused());
    game.screen = simulator::Screen::driving;
    EXPECT_TRUE(game.step());
    game.screen = simulator::Screen::menu;
    EXPECT_TRUE(game.step());
    EXPECT_EQ(game.step(3).error().kind, Kind::ConnectionStale);
    EXPECT_FALSE(game.active->reader->is_paused());
}

TEST(F1Reader, the_last_lap_of_a_race_has_its_time_and_the_driver_his_place) {
    F1Game game(Format::f1_25, {.cars = 6, .laps = 2});
    ASSERT_TRUE(game.connect());
    // Car 4 is the player's in this plan, so its true figures can be held against the frame. The
    // clock is set 3 s before its finish: 2 s later the car is still on lap 2, and another 3.5 s
    // put it 2.5 s past the flag.
    const simulator::CarState own = game.drive.at(game.drive.end()).cars[4];
    game.time = own.finish_time - 3;
    TelemetryData frame = game.after(2);
    EXPECT_EQ(frame.lap_number, 2);
    EXPECT_EQ(frame.signs.has_finished, false);
    frame = game.after(3.5);  // and by now the game has fallen silent
    // The race has two laps, yet the number goes on to 3: the last lap is completed like the one
    // before it, and its time becomes the last lap time.
    EXPECT_EQ(frame.lap_number, 3);
    EXPECT_NEAR(frame.last_lap_time_ms, *own.last_lap * 1000, 1);
    EXPECT_EQ(frame.signs.has_finished, true);
    EXPECT_EQ(frame.finish_status, 1);
    EXPECT_EQ(frame.opponents.player_position, own.position);
    EXPECT_NEAR(frame.opponents.player_best_lap_time_ms.value_or(0), *own.best_lap * 1000, 1);
    EXPECT_FALSE(game.active->reader->is_paused());
}

TEST(F1Reader, who_watches_sees_the_result_for_a_minute) {
    for (const bool watches : {false, true}) {
        F1Game game(Format::f1_25, {.cars = 6, .laps = 2});
        game.options.spectator_mode = watches;
        ASSERT_TRUE(game.connect());
        // From 1 s before the finish, after(3) leads to 2 s past it. The step of 50 ends at 52 s,
        // inside the minute, and the step of 20 at 72 s, where nobody gets a frame any more.
        game.time = game.drive.at(game.drive.end()).cars[4].finish_time - 1;
        game.after(3);
        EXPECT_EQ(game.step(50).has_value(), watches);
        EXPECT_FALSE(game.step(20));
    }
}

TEST(F1Reader, a_flashback_over_the_line_takes_a_lap_back_and_a_restart_is_another_session) {
    F1Game game(Format::f1_25, {.cars = 2, .laps = 4});
    ASSERT_TRUE(game.connect());
    const double second_lap = game.drive.at(0).started_at + 145;
    game.time = second_lap;
    const TelemetryData before = game.after(1);
    EXPECT_EQ(before.lap_number, 2);
    // 15 s back puts the car before the line again. The session stays and times_gone_back rises by
    // one. The restart below is told apart by the opposite: another session and an unchanged
    // count, although the clock falls back much further.
    game.time = second_lap - 15;
    const TelemetryData behind = game.after(1);
    EXPECT_EQ(behind.lap_number, 1);
    EXPECT_EQ(behind.signs.session, before.signs.session);
    EXPECT_EQ(behind.signs.times_gone_back, before.signs.times_gone_back + 1);
    game.time = 0;
    game.game->begin_session();
    const TelemetryData anew = game.after(1);
    EXPECT_NE(anew.signs.session, before.signs.session);
    EXPECT_EQ(anew.signs.times_gone_back, behind.signs.times_gone_back);
}

TEST(F1Reader, keeps_up_with_a_game_at_its_highest_rate) {
    F1Game game(Format::f1_25, {.cars = 20, .laps = 5});
    ASSERT_TRUE(game.connect());
    for (int tick = 0; tick < 3000; ++tick) {
        // The game moves twice by a sixtieth of a second for each frame that is read. A reader
        // that took one moment at a time would fall a sixtieth further behind on every pass and
        // soon leave the tolerance of two.
        game.go_on(1.0 / 60);
        const auto frame = game.step(1.0 / 60);
        ASSERT_NEAR(frame->timestamp, game.time, 2.0 / 60) << tick;
    }
}

TEST(F1Reader, waits_a_second_for_the_game) {
    // The capture has to be there before the reader is made, or the line would be lost. No
    // simulator is running, so the attempt must come to its end by itself.
    const LogCapture log;
    const ManualClock clock;
    EXPECT_EQ(create_telemetry_reader(names::GameKind::F1, {}, clock).error().kind, Kind::GameNotRunning);
    EXPECT_TRUE(log.has("[F1] Validation FAILED: no telemetry packets received."));
}

}
