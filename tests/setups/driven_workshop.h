/*
 * Runs the real telemetry loop on a game frame that the test edits by hand, to see setups exported
 * and tips spoken from end to end. A test starts the game, enters a session, leaves the pits and
 * lets run advance time; finish_lap and come_in move the drive on. The loop reads a copy of the
 * frame at each read, and run moves the clock and the frame's own times in step. What was said and
 * emitted gathers in heard and events.
 */
#pragma once
#include "base/log.h"
#include "coaching/queue/fake_speaker.h"
#include "driving/coaching_state.h"
#include "driving/driving_snapshot.h"
#include "driving/live_rows.h"
#include "loop/telemetry_loop.h"
#include "setups/step/setup_step.h"
#include "setups/workshop.h"
#include "simulator/floats.h"
#include "telemetry/frame/session_codes.h"

namespace setups {

// Turns a callback into a telemetry source. An empty answer becomes NoNewData, so a stopped game
// looks like silence and not like a lost connection.
struct ScriptedReader final : telemetry::TelemetryReader {
    using Read = std::function<std::optional<telemetry::TelemetryData>()>;
    explicit ScriptedReader(Read read) : read(std::move(read)) {}
    Read read;

    tl::expected<void, telemetry::TelemetryError> connect() override { return {}; }
    tl::expected<telemetry::TelemetryData, telemetry::TelemetryError> read_frame() override {
        if (auto frame = read()) return std::move(*frame);
        return tl::unexpected(telemetry::TelemetryError{telemetry::TelemetryError::Kind::NoNewData});
    }
    void disconnect() override {}
    [[nodiscard]] std::string_view game_name() const override { return "the game"; }
};

// The real loop, setup step, exporter, queue and store. Somebody else plays the game, the voice and the lap
// timer.
struct DrivenWorkshop : Workshop {
    // The body runs after all members exist, so it may use config although that is declared
    // further down.
    DrivenWorkshop() {
        config->ui.always_display_overlays = false;
        config->coaching.levels = settings::first_coaching_levels();
        config->setup_engineer.auto_apply_enabled = true;
        frame.car = seat.car;
        frame.track = seat.track;
        frame.game_session_status = telemetry::GameSessionStatus::Active;
        frame.session = {
            .session_phase = telemetry::session_phase::running, .track_temp = 30, .ambient_temp = 22};
        frame.tyre_compound_name = "DRY";
        frame.tyre_core_temp = simulator::all_wheels(85);
        frame.tyre_pressure = simulator::all_wheels(27);
        frame.tc_level = frame.abs_level = 2;
        frame.brake_bias = 78;
        frame.fuel_capacity = 120;
    }
    void start_game() {
        is_running = true;
        // Places the reader straight into the connection, because the loop's own connector always
        // answers that no game is running. Clearing is_running later stops the frames but leaves
        // the reader in place.
        connection.reader.lock()->emplace(
            telemetry::ActiveReader{.reader = std::make_unique<ScriptedReader>(
                                        [this] { return is_running ? std::optional(frame) : std::nullopt; }),
                                    .game = seat.game});
    }
    // Starts parked in the pits on lap 1. The frame's session index is taken from live, the same
    // id under which finish_lap stores laps, so the frame and the database speak of one session.
    void enter(std::uint8_t type, float seconds_left = 3600) {
        rows.session.set(begin_session(type));
        frame.session.session_type = type;
        frame.session.session_index = static_cast<std::int32_t>(*live);
        frame.session.time_remaining_ms = seconds_left * 1000;
        frame.lap_number = 1;
        frame.speed = 0;
        frame.is_in_pit = frame.is_in_pit_lane = true;
    }
    // The exporter is done before the next tick, so that every run is the same.
    void run(std::chrono::milliseconds time) {
        using namespace std::chrono_literals;
        // Time goes in steps of 33 ms and is rounded up: 20 seconds make 607 ticks.
        for (; time > 0ms; time -= 33ms) {
            // Comes ahead of the tick, so that a change it makes to the frame is seen in the same
            // tick.
            before_tick();
            loop.tick();
            // The coach only leaves its line in to_say; it is spoken once the tick has returned.
            // The exchange empties the slot, so no line is said twice.
            if (const auto line = std::exchange(to_say, std::nullopt)) speak(*line);
            clock.advance(33ms);
            frame.timestamp += 0.033;
            frame.current_lap_time_ms += 33;
            // Speed is in km/h, hence the division: 180 km/h is 50 m/s, or 1.65 m a tick.
            frame.distance += frame.speed / 3.6F * 0.033F;
            // Waits on three ticks in a row out of 61, about every two seconds, instead of on each
            // one. The count carries on across calls of run.
            if (++ticks % 61 <= 2) wait();
        }
        // The last wait lets the caller check results as soon as run returns, even after a time of
        // zero.
        wait();
    }
    void leave_pits() {
        frame.is_in_pit = frame.is_in_pit_lane = false;
        frame.speed = 180;
    }
    void come_in() {
        frame.is_in_pit = frame.is_in_pit_lane = true;
        frame.speed = 0;
        run(std::chrono::seconds(20));
    }
    // Plays the driver loading the exported file: its cold pressures appear in the game. There
    // must have been an export, as the pointer is not checked.
    void load_setup() { frame.cold_tyre_pressure = exporter.last_export()->cold_psi; }
    // At the line. What the store has of it.
    std::int64_t finish_lap(const database::CompletedLap& lap) {
        // The lap is stored under the current number, and only then does the frame move on to the
        // next. Completing it and marking it valid both need the id from here.
        const auto id = create_lap(db, {*live, frame.lap_number++, 180, {}, seat.stored_car()}).value();
        must(complete_lap(db, id, lap));
        must(set_lap_valid(db, id, true));
        frame.distance = 0;
        frame.current_lap_time_ms = 0;
        return id;
    }

