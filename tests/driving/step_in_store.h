/*
 * Turns single telemetry frames into complete runs of the driving step, with three database
 * handles on one folder behind it. next_tick() passes a frame through the drive story and packs
 * the result into a FrameTick; run() gives that tick to the step and then works off what was left
 * to the pool and the two writers. The caller moves the clock between ticks. Members are built
 * from top to bottom and torn down in reverse, so the step goes before what it refers to, and the
 * databases before their folder.
 */
#pragma once
#include "base/notices.h"
#include "coaching/practice/focus_writer.h"
#include "coaching/queue/message_queue.h"
#include "database/store_folder.h"
#include "driving/coaching_state.h"
#include "driving/live_rows.h"
#include "driving/step/driving_step.h"
#include "settings/settings.h"
#include "telemetry/loop_stage.h"
#include "telemetry/story/drive_story.h"

// The real driving step over the real queue and the real store, in a folder of their own and on a clock that
// somebody moves.
struct StepInStore {
    StoreFolder folder;
    ManualClock& clock = folder.clock;
    Guarded<database::Database> store{database::Database::open(folder.files, folder.program).value()};
    Guarded<database::Database> samples{
        database::Database::open_samples(folder.files, folder.program).value()};
    Guarded<database::Database> reader{
        database::Database::open_read_only(folder.files, folder.program).value()};
    Notices notices{[](EventName, const std::string&) {}};
    database::SampleWriter sample_writer{samples, &notices};

    Texts texts{1};
    coaching::CoachingLog coaching_log;
    coaching::VoiceLink voice;
    std::pair<Sender<coaching::TipEvent>, Receiver<coaching::TipEvent>> tips =
        make_channel<coaching::TipEvent>();
    Guarded<coaching::MessageQueue> queue{std::in_place, texts, coaching_log, voice, tips.first};

    tracks::SectionData sections;
    std::span<const driving::Analysis> table;
    SystemClock watch;
    Profiler profiler{watch, 83'000};
    driving::LiveRows rows;
    driving::CoachingState coaching_state;
    BlockingPool pool;
    coaching::FocusWriter focus_writer{store};
    // Looked up at the time of the call, so a test may set it after construction. While it is
    // empty, a written lap passes without a call.
    std::function<void(const driving::LapResult&, database::Database&)> lap_written;
    // Good for one question: the step's callback returns it and sets it back to false.
    bool has_found_laps = false;
    driving::DrivingStep step{{.clock = clock,
                               .profiler = profiler,
                               .store = store,
                               .reader = reader,
                               .samples = sample_writer,
                               .pool = pool,
                               .queue = queue,
                               .texts = texts,
                               .sections = sections,
                               .home = folder.path,
                               .rows = rows,
                               .coaching_state = coaching_state,
                               .emit = [](std::string_view, const std::string&) {},
                               .lap_written =
                                   [this](const driving::LapResult& lap, database::Database& db) {
                                       if (lap_written) lap_written(lap, db);
                                   },
                               .analyses = table,
                               .notices = &notices,
                               .focus_writer = &focus_writer,
                               .has_found_laps = [this] { return std::exchange(has_found_laps, false); }}};

    names::GameKind game = names::GameKind::ACC;
    telemetry::DriveStory story;
    std::optional<telemetry::LapPhase> phase = telemetry::LapPhase::HotLap;  // none: as the story tells it
    std::shared_ptr<settings::Config> config = std::make_shared<settings::Config>();
    Instant connected = clock.now();
    std::uint32_t ticks = 0;
    bool waits_for_samples = true;

    explicit StepInStore(tracks::SectionData known_sections = {},
                         std::span<const driving::Analysis> table = driving::analysis_table(),
                         const std::filesystem::path& left_behind = {})
        : folder(left_behind), sections(std::move(known_sections)), table(table) {
        // The three handles are open by now, since members are built before this body runs. A
        // failed attach ends the whole process, not just one test.
        if (!store.lock()->attach_samples() || !reader.lock()->attach_samples()) std::abort();
        config->telemetry.selected_game.clear();
    }

    telemetry::FrameTick next_tick(telemetry::TelemetryData frame) {
        // The story has to read the frame before it is moved into the tick. `phase` replaces just
        // the tick's phase: with HotLap set, `events` still tells the change that the story saw.
        const telemetry::DriveEvents events =
            story.step(frame, clock.now(), config->telemetry.spectator_mode);
        return {.frame = std::make_shared<const telemetry::TelemetryData>(std::move(frame)),
                .settings = config,
                .game = game,
                .phase = phase.value_or(events.phase.to),
                .events = events,
                .at = clock.now(),
                .now = seconds_between(connected, clock.now()),
                .tick = ++ticks,
                .spectator = config->telemetry.spectator_mode};
    }
    // The other threads are done before the next tick, so that every run is the same.
    void run(const telemetry::FrameTick& tick) {
        run_as_the_loop_does(tick);
        wait_for_other_threads();
    }
    void wait_for_other_threads() {
        // The pool goes first, so that whatever its jobs leave for the writers is there to be
        // worked off below.
        pool.wait_until_idle();
        // The empty callback just asks whether the store is free. If it is held, the focus work
        // stays queued for a later call instead of being tried on this thread.
        if (store.try_with([](database::Database&) {}))  // a test may be holding it
            while (focus_writer.work_on_next()) {}
        if (waits_for_samples) sample_writer.drain(std::chrono::minutes(1));
    }
    void run_as_the_loop_does(const telemetry::FrameTick& tick) {
        // A new session clears the step before its first tick is kept and run, so that tick does
        // not meet the state of the old session.
        if (tick.events.session_begins) step.reset(telemetry::SessionBreak::new_session);
        step.keep_rows(tick.at);
        step.run(tick);
        // next_tick() counts from 1, so the first flush comes with the 30th frame and the next
        // with the 60th. The mark comes before the flush, so that its time counts for its own
        // stage.
        if (tick.tick % 30 != 0) return;
        telemetry::mark(profiler, telemetry::LoopStage::flush_buffer);
        step.flush_samples();
    }
};
