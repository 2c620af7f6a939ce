#include "app/subsystems/driving.h"

#include "driving/driving_step.h"
#include "platform/folders.h"
#include "setups/baselines/baselines.h"

namespace app {

Driving::Driving(AppState& state, Storage& storage, Coaching& coaching, const Tracks& tracks, Game& game,
                 const Setups& setups) {
    const auto baseline_tc = [&setups](names::GameKind of, std::string_view car, std::string_view track) {
        return setups::baseline_tc_level(*setups.baselines.loaded(of), car, track);
    };
    auto& samples = state.start<database::SampleWriter>(storage.store->samples, &state.notices);
    state.before_exit.emplace_back([&samples] { samples.drain(std::chrono::seconds(1)); });
    auto& step =
        state.start<driving::DrivingStep>(driving::StepParts{.profiler = game.profiler,
                                                             .store = storage.store->write,
                                                             .reader = storage.store->read,
                                                             .samples = samples,
                                                             .pool = state.pool,
                                                             .queue = *coaching.queue,
                                                             .lap_phase = game.lap_phase,
                                                             .texts = coaching.texts,
                                                             .sections = tracks.data.sections,
                                                             .home = platform::home_folder().value_or(""),
                                                             .rows = storage.live_rows,
                                                             .coaching_state = coaching_state,
                                                             .emit = state.emit,
                                                             .baseline_tc = baseline_tc,
                                                             .notices = &state.notices});
    state.steps.focus = step.focus_step();
    state.steps.driving = step.step();
    state.modules.offer(coaching_state);
}

}
