/*
 * Makes one frame of telemetry from each new state of the game's pages, and adds the other cars
 * from the broadcasting connection when there is one. read_frame first asks take_new_pages whether
 * there is anything new, then brings the broadcast up to date, builds the frame and lets the parts
 * of Memory complete it in turn. Later steps use fields that earlier ones have set, so their order
 * counts. Memory lives as long as the connection: disconnect replaces it along with the pages.
 */
#include "telemetry/acc/driver_reader.h"

#include "telemetry/acc/connect.h"
#include "telemetry/acc/frame.h"
#include "telemetry/acc/log_target.h"
#include "telemetry/frame/session_codes.h"

namespace telemetry::acc {

using Kind = TelemetryError::Kind;

tl::expected<void, TelemetryError> DriverReader::connect() {
    if (auto connected = connect_to_pages(pages_); !connected) return connected;
    // The other cars are an extra: if this fails, it is only logged and the connection still
    // succeeds.
    open_broadcasting();
    target.info("Connected to Assetto Corsa Competizione");
    return {};
}

void DriverReader::open_broadcasting() {
    const std::uint16_t port = options_.acc_broadcasting_port;
    if (auto opened = link_.open(); !opened) {
        target.info("Failed to initialize ACC Broadcasting on port {}: {} (opponent data unavailable)", port,
                    opened.error().text);
        return;
    }
    link_.enrol();
    target.info("ACC Broadcasting client initialized on port {} (protocol v4, 100ms updates)", port);
}

tl::expected<void, TelemetryError> DriverReader::take_new_pages(Instant now) {
    if (!pages_.graphics.copy_frame()) return tl::unexpected(TelemetryError{Kind::NotConnected});
    const std::int32_t packet = pages_.graphics[graphics::packet];
    // last_packet is empty after a connection, and an empty optional differs from any number, so
    // the first packet counts as new.
    const bool changed = memory_.last_packet != packet;
    memory_.last_packet = packet;
    if (memory_.stale_timer.check(changed, now, std::chrono::seconds(3))) {
        // Kept for is_in_menus, which tells by it whether the game stopped because the driver left
        // the session. The next new packet clears it.
        memory_.stale_status = pages_.graphics[graphics::status];
        // The flag stays set until disconnect, so one connection explains only its first
        // standstill.
        if (!std::exchange(memory_.stale_reason_logged, true)) log_why_stale(pages_.graphics);
        return tl::unexpected(TelemetryError{Kind::ConnectionStale});
    }
    // An unchanged packet is no fault until the timer has run out; the caller gets no frame but is
    // told that nothing is new.
    if (!changed) return tl::unexpected(TelemetryError{Kind::NoNewData});
    memory_.stale_status.reset();
    // Copied only now, so an unchanged packet costs no more than the graphics page.
    pages_.physics.copy_frame();
    pages_.statics.copy();
    return {};
}

tl::expected<TelemetryData, TelemetryError> DriverReader::read_frame() {
    const Instant now = clock_.now();
    if (auto fresh = take_new_pages(now); !fresh) return tl::unexpected(std::move(fresh).error());
    // Comes before the client is asked for anything, so that track length, session and standings
    // below use the latest messages.
    follow_broadcasting();
    const broadcasting::Client* client = link_.client();
    // 0 stands for a length the broadcast has not told.
    const std::int32_t broadcast_length = client && client->track() ? client->track()->length : 0;
    const float track_length = memory_.track_length.metres(pages_.statics, broadcast_length);

    TelemetryData frame = car_frame(pages_, track_length, memory_.heading);
    // Goes into car_frame with the next frame as the last known heading.
    memory_.heading = *frame.player_heading;
    frame.last_sector_time =
        memory_.sectors.step(frame.sector_index, pages_.graphics[graphics::last_sector_time]);
    frame.cold_tyre_pressure = memory_.cold_pressures.update(pages_.graphics, frame.speed);
    frame.game_session_status = game_session_status(pages_.graphics[graphics::status]);
    const bool is_live = frame.game_session_status == GameSessionStatus::Active;
    // Until here the timestamp is the game's own clock. It goes in as game_clock and is replaced
    // by the one DrivingClock makes of it.
    frame.timestamp =
        memory_.clock.timestamp(frame, {.game_clock = frame.timestamp, .is_live = is_live, .now = now});
    // Has to come before the session count and the standings, which read the elapsed time and the
    // session type from it.
    frame.session = memory_.session.context(pages_, client);
    // Kept beyond the frame because is_paused reports no pause once the session is ending.
    memory_.session_ends = frame.session.session_ending;
    frame.signs.session = memory_.sessions.step(
        {.identity = {pages_.graphics[graphics::session_type], pages_.graphics[graphics::session_index]},
         .laps = pages_.graphics[graphics::completed_laps],
         .elapsed_ms = frame.session.session_elapsed_ms});
    memory_.laps.step(frame);
    fill_standings(frame, now);
    memory_.diagnostics.log(pages_, frame, now);
    return frame;
}

void DriverReader::follow_broadcasting() {
    (void)link_.update("");
    // Past this point the link has a client, which is dereferenced below without another check.
    if (!link_.is_up()) return;
    if (const auto attempts = link_.take_attempts(); attempts > 0)
        target.info("[BROADCAST_RECONNECT] Connection restored after {} attempts", attempts);
    const broadcasting::Client& client = *link_.client();
    // Has to happen before the merge, or cars of the old session would be mixed with the new ones.
    // The standings start again at the same moment, since what they remember is about those cars.
    if (client.heard().session && memory_.cars.begin_if_new(*client.heard().session))
        memory_.standings.begin_session();
    memory_.cars.merge(client);
    if (memory_.counts_cars.is_due(clock_.now()))
        target.info("ACC Broadcasting: {} car updates, {} entry list entries", client.heard().cars.size(),
                    client.heard().entries.size());
}

void DriverReader::fill_standings(TelemetryData& frame, Instant now) {
    // Stands in while the link is down, so that cars still remembered are not shown as if they
    // were there. It is static because cars only refers to it.
    static const CarTable<SessionCar> nobody;
    const auto& cars = link_.is_up() ? memory_.cars.cars() : nobody;
    const broadcasting::Client* client = link_.client();
    const auto* session = client && client->heard().session ? &*client->heard().session : nullptr;
    const CarPositions positions(pages_.graphics);
    Standings standings =
        memory_.standings.update(cars, pages_, positions,
                                 {.is_race = frame.session.session_type >= session_type::race,
                                  .track = frame.track,
                                  .session = session,
                                  .field_best = fastest_valid_car_lap(cars),
                                  .now = now});
    frame.player_world_position = positions.of_player();
    frame.opponents = std::move(standings.opponents);
    if (!frame.opponents.player_best_lap_time_ms)  // without the broadcast
        frame.opponents.player_best_lap_time_ms =
            broadcasting::lap_time(pages_.graphics[graphics::best_lap_time]);
    frame.unsmoothed_gap_to_ahead = standings.unsmoothed_gap_to_ahead;
    frame.unsmoothed_gap_to_behind = standings.unsmoothed_gap_to_behind;
}

void DriverReader::disconnect() {
    link_.close();
    pages_ = Pages(options_.block_source());
    // Clears last_packet and the stale state as well, so the next connection is not judged by the
    // packets of this one.
    memory_ = {};
    target.info("[DISCONNECTED] Disconnected from ACC");
}

}
