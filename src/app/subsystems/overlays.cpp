#include "app/subsystems/overlays.h"

#include "coaching/queue/current_line.h"
#include "coaching/queue/message_queue.h"
#include "loop/events.h"
#include "overlays/monitor_watch.h"

namespace app {
namespace {

std::optional<coaching::CoachingMessage> line_to_read(const Coaching& coaching, Instant now) {
    const auto queue = coaching.queue->try_lock();
    if (!queue) return std::nullopt;
    if (auto line = coaching::current_line(*queue)) return line;
    const auto answer = coaching.unspoken_answer.get();
    if (now >= answer->until) return std::nullopt;
    return coaching::CoachingMessage{.text = answer->text};
}

overlays::BuilderParts builder_parts(AppState& state, Overlays& own, Coaching& coaching, Game& game,
                                     Driving& driving, const Setups& setups) {
    using overlays::Overlay;
    return {.clock = state.clock,
            .texts = coaching.texts,
            .coaching_state = driving.coaching_state,
            .spectator = game.connection.spectator_state,
            .setup_findings = setups.findings,
            .safety_car = own.safety_car,
            .hooks = own.hooks,
            .current_line = [&state, &coaching] { return line_to_read(coaching, state.clock.now()); },
            .emit = state.emit,
            .visible = [&own] { return own.windows.visible(); },
            .send = [&state](const Overlay& overlay, EventName event,
                             const std::string& json) { state.windows.emit(event, json, overlay.label()); }};
}

}

Overlays::Overlays(AppState& state, settings::SettingsStore& settings, Coaching& coaching, Game& game,
                   Driving& driving, const Setups& setups)
    : windows(state.windows, settings, state.pool, state.edition),
      layouts(settings, windows, state.edition),
      builder(builder_parts(state, *this, coaching, game, driving, setups)) {
    state.modules.offer(windows);
    state.modules.offer(layouts);
    state.modules.offer(builder);
    state.steps.overlays = builder.step();

    const auto show_live_layout = [this, &state] {
        state.pool.run("overlay-layout", [this] { layouts.show_live_layout(); });
    };
    state.overlay_windows = {
        .hide_all = [this] { windows.hide_overlays_on_disconnect(); },
        .restore = [this] { windows.restore_overlays_on_reconnect(); },
        .restore_after_pause = [this] { windows.restore_overlays_after_pause(); },
        .layout_ready = [this](bool ready) { windows.emit_layout_ready(ready); },
        .live_session =
            [this](std::optional<std::string> kind) { layouts.note_live_session(std::move(kind)); },
        .show_layout = [show_live_layout](const std::string&) { show_live_layout(); }};
    // Whoever ends positioning mode: a session that has begun meanwhile gets its layout, and the pages look
    // again at the game.
    positioning_watch =
        settings.subscribe([&, show_live_layout, was_on = settings.get()->ui.always_display_overlays](
                               const settings::SettingsChange&) mutable {
            const auto config = settings.get();
            const bool is_on = config->ui.always_display_overlays;
            if (!std::exchange(was_on, is_on) || is_on) return;
            show_live_layout();
            if (game.connection.last_frame.get()->frame)
                loop::connection_status_changed.emit(
                    state.emit, {.connected = true, .game_id = config->telemetry.selected_game});
        });

    state.with_windows.emplace_back([this, &state, &settings] {
        windows.start();
        monitor_watch = overlays::start_monitor_watch(state.windows, settings,
                                                      [this] { windows.rehome_overlay_windows(); });
    });
}

}
