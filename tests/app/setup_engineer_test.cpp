/*
 * Runs the setup engineer against a simulated game and looks at the files it writes, the sentences
 * the driver hears, the log and the database. A typical test changes the telemetry frame, joins a
 * session, loads the setup, drives laps and comes in again. The order matters, because a change of
 * the frame has no effect until time has run, and because advice depends on whether the driver is
 * in the pits and on the newest file. Counts of sentences and log lines add up over a whole test,
 * across sessions and restarts of the game.
 */
#include "ai_coach/answers/setup_facts.h"
#include "ai_coach/questions/electronics_request.h"
#include "database/setups/history.h"
#include "driving/laps/lap_result.h"
#include "platform/read_file.h"
#include "setups/driven_workshop.h"
#include "setups/exporter/car_records.h"
#include "setups/formats/acc_file.h"
#include "setups/formats/template.h"
#include "setups/value_display.h"

#include <gmock/gmock.h>

#include <fstream>

namespace {

using namespace setups;
using namespace std::chrono_literals;
using enum SetupParameter;
using telemetry::GameSessionStatus;
using telemetry::TelemetryData;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
namespace session_type = telemetry::session_type;

class SetupEngineer : public testing::Test, public DrivenWorkshop {
protected:
    SetupEngineer() { start_game(); }
    void TearDown() override {
        if (HasFailure()) std::cout << log.text();
    }

    // Twelve seconds are enough for the file to be written and named. Tests that look at an
    // earlier moment, or change the frame first, call enter themselves.
    void join(std::uint8_t type = session_type::practice, float seconds_left = 3600) {
        enter(type, seconds_left);
        run(12s);
    }
    // Each lap takes 100 s of simulated time whatever is given as its result; seconds is only the
    // lap time that gets recorded. So laps(8) also lets 800 s pass.
    void laps(int count, double seconds = 100) {
        leave_pits();
        for (; count > 0; --count) {
            run(100s);
            finish_lap({seconds});
        }
    }

    // A folder that does not exist gives an empty set, as the error code keeps the iterator from
    // throwing.
    std::set<std::string> files() const {
        std::set<std::string> names;
        std::error_code none;
        for (const auto& entry : std::filesystem::directory_iterator(setups_folder(), none))
            names.insert(entry.path().filename().string());
        return names;
    }
    std::string bytes_of(const std::string& name) const {
        return platform::read_file(setups_folder() / name).value_or("(missing)");
    }
    AccSetup file(const std::string& name) const { return acc_setup_from_json(bytes_of(name)).value(); }
    std::ptrdiff_t times_heard(std::string_view words) const {
        return std::ranges::count_if(heard,
                                     [&](const std::string& line) { return line.find(words) != line.npos; });
    }
    // The row needs a session to belong to, so one is begun if none is live. The next join then
    // finds the advice waiting.
    std::int64_t row_of_an_earlier_session(const SetupAction& action, std::string type = "understeer") {
        if (!live) begin_session();
        return file_row(action, std::move(type));
    }
    bool is_applied(std::int64_t row) { return row_says(row, "applied_at IS NOT NULL") == "1"; }

