/*
 * Decides whether a connection to the game's shared memory can start, and logs why not.
 * connect_to_pages first watches the graphics page for a moving packet number, then copies the
 * other pages, and last makes sure that they do not belong to Assetto Corsa. The results of
 * earlier attempts are kept in one object for the whole program, so that repeated attempts log a
 * reason only when it differs from the last. log_why_stale serves the later case, in which a
 * running connection stops.
 */
#include "telemetry/acc/connect.h"

#include "base/log.h"
#include "telemetry/acc/log_target.h"
#include "telemetry/shared/kunos_games.h"
#include "telemetry/shared/liveness.h"

#include <atomic>

namespace telemetry::acc {
namespace {

using Kind = TelemetryError::Kind;
using Outcome = tl::expected<void, TelemetryError>;

// Every attempt is made by a new reader, so what they have logged outlives them.
struct Attempts {
    std::atomic<std::uint32_t> count = 0;
    std::atomic<std::int64_t> last_reason = 0;  // 0: the pages were alive
    std::atomic<bool> refusal_logged = false;
};
// Shared by all readers. Its flags are read and set in one exchange, so of two readers with the
// same news only one logs it.
Attempts attempts;

struct Reason {
    std::string_view what, hint;
};

// For a connection that never started; why_stopped is for one that did. A packet number of 0 is
// looked at before the status, which says nothing of use while no session has been loaded.
Reason why_dead(std::int32_t packet, std::int32_t status) {
    if (packet == 0)
        return {"ACC shared memory is empty - the game has not loaded a session yet",
                "Load a track in Practice / Race / Hotlap. Sitting in the main menu is not enough."};
    switch (status) {
        case status_off:
            return {"ACC is loaded but not in a session (status=OFF)",
                    "Start a session in Practice / Race / Hotlap to begin coaching."};
        case status_replay:
            return {"ACC is showing a replay - replays do not expose live driver telemetry",
                    "Exit the replay and return to live driving, or enable Spectator Mode for spectated "
                    "sessions."};
        case status_live:
            return {
                "ACC is in a live session but stopped writing telemetry",
                "Most often caused by ACC losing window focus, an overlay/injector blocking writes, or the "
                "game being minimised. Restart ACC if it persists."};
        case status_pause:
            return {"ACC is paused - resume the session to start coaching",
                    "ACC reported status=PAUSE; packet stream stopped on purpose."};
        default:
            return {
                "ACC shared memory is not updating",
                "packet_id did not change in 200ms. ACC may not be running, or another tool is interfering "
                "with shared memory."};
    }
}

Reason why_stopped(std::int32_t status) {
    switch (status) {
        case status_off:
            return {"ACC left the session (status=OFF) - shared memory frozen",
                    "Returned to the menu or session ended. Coaching will resume on the next session."};
        case status_replay:
            return {"ACC entered a replay - live driver telemetry stopped",
                    "Exit the replay to return to live coaching."};
        case status_live:
            return {
                "ACC stopped writing telemetry while still in a live session",
                "Most often caused by ACC losing window focus, an overlay/injector blocking writes, or the "
                "game being minimised."};
        case status_pause:
            return {"ACC paused mid-session - coaching will resume when you unpause",
                    "ACC reported status=PAUSE; packet stream stopped on purpose."};
        default:
            return {"ACC shared memory stopped updating mid-session",
                    "packet_id has not changed for three seconds. ACC may have crashed or another tool is "
                    "interfering."};
    }
}

void log_reason(const Reason& reason, const Page& graphics) {
    target.info("[ACC] {}", reason.what);
    target.info("[ACC]    {}", reason.hint);
    target.info(
        "[ACC]    diagnostics: packet_id={} status={} session={} (status: 0=OFF, 1=REPLAY, 2=LIVE, 3=PAUSE)",
        graphics[graphics::packet], graphics[graphics::status], graphics[graphics::session_type]);
}

Outcome check_alive(Page& graphics) {
    // A page that cannot be copied is no failure yet: connect_to_pages decides that once it has
    // tried the physics page too.
    if (!graphics.copy()) return {};
    // The game counts the packet up while it writes, so two samples that are equal mean that it
    // has stopped, even though the memory is still there to be read.
    const auto [before, after] = taken_twice(
        [&] { return graphics.copy() ? std::optional(graphics[graphics::packet]) : std::nullopt; });
    if (!before || !after) return {};
    const std::int32_t status = graphics[graphics::status];
    if (before == after) {
        // Always odd and so never 0, which stands for living pages: status 0 gives 1 and status 2
        // gives 9. It is made in 64 bits so that no status can overflow it.
        const std::int64_t reason = std::int64_t{status} * 4 + 1;
        if (attempts.last_reason.exchange(reason) != reason) log_reason(why_dead(*before, status), graphics);
        return tl::unexpected(TelemetryError{Kind::ConnectionStale});
    }
    // Logged only after a failure, since last_reason is 0 as long as the pages have been alive.
    if (attempts.last_reason.exchange(0) != 0)
        target.info("[ACC] Validation PASSED: packet_id changed {} -> {} (status={}, session={})", *before,
                    *after, status, graphics[graphics::session_type]);
    return {};
}

Outcome check_is_this_game(const Page& statics) {
    const auto running = running_kunos_game();
    const std::string memory = statics[statics::memory_version], version = statics[statics::game_version];
    // Either sign is enough: the running process, or the version text in the page. The second also
    // works when no process was recognised.
    if (running == names::GameKind::AC || is_version_of_assetto_corsa(version)) {
        if (!attempts.refusal_logged.exchange(true))
            target.info(
                "[ACC] Refusing connection: shared memory belongs to Assetto Corsa (process={}, versions={})",
                running ? names::game(*running).display_name : "unknown",
                statics.is_there() ? memory + ", " + version : "unknown");
        return tl::unexpected(TelemetryError{Kind::GameNotRunning});
    }
    // Lets a later refusal be logged again after this success.
    attempts.refusal_logged = false;
    if (statics.is_there())
        target.info("[ACC] Static versions: sm_version='{}' ac_version='{}'", memory, version);
    return {};
}

}

Outcome connect_to_pages(Pages& pages) {
    // Logs attempts 1, 101, 201 and so on. A successful connection sets the count back, so the
    // next one begins with #1 again.
    if (const std::uint32_t earlier = attempts.count++; earlier % 100 == 0)
        target.info("Connecting to ACC shared memory using custom structs... (attempt #{})", earlier + 1);
    // The order matters: only living pages are worth a look at their owner, and check_is_this_game
    // reads the statics copied just below.
    if (Outcome alive = check_alive(pages.graphics); !alive) return alive;
    pages.physics.copy();
    pages.statics.copy();
    // Either page is enough to go on; a missing statics page alone does not prevent the
    // connection.
    if (!pages.graphics.is_there() && !pages.physics.is_there())
        return tl::unexpected(TelemetryError{Kind::SharedMemoryNotFound});
    if (Outcome ours = check_is_this_game(pages.statics); !ours) return ours;
    attempts.count = 0;
    target.info("[ACC] Shared memory: graphics={}, physics={}, statics={}", pages.graphics.is_there(),
                pages.physics.is_there(), pages.statics.is_there());
    return {};
}

void log_why_stale(const Page& graphics) { log_reason(why_stopped(graphics[graphics::status]), graphics); }

}
