/*
 * Exports a setup while the game still sits in its menus, so that it is ready before the first
 * frame. One path posts the export and leaves the answer in a channel, which a later call polls to
 * announce the file. The other serves the race garage and waits for its answer on the spot.
 */
#include "settings/settings.h"
#include "setups/garages/garage.h"
#include "setups/step/step_state.h"
#include "telemetry/lmu/garage/race_garage.h"

// Setups for sessions that send no frames yet.
namespace setups {

void export_from_menus(StepState& state, const telemetry::MenuContext& menu) {
    // RaceRoom's pause looks the same, and what is being driven has a better file already.
    if (state.car && state.car->seat.car == menu.car && state.car->seat.track == menu.track) return;
    if (state.menus.pair == std::pair(menu.car, menu.track)) return;
    const auto settings = state.parts.settings();
    const auto game = names::game_id_from_str(settings->telemetry.selected_game);
    if (!game || !garage_of(*game) || !settings->setup_engineer.auto_apply_enabled
        || settings->telemetry.spectator_mode)
        return;
    // Noted only after the settings have passed, so switching auto-apply on later still exports
    // for this pair.
    state.menus.pair = {menu.car, menu.track};
    step_log.info("[SETUP] Game in menus with car/track known: {}/{} - pre-exporting setup", menu.car,
                  menu.track);
    // A new channel for each export keeps a late answer for the previous pair from being taken for
    // this one.
    state.menus.answers = make_channel<ExportAnswer>();
    post_export(state.parts.exporter,
                {.occasion = Occasion::menus, .seat = seat_of(*game, menu.car, menu.track, menu.extra)},
                state.menus.answers.first);
}

void tell_of_menu_export(StepState& state) {
    if (const auto answer = state.menus.answers.second.try_receive())
        state.menus.is_untold = answer->result.has_value();
    if (!state.menus.is_untold) return;
    const auto line = engineers_line("session.setup_ready_menu", coaching::Priority::low);
    // If the queue cannot be had right now, the line stays untold and the next call tries again.
    state.menus.is_untold = !state.parts.queue.try_with(
        [&](coaching::MessageQueue& queue) { queue.push(line, state.parts.loop_seconds); });
}

bool export_for_race_garage(const Exporter& exporter, const telemetry::lmu::RaceGarage& garage) {
    auto [sender, answers] = make_channel<ExportAnswer>();
    post_export(exporter,
                {.occasion = Occasion::race_garage,
                 .seat = seat_of(names::GameKind::LMU, garage.livery, garage.track),
                 .variant = {SessionKind::race, garage.is_wet},
                 .air_temp = garage.ambient_temp,
                 .track_temp = garage.track_temp},
                std::move(sender));
    // Blocks the caller for up to 30 seconds; no answer by then counts as a failure.
    const auto answer = answers.receive_for(std::chrono::seconds(30));
    return answer && (answer->result || answer->result.error().code == fixed_setup);
}

}
