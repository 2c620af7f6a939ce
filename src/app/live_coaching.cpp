#include "app/live_coaching.h"

#include "base/log.h"
#include "coaching/tips_writer.h"
#include "driving/driving_step.h"
#include "loop/events.h"
#include "loop/loop_thread.h"
#include "loop/watchdog.h"
#include "platform/folders.h"

namespace app {
namespace {

loop::CoachParts coach_parts(AppState& state) {
    const coaching::Speak speak = [](const coaching::SpokenLine&) -> Result<> {
        return fail("TTS engine not initialized");
    };
    return {.queue = *state.queue,
            .texts = *state.texts,
            .log = *state.coaching_log,
            .driver = state.coaching,
            .speak =
                [&state, speak](coaching::SpokenLine line) {
                    state.pool.run("in-car-line", [&state, speak, line = std::move(line)] {
                        coaching::speak_line(line, *state.queue, speak, state.clock);
                    });
                },
            .warn_no_features =
                [emit = state.windows.emitter()] {
                    loop::coaching_warning.tell(
                        emit, {.type = "no_features_enabled",
                               .message = "Coaching is enabled but no features are selected. "
                                          "Enable features in Settings."});
                }};
}

// What the driving step does for the loop. It lives as long as the functions do.
void add_driving_step(loop::LoopParts& loop, AppState& state) {
    const auto step = std::make_shared<driving::DrivingStep>(
        driving::StepParts{.profiler = state.profiler,
                           .store = state.store->write,
                           .samples = state.store->samples,
                           .queue = *state.queue,
                           .lap_phase = state.lap_phase,
                           .texts = *state.texts,
                           .sections = state.tracks->sections,
                           .home = platform::home_folder().value_or(""),
                           .rows = state.live_rows,
                           .records = state.coaching,
                           .emit = state.windows.emitter()});
    loop.steps.driving = [step](const telemetry::FrameTick& tick) { step->run(tick); };
    loop.steps.focus = [step](const telemetry::FrameTick& tick) { step->judge_mind(tick); };
    loop.steps.frozen = [step](const telemetry::FrameTick& tick) { step->pass_over(tick); };
    loop.session.finish_session = [step] { return step->finish_session(); };
    loop.session.reset = [step](loop::SessionBreak why) {
        return why == loop::SessionBreak::disconnected ? step->disconnect() : step->begin_session();
    };
    loop.session.keep_ids = [step] { step->keep_rows(); };
    loop.flush_samples = [step] { step->flush_samples(); };
}

}

void start_coaching_queue(AppState& state) {
    auto [tips, written] = make_channel<coaching::TipEvent>();
    state.queue = std::make_unique<Guarded<coaching::MessageQueue>>(
        std::in_place, *state.texts, *state.coaching_log, state.voice, std::move(tips));
    const auto session = [&rows = state.live_rows] {
        const auto current = rows.session.get();
        return current ? current : rows.last_session.get();
    };
    state.tips_writer = coaching::start_tips_writer(
        std::move(written), coaching::TipsWriter(state.store->write, session, state.windows.emitter()));
}

void start_loop(AppState& state) {
    const auto change_settings = [&state](std::function<void(settings::Config&)> edit) {
        state.pool.run("change-settings",
                       [&state, edit = std::move(edit)] { return state.settings->change(edit); });
    };
    const auto connect = [&state](names::GameKind game, const telemetry::ReaderOptions& options) {
        return telemetry::create_telemetry_reader(game, options, state.clock);
    };
    loop::LoopParts parts{.clock = state.clock,
                          .profiler = state.profiler,
                          .connection = state.game,
                          .packet_monitor = state.packet_monitor,
                          .lap_phase = state.lap_phase,
                          .settings = [&state] { return state.settings->get(); },
                          .change_settings = change_settings,
                          .emit = state.windows.emitter(),
                          .connector = loop::Connector(state.pool, connect),
                          .coach = loop::Coach(coach_parts(state)),
                          .steps = {},
                          .session = {},
                          .windows = {},
                          .heartbeat = &state.loop_heartbeat,
                          .hot_lap_active = &state.hot_lap_active};
    add_driving_step(parts, state);
    state.loop = loop::start_telemetry_loop(std::make_unique<loop::TelemetryLoop>(std::move(parts)));
    state.watchdog = loop::start_watchdog({state.profiler, state.loop_heartbeat, state.hot_lap_active});
}

}
