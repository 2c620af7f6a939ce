#include "app/subsystems/driving.h"

#include "driving/driving_step.h"
#include "platform/folders.h"

namespace app {

Driving::Driving(AppState& state, Storage& storage, Coaching& coaching, const Tracks& tracks, Game& game) {
    auto& step =
        state.start<driving::DrivingStep>(driving::StepParts{.profiler = game.profiler,
                                                             .store = storage.store->write,
                                                             .samples = storage.store->samples,
                                                             .queue = *coaching.queue,
                                                             .lap_phase = game.lap_phase,
                                                             .texts = coaching.texts,
                                                             .sections = tracks.data.sections,
                                                             .home = platform::home_folder().value_or(""),
                                                             .rows = storage.live_rows,
                                                             .records = coaching_state,
                                                             .emit = state.emit});
    state.steps.focus.frame = [&step](const telemetry::FrameTick& tick) { step.judge_mind(tick); };
    state.steps.driving = {.tick = [&step](Instant) { step.keep_rows(); },
                           .flush = [&step] { step.flush_samples(); },
                           .frame = [&step](const telemetry::FrameTick& tick) { step.run(tick); },
                           .frozen = [&step](const telemetry::FrameTick& tick) { step.pass_over(tick); },
                           .finish_session = [&step] { return step.finish_session(); },
                           .reset =
                               [&step](telemetry::SessionBreak why) {
                                   return why == telemetry::SessionBreak::disconnected ? step.disconnect()
                                                                                       : step.begin_session();
                               }};
    state.modules.offer(coaching_state);
}

}
