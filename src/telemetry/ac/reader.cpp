#include "telemetry/ac/reader.h"

#include "base/numbers.h"
#include "telemetry/ac/frame.h"
#include "telemetry/ac/log_target.h"
#include "telemetry/shared/driving_clock.h"
#include "telemetry/shared/kunos_games.h"
#include "telemetry/shared/liveness.h"
#include "telemetry/shared/log_text.h"
#include "telemetry/shared/now_and_then.h"
#include "telemetry/shared/probes.h"
#include "telemetry/shared/session_count.h"

#include <atomic>
#include <cmath>

namespace telemetry::ac {
namespace {

using Kind = TelemetryError::Kind;
using Outcome = tl::expected<void, TelemetryError>;

// Every attempt is made by a new reader: said once until one succeeds.
std::atomic<bool> refusal_logged;

class Reader final : public TelemetryReader {
public:
    Reader(const ReaderOptions& options, const Clock& clock)
        : source_(options.block_source()), clock_(clock), pages_(source_) {}

    Outcome connect() override;
    tl::expected<TelemetryData, TelemetryError> read_frame() override;
    void disconnect() override;
    [[nodiscard]] std::string_view game_name() const override { return "Assetto Corsa"; }
    // Behind a replay the driver goes on where he was.
    [[nodiscard]] bool is_paused() const override {
        const std::int32_t status = pages_.graphics[graphics::status];
        return (status == status_pause || status == status_replay) && !memory_.has_finished;
    }

private:
    Outcome check_alive();
    Outcome check_is_this_game();
    void follow_statics(Instant now);
    void log_grip();

    // What one connection to the game remembers from frame to frame
    struct Memory {
        std::optional<std::int32_t> last_packet;
        StaleTimer stale_timer;
        LapValidity lap_validity;
        DrivingClock clock;
        SessionCount<std::int32_t> sessions;  // by their kind
        StartGate gate;
        OwnFinish finish;
        bool has_finished = false;
        std::optional<std::int32_t> grip;  // percent, as it was last logged
        NowAndThen tells_of_statics{std::chrono::seconds(5)};
    };

    platform::BlockSource source_;
    const Clock& clock_;
    Pages pages_;
    Memory memory_;
};

Outcome Reader::connect() {
    if (!pages_.graphics.copy() || !pages_.physics.copy()) return failed(Kind::SharedMemoryNotFound);
    target.info("[AC] Validating connection...");
    if (auto alive = check_alive(); !alive) return alive;
    if (auto ours = check_is_this_game(); !ours) return ours;
    target.info("Connected to Assetto Corsa");
    return {};
}

Outcome Reader::check_alive() {
    const auto [before, after] = taken_twice([&] {
        return pages_.graphics.copy() ? std::optional(pages_.graphics[graphics::packet]) : std::nullopt;
    });
    if (!before || !after) return failed(Kind::SharedMemoryNotFound);
    if (before == after) {
        target.info("[AC] Validation FAILED: packet_id unchanged (stale data)");
        return failed(Kind::ConnectionStale);
    }
    target.info("[AC] Validation PASSED: packet_id changed (AC is running)");
    return {};
}

Outcome Reader::check_is_this_game() {
    pages_.statics.copy();
    const auto running = running_kunos_game();
    const std::string memory = pages_.statics[statics::memory_version],
                      version = pages_.statics[statics::game_version];
    const bool is_other_version = !version.empty() && !is_version_of_assetto_corsa(version);
    if (running == names::GameKind::ACC || is_other_version) {
        if (!refusal_logged.exchange(true))
            target.info(
                "[AC] Refusing connection: shared memory belongs to Assetto Corsa Competizione "
                "(process={}, versions={})",
                running ? names::game(*running).display_name : "unknown",
                pages_.statics.is_there() ? memory + ", " + version : "unknown");
        return failed(Kind::GameNotRunning);
    }
    refusal_logged = false;
    if (pages_.statics.is_there())
        target.info("[AC] Static versions: sm_version='{}' ac_version='{}'", memory, version);
    return {};
}

tl::expected<TelemetryData, TelemetryError> Reader::read_frame() {
    const Instant now = clock_.now();
    if (!pages_.graphics.copy_frame() || !pages_.physics.copy_frame()) return failed(Kind::GameNotRunning);
    if (pages_.graphics[graphics::status] < status_live) return failed(Kind::GameInMenus);
    const std::int32_t packet = pages_.graphics[graphics::packet];
    const bool changed = std::exchange(memory_.last_packet, packet) != packet;
    if (memory_.stale_timer.check(changed, now, std::chrono::seconds(3)))
        return failed(Kind::ConnectionStale);
    follow_statics(now);

    TelemetryData frame = car_frame(pages_);
    const bool is_live = changed && pages_.graphics[graphics::status] == status_live;
    frame.timestamp = memory_.clock.timestamp(frame, {.is_live = is_live, .now = now});
    const std::uint64_t session =
        memory_.sessions.step({.identity = pages_.graphics[graphics::session_type],
                               .laps = pages_.graphics[graphics::completed_laps],
                               .elapsed_ms = -pages_.graphics[graphics::session_time_left]});
    frame.signs.session = session;
    memory_.has_finished = memory_.finish.step(pages_.graphics, session, now);
    frame.signs.has_finished = memory_.has_finished;
    const std::int32_t wheels_off_track = pages_.physics[physics_page::wheels_off_track];
    frame.is_valid_lap =
        memory_.lap_validity.check(pages_.graphics[graphics::completed_laps], wheels_off_track, now);
    probe_log_tyre_dirt("AC", frame.tyre_dirty_level);
    probe_log_tyres_out("AC", wheels_off_track);
    log_grip();
    frame.signs.laps_from_line = memory_.gate.passed(frame);
    return frame;
}

void Reader::follow_statics(Instant now) {
    if (is_filled(pages_.statics)) return;
    pages_.statics.copy();
    if (!is_filled(pages_.statics) && memory_.tells_of_statics.is_due(now))
        target.info("[AC] statics not ready: max_fuel={:.1f} (track={}), retrying",
                    pages_.statics[statics::tank], pages_.statics[statics::track]);
}

void Reader::log_grip() {
    const float grip = pages_.graphics[graphics::surface_grip];
    const auto percent = saturated<std::int32_t>(std::round(grip * 100));
    if (std::exchange(memory_.grip, percent) != percent)
        target.info("[AC][RAIN] surface_grip={:.3f} track_grip={}", grip, option_text(track_grip(grip)));
}

void Reader::disconnect() {
    pages_ = Pages(source_);
    memory_ = {};
    target.info("[DISCONNECTED] Disconnected from AC");
}

}

std::unique_ptr<TelemetryReader> make_reader(const ReaderOptions& options, const Clock& clock) {
    return std::make_unique<Reader>(options, clock);
}

}
