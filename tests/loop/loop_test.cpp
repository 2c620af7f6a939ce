/*
 * Drives the telemetry loop tick by tick on a manual clock and checks what comes out of it:
 * events, spoken lines, log entries and calls to its steps. A test puts a reader into the
 * connection or lets the connector make one, changes the frame that the scripted game publishes,
 * and runs a number of ticks of 33 ms. The fixture is the other end of the loop's callbacks, so
 * what they record can be compared with exact tick counts. Many of these counts are time limits in
 * disguise, so a change of the tick length or of the order within a tick moves them. The last
 * tests take the tick schedule and the connector by themselves.
 */
#include "base/log.h"
#include "coaching/trigger.h"
#include "driving/coaching_state.h"
#include "loop/events.h"
#include "loop/loop_thread.h"
#include "loop/telemetry_loop.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/lmu/rest/rest_side.h"

#include <gmock/gmock.h>

#include <map>
#include <thread>

using namespace loop;
using namespace std::chrono_literals;
using telemetry::FrameTick;
using telemetry::LoopStage;
using telemetry::TelemetryData;
using telemetry::TelemetryError;

namespace {

// What the game is doing: it publishes `frame`, or nothing.
struct Game {
    // The same frame is given again on each read until a test changes it. When it is empty, a read
    // fails with `silence`, while `paused` is answered separately and holds with or without a
    // frame.
    std::optional<TelemetryData> frame;
    bool paused = false;
    TelemetryError::Kind silence = TelemetryError::Kind::NoNewData;
};

struct ScriptedReader : telemetry::TelemetryReader {
    explicit ScriptedReader(Game& game) : game(game) {}
    // A reference, since the reader itself is handed over to the connection: a test goes on
    // changing the game from outside, and a reader made later sees the same game.
    Game& game;

