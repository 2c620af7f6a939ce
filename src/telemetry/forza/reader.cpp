#include "telemetry/forza/reader.h"

#include "base/log.h"
#include "telemetry/forza/datagram.h"
#include "telemetry/forza/frame.h"
#include "telemetry/game_detection.h"
#include "telemetry/shared/liveness.h"
#include "telemetry/shared/refusals.h"
#include "telemetry/shared/udp_intake.h"

namespace telemetry::forza {
namespace {

using Kind = TelemetryError::Kind;
using Outcome = tl::expected<void, TelemetryError>;

constexpr LogTarget target{"corvex_lumora_lib::telemetry::forza::reader"};

// Of another format.
void log_refused(std::size_t size, std::size_t count) {
    if (size == datagram::sister_games_size)
        target.info(
            "[FORZA] Ignoring {}-byte packet, Forza Horizon format. Expected {} bytes. Hint: select Forza "
            "Motorsport (2023) in-game telemetry settings ({} refused)",
            size, datagram::size, count);
    else
        target.info(
            "[FORZA] Ignoring {}-byte packet, expected {} bytes. Hint: check the in-game Data Out format "
            "setting ({} refused)",
            size, datagram::size, count);
}

class Reader final : public TelemetryReader {
public:
    Reader(const ReaderOptions& options, const Clock& clock) : port_(options.forza_udp_port), clock_(clock) {}

    Outcome connect() override;
    tl::expected<TelemetryData, TelemetryError> read_frame() override;
    void disconnect() override;
    [[nodiscard]] std::string_view game_name() const override { return "Forza Motorsport"; }
    // A pause looks like the end of a race, which no pause of this length is.
    [[nodiscard]] bool is_paused() const override {
        constexpr std::chrono::minutes longest_pause{10};
        return memory_.paused_since && clock_.now() - *memory_.paused_since < longest_pause
               && clock_.now() - memory_.heard_at < std::chrono::seconds(3);
    }

private:
    bool take(std::span<const std::byte> received);

    // What one connection to the game remembers from frame to frame
    struct Memory {
        std::unique_ptr<UdpIntake> intake;
        std::vector<std::byte> newest;  // while driving; none yet when it is empty
        std::optional<std::uint32_t> timestamp;
        std::optional<Instant> paused_since;
        bool is_over = false;  // another race has begun: this one is reviewed first, and then connected to
        Instant heard_at;
        StaleTimer stale_timer;
        Laps laps;
        PitStop stop;
    };
    const std::uint16_t port_;
    const Clock& clock_;
    Memory memory_;
    Refusals refusals_;
};

Outcome Reader::connect() {
    if (runs_for_another_account(names::GameKind::Forza)) return failed(Kind::GameNotRunning);
    save_confirmed_tracks();
    auto socket = platform::UdpSocket::on_port(port_);
    if (!socket)
        return failed(Kind::ParseError,
                      fmt::format("Failed to bind UDP socket on port {}: {}", port_, socket.error().text));
    memory_.intake =
        std::make_unique<UdpIntake>(*std::move(socket), [] { return is_running(names::GameKind::Forza); });
    if (!memory_.intake->hears_game(std::chrono::seconds(1))) {
        memory_.intake.reset();
        return failed(Kind::GameNotRunning);
    }
    target.info("[FORZA] Bound to UDP port {} for Forza Motorsport telemetry", port_);
    return {};
}

bool Reader::take(std::span<const std::byte> received) {
    if (received.size() != datagram::size) {
        if (const auto count = refusals_.count(clock_.now())) log_refused(received.size(), *count);
        return false;
    }
    memory_.heard_at = clock_.now();
    if (const Fields now(received); now[datagram::is_race_on] == 1) {
        constexpr std::chrono::seconds noticed{10};  // a shorter pause begins the same race anew
        const bool was_pause = !memory_.paused_since || memory_.heard_at - *memory_.paused_since < noticed;
        memory_.is_over = memory_.is_over || (!was_pause && memory_.laps.is_another_race(now));
        memory_.newest.assign(received.begin(), received.end());
        memory_.paused_since.reset();
    } else if (!memory_.newest.empty() && !memory_.paused_since) {
        memory_.paused_since = memory_.heard_at;
    }
    return true;
}

tl::expected<TelemetryData, TelemetryError> Reader::read_frame() {
    if (!memory_.intake) return failed(Kind::GameNotRunning);
    const Instant now = clock_.now();
    const auto drained = memory_.intake->drain(now, [this](auto received) { return take(received); });
    if (!drained) target.info("[FORZA] UDP recv error: {}", drained.error().text);
    if (memory_.is_over) return failed(Kind::ConnectionStale);
    const Fields newest(memory_.newest);
    bool changed = false;
    if (!memory_.newest.empty()) {
        const std::uint32_t timestamp = newest[datagram::timestamp];
        changed = std::exchange(memory_.timestamp, timestamp) != timestamp;
    }
    if (memory_.stale_timer.check(changed, now, std::chrono::seconds(3)))
        return failed(is_paused() ? Kind::NoNewData : Kind::ConnectionStale);
    if (memory_.newest.empty()) return failed(Kind::GameNotRunning);
    memory_.laps.follow(newest);
    memory_.stop.follow(newest);
    return car_frame(newest, memory_.laps, memory_.stop);
}

void Reader::disconnect() {
    memory_ = {};
    target.info("[FORZA] Disconnected from Forza Motorsport telemetry");
}

}

std::unique_ptr<TelemetryReader> make_reader(const ReaderOptions& options, const Clock& clock) {
    return std::make_unique<Reader>(options, clock);
}

}