    // The name is made of session, weather and air temperature: at 25 °C the same session's file
    // ends in 25C.
    const std::string practice_file = "Corvex Practice Dry 22C.json";
    LogCapture log;
};

TEST_F(SetupEngineer, writes_one_file_on_joining_and_none_for_a_pause) {
    std::filesystem::create_directories(setups_folder());
    std::ofstream(setups_folder() / "mine.json") << "{}";
    enter(session_type::practice);
    run(10s);
    EXPECT_THAT(files(), ElementsAre(practice_file, "mine.json"));
    // A pause, a replay with another phase and a later phase of the same session: none may pass
    // for a new session, which would write the file and call him again.
    for (const auto& [status, phase] : {std::pair{GameSessionStatus::Paused, 4},
                                        {GameSessionStatus::Replay, 1},
                                        {GameSessionStatus::Active, 5}}) {
        frame.game_session_status = status;
        frame.session.session_phase = phase;
        run(20s);
    }
    EXPECT_EQ(log.count("Session change detected"), 1);
    EXPECT_EQ(times_heard("Load the Corvex setup"), 1);
    EXPECT_EQ(bytes_of("mine.json"), "{}");
}

TEST_F(SetupEngineer, who_starts_the_game_again_gets_his_setup_again) {
    join();
    EXPECT_EQ(in_garage.file.get()->stem(), "Corvex Practice Dry 22C");
    EXPECT_TRUE(has_file_to_load(in_garage, exporter));
    load_setup();
    laps(1);
    come_in();
    EXPECT_FALSE(has_file_to_load(in_garage, exporter)) << "he drives on it";
    is_running = false;
    // Long enough without the game for the engineer to forget which file is in the garage.
    run(10s);
    EXPECT_TRUE(in_garage.file.get()->empty());
    start_game();
    // Gives the second evening's file another name, so the check below also shows that the old one
    // was taken away.
    frame.session.ambient_temp = 25;
    join();
    EXPECT_THAT(files(), ElementsAre("Corvex Practice Dry 25C.json"));
    EXPECT_EQ(times_heard("Load the Corvex setup"), 2);
}

TEST_F(SetupEngineer, who_restarts_is_only_sent_to_load_what_he_does_not_drive_on) {
    const auto restart = [&] {
        // The time left drops to 2000 s before join asks for 3600 s again, so that the clock jumps
        // up as at a restart.
        frame.session.time_remaining_ms = 2'000'000;
        run(1s);
        join();
    };
    join();
    restart();
    EXPECT_EQ(times_heard("Load the Corvex setup"), 2) << "he has not driven on it yet";
    load_setup();
    for (int times = 0; times < 2; ++times) {
        laps(1);
        restart();
    }
    // No lap since the last restart, yet he still has the file he drove on, so the count stays at
    // two.
    restart();
    EXPECT_EQ(times_heard("Load the Corvex setup"), 2);
    EXPECT_FALSE(has_file_to_load(in_garage, exporter));
    // One call for the wet file and one for the dry one: 2 + 2 = 4.
    for (const float rain : {3.0F, 0.0F}) {
        frame.session.rain_intensity = rain;
        run(90s);
    }
    EXPECT_EQ(times_heard("Load the Corvex setup"), 4) << "after a shower he needs it once more";
    frame.session.ambient_temp = 27;
    restart();
    EXPECT_EQ(times_heard("Load the Corvex setup"), 5);
}

TEST_F(SetupEngineer, who_drives_out_at_once_hears_of_his_file_on_the_out_lap) {
    enter(session_type::practice);
    // Too short for the sentence to come while he is still in the box.
    run(3s);
    leave_pits();
    run(20s);
    EXPECT_EQ(times_heard("Load the Corvex setup"), 1);
    come_in();
    EXPECT_EQ(times_heard("Load the Corvex setup"), 1) << "once is enough";
}

// The garage is open until the formation lap, and he may still have what he loaded for qualifying.
TEST_F(SetupEngineer, names_the_file_of_a_race_while_it_can_still_be_loaded) {
    enter(session_type::race);
    frame.is_in_pit = frame.is_in_pit_lane = false;
    // The hook runs before each tick and keeps the lap time at 0, which stands for a race that has
    // not started.
    before_tick = [this] { frame.current_lap_time_ms = 0; };
    run(20s);
    before_tick = [] {};
    EXPECT_EQ(times_heard("Load the Corvex race setup before the start"), 1);
    leave_pits();
    run(60s);
    come_in();
    // The shorter text matches both wordings, with and without "race", so one hit means that
    // nothing was added at the stop.
    EXPECT_EQ(times_heard("Load the Corvex"), 1) << "at a stop he can load none";
}

TEST_F(SetupEngineer, follows_the_rain_but_not_in_a_race) {
    join();
    frame.session.rain_intensity = 3;
    run(12s);
    EXPECT_THAT(files(), ElementsAre("Corvex Practice Wet 22C.json"));
    join(session_type::race);
    // Counted after joining, since joining the race writes files of its own; from here on neither
    // drier weather nor warmer air may add one.
    const auto written = log.count("Auto-exported setup to");
    frame.session.rain_intensity = 0;
    frame.session.ambient_temp = 25;
    run(12s);
    EXPECT_EQ(log.count("Auto-exported setup to"), written);
    EXPECT_TRUE(log.has("CVX-2504"));
}

TEST_F(SetupEngineer, after_a_shower_the_dry_setup_has_to_be_loaded_again) {
    join();
    for (const float rain : {3.0F, 0.0F}) {
        frame.session.rain_intensity = rain;
        run(90s);
    }
    // Dry, wet and dry again. The last file has the name of the first, but the game has been sent
    // to the wet one since, so the name alone does not spare him the call.
    EXPECT_EQ(times_heard("Load the Corvex setup"), 3);
    EXPECT_EQ(in_garage.file.get()->filename(), practice_file);
    run(90s);
    EXPECT_EQ(times_heard("Load the Corvex setup"), 3);
}

TEST_F(SetupEngineer, a_race_gets_both_weathers_its_fuel_and_fresh_tyres) {
    config->setup_engineer.pit_strategy_enabled = false;
    driving::FuelTracker fuel;
    fuel.set_historical_consumption(2, driving::FuelTracker::History::this_track);
    coaching_state.fuel.set(fuel);
    coaching_state.driving.set(driving::DrivingSnapshot{.pace = 100});
    join(session_type::qualifying);
    frame.tyre_set = 2;
    leave_pits();
    run(3s);
    join(session_type::race, 1800);
    // Both weathers are written, but the one to load is that of the present weather.
    EXPECT_EQ(in_garage.file.get()->stem(), "Corvex Race Dry 22C");
    // 1800 s at a pace of 100 s are 18 laps, or 36 l at 2 l a lap; the expected 43 l keep some 7 l
    // on top.
    for (const char* name : {"Corvex Race Dry 22C.json", "Corvex Race Wet 22C.json"})
        EXPECT_NEAR(file(name).basic_setup.strategy.fuel, 43, 1) << name;
    EXPECT_EQ(file("Corvex Race Dry 22C.json").basic_setup.strategy.tyre_set, 2);
}

TEST_F(SetupEngineer, on_the_grid_it_is_too_late_to_load_a_setup) {
    enter(session_type::race);
    frame.is_in_pit = frame.is_in_pit_lane = false;
    run(12s);
    EXPECT_THAT(files(), testing::Contains("Corvex Race Dry 22C.json"));
    EXPECT_EQ(times_heard("Load the Corvex setup"), 0);
}

TEST_F(SetupEngineer, who_starts_the_program_at_a_stop_of_the_race_can_load_none) {
    enter(session_type::race);
    frame.lap_number = 5;
    run(12s);
    EXPECT_EQ(times_heard("Load the Corvex setup"), 0);
}

TEST_F(SetupEngineer, a_race_that_is_nearly_over_keeps_the_usual_fuel) {
    // 200 s are two laps at the usual pace, and the fuel is not worked out from so short a rest.
    join(session_type::race, 200);
    EXPECT_EQ(file("Corvex Race Dry 22C.json").basic_setup.strategy.fuel, 68);
}

TEST_F(SetupEngineer, switched_off_it_learns_and_touches_no_file) {
    config->setup_engineer.auto_apply_enabled = false;
    frame.cold_tyre_pressure = simulator::all_wheels(25);
    frame.tyre_pressure = simulator::all_wheels(27.7F);
    join();
    laps(8);
    frame.session.rain_intensity = 3;
    run(12s);
    join(session_type::race);
    EXPECT_THAT(files(), IsEmpty());
    // Without its first letter the word matches with and without a capital, so no sentence about a
    // setup gets by.
    EXPECT_EQ(times_heard("etup"), 0);
    // The findings are still filed: the switch is for files and speech, not for learning.
    EXPECT_GT(db.row<std::int64_t>("SELECT COUNT(*) FROM setup_issues").value(), 0);
    EXPECT_TRUE(log.has("persisted learned pressure reference"));
}

TEST_F(SetupEngineer, switched_on_within_a_session_it_writes_the_file_at_once) {
    config->setup_engineer.auto_apply_enabled = false;
    join();
    leave_pits();
    run(60s);
    // Replaced by a copy instead of being changed in place, so whoever still holds the old pointer
    // keeps consistent settings.
    config = std::make_shared<settings::Config>(*config);
    config->setup_engineer.auto_apply_enabled = true;
    run(10s);
    // The file does not wait for the pits; the sentence about it does, as he can load nothing out
    // here.
    EXPECT_THAT(files(), ElementsAre(practice_file));
    EXPECT_EQ(times_heard("Load the Corvex setup"), 0) << "he is on the track";
    frame.is_in_pit = frame.is_in_pit_lane = true;
    frame.speed = 0;
    run(5s);
    EXPECT_EQ(times_heard("Load the Corvex setup"), 1);
}

TEST_F(SetupEngineer, waits_for_temperatures_and_resets_once) {
    // An air temperature of 0 counts as not told yet, and the file needs one for its name. When it
    // arrives, this must not look like a second session.
    frame.session.ambient_temp = 0;
    enter(session_type::practice);
    run(60s);
    EXPECT_THAT(files(), IsEmpty());
    frame.session.ambient_temp = 22;
    run(30s);
    EXPECT_THAT(files(), ElementsAre(practice_file));
    EXPECT_EQ(std::pair(log.count("Session change detected"), log.count("auto-exporting variant")),
              std::pair(std::size_t{1}, std::size_t{1}));
}

TEST_F(SetupEngineer, a_pause_that_looks_like_the_menus_replaces_no_file) {
    join();
    step.step().in_menus({seat.car, seat.track});
    wait();
    EXPECT_THAT(files(), ElementsAre(practice_file));
}

TEST_F(SetupEngineer, rests_while_spectating) {
    config->telemetry.spectator_mode = true;
    join();
    EXPECT_FALSE(log.has("Initializing recommender"));
}

TEST_F(SetupEngineer, a_game_without_a_folder_is_told_of_once) {
    std::filesystem::remove_all(home);
    frame.brake_temp = simulator::all_wheels(760);
    join();
    laps(8);
    EXPECT_EQ(log.count("no setups dir"), 1);
    EXPECT_EQ(times_heard("etup"), 0);
    // A missing folder stops the files alone; the analysis goes on finding issues.
    EXPECT_THAT(findings.get()->value().issues, testing::Not(IsEmpty()));
}

TEST_F(SetupEngineer, a_car_without_a_base_setup_is_named_until_one_gets_its_file) {
    frame.car = "made_up_gt3";
    join();
    EXPECT_EQ(in_garage.has_no_baseline_for.get()->value().car, "made_up_gt3");
    // This car has a base setup, so its file clears the name of the other one.
    frame.car = seat.car;
    join();
    EXPECT_FALSE(*in_garage.has_no_baseline_for.get());
}

TEST_F(SetupEngineer, who_has_driven_a_car_before_knows_that_it_gets_no_setup) {
    ASSERT_TRUE(save_setup_history(
        db,
        {.car = "known_gt3", .track = seat.track_key, .condition_key = "practice_dry_dry", .total_laps = 5}));
    // The first car has 5 laps in the history, so its driver is spared the sentence; the second
    // has none and gets it once. The garage names both cars all the same.
    for (const auto& [car, times] : {std::pair{"known_gt3", 0}, {"made_up_gt3", 1}}) {
        frame.car = car;
        join();
        EXPECT_EQ(in_garage.has_no_baseline_for.get()->value().car, car);
        EXPECT_EQ(times_heard("I have no base setup"), times) << car;
    }
}

TEST_F(SetupEngineer, nobody_guesses_where_the_ducts_of_an_unknown_car_stand) {
    frame.car = "made_up_gt3";
    // Hot at the front and cool at the rear, so that there is a brake issue to find. Its advice
    // may neither move the ducts nor mention them.
    frame.brake_temp = by_axle(760.0F, 450.0F);
    join();
    laps(4);
    const auto found = findings.get()->value();
    ASSERT_THAT(found.issues, testing::Not(IsEmpty()));
    for (const SetupIssue& issue : found.issues) {
        EXPECT_FALSE(issue.moves(BrakeDuctFront)) << issue.recommendation;
        EXPECT_THAT(issue.description, testing::Not(HasSubstr("ducts")));
    }
}

TEST_F(SetupEngineer, a_file_that_was_refused_is_told_of_once_and_comes_when_the_driver_is_back_in_the_box) {
    std::filesystem::create_directories(setups_folder().parent_path());
    // A plain file where the folder should be makes each export fail until it is removed.
    std::ofstream(setups_folder()) << "in the way";
    join();
    run(150s);
    // 12 s and 150 s make room for three tries, one at once and then one a minute. The driver
    // hears of the first alone.
    EXPECT_EQ(log.count("Failed to auto-export"), 3) << "once a minute";
    EXPECT_EQ(times_heard("couldn't save your setup"), 1);

    leave_pits();
    run(100s);
    EXPECT_EQ(log.count("Failed to auto-export"), 3) << "he could not load it";
    std::filesystem::remove(setups_folder());
    // Coming back to the box tries again without waiting for another sentence of failure.
    come_in();
    EXPECT_THAT(files(), ElementsAre(practice_file));
    run(150s);
    EXPECT_EQ(times_heard("Load the Corvex setup"), 1);
    EXPECT_EQ(times_heard("couldn't save your setup"), 1);
}

// The queue keeps two minutes between the ready line and this one.
class DialItIn : public SetupEngineer {
protected:
    DialItIn() {
        frame.tc_level = 5;
        enter(session_type::practice);
        frame.speed = 40;  // down the pit lane: a parked car would get it with the file
        run(30s);
    }
    // Initialised before the body of the constructor runs, so the advice is already filed when the
    // session is entered.
    const std::int64_t row = row_of_an_earlier_session(decrease(TcLevel), "tc_can_lower");
};

TEST_F(DialItIn, is_said_on_track) {
    EXPECT_FALSE(is_applied(row));
    leave_pits();
    run(130s);
    // From 5 to 3: the engineer's own advice goes two steps, while a driver's request goes one, as
    // the tests of Asked show.
    EXPECT_EQ(times_heard("traction control to 3"), 1) << testing::PrintToString(heard);
    EXPECT_TRUE(is_applied(row));
}

TEST_F(DialItIn, outlasts_the_session_that_begins_as_the_car_leaves_the_box) {
    frame.speed = 0;
    run(60s);
    leave_pits();
    run(130s);
    // The second one begins on leaving the box. The pending line has to come along into it and
    // still be said just once.
    EXPECT_EQ(log.count("Emitted session-changed event"), 2);
    EXPECT_EQ(times_heard("traction control to 3"), 1) << testing::PrintToString(heard);
    EXPECT_TRUE(is_applied(row));
}

TEST_F(DialItIn, is_not_said_to_a_driver_who_has_done_it) {
    frame.tc_level = 3;
    leave_pits();
    run(130s);
    EXPECT_EQ(times_heard("traction control"), 0);
    // Nothing needs saying when the car already has the value, but the row is settled all the
    // same, or it would come up again.
    EXPECT_TRUE(is_applied(row));
}

TEST_F(DialItIn, is_not_said_to_a_driver_who_does_it_while_the_line_waits) {
    frame.speed = 0;
    run(10s);  // he hears of his new file, which has to sink in
    leave_pits();
    run(60s);
    // The row is marked as applied while the line still waits in the queue. What happens to the
    // line afterwards has to keep or take back that mark.
    ASSERT_TRUE(is_applied(row));
    frame.tc_level = 3;
    run(70s);
    EXPECT_EQ(times_heard("traction control"), 0) << testing::PrintToString(heard);
    EXPECT_TRUE(is_applied(row));
}

TEST_F(DialItIn, is_pending_again_when_the_voice_fails) {
    voice_fails = true;
    leave_pits();
    run(130s);
    // The announcement is logged before the voice fails, so the log alone does not prove that he
    // heard it; the mark is taken back.
    EXPECT_TRUE(log.has("has been announced"));
    EXPECT_FALSE(is_applied(row));
}

TEST_F(DialItIn, is_pending_again_when_the_game_goes_away_first) {
    // A voice that is never idle keeps the line in the queue until the game is gone.
    voice.idle = false;
    leave_pits();
    run(6s);
    ASSERT_TRUE(is_applied(row));
    is_running = false;
    run(10s);
    EXPECT_EQ(times_heard("traction control"), 0);
    EXPECT_FALSE(is_applied(row));
}

TEST_F(SetupEngineer, corrects_pressures_after_ten_minutes_and_five_laps) {
    join();
    const auto first = file(practice_file).basic_setup.tyres.tyre_pressure;
    load_setup();
    frame.tyre_pressure = simulator::all_wheels(27.4F);
    laps(5);
    // With the five laps this makes 590 s: the laps are enough, the ten minutes are not, so the
    // file must still be the first one.
    run(90s);
    EXPECT_EQ(file(practice_file).basic_setup.tyres.tyre_pressure, first);
    laps(3);
    // The tyres are 0.4 psi above the 27 that are aimed at, and the file counts in tenths: four
    // steps down on each wheel.
    for (std::size_t wheel = 0; wheel < 4; ++wheel)
        EXPECT_EQ(file(practice_file).basic_setup.tyres.tyre_pressure[wheel], first[wheel] - 4);
    const PerWheel<float> loaded = *frame.cold_tyre_pressure.if_told(),
                          filed = filed_cold_pressures(exporter, frame).value();
    // The same correction in psi, measured from what the car was loaded with.
    EXPECT_NEAR(filed[0], loaded[0] - 0.4F, 0.01F);
    EXPECT_EQ(times_heard("Tire pressures are adjusted"), 0) << "out there he can load nothing";
    come_in();
    EXPECT_EQ(times_heard("Tire pressures are adjusted"), 1);
    EXPECT_THAT(
        db.rows<std::int64_t>("SELECT wheel FROM pressure_decisions WHERE outcome = 'corrected'").value(),
        ElementsAre(0, 1, 2, 3));
}

TEST_F(SetupEngineer, sends_nobody_to_the_garage_for_two_tenths_of_a_psi) {
    join();
    const auto pressure = [this] { return file(practice_file).basic_setup.tyres.tyre_pressure[0]; };
    const std::int32_t first = pressure();
    load_setup();
    frame.tyre_pressure = simulator::all_wheels(27.2F);
    laps(8);
    come_in();
    // 27.2 is 0.2 psi too much, two steps in the file. That is written, but it is not worth a trip
    // to the garage, so the file does not count as one to load.
    EXPECT_EQ(pressure(), first - 2) << "the file has them";
    EXPECT_EQ(times_heard("Tire pressures are adjusted"), 0);
    EXPECT_FALSE(has_file_to_load(in_garage, exporter));
    frame.brake_temp = by_axle(760.0F, 450.0F);
    laps(8);
    come_in();
    EXPECT_EQ(times_heard("front brake ducts plus 1"), 1) << "what follows does not wait for him to load it";
}

TEST_F(SetupEngineer, who_goes_on_without_those_two_tenths_is_still_seen_on_his_file) {
    const auto count_slides = [this](int count) {
        for (; count > 0; --count) {
            laps(1);
            // Slides are posted by hand after each lap, so that the snapshot of the setup he
            // drives on can count its laps.
            post_slides(exporter, seat, {});
        }
        wait();
        return db.rows<std::int64_t>("SELECT slide_laps FROM setup_snapshots ORDER BY is_proposal").value();
    };
    frame.brake_temp = by_axle(760.0F, 450.0F);
    join();
    load_setup();
    count_slides(8);
    come_in();
    load_setup();
    frame.brake_temp = simulator::all_wheels(450);
    // 8 laps on the first file and 4 on the one with the opened ducts, which he has loaded.
    EXPECT_THAT(count_slides(4), ElementsAre(8, 4));
    frame.tyre_pressure = simulator::all_wheels(27.2F);
    // 4 + 16 = 20: a third file is written for the two tenths of a psi, but his laps still count
    // for the second, which is the one in the car.
    EXPECT_THAT(count_slides(16), ElementsAre(8, 20));
    EXPECT_EQ(exporter.last_export()->number, 3);
}

struct KnownTyres {
    float gain;                   // psi, once they are hot, in air of 8 °C; a tenth more for each degree
    std::optional<float> stored;  // the cold pressure that an earlier evening is said to have shown
};
class EveningsApart : public SetupEngineer, public testing::WithParamInterface<KnownTyres> {
protected:
    // The hot pressures that the first file of the evening leads to
    telemetry::Wheels drive_evening(std::int32_t air) {
        // The next evening, in other weather. Its first file has to rest on what earlier evenings
        // have left in the store.
        clock.advance(20h);
        frame.session.ambient_temp = air;
        frame.session.track_temp = air + 5;
        join();
        load_setup();
        telemetry::Wheels hot = *frame.cold_tyre_pressure.if_told();
        // With a gain of 0.63 psi, air of 8 °C makes the tyres 0.63 psi hotter than loaded, and
        // air of 30 °C 0.63 + 2.2 = 2.83 psi.
        for (float& psi : hot) psi += GetParam().gain + 0.1F * static_cast<float>(air - 8);
        frame.tyre_pressure = hot;
        for (int lap = 0; lap < 9; ++lap) {
            // Each lap is also handed over as a written result, with the frame as it was, so that
            // the pressures can be learned from it.
            laps(1);
            driving::LapResult result;
            result.session = *live;
            result.frame = std::make_shared<TelemetryData>(frame);
            result.driven = {.lap_time = 100, .start_speed = 180};
            result.pace = 100;
            store.write.with([&](database::Database& store) { step.lap_written(result, store); });
        }
        come_in();
        // The game ends and starts again, so that the next evening begins afresh.
        is_running = false;
        run(10s);
        start_game();
        return hot;
    }
};

TEST_P(EveningsApart, begin_with_the_right_pressures) {
    // The stored reference contradicts the tyres of its set: from 24.8 cold to 27.1 hot is a gain
    // of 2.3 psi, where they gain 0.63. The evenings have to correct it in spite of its confidence
    // of 0.9.
    if (const auto psi = GetParam().stored)
        must(save_tire_pressure_reference(db,
                                          {.key = pressure_key(seat, false),
                                           .reference_temp = 8,
                                           .cold_pressure = {*psi, *psi, *psi, *psi},
                                           .hot_pressure = {27.1F, 27.1F, 27.1F, 27.1F},
                                           .target_hot_psi = 27,
                                           .confidence = 0.9F},
                                          0));
    // Two evenings to learn from, without a check.
    for (const std::int32_t air : {8, 30}) drive_evening(air);
    // 14 °C has not been driven before, so its pressures have to be derived from the evenings at 8
    // and 30.
    for (const std::int32_t air : {8, 30, 14})
        EXPECT_THAT(drive_evening(air), testing::Each(testing::FloatNear(27, 0.2F))) << air;
}
INSTANTIATE_TEST_SUITE_P(OnceLearned, EveningsApart,
                         testing::Values(KnownTyres{0.63F}, KnownTyres{2.43F}, KnownTyres{0.63F, 24.8F}));

TEST_F(SetupEngineer, names_the_brake_bias_that_the_garage_shows) {
    row_of_an_earlier_session(decrease(BrakeBias), "front_locking");
    join();
    const auto changes = get_applied_setup_changes(db, words, 1).value();
    EXPECT_EQ(changes.at(0).applied_after, 56);
    EXPECT_EQ(ai_coach::changes_made(changes, seat, "dry", {seat.car}, words).at(0).text,
              "brake bias to 56.0");
}

// Its files have whole psi, and it tells neither these nor which file is loaded.
class InAssettoCorsa : public SetupEngineer {
protected:
    // The base has already started its usual game, so seat and frame are changed and the game is
    // started once more.
    InAssettoCorsa() {
        seat = seat_of(names::GameKind::AC, "ks_porsche_911_gt3_r_2016", "spa");
        frame.car = seat.car;
        frame.track = seat.track;
        start_game();
    }
    telemetry::Wheels cold_in_file() const {
        const SectionedSetup file = read_sectioned_template(*in_garage.file.get()).value();
        telemetry::Wheels cold{};
        for (std::size_t wheel = 0; wheel < 4; ++wheel)
            cold[wheel] =
                static_cast<float>(file.whole(ac_wheel_section("PRESSURE", wheel), "VALUE").value());
        return cold;
    }
    // Two runs. The hot pressures of the second one
    telemetry::Wheels drive_evening(std::int32_t air, const std::optional<telemetry::Wheels>& own_cold = {}) {
        // Each tyre gains differently, so whole psi cannot suit them all. For 27 hot the first
        // needs 19.7, so 20 gives 27.3; the second needs 18.5 and is half a psi off either way,
        // hence the tolerance of 0.75 below.
        const telemetry::Wheels gain{7.3F, 8.5F, 9, 10.1F};
        is_running = false;
        run(10s);
        post_setup_change(exporter, seat, [](ManagedSetup& setup) {  // as a program that was closed has it
            setup = build_setup_variant_set(setup.car, setup.track);
        });
        clock.advance(20h);
        start_game();
        frame.session.ambient_temp = air;
        frame.session.track_temp = air + 5;
        join();
        for (int count = 0; count < 2; ++count) {
            // Read anew for each run, so the second one drives on what the first has led to. A
            // driver with his own setup ignores the file.
            telemetry::Wheels hot = own_cold.value_or(cold_in_file());
            for (std::size_t wheel = 0; wheel < 4; ++wheel)
                hot[wheel] += gain[wheel] + 0.1F * static_cast<float>(air - 22);
            frame.tyre_pressure = hot;
            laps(8);
            come_in();
        }
        return *frame.tyre_pressure.if_told();
    }
    // Two wordings of the same request, so they are counted together.
    std::ptrdiff_t calls_to_load_again() const {
        return times_heard("Load the setup again") + times_heard("I've updated the setup");
    }
};

TEST_F(InAssettoCorsa, each_tyre_gets_its_nearest_psi_and_keeps_it) {
    for (const std::int32_t air : {22, 22, 29, 19}) {
        EXPECT_THAT(drive_evening(air), testing::Each(testing::FloatNear(27, 0.75F))) << air;
        // The count runs over the whole list: the first evening may send him back once, and the
        // later ones, warmer or cooler, not at all.
        EXPECT_EQ(calls_to_load_again(), 1) << air << testing::PrintToString(heard);
    }
}

TEST_F(InAssettoCorsa, who_stays_on_his_own_setup_is_not_called_again_and_again) {
    // 21 cold becomes 28.3 to 31.1 hot, far too much each evening, yet he never loads the file, so
    // one call has to do.
    for (int evening = 0; evening < 3; ++evening) drive_evening(22, telemetry::Wheels{21, 21, 21, 21});
    EXPECT_EQ(calls_to_load_again(), 1) << testing::PrintToString(heard);
    // One evening on our file to learn from, and the next one has to be right.
    drive_evening(22);
    EXPECT_THAT(drive_evening(22), testing::Each(testing::FloatNear(27, 0.75F))) << "now that he drives ours";
}

TEST_F(SetupEngineer, one_file_has_the_cure_for_hot_brakes_and_for_the_pressures) {
    frame.brake_temp = by_axle(760.0F, 450.0F);
    join();
    const AccSetup first = file(practice_file);
    load_setup();
    frame.tyre_pressure = simulator::all_wheels(27.4F);
    laps(8);
    const AccSetup second = file(practice_file);
    // A pointer to the member, just to shorten the comparison; index 0 is the front.
    const auto ducts = &AeroBalance::brake_duct;
    EXPECT_EQ((second.advanced_setup.aero_balance.*ducts)[0],
              (first.advanced_setup.aero_balance.*ducts)[0] + 1);
    EXPECT_EQ(second.basic_setup.tyres.tyre_pressure[0], first.basic_setup.tyres.tyre_pressure[0] - 4);
    // One export on joining and one for both cures together. Two separate files would each need a
    // trip to the garage.
    EXPECT_EQ(log.count("Auto-exported setup to"), 2);
    come_in();
    EXPECT_EQ(times_heard("I've updated the setup: front brake ducts plus 1, new tire pressures."), 1)
        << testing::PrintToString(heard);
}

TEST_F(SetupEngineer, no_file_follows_one_that_the_driver_has_not_loaded) {
    // The car's cold pressure is not that of the file, which shows that he has not loaded it. Hot
    // tyres and hot brakes would both ask for a new file, and both have to wait.
    frame.cold_tyre_pressure = simulator::all_wheels(22);
    frame.tyre_pressure = simulator::all_wheels(27.4F);
    frame.brake_temp = simulator::all_wheels(760);
    join();
    laps(8);
    EXPECT_EQ(log.count("Auto-exported setup to"), 1);
    EXPECT_EQ(log.count("CVX-5952 not re-exporting"), 1);
}

TEST_F(SetupEngineer, a_bar_is_softer_only_once_the_driver_has_loaded_its_file) {
    row_of_an_earlier_session(decrease(FrontArb), "low_speed_understeer");
    before_tick = [this] {
        if (frame.is_in_pit) return;
        // 4 ticks in 200 push wide, with three times the front slip under load. The rear slip
        // wanders between 1 and 1.5, so that it is not one constant value.
        const bool pushes_wide = ticks % 200 < 4;
        frame.speed = 80;
        frame.g_lat = pushes_wide ? 1 : 0;
        frame.wheel_slip = by_axle(pushes_wide ? 3.0F : 1.0F, 1 + 0.005F * static_cast<float>(ticks % 100));
    };
    const auto advice = [this] {
        laps(4);
        std::string text;
        for (const SetupIssue& issue : findings.get()->value().issues)
            if (issue.is_about_slides()) text += issue.description + issue.recommendation;
        come_in();
        return text;
    };
    // Again a pressure that the file does not have, so the softer bar waiting in it does not count
    // as driven until he loads it.
    frame.cold_tyre_pressure = simulator::all_wheels(22);
    join();
    EXPECT_THAT(advice(), HasSubstr("Soften the front anti-roll bar"));
    load_setup();
    // Description and recommendation are joined without a space, hence "softer.Stiffen". With the
    // front bar softened, the advice moves on to the rear.
    EXPECT_THAT(advice(), HasSubstr("with the front bar already softer.Stiffen the rear anti-roll bar"));
}

TEST_F(SetupEngineer, keeps_the_best_file_when_the_next_is_slower) {
    frame.brake_temp = by_axle(760.0F, 450.0F);
    frame.tyre_inner_temp = {{telemetry::Vec3{95, 85, 80}}};
    join();
    const std::string first = bytes_of(practice_file);
    load_setup();
    laps(7);
    const std::string second = bytes_of(practice_file);
    ASSERT_NE(second, first) << log.text();
    EXPECT_THAT(events, ElementsAre(HasSubstr(R"({"applied":true,"recommendations_count":)")));

    come_in();
    // The second file is driven a second a lap slower than the first. The first is then kept under
    // a name of its own, while the newest stays where it was.
    laps(14, 101);
    EXPECT_EQ(bytes_of("Corvex-Best Practice Dry 22C.json"), first);
    EXPECT_EQ(bytes_of(practice_file), second);
    EXPECT_EQ(times_heard("The newest setup is slower"), 1);
}

TEST_F(SetupEngineer, says_that_a_change_which_cost_time_is_undone) {
    std::vector<std::ptrdiff_t> told;
    for (const double seconds : {100, 101, 100, 100}) {
        join();
        // Counted after joining and before the laps, so each entry tells what was said up to the
        // start of that session.
        told.push_back(
            times_heard("Load the Corvex setup in the pits. You were slower with the last changes"));
        load_setup();
        laps(6, seconds);
        post_slides(exporter, seat, {});  // as every lap does
        // Only in the first round: the change goes into the second session's file, the laps at 101
        // s count against it, and the third session is told.
        if (told.size() == 1) row_of_an_earlier_session(increase(RearWing));
    }
    EXPECT_THAT(told, ElementsAre(0, 0, 1, 1)) << testing::PrintToString(heard);
}

TEST_F(SetupEngineer, who_drives_on_his_own_setup_hears_of_no_change_that_cost_him_time) {
    // The same course as in the test before, but his pressures are not the file's: the slower laps
    // were not driven on our change, so he must not be told that it cost him time.
    frame.cold_tyre_pressure = simulator::all_wheels(22);
    for (const double seconds : {100, 101, 100}) {
        join();
        laps(6, seconds);
        post_slides(exporter, seat, {});
        if (seconds == 100) row_of_an_earlier_session(increase(RearWing));
    }
    EXPECT_TRUE(log.has("ran slower at matching fuel")) << "the file goes back all the same";
    EXPECT_EQ(times_heard("You were slower with the last changes"), 0);
}

TEST_F(SetupEngineer, a_session_without_a_lap_has_changed_nothing) {
    const std::array applied{row_of_an_earlier_session(increase(BrakeDuctRear), "brake_ducts_too_restricted"),
                             row_of_an_earlier_session(increase(RearWing), "aero_imbalance_rear")};
    join();
    // The session's number is taken now, so wing() goes on reading the snapshot of this first
    // session after the next ones have begun.
    const auto wing = [&, session = std::to_string(*live)] {
        return db.row<std::int64_t>("SELECT rear_wing FROM setup_snapshots WHERE session_id = ?1", session)
            .value();
    };
    const std::int64_t raised = wing();
    EXPECT_TRUE(is_applied(applied[0]) && is_applied(applied[1]));
    enter(session_type::qualifying);
    run(3s);
    // No lap was driven on the changes, so they count as pending again and the first session's
    // snapshot loses its extra step of wing.
    EXPECT_FALSE(is_applied(applied[0]) || is_applied(applied[1]));
    EXPECT_EQ(wing(), raised - 1);

    run(10s);
    // One lap is enough to make the changes stay when the next session begins.
    laps(1);
    run(3s);
    enter(session_type::race);
    run(3s);
    EXPECT_TRUE(is_applied(applied[0]) && is_applied(applied[1])) << "a lap was driven on that one";
}

TEST_F(SetupEngineer, remembers_what_the_driver_has_dialled_in) {
    join();
    frame.tc_level = 7;
    frame.tc2_level = 1;
    frame.engine_map = 1;
    leave_pits();
    run(3s);
    // Turned just before the menus appear: a last change has to be kept although a mere tenth of a
    // second follows.
    frame.brake_bias = 76;
    frame.game_session_status = GameSessionStatus::MenuOrInactive;
    run(100ms);
    EXPECT_EQ(stored_setup().variant(practice_dry).brake_bias, 76);
    frame.game_session_status = GameSessionStatus::Active;
    frame.tc_level = 4;  // of the setup that the game has loaded
    join();
    // The 4 comes from the game and not from his hand, so it may not replace the 7 that he dialled
    // in.
    EXPECT_EQ(file(practice_file).basic_setup.electronics.tc1, 7);
    join(session_type::race);
    EXPECT_EQ(file("Corvex Race Dry 22C.json").basic_setup.electronics.tc1, 7) << "his first race in it";
}

TEST_F(SetupEngineer, counts_a_change_in_the_car_from_what_the_car_has) {
    join();
    frame.tc_level = 7;
    leave_pits();
    run(3s);
    const auto row = row_of_an_earlier_session(increase(TcLevel), "tc_too_low");
    frame.tc_level = 4;
    join();
    // The file remembers 7 while the car runs with 4. Two steps up from the car's value are 6,
    // which he can follow on his wheel; from the file's value the advice would make no sense to
    // him.
    ASSERT_EQ(file(practice_file).basic_setup.electronics.tc1, 7);
    leave_pits();  // without having loaded it
    run(200s);
    EXPECT_EQ(times_heard("traction control to 6"), 1) << testing::PrintToString(heard);
    EXPECT_EQ(row_says(row, "applied_before || ' to ' || applied_after"), "4.0 to 6.0");
}

// "More TC", at level 4
class Asked : public SetupEngineer {
protected:
    Asked() {
        join();
        frame.tc_level = 4;
        leave_pits();
        run(3s);
        // Filed as the driver's own request, which moves the level by one step, from 4 to 5, and
        // is due in the next session.
        must(file_driver_request(db, {.session_id = *live,
                                      .issue_type = "driver_tc_level_increase",
                                      .severity = "low",
                                      .category = "electronics",
                                      .confidence = 100,
                                      .source = "driver",
                                      .action_json = setup_action_to_json(increase(TcLevel))}));
    }
    void drive_next_session() {
        join();
        leave_pits();
        run(200s);
    }
};

TEST_F(Asked, he_hears_of_one_step) {
    drive_next_session();
    EXPECT_EQ(times_heard("traction control to 5"), 1) << testing::PrintToString(heard);
}

TEST_F(Asked, and_of_one_back_when_it_was_too_much) {
    drive_next_session();
    frame.tc_level = 5;
    run(3s);
    finish_lap({200});
    const ai_coach::ElectronicsRequests requests{store.write, queue, words};
    // He has followed the first advice, so the step back counts from 5. The last value says that
    // he asked in the dry.
    requests.apply_voice_electronics({.tc = true, .up = false}, {*live, 2, 0, false});
    drive_next_session();
    EXPECT_EQ(times_heard("traction control to 4"), 1) << testing::PrintToString(heard);
}

TEST_F(SetupEngineer, what_he_asks_for_in_the_rain_is_not_for_the_dry) {
    const ai_coach::ElectronicsRequests requests{store.write, queue, words};
    frame.tc_level = 4;
    // Sessions one and three are wet, two is dry. He asks in the first; the second has to stay
    // silent, and the third goes from 4 to 3.
    for (const bool wet : {true, false, true}) {
        frame.session.rain_intensity = wet ? 3 : 0;
        frame.tyre_compound_name = wet ? "WET" : "DRY";
        join();
        leave_pits();
        run(200s);
        // Files the lap with its weather, so that the session has one on record.
        must(record_lap_conditions(db, finish_lap({200}), {.is_wet = wet}));
        EXPECT_EQ(times_heard("traction control to 3"), live == 3 ? 1 : 0) << testing::PrintToString(heard);
        if (live == 1) requests.apply_voice_electronics({.tc = true, .up = false}, {*live, 1, 0, wet});
    }
}

TEST_F(Asked, and_of_none_when_he_has_turned_the_knob_himself) {
    // His own turn of the knob already is the step he asked for, so the request must not be added
    // on top of it.
    frame.tc_level = 5;
    run(3s);
    drive_next_session();
    EXPECT_EQ(times_heard("traction control"), 0) << testing::PrintToString(heard);
}

}