    tl::expected<void, TelemetryError> connect() override { return {}; }
    tl::expected<TelemetryData, TelemetryError> read_frame() override {
        if (game.frame) return *game.frame;
        return tl::unexpected(TelemetryError{game.silence});
    }
    void disconnect() override {}
    [[nodiscard]] std::string_view game_name() const override { return "Assetto Corsa Competizione"; }
    [[nodiscard]] bool is_paused() const override { return game.paused; }
};

// The real loop and the real queue, with a game, a voice and windows that only remember.
struct Loop : testing::Test {
    LogCapture log;
    ManualClock clock;
    Game game;
    // Counted down by the connector below, after the comparison: with 2 the first two attempts
    // fail and the third succeeds. Tests that want no reader to come back set it far higher than
    // the attempts they leave time for.
    int failures_left = 0;  // of attempts to connect
    // The clock is moved on by this much inside an attempt, so an attempt costs time although no
    // tick passes.
    std::chrono::milliseconds connecting_takes{0};
    Profiler profiler{clock, 83'000};
    telemetry::GameConnection connection;
    Guarded<telemetry::PacketMonitor> monitor;
    // The loop asks for this pointer through a callback, so a test may change the settings in
    // place or put another object here, and both reach the loop.
    std::shared_ptr<settings::Config> config = std::make_shared<settings::Config>();
    Texts texts{1};
    coaching::CoachingLog coaching_log;
    coaching::VoiceLink voice;
    bool has_voice = true;
    std::pair<Sender<coaching::TipEvent>, Receiver<coaching::TipEvent>> tips =
        make_channel<coaching::TipEvent>();
    // It is built from the texts, the log, the voice and the sender of the tips, which must
    // therefore be declared above it.
    Guarded<coaching::MessageQueue> queue{std::in_place, texts, coaching_log, voice, tips.first};
    driving::CoachingState coaching_state;
    BlockingPool pool;

    std::map<std::string, int> calls, busy;           // so many times a step answers that it could not
    std::vector<std::pair<int, std::string>> events;  // tick, "name payload"
    std::vector<std::string> spoken, prepared;
    // Called from the driving step after the call has been counted, so a step that throws here
    // still shows up in `calls`.
    std::function<void()> in_driving = [] {};
    std::uint64_t epoch_of_last_line = 0;
    std::vector<std::size_t> stops;  // after how many lines
    int ticks = 0;
    // Declared last and so destroyed first, while all the members that its parts refer to still
    // exist.
    std::unique_ptr<TelemetryLoop> loop;

    Loop() {
        config->ui.always_display_overlays = false;
        loop = std::make_unique<TelemetryLoop>(parts());
    }

    // The kind may differ from test to test, but each reader plays the same game and gives the
    // same name.
    telemetry::ActiveReader reader(names::GameKind kind = names::GameKind::ACC) {
        return {.reader = std::make_unique<ScriptedReader>(game), .game = kind};
    }
    auto count(const std::string& name) {
        return [this, name] { ++calls[name]; };
    }
    // A step whose callbacks count under names of their own, such as "setup left". Finishing and
    // resetting answer false as often as `busy` says and then true: with busy at 3 the fourth call
    // is the first to succeed. A name that is not in `busy` gets 0 and succeeds at once.
    Step count_frames(const std::string& name) {
        return {.connected = [this, name](Instant) { ++calls[name + " connected"]; },
                .frame = [this, name](const FrameTick&) { ++calls[name]; },
                .left_session = [this, name](const FrameTick&) { ++calls[name + " left"]; },
                .finish_session = [this, name] { return ++calls[name + " finish"] > busy[name]; },
                .reset = [this, name](SessionBreak) { return ++calls[name + " reset"] > busy[name]; }};
    }

    LoopParts parts() {
        return {.clock = clock,
                .profiler = profiler,
                .connection = connection,
                .packet_monitor = monitor,
                .settings = [this] { return config; },
                .change_settings = [](auto) {},
                .emit =
                    [this](std::string_view name, const std::string& json) {
                        // The tick is stored with the event, so a test can check when something
                        // was sent as well as that it was.
                        events.emplace_back(ticks, std::string(name) + " " + json);
                    },
                .connector = Connector(pool,
                                       [this](names::GameKind, const auto&) -> Connector::Connected {
                                           // The time passes before the outcome is known, so
                                           // failed attempts cost it too.
                                           clock.advance(connecting_takes);
                                           if (failures_left-- > 0)
                                               return tl::unexpected(
                                                   TelemetryError{TelemetryError::Kind::GameNotRunning});
                                           return reader();
                                       }),
                .silence = Silence(pool, [](names::GameKind) { return true; }),
                .coach = Coach(
                    {.profiler = profiler,
                     .queue = queue,
                     .texts = texts,
                     .log = coaching_log,
                     .coaching_state = coaching_state,
                     .speak =
                         [this](const coaching::SpokenLine& line) {
                             // The line counts as played the moment it is handed over: the voice
                             // is marked idle again here, since nothing else in the fixture would
                             // report the end of playback.
                             spoken.push_back(line.text);
                             epoch_of_last_line = line.epoch;
                             voice.line_in_flight = false;
                             voice.idle = true;
                         },
                     .prepare_speech =
                         [this](const coaching::PresynthesisLine& line) { prepared.push_back(line.text); },
                     .stop_playback = [this] { stops.push_back(spoken.size()); },
                     .can_speak = [this] { return has_voice; }}),
                .steps = {.state_of_mind = count_frames("focus"),
                          .setup = count_frames("setup"),
                          .overlays = count_frames("overlays"),
                          .driving = {.flush = count("flush"),
                                      .frame =
                                          [this](const FrameTick&) {
                                              ++calls["driving"];
                                              in_driving();
                                          }}},
                .windows = {.hide_all = count("hide"),
                            .restore = count("restore"),
                            .restore_after_pause = count("restore_after_pause"),
                            .layout_ready = [this](bool) { ++calls["layout"]; },
                            .show_layout = [this](const std::string&) { ++calls["show_layout"]; }}};
    }

    // The clock moves after the tick, so the first tick runs at the starting time and tick n runs
    // (n - 1) * 33 ms later. The car moves on as well, at 180 km/h by 1.65 m a tick, because a
    // distance that stands still is treated as frozen data.
    void run(int count) {
        for (int i = 0; i < count; ++i) {
            ++ticks;
            loop->tick();
            clock.advance(33ms);
            if (game.frame) game.frame->distance += game.frame->speed / 3.6F * 0.033F;
        }
    }
    // Compares only the beginning of name and payload, so a test can leave out the end of the
    // JSON. A tick is listed twice if it sent two such events.
    std::vector<int> ticks_of(std::string_view event) const {
        std::vector<int> found;
        for (const auto& [tick, text] : events)
            if (text.starts_with(event)) found.push_back(tick);
        return found;
    }
};

// A running practice on lap 1, with the speed in km/h. Assigning it anew also takes back whatever
// a test had set on the frame before, such as a pause, a pit lane or the distance driven.
TelemetryData practice(float speed) {
    TelemetryData frame;
    frame.track = "Spa";
    frame.car = "Porsche 911 GT3 R";
    frame.lap_number = 1;
    frame.speed = speed;
    frame.session.session_type = telemetry::session_type::practice;
    frame.session.session_phase = telemetry::session_phase::running;
    return frame;
}

TEST_F(Loop, a_quiet_start) {
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    run(305);
    // After the start, the status is sent again about every two seconds: 61 ticks are 2.013 s,
    // while 60 are only 1.98 s.
    const std::vector<int> expected{1, 61, 122, 183, 244, 305};
    EXPECT_EQ(ticks_of(R"(connection-status-changed {"connected":true,"game_id":"acc")"), expected);
    EXPECT_EQ(ticks_of("setup-recommendations-refresh"), expected);
    EXPECT_EQ(ticks_of(R"(performance-status-changed {"status":"Stable","stability_score":0.0)"),
              std::vector{1});
    EXPECT_EQ(ticks_of(R"(session-changed {"session_phase":5,"new_session":true})"), std::vector{1});
    // The counts show the rhythm of the stages. Most run on each of the 305 ticks, the state of
    // mind on about every sixth and the flush on about every thirtieth.
    const std::map<LoopStage, std::uint64_t> stages{
        {LoopStage::loop_start, 305},           {LoopStage::flush_buffer, 10},
        {LoopStage::message_queue_update, 305}, {LoopStage::connection_check, 305},
        {LoopStage::telemetry_read, 305},       {LoopStage::session_state_update, 305},
        {LoopStage::setup_engineer, 305},       {LoopStage::state_of_mind, 50},
        {LoopStage::overlay_broadcast, 305},    {LoopStage::driving_processing, 304}};
    for (const auto& [stage, count] : stages)
        EXPECT_EQ(profiler.totals()[static_cast<std::size_t>(stage)].count, count) << static_cast<int>(stage);
}

TEST_F(Loop, a_cut_to_another_car_is_no_other_session) {
    config->telemetry.spectator_mode = true;
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    game.frame->lap_number = 7;
    run(200);
    // For a driver a lap number that falls from 7 to 1 would look like a new start. For a
    // spectator it only means that the camera is on another car, and so does a sudden visit to the
    // pits.
    game.frame->lap_number = 1;
    run(10);
    game.frame->is_in_pit = game.frame->is_in_pit_lane = true;
    run(10);
    game.frame->is_in_pit = game.frame->is_in_pit_lane = false;
    run(10);
    // The list must be empty from the first tick on, so the event that a quiet start sends at tick
    // 1 is missing here too.
    EXPECT_EQ(ticks_of("session-changed"), std::vector<int>{});
}

TEST_F(Loop, a_game_that_stands_still_before_its_first_frame_is_let_go) {
    // Both kinds arrive as failed reads and no frame has ever come, so only the kind of error can
    // make the difference between staying and being let go.
    for (const auto& [kind, stays] : {std::pair(TelemetryError::Kind::GameInMenus, true),
                                      {TelemetryError::Kind::ConnectionStale, false}}) {
        game.silence = kind;
        connection.reader.lock()->emplace(reader());
        // Otherwise the connector could put a new reader in place within the 200 ticks, and the
        // check would no longer tell whether the old one was dropped.
        failures_left = 1000;
        run(200);
        EXPECT_EQ(connection.reader.lock()->has_value(), stays);
    }
}

TEST_F(Loop, a_game_that_closes_and_comes_back) {
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    run(100);
    game.frame.reset();
    failures_left = 2;
    // The limit is 6 s since the last frame: 181 ticks are 5.973 s and the reader stays, 182 are
    // 6.006 s and it goes.
    run(181);
    EXPECT_TRUE(connection.reader.lock()->has_value());
    run(1);
    EXPECT_FALSE(connection.reader.lock()->has_value());
    EXPECT_FALSE(log.has("[DISCONNECTED] Disconnected from acc"));
    // Dropping the reader and ending the session are two ticks: the first empties the connection,
    // and the next one finds it empty, logs the loss and hides the windows.
    run(1);
    EXPECT_TRUE(log.has("[DISCONNECTED] Disconnected from acc"));
    EXPECT_EQ(calls["hide"], 1);
    // The first attempt comes 61 ticks after the reader was dropped, which is just over 2 s. One
    // of them was the tick that logged the loss, so 59 more must stay quiet before the next one
    // tries.
    run(59);
    EXPECT_EQ(log.count("Attempting"), 0U);
    run(1);
    EXPECT_EQ(log.count("Attempting"), 1U);
    run(61);
    EXPECT_EQ(log.count("failed: Game not running"), 2U);
    // The frame must be back before the third attempt, which is the first to succeed. Up to then
    // the single restore is the one from the first connection.
    game.frame = practice(180);
    run(60);
    EXPECT_EQ(calls["restore"], 1);
    run(1);
    EXPECT_TRUE(log.has("Successfully connected to Assetto Corsa Competizione after 3 attempts (6s)!"));
    EXPECT_EQ(calls["restore"], 2);
    EXPECT_EQ(log.count("Monitor reset"), 2U);
    EXPECT_EQ(connection.last_frame.get()->frame->track, "Spa");
}

TEST_F(Loop, the_time_that_connecting_takes_is_no_gap_in_the_data) {
    // Five attempts of 1.5 s each move the clock between two ticks. If that jump were taken for
    // missing packets, the monitor would soon call the connection critical.
    connecting_takes = 1500ms;
    for (int connection = 0; connection < 5; ++connection) {
        game.frame = practice(180);
        run(200);
        game.frame.reset();
        // 190 silent ticks are enough to lose the reader at the 182nd, but too few for the next
        // attempt. That one falls into the following round, when the game publishes again, which
        // gives one monitor reset a round.
        run(190);
    }
    EXPECT_EQ(log.count("Monitor reset"), 5U);
    EXPECT_FALSE(log.has("Status: Critical"));
}

TEST_F(Loop, a_garage_of_le_mans_that_stands_still_is_looked_into_when_setups_may_be_written) {
    connection.lmu_rest =
        std::make_shared<telemetry::lmu::RestSide>(telemetry::lmu::RestSide::Settings{.port = 1}, clock);
    // The bound pointer keeps the REST side alive for as long as the connection holds the
    // callback.
    connection.after_attempt = std::bind_front(&telemetry::lmu::RestSide::after_attempt, connection.lmu_rest);
    failures_left = 100;
    const auto looks = [&](std::string game_id, bool auto_apply, bool spectator) {
        // A copy is put in place of the old settings, so an object that the loop may still hold
        // does not change under it.
        config = std::make_shared<settings::Config>(*config);
        config->telemetry.selected_game = std::move(game_id);
        config->telemetry.spectator_mode = spectator;
        config->setup_engineer.auto_apply_enabled = auto_apply;
        run(400);
        // The log is never emptied between the calls, so this is the count since the start of the
        // test. The three cases that expect 0 must therefore come before the one that expects 1.
        return log.count("CVX-5829: LMU shared memory is frozen, polling sessions/GetGameState every 10s");
    };
    EXPECT_EQ(looks("acc", true, false), 0U);
    EXPECT_EQ(looks("lmu", false, false), 0U);
    EXPECT_EQ(looks("lmu", true, true), 0U);
    EXPECT_EQ(looks("lmu", true, false), 1U);
}

TEST_F(Loop, a_paused_game_keeps_its_session) {
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    run(10);
    game.frame.reset();
    game.paused = true;
    // 33 s of failed reads, far more than the 6 s after which a silent game is dropped. Only the
    // answer of is_paused() keeps the reader here.
    run(1000);
    EXPECT_TRUE(connection.reader.lock()->has_value());
    EXPECT_EQ(log.count("paused; keeping the session"), 1U);
    EXPECT_EQ(calls["hide"], 1);
    game.frame = practice(180);
    run(10);
    EXPECT_EQ(calls["restore_after_pause"], 1);
    // This one restore belongs to the first connection. Coming back from a pause has a callback of
    // its own and must not count as a new connection.
    EXPECT_EQ(calls["restore"], 1);
}

TEST_F(Loop, no_overlay_hangs_over_the_pause_menu_of_a_game_that_goes_on_telling) {
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    run(10);
    // Here the frames keep coming and is_paused() stays false, so the pause can be seen only in
    // the status of the frame.
    game.frame->game_session_status = telemetry::GameSessionStatus::Paused;
    run(10);
    EXPECT_EQ(calls["hide"], 1);
    EXPECT_EQ(calls["restore_after_pause"], 0);
    game.frame = practice(180);
    run(10);
    EXPECT_EQ(calls["hide"], 1);
    EXPECT_EQ(calls["restore_after_pause"], 1);
}

TEST_F(Loop, no_overlay_hangs_over_a_pause_menu_behind_its_replay) {
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    run(10);
    game.frame->game_session_status = telemetry::GameSessionStatus::Paused;
    run(10);
    // The menu frame is kept aside while the game falls silent, and is published again afterwards.
    // The silence lasts 200 ticks, longer than a game that is not paused would be given.
    const auto menu = std::exchange(game.frame, {});
    game.paused = true;
    run(200);
    game.frame = menu;
    run(10);
    EXPECT_EQ(calls["restore_after_pause"], 0);
    // is_paused() still answers true at this point. A frame without the paused status is enough to
    // bring the windows back.
    game.frame = practice(180);
    run(10);
    EXPECT_EQ(calls["restore_after_pause"], 1);
}

TEST_F(Loop, frozen_data_reaches_the_overlays_but_not_the_coach) {
    connection.reader.lock()->emplace(reader());
    game.frame = practice(120);
    for (int i = 0; i < 200; ++i) {
        // run() moves the car on after each tick, so the distance has to be put back before the
        // next one for the data to look frozen.
        game.frame->distance = 500;
        run(1);
    }
    game.frame->distance = 501;
    run(1);
    EXPECT_EQ(calls["overlays"], 201);
    // The overlays get all 201 frames. The driving step is called for only 122 of them: a distance
    // that stands still is accepted for about four seconds before the frames are held back.
    EXPECT_EQ(calls["driving"], 122);
}

TEST_F(Loop, a_line_that_waits_for_its_place_has_its_speech_made) {
    // The line is bound to a place on the lap, and without a frame the car never gets there. Its
    // speech must be made in the meantime, or it would come too late once the place is reached.
    const coaching::LoopLine later{.hold = coaching::LapPlace{0, 3000}};
    queue.lock()->push({.key = "loop.feedback.better", .text = "Better.", .segment_loop = later}, 0);
    run(3);
    EXPECT_EQ(prepared, std::vector<std::string>{"Better."});
    EXPECT_TRUE(spoken.empty());
}

// Brings a race to its end in the same steps for each test, and leaves in `spoken` only what was
// said after the phase changed to over.
struct RaceToTheFlag : Loop {
    std::optional<float> penalty_s;  // 0: the game tells of one, but no seconds
    void finish(std::int32_t position, std::int32_t cars, const telemetry::SessionOpponents& standings = {}) {
        connection.reader.lock()->emplace(reader());
        game.frame = practice(180);
        // The standings are copied first, because the lines below overwrite single fields of them.
        // The other way round the position and the number of cars would be lost.
        game.frame->opponents = standings;
        game.frame->session.session_type = telemetry::session_type::race;
        game.frame->opponents.player_position = position;
        game.frame->opponents.total_cars = cars;
        game.frame->opponents.player_best_lap_time_ms = 65'432;
        game.frame->lap_number = 10;
        if (penalty_s) game.frame->penalty = telemetry::Penalty::added_time;
        game.frame->penalty_time_seconds = penalty_s.value_or(0);
        // A minute of racing, so that the lines of the beginning are out of the way before they
        // are cleared.
        run(1899);
        spoken.clear();
        game.frame->session.session_phase = telemetry::session_phase::over;
        // The race is over for the leader, but the driver is still on lap 10. Nothing may be said
        // until his own lap is complete.
        run(100);
        game.frame->lap_number = 11;
        // The result waits for about two seconds after the line: 61 ticks are 2.013 s and still
        // silent, and it has to come within the next five.
        run(61);
        EXPECT_TRUE(spoken.empty());
        run(5);
    }
    // ... before a car that comes `gap` seconds later
    void win(float penalty, float gap) {
        penalty_s = penalty;
        telemetry::SessionOpponents standings;
        standings.gap_to_behind = gap;
        finish(1, 20, standings);
    }
};

TEST_F(RaceToTheFlag, ends_with_its_result_and_then_silence) {
    finish(12, 20);
    ASSERT_EQ(spoken.size(), 1U);
    EXPECT_EQ(spoken[0], "You finished P12 of 20. Your best lap was 1:05.432.");
    run(300);
    EXPECT_EQ(spoken.size(), 1U);
    EXPECT_TRUE(queue.lock()->is_closed());
    // Closing the queue must not move the epoch on past the one that the result was sent with.
    EXPECT_EQ(voice.delivery_epoch, epoch_of_last_line) << "or the voice would discard the result";
}

TEST_F(RaceToTheFlag, ends_in_silence_where_coaching_is_off) {
    config->coaching.enabled = false;
    // finish() itself checks the silence up to just before the result is due. The ticks after it
    // cover the moment of the result and some 10 s more.
    finish(12, 20);
    run(300);
    EXPECT_TRUE(spoken.empty());
}

TEST_F(RaceToTheFlag, tells_the_place_in_class_as_such) {
    telemetry::SessionOpponents cars;
    cars.player_car_class = "GT4";
    cars.player_class_position = 12;
    // Seven of the 20 opponents are GT3 and 13 are GT4. With the driver that makes 14 in his
    // class, although he is 19th of 21 on the road.
    for (int i = 0; i < 20; ++i)
        cars.opponents.push_back({.is_active = true, .car_class = i < 7 ? "GT3" : "GT4"});
    finish(19, 21, cars);
    EXPECT_THAT(spoken, testing::ElementsAre("You finished P12 of 14 in class. Your best lap was 1:05.432."));
}

TEST_F(RaceToTheFlag, a_win_that_a_penalty_may_cost_is_none_yet) {
    // With 5 s added and the next car 4 s behind, he would fall 1 s behind it, so the line names
    // the penalty in place of a win.
    win(5, 4);
    EXPECT_THAT(spoken, testing::ElementsAre(
                            "P1 on the road, but 5 seconds will be added. Your best lap was 1:05.432."));
}

TEST_F(RaceToTheFlag, nobody_has_won_who_has_a_penalty_of_unknown_length) {
    // Zero seconds together with a penalty for added time means that the length is not known. No
    // gap is then large enough to call the win certain.
    win(0, 4);
    EXPECT_THAT(spoken, testing::ElementsAre(
                            "P1 on the road, but a penalty will be added. Your best lap was 1:05.432."));
}

TEST_F(RaceToTheFlag, a_win_by_more_than_the_penalty_is_one) {
    // 9 s of lead less 5 s of penalty leave 4 s, so the penalty does not change the place and is
    // not mentioned.
    win(5, 9);
    EXPECT_THAT(spoken, testing::ElementsAre(testing::Not(testing::HasSubstr("added"))));
}

TEST_F(Loop, who_is_disqualified_hears_nothing_more_of_his_race) {
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    game.frame->session.session_type = telemetry::session_type::race;
    game.frame->opponents.player_position = 12;
    run(1900);
    spoken.clear();
    game.frame->penalty = telemetry::Penalty::disqualification;
    run(10);
    EXPECT_TRUE(queue.lock()->is_closed());
    // The game may still report that he has finished. The queue is closed by then, and no result
    // may be announced on top of the disqualification.
    game.frame->signs.has_finished = true;
    run(200);
    EXPECT_EQ(log.count("Race finish announced"), 0U);
    EXPECT_TRUE(spoken.empty());
    game.frame->penalty = telemetry::Penalty::none;
    game.frame->signs.has_finished = false;
    // A missing penalty alone does not open the queue again. While some other flag is shown, the
    // black one could be hidden behind it, so only a frame with neither of the two takes the
    // disqualification back.
    game.frame->session.flag_status = telemetry::flag_status::chequered;
    run(1);
    EXPECT_TRUE(queue.lock()->is_closed()) << "another flag hides the black one";
    game.frame->session.flag_status = telemetry::flag_status::none;
    run(1);
    EXPECT_FALSE(queue.lock()->is_closed()) << "it was taken back";
}

TEST_F(RaceToTheFlag, is_no_success_for_the_last_of_a_small_field) {
    // The whole sentence is compared, so a word of praise for seventh place would fail the test.
    finish(7, 7);
    EXPECT_THAT(spoken, testing::ElementsAre("You finished P7 of 7. Your best lap was 1:05.432."));
}

TEST_F(Loop, a_game_that_opens_in_its_menus_does_not_end_the_session_before_it) {
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    run(10);
    game.frame.reset();  // it has crashed
    run(200);
    // The first frame of the new connection already says menu. That is no departure, since no
    // active frame has come before it on this connection.
    game.frame = practice(0);
    game.frame->game_session_status = telemetry::GameSessionStatus::MenuOrInactive;
    run(100);
    // The first reader was put in by hand and logs no attempt, so this one entry is the
    // reconnection.
    EXPECT_EQ(log.count("Successfully connected"), 1U);
    EXPECT_EQ(calls["setup left"], 0);
    // One active frame is enough: the change from active to menu is what ends the session, and it
    // does so in the very next tick.
    game.frame->game_session_status = telemetry::GameSessionStatus::Active;
    run(1);
    game.frame->game_session_status = telemetry::GameSessionStatus::MenuOrInactive;
    run(1);
    EXPECT_EQ(calls["setup left"], 1);
}

TEST_F(Loop, who_changes_the_session_on_the_first_lap_hears_one_introduction) {
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    run(2200);
    game.frame.reset();
    // Long enough for the reader to be dropped and the session to end, so that the qualifying
    // starts on a new connection.
    run(200);
    spoken.clear();
    game.frame = practice(180);
    game.frame->session.session_type = telemetry::session_type::qualifying;
    // Over two minutes, so that a second introduction which was merely put off would still be
    // heard.
    run(4000);
    EXPECT_EQ(spoken.size(), 1U) << testing::PrintToString(spoken);
}

TEST_F(Loop, a_game_that_was_picked_by_hand_settles_like_any_other) {
    // The loop first has to run without a game, so that the reader below arrives as a change from
    // none to one.
    failures_left = 100;
    run(30);
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    run(100);
    EXPECT_EQ(log.count("Successfully connected"), 0U);
    EXPECT_EQ(calls["setup connected"], 1);
    // The session type changes 3.3 s after the game has come. So early this counts as settling,
    // and the only reset remains the one from the arrival.
    game.frame->session.session_type = telemetry::session_type::qualifying;  // it has changed its mind
    run(100);
    EXPECT_EQ(calls["setup reset"], 1) << "only when there was no game yet";
}

TEST_F(Loop, a_game_that_was_replaced_between_two_ticks_leaves_nothing_to_the_next) {
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    run(2200);
    // From here on only the effects of the replacements are counted, not those of the first
    // connection.
    calls.clear();
    connection.reader.lock()->emplace(reader());  // the same, with another password
    run(10);
    EXPECT_EQ(calls["setup reset"], 0);
    // No tick ever sees an empty connection, so the loop has to notice the other kind of game by
    // itself. Only then does it clean up for the old one and connect the steps anew, while a new
    // reader of the same kind changes nothing.
    connection.reader.lock()->emplace(reader(names::GameKind::LMU));
    run(10);
    EXPECT_EQ(calls["setup reset"], 1);
    EXPECT_EQ(calls["setup connected"], 1);
    EXPECT_EQ(calls["restore"], 1);
}

TEST_F(Loop, the_silence_after_a_race_does_not_last_into_the_next_garage) {
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    game.frame->session.session_type = telemetry::session_type::race;
    game.frame->opponents.player_position = 3;
    game.frame->lap_number = 10;
    run(1900);
    game.frame->session.session_phase = telemetry::session_phase::over;
    // The phase and the lap change together here, so the finish is announced and the queue closes
    // behind the result.
    game.frame->lap_number = 11;
    run(100);
    EXPECT_TRUE(log.has("Race finish announced"));
    EXPECT_TRUE(queue.lock()->is_closed());
    game.frame.reset();
    run(200);
    // The first frame of the next connection shows a car that stands in its garage. The queue has
    // to be open again by then, without waiting for the car to drive.
    game.frame = practice(0);
    game.frame->is_in_pit = true;
    run(100);
    EXPECT_EQ(log.count("Successfully connected"), 1U);
    EXPECT_FALSE(queue.lock()->is_closed());
}

TEST_F(Loop, a_grid_on_lap_0_is_not_the_end_of_the_session_before) {
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    game.frame->lap_number = 3;
    run(2200);
    game.frame->session.session_type = telemetry::session_type::race;
    // The lap goes from 3 to 0 just as the type becomes a race. A lap number that merely differs
    // must not pass for a completed last lap, or the queue would be closed before the start.
    game.frame->lap_number = 0;
    game.frame->speed = 0;
    run(30);
    EXPECT_FALSE(queue.lock()->is_closed());
}

TEST_F(Loop, the_stop_for_a_critical_line_goes_out_before_the_line) {
    queue.lock()->push({.priority = coaching::Priority::critical, .text = "Car left!"}, 0);
    run(5);
    EXPECT_EQ(spoken, std::vector<std::string>{"Car left!"});
    // Each entry is the number of lines spoken when playback was stopped. The 0 shows that the
    // stop came before the line, as a stop after it would cut off the warning itself.
    EXPECT_EQ(stops, std::vector<std::size_t>{0});
}

TEST_F(Loop, the_engineer_greets_the_driver_and_then_says_what_help_there_will_be) {
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    run(200);
    EXPECT_TRUE(spoken.empty());  // nobody knows yet who drives
    // The greeting depends on what is known of the driver and waits for it. Any context will do as
    // the signal, and the greeting then comes before the introduction of the session.
    coaching_state.session_context.set(driving::DriverSessionContext{.intro = driving::IntroType::NewTrack});
    run(1000);
    ASSERT_GE(spoken.size(), 2U);
    EXPECT_THAT(spoken[0], testing::HasSubstr("Spa-Francorchamps"));
    EXPECT_TRUE(log.has("[SESSION_INTRO] Playing: sessionintro.practice"));
    EXPECT_EQ(log.count("[TEV_INTRO]"), 1U);
}

TEST_F(Loop, a_driver_whose_voice_is_still_being_downloaded_is_greeted_once_it_is_there) {
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    has_voice = false;
    coaching_state.session_context.set(driving::DriverSessionContext{.intro = driving::IntroType::FirstEver});
    // A minute without a voice neither uses up the greeting nor lets it expire. It is not even
    // generated, so it can still be spoken in full later.
    run(1900);
    EXPECT_EQ(log.count("[TEV_INTRO]"), 0U);
    has_voice = true;
    run(400);
    EXPECT_EQ(log.count("[TEV_INTRO] Generated: FirstEver"), 1U);
    EXPECT_THAT(spoken, testing::Contains(texts.translate("tevintro.first_ever", {{"name", "Tev"}})));
}

TEST_F(Loop, a_driver_who_has_switched_the_voice_off_reads_his_greeting) {
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    // The voice is missing here as well, but because the driver wants none. Waiting would never
    // end, so the greeting is generated at once for reading.
    has_voice = config->audio.enabled = false;
    coaching_state.session_context.set(driving::DriverSessionContext{.intro = driving::IntroType::FirstEver});
    run(1900);
    EXPECT_EQ(log.count("[TEV_INTRO] Generated: FirstEver"), 1U);
}

TEST_F(Loop, the_next_session_has_a_greeting_of_its_own) {
    using driving::IntroType;
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    coaching_state.session_context.set(driving::DriverSessionContext{.intro = IntroType::FirstEver});
    run(1900);
    EXPECT_EQ(log.count("[TEV_INTRO] Generated: FirstEver"), 1U);

    game.frame->session.session_type = telemetry::session_type::qualifying;
    run(60);  // what is known of the driver is still that of the practice
    EXPECT_EQ(log.count("[TEV_INTRO]"), 1U);
    // Only a context that is set after the change of session releases the second greeting.
    // Greeting earlier would take him for a driver on his first visit once more.
    coaching_state.session_context.set(
        driving::DriverSessionContext{.intro = IntroType::Familiar, .familiarity = 1});
    run(400);
    EXPECT_EQ(log.count("[TEV_INTRO] Generated: Familiar"), 1U);
    EXPECT_EQ(log.count("[TEV_INTRO]"), 2U);
    // The two texts are joined as they stand, with no separator, so the line must hold exactly
    // these two parts.
    EXPECT_THAT(spoken, testing::Contains(texts.translate("tevintro.good_to_see_you")
                                          + texts.translate("tevintro.familiar_learning")))
        << "qualifying is no lesson";
}

TEST_F(Loop, who_stays_for_the_next_session_is_not_told_the_same_again) {
    using driving::DriverSessionContext;
    DriverSessionContext driver{.intro = driving::IntroType::Familiar, .familiarity = 1, .track_laps = 10};
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    coaching_state.session_context.set(driver);
    run(1900);
    driver.has_been_here = true;
    for (const int session : {telemetry::session_type::qualifying, telemetry::session_type::race}) {
        // The order is that of the test above: the session changes first, and what is known of the
        // driver follows 60 ticks later.
        game.frame->session.session_type = session;
        run(60);
        coaching_state.session_context.set(driver);
        run(1900);
    }
    EXPECT_EQ(log.count("[TEV_INTRO]"), 1U);
    // The practice, the qualifying and the race are each introduced once, although the driver is
    // greeted only in the first.
    EXPECT_EQ(log.count("[SESSION_INTRO] Playing"), 3U);
    EXPECT_EQ(std::ranges::count(spoken, texts.translate("tevintro.familiar_learning")), 0);
}

TEST_F(Loop, who_begins_the_same_session_once_more_is_not_greeted_again) {
    driving::DriverSessionContext driver{.intro = driving::IntroType::FirstEver};
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    game.frame->signs.session = 1;
    coaching_state.session_context.set(driver);
    run(1900);
    driver = {
        .intro = driving::IntroType::Familiar, .familiarity = 1, .has_been_here = true, .track_laps = 3};
    // Only the number of the session changes, its type stays practice. That makes it a restart,
    // and a restart gets neither a greeting nor an introduction, unlike a change of type.
    game.frame->signs.session = 2;
    run(60);
    coaching_state.session_context.set(driver);
    run(1900);
    EXPECT_EQ(log.count("[TEV_INTRO] Generated"), 1U);
    EXPECT_EQ(log.count("[SESSION_INTRO] Playing"), 1U);
}

TEST_F(Loop, the_greeting_opens_the_session_though_nobody_drives_yet) {
    connection.reader.lock()->emplace(reader());
    game.frame = practice(0);
    run(30);
    const coaching::CoachingMessage news{.category = "weather", .text = "It rains."};
    // The news is in the queue before the greeting exists. It has to wait for it even though the
    // car stands still, so that the greeting is the first line heard.
    queue.lock()->push(news, connection.session_seconds);
    run(30);
    EXPECT_TRUE(spoken.empty());
    coaching_state.session_context.set(driving::DriverSessionContext{.intro = driving::IntroType::NewTrack});
    run(400);
    ASSERT_GE(spoken.size(), 2U);
    EXPECT_THAT(spoken[0], testing::HasSubstr("Spa-Francorchamps"));
}

TEST_F(Loop, who_was_greeted_in_the_garage_is_not_introduced_again_on_the_track) {
    coaching_state.session_context.set(driving::DriverSessionContext{.intro = driving::IntroType::NewTrack});
    connection.reader.lock()->emplace(reader());
    game.frame = practice(0);
    game.frame->is_in_pit = true;
    run(30);
    queue.lock()->push({.category = "weather", .text = "It rains."}, connection.session_seconds);
    // More than a minute in the garage, enough for the greeting and the introduction to be over
    // before the car drives out.
    run(2000);
    EXPECT_EQ(log.count("[SESSION_INTRO] Playing"), 1U);
    game.frame->is_in_pit = false;
    game.frame->speed = 80;
    // Leaving the pits is the point where an introduction could come a second time, so the count
    // is taken again after half a minute on the track.
    run(1000);
    EXPECT_EQ(log.count("[SESSION_INTRO] Playing"), 1U);
}

TEST_F(Loop, a_run_begins_with_what_the_driver_trains) {
    config->coaching.levels = settings::first_coaching_levels();
    config->coaching.levels["5"].enabled = true;
    connection.reader.lock()->emplace(reader());
    game.frame = practice(60);
    // The plan names one weakness, and the run has to open with that one rather than with the aim
    // of consistency.
    coaching_state.training_plan.set(
        driving::TrainingPlan{.id = "spa", .session = 3, .focus = {{.weakness = "corner_exit"}}});
    coaching_state.session_context.set(
        driving::DriverSessionContext{.intro = driving::IntroType::Familiar, .familiarity = 1});
    run(900);
    const auto told = [&](const char* key) { return testing::HasSubstr(texts.translate(key)); };
    EXPECT_THAT(spoken, testing::Contains(told("tevintro.familiar_learning")));
    EXPECT_THAT(spoken, testing::Contains(told("weakness.name.corner_exit")));
    EXPECT_THAT(spoken, testing::Not(testing::Contains(told("tevintro.focus.consistency"))));
}

TEST_F(Loop, where_the_corner_coach_has_an_opening_it_is_the_only_aim) {
    config->coaching.levels = settings::first_coaching_levels();
    config->coaching.levels["5"].enabled = true;
    connection.reader.lock()->emplace(reader());
    game.frame = practice(60);
    // The only difference in the setup from the test above: one focus of the segment loop is
    // enough to silence the aim from the training plan.
    queue.lock()->segment_loop.foci = 1;
    coaching_state.training_plan.set(
        driving::TrainingPlan{.id = "spa", .session = 3, .focus = {{.weakness = "corner_exit"}}});
    coaching_state.session_context.set(
        driving::DriverSessionContext{.intro = driving::IntroType::Familiar, .familiarity = 1});
    run(900);
    // Without this check the loop below would also pass if nothing had been said at all.
    ASSERT_THAT(spoken, testing::Not(testing::IsEmpty()));
    for (const char* aim : {"weakness.name.corner_exit", "tevintro.focus.consistency"})
        EXPECT_THAT(spoken, testing::Not(testing::Contains(testing::HasSubstr(texts.translate(aim)))));
}

TEST_F(Loop, a_long_greeting_leaves_time_for_what_comes_behind_it) {
    config->coaching.levels = settings::first_coaching_levels();
    config->coaching.levels["5"].enabled = true;
    config->coaching.explain_the_why = true;
    connection.reader.lock()->emplace(reader());
    game.frame = practice(0);
    game.frame->is_in_pit_lane = true;
    // The driving step is only a stub here, so the queue learns from this callback whether the car
    // is in the pit lane.
    in_driving = [this] { queue.lock()->situation.in_pits = game.frame->is_in_pit_lane; };
    coaching_state.session_context.set(driving::DriverSessionContext{
        .intro = driving::IntroType::LongBreak, .track_laps = 240, .track_sessions = 12, .days_break = 21});
    coaching_state.training_plan.set(
        driving::TrainingPlan{.id = "spa", .session = 3, .focus = {{.weakness = "corner_exit"}}});
    // The car stands in the pit lane for about a second, rolls for another and then has half a
    // minute on the track. All three lines must fit into that time.
    run(30);
    game.frame->speed = 60;
    run(30);
    game.frame->is_in_pit_lane = false;
    run(900);
    ASSERT_EQ(spoken.size(), 3U) << testing::PrintToString(spoken);
    EXPECT_THAT(spoken[0], testing::HasSubstr("Welcome back"));
    EXPECT_THAT(spoken[1], testing::StartsWith("Practice"));
    EXPECT_THAT(spoken[2], testing::HasSubstr(texts.translate("weakness.name.corner_exit")));
    // Push answers true only if the queue takes the line, so the opening no longer holds back
    // other news by now.
    EXPECT_TRUE(
        queue.lock()->push({.category = "tire_warmup", .text = "Cold tires."}, connection.session_seconds));
}

TEST_F(Loop, who_leaves_a_race_hears_what_it_has_brought) {
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    run(10);
    queue.lock()->situation.race_or_qualifying = true;
    coaching_state.parting_words.set(
        std::vector<coaching::CoachingMessage>{{.key = "improve.plateau",
                                                .values = {{"sessions", "4"}},
                                                .trigger = coaching::Trigger::session_review,
                                                .category = "improvement"}});
    game.frame.reset();
    failures_left = 100;
    // The reader is dropped in the 182nd silent tick and the session ends in the one after. The
    // parting words belong to that end and must not come before it.
    run(182);
    EXPECT_TRUE(spoken.empty());
    run(10);
    EXPECT_THAT(spoken, testing::ElementsAre(testing::HasSubstr("4 sessions")));
}

TEST_F(Loop, who_quits_a_race_on_its_first_lap_comes_in_from_a_practice) {
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    game.frame->session.session_type = telemetry::session_type::race;
    game.frame->opponents.player_position = 3;
    run(100);
    game.frame.reset();
    run(190);
    // The new connection brings a practice. The race that was broken off before must leave nothing
    // behind, or the in lap would be taken for that of a race.
    game.frame = practice(180);
    game.frame->lap_number = 3;
    run(700);
    game.frame->lap_number = 4;
    run(30);
    game.frame->is_in_pit_lane = true;
    game.frame->speed = 60;
    run(60);
    EXPECT_TRUE(log.has("[SESSION] In lap - practice cooldown message"));
}

TEST_F(Loop, a_command_that_sits_on_the_reader_costs_only_frames) {
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    run(10);
    {
        const auto held = connection.reader.lock();
        // The ticks run on a thread of their own, since this one holds the lock. It is joined
        // inside the block, so the reader stays locked for all 250 ticks.
        std::thread([&] { run(250); }).join();
    }
    EXPECT_EQ(log.count("Reader lock contention"), 2U);
    // The 250 ticks last 8.25 s, more than the 6 s that a silent game is given. A locked reader is
    // not a silent one, so the frames are skipped, the flush goes on and the connection stays.
    EXPECT_EQ(calls["driving"], 10);
    EXPECT_EQ(calls["flush"], 8);
    EXPECT_FALSE(log.has("[DISCONNECTED]"));
    run(1);
    EXPECT_EQ(calls["driving"], 11);
}

// A tick that did wait would never end.
TEST_F(Loop, waits_for_nobody) {
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    // Works for whatever has a lock(). The ticks run on a second thread, so a loop that waited for
    // the lock would block the join for good.
    const auto run_while_held = [&](auto& shared) {
        const auto held = shared.lock();
        std::thread([&] { run(200); }).join();
    };
    run_while_held(queue);
    run_while_held(monitor);
    // Both runs of 200 ticks reach the driving step in full, so neither the queue nor the monitor
    // costs a single frame.
    EXPECT_EQ(calls["driving"], 400);
    game.frame.reset();
    run(200);  // until it is given up
    // Someone else is putting in a game by hand while this is held. The loop leaves out its own
    // attempts meanwhile, so the two cannot both fill the connection.
    run_while_held(connection.replacing);
    EXPECT_TRUE(log.has("Manual game connect in flight, skipping this attempt"));
    run(1);
    EXPECT_EQ(log.count("Session-scoped analyzers reset for disconnect"), 1U);
}

TEST_F(Loop, what_a_step_throws_is_reported_once) {
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    in_driving = [] { throw std::runtime_error("no corner 17"); };
    run(100);
    // The step is called again on each tick although it has thrown each time. Only the report is
    // kept to one, or a lasting fault would fill the log with 30 entries a second.
    EXPECT_EQ(calls["driving"], 100);
    EXPECT_EQ(log.count("no corner 17"), 1U);
    EXPECT_EQ(log.count("driving step ended by: no corner 17 (tests/loop/loop_test.cpp:"), 1U);
}

TEST_F(Loop, only_the_step_that_was_busy_is_asked_again) {
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    run(10);
    calls.clear();
    // Three refusals and then success make four calls. The overlays succeed at once, so calling
    // them again along with the busy step would show as a count above 1.
    busy["setup"] = 3;
    game.frame.reset();
    // A new connection within the 200 ticks would bring calls of its own and spoil the counts.
    failures_left = 1000;
    run(200);
    EXPECT_EQ(calls["setup finish"], 4);
    EXPECT_EQ(calls["overlays finish"], 1);
    EXPECT_EQ(calls["setup reset"], 4);
    EXPECT_EQ(calls["overlays reset"], 1);
}

TEST_F(Loop, work_for_a_busy_queue_is_done_later) {
    connection.reader.lock()->emplace(reader());
    game.frame = practice(180);
    game.frame->game_session_status = telemetry::GameSessionStatus::Active;
    run(10);
    queue.lock()->push({.priority = coaching::Priority::high, .category = "weather", .text = "rain"}, 0);
    // The change from active to menu is seen in the one tick during which the queue is locked. The
    // next tick finds the same menu and no change, so the clearing that is still owed has to be
    // remembered.
    game.frame->game_session_status = telemetry::GameSessionStatus::MenuOrInactive;
    {
        const auto held = queue.lock();
        std::thread([&] { run(1); }).join();
    }
    run(1);
    EXPECT_EQ(queue.lock()->lines_waiting(), 0U);
}

TEST_F(Loop, counts_the_ticks_that_come_late) {
    run(10);
    // Together with the 33 ms of the last tick this makes one interval of 100 ms. The others are
    // 33 ms and do not count as late.
    clock.advance(67ms);
    run(10);
    EXPECT_EQ(profiler.late_ticks(), 1U);
    EXPECT_EQ(profiler.max_tick_interval_us(), 100'000U);
}

TEST(LoopThread, a_late_tick_is_not_made_up_for_and_an_early_one_not_made_twice) {
    // The ticks lie on a grid of 33 ms from the last one, and the next free point is taken. At 133
    // ms four points have passed, so the fifth at 165 ms is next and the missed ones are dropped.
    // A time before the last tick still leads to 33 ms, not back to the last tick.
    const Instant last = std::chrono::steady_clock::now();
    EXPECT_EQ(next_tick(last, last + 1ms), last + 33ms);
    EXPECT_EQ(next_tick(last, last + 133ms), last + 165ms);
    EXPECT_EQ(next_tick(last, last - 1ms), last + 33ms);
}

TEST(Connector, starts_nothing_while_an_old_attempt_hangs) {
    const LogCapture log;
    BlockingPool pool;
    std::promise<void> release;
    // A shared future can be copied into the callback and waited on in more than one attempt.
    const std::shared_future<void> released = release.get_future().share();
    Connector connector(
        pool,
        [released](names::GameKind, const auto&) -> Connector::Connected {
            released.wait();
            return tl::unexpected(TelemetryError{TelemetryError::Kind::GameNotRunning});
        },
        1ms);
    int waited = 0;
    // The last argument above makes a step of the wait 1 ms, so the attempt is given up almost at
    // once while the text still speaks of 10 s. The callback runs between the steps, nine times in
    // all.
    EXPECT_EQ(connector.attempt(names::GameKind::LMU, {}, [&] { ++waited; }).error().text(),
              "Connection failed: Connection timed out after 10s");
    EXPECT_EQ(waited, 9);
    // The first call still sits in the pool. A second one beside it would tie up another thread on
    // the same game, so the attempt is refused at once.
    EXPECT_EQ(connector.attempt(names::GameKind::LMU, {}, [] {}).error().text(),
              "Connection failed: the previous attempt has not returned yet");
    // The release has to come first, as the pool would otherwise never become idle. After that the
    // connector accepts attempts again and passes on the error of the game itself.
    release.set_value();
    pool.wait_until_idle();
    EXPECT_EQ(connector.attempt(names::GameKind::LMU, {}, [&] { pool.wait_until_idle(); }).error().kind,
              TelemetryError::Kind::GameNotRunning);
}

TEST(Connector, ends_a_connection_without_waiting_and_before_the_next_one) {
    struct SlowReader final : ScriptedReader {
        SlowReader(Game& game, std::shared_future<void> released, std::atomic<bool>& has_ended)
            : ScriptedReader(game), released(std::move(released)), has_ended(has_ended) {}
        // Set in the destructor, so it tells that the reader is gone altogether and not merely
        // that its disconnect has returned. It is atomic because the reader ends on another
        // thread.
        ~SlowReader() override { has_ended = true; }
        void disconnect() override { released.wait(); }
        std::shared_future<void> released;
        std::atomic<bool>& has_ended;
    };
    BlockingPool pool;
    Game game;
    std::promise<void> release;
    std::atomic<bool> has_ended = false;
    Connector connector(
        pool,
        [&](names::GameKind, const auto&) -> Connector::Connected {
            // Checked at the start of the new connection: the old reader must be gone by then, so
            // that two never hold the same game.
            EXPECT_TRUE(has_ended);
            return tl::unexpected(TelemetryError{TelemetryError::Kind::GameNotRunning});
        },
        1ms);
    connector.end({std::make_unique<SlowReader>(game, release.get_future().share(), has_ended), {}});
    // The disconnect still waits for the release, so end() has returned without it.
    EXPECT_FALSE(has_ended);
    int waited = 0;
    const auto release_once = [&] {
        // Only the first call may release, because setting a promise twice throws.
        if (waited++ == 0) release.set_value();
    };
    EXPECT_EQ(connector.attempt(names::GameKind::F1, {}, release_once).error().kind,
              TelemetryError::Kind::GameNotRunning);
    EXPECT_GT(waited, 0);
}

}
