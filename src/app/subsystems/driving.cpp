/*
 * Assembles the step that follows the driving on every tick and hands it to the loop. The setups
 * plug in first, because the callback they return for a written lap is one of the parts of the
 * step. Most other parts are references to stores and queues, or small callbacks that look
 * something up in the setups, the hardware or the game. The writers and the step itself live in
 * the app's list of subsystems, and before an exit they get a short time to finish.
 */
#include "app/subsystems/driving.h"

#include "coaching/practice/focus_writer.h"
#include "driving/step/driving_step.h"
#include "performance/hardware.h"
#include "platform/folders.h"
#include "setups/baselines/baselines.h"
#include "setups/exporter/exporter.h"
#include "voice/announce.h"

namespace app {

Driving::Driving(AppState& state, Storage& storage, Coaching& coaching, const Tracks& tracks, Game& game,
                 Setups& setups, voice::Voice& voice, const performance::HardwareCache& hardware) {
    const auto lap_written = setups.plug_in_steps(state, storage, coaching, coaching_state);
    const auto baseline_fuel = [&setups](names::GameKind of, std::string_view car, std::string_view track) {
        return setups::baseline_fuel_per_lap(*setups.baselines.loaded(of), car, track);
    };
    const auto ideal_pressures = [&setups](names::GameKind of,
                                           std::string_view car) -> std::optional<driving::PressurePerAxle> {
        const auto prepared = setups.exporter.prepared();
        // The window belongs to the car the export was last prepared for. If that was another car,
        // or the same car in another game, or no window is known, the answer is empty rather than
        // the pressures of the wrong car.
        const bool is_known =
            prepared->seat.game == of && prepared->seat.car == car && prepared->pressure_window;
        return is_known ? std::optional(prepared->pressure_window->ideal_hot_psi) : std::nullopt;
    };
    const auto is_weak_machine = [&hardware] {
        const auto tier = hardware.cached_hardware_tier();
        // A tier that has not been measured yet counts as not weak, since only the cached value is
        // looked at here.
        return tier && *tier < performance::HardwareTier::High;
    };
    // Reading the flag also clears it, so one find by the game's side is reported to the step
    // once. The exchange does both at once, so a find in between is not lost.
    const auto has_found_laps = [&game] { return game.has_found_laps.exchange(false); };
    const auto announce_pause = [&state, &voice, &texts = coaching.texts](bool begins) {
        // Speaking waits, so it goes to the pool and not on the calling thread. begins is copied
        // because the job may run after this call has returned; the rest is held by reference and
        // lives on.
        state.pool.run("coaching-pause", [&, begins] {
            (begins ? voice::speak_coaching_paused : voice::speak_coaching_resumed)(voice, texts);
        });
    };
    auto& samples = state.start<database::SampleWriter>(storage.store->samples, &state.notices);
    // Gives samples that are still waiting up to a second to be written.
    state.before_exit.emplace_back([&samples] { samples.drain(std::chrono::seconds(1)); });
    auto& focus_writer = state.start<coaching::FocusWriter>(storage.store->write);
    state.start<std::jthread>(coaching::start_focus_writer(focus_writer));
    auto& step =
        state.start<driving::DrivingStep>(driving::StepParts{.clock = state.clock,
                                                             .profiler = game.profiler,
                                                             .store = storage.store->write,
                                                             .reader = storage.store->read,
                                                             .samples = samples,
                                                             .pool = state.pool,
                                                             .queue = *coaching.queue,
                                                             .texts = coaching.texts,
                                                             .sections = tracks.data.sections,
                                                             .home = platform::home_folder().value_or(""),
                                                             .rows = storage.live_rows,
                                                             .coaching_state = coaching_state,
                                                             .emit = state.emit,
                                                             .baseline_fuel = baseline_fuel,
                                                             .ideal_pressures = ideal_pressures,
                                                             .lap_written = lap_written,
                                                             .notices = &state.notices,
                                                             .focus_writer = &focus_writer,
                                                             .is_weak_machine = is_weak_machine,
                                                             .has_found_laps = has_found_laps,
                                                             .announce_pause = announce_pause});
    state.before_exit.emplace_back([&step, &focus_writer] {
        // The practice is closed first, within 300 ms, since that may give the focus writer its
        // last work. Only if it was closed is the writer waited for, up to a second more; the
        // result is ignored because the exit goes on regardless.
        if (step.close_practice(std::chrono::milliseconds(300)))
            std::ignore = focus_writer.drain(std::chrono::seconds(1));
    });
    state.steps.state_of_mind = step.state_of_mind_step();
    state.steps.driving = step.step();
    state.modules.offer(coaching_state);
}

}
