/*
 * Polls the game's shared memory pages and turns them into one telemetry frame per call, or an
 * error when there is nothing to show. A read copies the graphics and physics pages, sends them
 * through the gates, and builds the frame from the pages and from what the connection remembers.
 * The gates do more than refuse: on the way they bring the statics page, the session number and
 * the lap count up to date, so the frame has to be built after them. Disconnecting throws away
 * both the pages and the memory.
 */
#include "telemetry/ac_evo/reader.h"

#include "telemetry/ac_evo/diagnostics.h"
#include "telemetry/ac_evo/frame.h"
#include "telemetry/ac_evo/gates.h"
#include "telemetry/ac_evo/lap_count.h"
#include "telemetry/ac_evo/log_target.h"
#include "telemetry/ac_evo/session_phase.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/shared/driving_clock.h"
#include "telemetry/shared/penalties.h"
#include "telemetry/shared/session_count.h"

#include <tuple>

namespace telemetry::ac_evo {
namespace {

using Kind = TelemetryError::Kind;
using Outcome = tl::expected<void, TelemetryError>;

class Reader final : public TelemetryReader {
public:
    Reader(const ReaderOptions& options, const Clock& clock)
        : source_(options.block_source()), clock_(clock), pages_(source_) {}

    Outcome connect() override;
    tl::expected<TelemetryData, TelemetryError> read_frame() override;
    void disconnect() override;
    [[nodiscard]] std::string_view game_name() const override { return "Assetto Corsa EVO"; }
    // Who looks on from his garage, or watches a replay, goes on later.
    [[nodiscard]] bool is_paused() const override {
        // Judged from the last copied graphics page; nothing is read from the game here.
        const std::int32_t status = pages_.graphics[graphics::status];
        const bool looks_on = status == status_live && memory_.shown_car.is_another();
        return (status == status_pause || status == status_replay || looks_on)
               && !memory_.laps.has_finished();
    }

private:
    // Waits for the packet number in the graphics page to move away from the one already copied.
    // Pages that can be read but stand still count as stale.
    Outcome check_alive();
    Outcome pass_gates(Instant now);
    void follow_statics(Instant now);
    void follow_session();

    // What one connection to the game remembers from frame to frame
    struct Memory {
        Liveness liveness;
        ShownCar shown_car;
        SessionCount<std::tuple<std::string, std::uint8_t, std::uint8_t>> sessions;
        std::uint64_t session = 0;
        LapCount laps;
        FinishLock finish;
        // Asked only once a filled statics page is held; until then each pass through the gates
        // tries to read one.
        NowAndThen reads_statics{std::chrono::seconds(2)};
        CarMemory car;
        DrivingClock clock;
        // Number of the packet behind the last finished frame; empty after connecting, so the
        // first frame counts as new.
        std::optional<std::int32_t> packet;
        Diagnostics diagnostics;
    };

