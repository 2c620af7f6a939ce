#include "telemetry/f1/reader.h"

#include "telemetry/f1/frame.h"
#include "telemetry/f1/log_target.h"
#include "telemetry/f1/standings.h"
#include "telemetry/game_detection.h"
#include "telemetry/shared/lap_watch.h"
#include "telemetry/shared/liveness.h"
#include "telemetry/shared/refusals.h"
#include "telemetry/shared/udp_intake.h"
#include "telemetry/shared/watched_car.h"

namespace telemetry::f1 {
namespace {

using Kind = TelemetryError::Kind;
using Outcome = tl::expected<void, TelemetryError>;

class Reader final : public TelemetryReader {
public:
    Reader(const ReaderOptions& options, const Clock& clock)
        : port_(options.f1_udp_port), watches_(options.spectator_mode), clock_(clock) {}

    Outcome connect() override;
    tl::expected<TelemetryData, TelemetryError> read_frame() override;
    void disconnect() override;
    [[nodiscard]] std::string_view game_name() const override { return "F1 2025"; }
    // The game is silent in a pause, however long that is.
    [[nodiscard]] bool is_paused() const override {
        return memory_.packets.session() != 0 && !memory_.packets.is_session_over();
    }

private:
    bool take(std::span<const std::byte> datagram);

    // What one connection to the game remembers from frame to frame
    struct Memory {
        std::unique_ptr<UdpIntake> intake;
        Packets packets;
        LapWatch laps{LapWatch::GoesBack::anywhere};
        StaleTimer stale_timer;
    };
    const std::uint16_t port_;
    const bool watches_;  // the program, not only its user
    const Clock& clock_;
    Memory memory_;
    Refusals refusals_, session_changes_;
};

Outcome Reader::connect() {
    if (runs_for_another_account(names::GameKind::F1)) return failed(Kind::GameNotRunning);
    auto socket = platform::UdpSocket::on_port(port_);
    if (!socket) return failed(Kind::ParseError, "Failed to bind UDP socket: " + socket.error().text);
    target.info("Bound to UDP port {} for F1 telemetry", port_);
    target.info("[F1] Validating connection (waiting for first packet)...");
    memory_.intake =
        std::make_unique<UdpIntake>(*std::move(socket), [] { return is_running(names::GameKind::F1); });
    if (!memory_.intake->hears_game(std::chrono::seconds(1))) {
        memory_.intake.reset();
        target.info(
            "[F1] Validation FAILED: no telemetry packets received. Ensure UDP telemetry is enabled in-game "
            "(Settings > Telemetry Settings > UDP Telemetry: On, IP 127.0.0.1, Port {}) and that you are in "
            "an active session.",
            port_);
        return failed(Kind::GameNotRunning);
    }
    target.info("[F1] Validation PASSED: telemetry feed is live");
    return {};
}

bool Reader::take(std::span<const std::byte> datagram) {
    const std::uint64_t session = memory_.packets.session();
    const auto taken = memory_.packets.take(datagram);
    if (session != 0 && session != memory_.packets.session() && session_changes_.count(clock_.now()))
        target.info("[F1] Session change detected (UID {} -> {}), clearing cached data", session,
                    memory_.packets.session());
    if (taken) return true;
    if (const auto count = refusals_.count(clock_.now()))
        target.info("Failed to parse F1 packet: {} ({} refused)",
                    TelemetryError{Kind::ParseError, taken.error().text}.text(), *count);
    return false;
}

tl::expected<TelemetryData, TelemetryError> Reader::read_frame() {
    if (!memory_.intake) return failed(Kind::GameNotRunning);
    const Instant now = clock_.now();
    Packets& packets = memory_.packets;
    const std::uint32_t frame_before = packets.frame();
    const auto drained = memory_.intake->drain(now, [this](auto datagram) { return take(datagram); });
    if (!drained) target.info("UDP recv error: {}", drained.error().text);
    const bool changed = packets.frame() != frame_before;
    // Behind the result the game is silent, and who watches still wants to see and hear it.
    const bool shows_result = watches_ && packets.has(PacketId::final_classification);
    if (memory_.stale_timer.check(changed, now, std::chrono::seconds(shows_result ? 60 : 3)))
        return failed(is_paused() ? Kind::NoNewData : Kind::ConnectionStale);

    for (const PacketId needed : {PacketId::car_telemetry, PacketId::lap_data, PacketId::car_status})
        if (!packets.has(needed)) return failed(Kind::GameNotRunning);
    if (packets.player() >= packets.cars()) return failed(Kind::ParseError, "Invalid player car index");
    TelemetryData frame = car_frame(packets);
    frame.signs.session = packets.session();
    memory_.laps.step(frame);
    frame.signs.has_finished = has_finished(packets, packets.player());
    if (packets.has_no_driver() && !watches_) note_that_it_is_watched(frame);
    return frame;
}

void Reader::disconnect() {
    memory_ = {};
    target.info("[DISCONNECTED] Disconnected from F1 telemetry");
}

}

std::unique_ptr<TelemetryReader> make_reader(const ReaderOptions& options, const Clock& clock) {
    return std::make_unique<Reader>(options, clock);
}

}