    telemetry::TelemetryData frame;
    // With voice_fails set, synthesis returns an error, which lets a test follow a line that could
    // not be spoken.
    bool is_running = false, voice_fails = false;
    std::vector<std::string> heard, events;
    std::uint32_t ticks = 0;
    // Does nothing by default, since calling an empty std::function would throw.
    std::function<void()> before_tick = [] {};

    // The step and the loop ask for this pointer through callbacks, so a change to the settings in
    // mid-run reaches both.
    std::shared_ptr<settings::Config> config = std::make_shared<settings::Config>();
    Texts words{1};
    coaching::CoachingLog coaching_log;
    coaching::VoiceLink voice;
    // Needs words, coaching_log and voice at construction, so it must stay below them.
    Guarded<coaching::MessageQueue> queue{std::in_place, words, coaching_log, voice,
                                          Sender<coaching::TipEvent>()};
    Profiler profiler{clock, 83'000};
    telemetry::GameConnection connection;
    Guarded<telemetry::PacketMonitor> monitor;
    driving::CoachingState coaching_state;
    driving::LiveRows rows;
    Snapshot<std::optional<Findings>> findings;
    GarageSetup in_garage;
    BlockingPool pool;
    // Stands above loop because loop takes its two steps from it while being built. It is also
    // destroyed after loop for the same reason.
    SetupStep step{{.exporter = exporter,
                    .store = store.write,
                    .queue = queue,
                    .texts = words,
                    .rows = rows,
                    .coaching_state = coaching_state,
                    .findings = findings,
                    .in_garage = in_garage,
                    .emit = [this](std::string_view, std::string json) { events.push_back(std::move(json)); },
                    .settings = [this] { return config; },
                    .loop_seconds = connection.session_seconds}};

    void speak(const coaching::SpokenLine& line) {
        auto speaker = coaching::fake_speaker([this](const std::string& text) { heard.push_back(text); });
        if (voice_fails)
            speaker.synthesize = [](const auto&) -> Result<coaching::Sound> { return fail("hoarse"); };
        coaching::speak_line(line, queue, speaker, clock);
        // No sound is really played, so the voice is free again at once and the next line need not
        // wait.
        voice.idle = true;
    }
    loop::TelemetryLoop loop{
        {.clock = clock,
         .profiler = profiler,
         .connection = connection,
         .packet_monitor = monitor,
         .settings = [this] { return config; },
         .change_settings = [](auto) {},
         .emit = [](std::string_view, const std::string&) {},
         .connector = loop::Connector(pool,
                                      [](names::GameKind, const auto&) -> loop::Connector::Connected {
                                          return tl::unexpected(telemetry::TelemetryError{
                                              telemetry::TelemetryError::Kind::GameNotRunning});
                                      }),
         .silence = loop::Silence(pool, [](names::GameKind) { return true; }),
         .coach = loop::Coach(
             {.profiler = profiler,
              .queue = queue,
              .texts = words,
              .log = coaching_log,
              .coaching_state = coaching_state,
              .speak = [this](coaching::SpokenLine line) { to_say = std::move(line); },
              .stop_playback = [] {},
              .reopen_rows = [this](auto unheard) { post_rows_reopened(exporter, std::move(unheard)); }}),
         .steps = {.setup = step.step(), .setup_evidence = step.evidence_step()}}};
    // Holds a single line: a second one from the same tick would replace the first.
    std::optional<coaching::SpokenLine> to_say;
};

}
