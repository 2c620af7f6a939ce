#include "app/subsystems/loop.h"

#include "coaching/coaching_warning.h"
#include "loop/watchdog.h"
#include "setups/exporter/orders.h"
#include "telemetry/game_detection.h"
#include "voice/speaker.h"
#include "voice/voice.h"

namespace app {

namespace {

loop::CoachParts coach_parts(AppState& state, Coaching& coaching, voice::Voice& voice, Game& game,
                             Driving& driving, const Setups& setups) {
    return {.profiler = game.profiler,
            .queue = *coaching.queue,
            .texts = coaching.texts,
            .log = *coaching.log,
            .coaching_state = driving.coaching_state,
            .speak =
                [&](coaching::SpokenLine line) {
                    state.pool.run("in-car-line", [&, line = std::move(line)] {
                        coaching::speak_line(line, *coaching.queue, voice::speaker_of(voice), state.clock);
                    });
                },
            .prepare_speech =
                [&](coaching::PresynthesisLine line) {
                    state.pool.run("presynthesis", [&, line = std::move(line)] {
                        coaching::presynthesize_line(line, *coaching.queue, voice::presynthesizer_of(voice));
                    });
                },
            .stop_playback = [&voice] { std::ignore = voice.tell(voice::Stop{.makes_room = true}); },
            .can_speak = [&voice] { return voice.is_loaded(); },
            .reopen_rows =
                [&setups](std::vector<coaching::InCarRow> rows) {
                    setups::post_rows_reopened(setups.exporter, std::move(rows));
                },
            .warn_no_features =
                [&state] {
                    coaching::coaching_warning.emit(
                        state.emit, {.type = "no_features_enabled",
                                     .message = "Coaching is enabled but no features are selected. "
                                                "Enable features in Settings."});
                }};
}

}

Loop::Loop(AppState& state, settings::SettingsStore& settings, Coaching& coaching, voice::Voice& voice,
           Game& game, Driving& driving, const Setups& setups) {
    const auto change_settings = [&state, &settings](std::function<void(settings::Config&)> edit) {
        state.pool.run("change-settings",
                       [&settings, edit = std::move(edit)] { return settings.change(edit); });
    };
    state.with_windows.emplace_back([&, change_settings] {
        thread = state.run_loop(std::make_unique<loop::TelemetryLoop>(
            loop::LoopParts{.clock = state.clock,
                            .profiler = game.profiler,
                            .connection = game.connection,
                            .packet_monitor = game.packet_monitor,
                            .settings = [&settings] { return settings.get(); },
                            .change_settings = change_settings,
                            .emit = state.emit,
                            .connector = loop::Connector(state.pool, game.game_switch.connect),
                            .silence = loop::Silence(
                                state.pool, [](names::GameKind game) { return telemetry::is_running(game); },
                                telemetry::runs_for_another_account),
                            .coach = loop::Coach(coach_parts(state, coaching, voice, game, driving, setups)),
                            .steps = state.steps,
                            .windows = state.overlay_windows,
                            .heartbeat = &heartbeat,
                            .hot_lap_active = &hot_lap_active}));
        watchdog = loop::start_watchdog({game.profiler, heartbeat, hot_lap_active});
    });
}

}