    // Declared before `pages_`, which is built from it, and kept because disconnecting builds the
    // pages again.
    platform::BlockSource source_;
    // Held by reference, so the clock has to outlive the reader.
    const Clock& clock_;
    Pages pages_;
    Memory memory_;
};

Outcome Reader::connect() {
    if (!pages_.physics.copy_what_is_there() || !pages_.graphics.copy_what_is_there())
        return failed(Kind::SharedMemoryNotFound);
    target.info("[AC_EVO] Validating connection...");
    if (auto alive = check_alive(); !alive) return alive;
    // The version is only logged, so an unreadable statics page does not fail the connection.
    if (pages_.newest_statics.copy_what_is_there()) log_version(pages_.newest_statics);
    return {};
}

Outcome Reader::check_alive() {
    const std::int32_t packet = pages_.graphics[graphics::packet];
    const auto deadline = std::chrono::steady_clock::now() + alive_check;
    while (std::chrono::steady_clock::now() < deadline) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        if (!pages_.graphics.copy_what_is_there()) return failed(Kind::SharedMemoryNotFound);
        // The game has not written since; look again in ten milliseconds, until the deadline.
        if (pages_.graphics[graphics::packet] == packet) continue;
        target.info("[AC_EVO] Validation PASSED: packet_id changed");
        return {};
    }
    target.info("[AC_EVO] Validation FAILED: packet_id unchanged (stale data)");
    return failed(Kind::ConnectionStale);
}

// The order matters: a paused or replaying game is turned away before the liveness check, so its
// standing pages are not taken for a dead connection. The statics come before the session, whose
// identity they hold, and the session before the laps, which are counted under its number.
Outcome Reader::pass_gates(Instant now) {
    const std::int32_t status = pages_.graphics[graphics::status];
    if (status == status_off || status == status_replay || status == status_pause)
        return failed(Kind::GameInMenus);
    if (status == status_live) memory_.diagnostics.log_wheels(pages_, now);
    if (!is_in_the_car(pages_.physics)) return failed(Kind::GameInMenus);
    if (memory_.liveness.check(pages_, now)) return failed(Kind::ConnectionStale);
    if (!memory_.shown_car.follow(pages_.graphics)) return failed(Kind::GameInMenus);
    follow_statics(now);
    follow_session();
    memory_.laps.step(pages_.graphics, memory_.session, now);
    return memory_.finish.lets_through(pages_, memory_.laps.published()) ? Outcome()
                                                                         : failed(Kind::GameInMenus);
}

// Outside of races the game may use a lap's number again. In overtime its clock may count down anew.
void Reader::follow_session() {
    const Page &page = pages_.graphics, &statics = pages_.statics;
    // Without a filled page there is no identity to compare, and the session keeps its number.
    if (!is_filled(statics)) return;
    const bool is_race = type_of_session(pages_) == session_type::race;
    std::optional<float> elapsed;
    // Time left counts down, so its negative rises as elapsed time should: 600000 ms left gives
    // -600000, a second later -599000. In an ending phase it stays empty.
    if (!is_ending(page[graphics::phase])) elapsed = -static_cast<float>(page[graphics::time_left]);
    memory_.session =
        memory_.sessions.step({.identity = {statics[statics::session_name], statics[statics::event_id],
                                            statics[statics::session_id]},
                               .laps = is_race ? page[graphics::completed_laps] : 0,
                               .elapsed_ms = elapsed});
}

void Reader::follow_statics(Instant now) {
    if (is_filled(pages_.statics) && !memory_.reads_statics.is_due(now)) return;
    // Read into the spare page and swapped in only when filled, so a failed or empty copy leaves
    // the page in use as it was.
    if (pages_.newest_statics.copy_what_is_there() && is_filled(pages_.newest_statics))
        std::swap(pages_.statics, pages_.newest_statics);
}

tl::expected<TelemetryData, TelemetryError> Reader::read_frame() {
    const Instant now = clock_.now();
    if (!pages_.graphics.copy_what_is_there() || !pages_.physics.copy_what_is_there())
        return failed(Kind::GameNotRunning);
    if (auto passed = pass_gates(now); !passed) return tl::unexpected(std::move(passed).error());

    TelemetryData frame = car_frame(pages_, memory_.car);
    frame.lap_number = memory_.laps.number();
    // Until a lap has been timed, whatever time the page holds is not passed on.
    if (!memory_.laps.has_timed_lap()) frame.last_lap_time_ms = 0;
    // Zero means that no session has been counted yet, and the sign is left unset.
    if (memory_.session > 0) frame.signs.session = memory_.session;
    frame.signs.laps_from_line = memory_.laps.laps_from_line();
    frame.session = session_context(pages_);
    tell_penalty(frame, frame.session.flag_status == flag_status::black);
    frame.signs.has_finished = frame.session.is_race() && memory_.laps.has_finished();
    // Being hidden outranks being live: a live game behind its list of players is reported as
    // inactive, with phase 0.
    const bool is_live = pages_.graphics[graphics::status] == status_live,
               hidden = hides_overlays(pages_, memory_.finish.has_driven_on());
    const bool is_on_grid = frame.session.is_race() && !memory_.laps.has_started();
    frame.session.session_phase = !is_live || hidden ? 0
                                  : is_on_grid       ? session_phase::starting
                                                     : session_phase::running;
    frame.session.race_start = RaceStart{.is_rolling = false};
    frame.game_session_status = hidden    ? GameSessionStatus::MenuOrInactive
                                : is_live ? GameSessionStatus::Active
                                          : GameSessionStatus::Unknown;
    const std::int32_t packet = pages_.graphics[graphics::packet];
    // Stores the number and compares it with the previous one: 41 after 40 is new, 41 after 41 is
    // not, and only a new packet lets the driving clock see a live frame.
    const bool is_new = std::exchange(memory_.packet, packet) != packet;
    frame.timestamp = memory_.clock.timestamp(
        frame, {.game_clock = frame.timestamp, .is_live = is_live && is_new, .now = now});
    memory_.diagnostics.log_session(pages_, frame);
    return frame;
}

void Reader::disconnect() {
    // The next connection must not inherit the session, laps or finish of this one.
    pages_ = Pages(source_);
    memory_ = {};
}

}

std::unique_ptr<TelemetryReader> make_reader(const ReaderOptions& options, const Clock& clock) {
    return std::make_unique<Reader>(options, clock);
}

}
