/*
 * Runs the database's background work on three threads: one reads the first pages' data once, one
 * cleans up the samples daily, one checkpoints the logs every five minutes. Cleaning and
 * checkpointing copy the file names and the program out of the shared write handle and open a
 * connection of their own, so that the shared one is needed only for a moment. `session_is_active`
 * is asked throughout: it delays the cleaning, ends it between laps, interrupts a running
 * statement through the watcher, and picks the gentler checkpoint.
 */
#include "database/upkeep/workers.h"

#include "base/threads.h"
#include "database/driving/session_history.h"
#include "database/upkeep/sample_retention.h"

#include <cmath>
#include <limits>

namespace database {
namespace {

using std::chrono::milliseconds;
using std::chrono::seconds;

// Brings a setting into the range of the integer, since casting a double that does not fit is
// undefined. 2.5 becomes 2,500,000,000; a negative number and NaN become 0, which the pruning
// takes as no limit.
std::int64_t bytes_of(double gigabytes) {
    const double bytes = gigabytes * 1e9;
    if (std::isnan(bytes)) return 0;
    constexpr auto most = std::numeric_limits<std::int64_t>::max();
    // As a double the largest integer rounds up to 2^63, so `>=` catches every value that would
    // not fit.
    return bytes >= static_cast<double>(most) ? most : static_cast<std::int64_t>(std::max(bytes, 0.0));
}

bool wants_clean_up(const settings::DatabaseConfig& settings) {
    return settings.auto_cleanup_on_startup
           && (settings.telemetry_retention_days != 0 || settings.telemetry_size_cap_enabled);
}

// Reads once what the first pages will ask for, so that it is in memory by then.
void warm_up(Store& store) {
    // The read handle stays locked until both queries are done. Their results and errors are
    // dropped: only the reading itself counts.
    const auto db = store.read.lock();
    const Clock& clock = *db->program().clock;
    const Instant start = clock.now();
    static_cast<void>(get_session_stats(*db, 0));
    static_cast<void>(list_sessions(*db, {.without_tips = true}));
    log_info("[STARTUP] Database read-path warmup complete in {}ms",
             std::llround(seconds_between(start, clock.now()) * 1000));
}

// By age first, so that the budget is held against what is left after it. The two passes are
// independent: if the first fails, the second still runs.
void prune(Database& db, const settings::DatabaseConfig& settings, const SessionIsActive& session_is_active) {
    if (settings.telemetry_retention_days != 0) {
        const auto done = cleanup_old_samples(
            db,
            {.days = settings.telemetry_retention_days, .keep_sessions = settings.telemetry_keep_sessions},
            session_is_active);
        // An interrupted cleanup ends up here too, as giving way comes back as an error.
        if (!done)
            log_info("Database cleanup failed (non-critical): {}", done.error().text);
        else if (done->telemetry_samples_deleted > 0 || done->opponent_samples_deleted > 0)
            log_info(
                "Sample cleanup complete: deleted {} telemetry samples, {} opponent samples ({:.2f} MB "
                "reclaimed); laps and sessions untouched",
                done->telemetry_samples_deleted, done->opponent_samples_deleted, done->reclaimed_mb);
        else
            log_info("Sample cleanup complete: no old samples to remove");
    }
    // Asked again, because a session may be what ended the first pass.
    if (settings.telemetry_size_cap_enabled && !session_is_active()) {
        const auto done = prune_samples_to_budget(db,
                                                  {.bytes = bytes_of(settings.telemetry_max_gb),
                                                   .keep_sessions = settings.telemetry_keep_sessions,
                                                   .keep_pb_laps = settings.keep_pb_laps},
                                                  session_is_active);
        if (!done)
            log_info("[RETENTION] CVX-3490: budget prune failed (non-critical): {}", done.error().text);
        else if (done->samples_deleted > 0)
            log_info("[RETENTION] CVX-3490: budget prune freed {} samples ({:.1f} MB reclaimed)",
                     done->samples_deleted, done->reclaimed_mb);
    }
}

// One full VACUUM if it is due, then small steps for as long as nobody drives. If the full one
// fails, the steps are still tried.
void vacuum_while_idle(const std::stop_token& stop, Database& db, const SessionIsActive& session_is_active) {
    if (const auto done = vacuum_samples_if_needed(db, session_is_active); !done)
        log_info("[RETENTION] CVX-6177: full VACUUM failed (non-critical): {}", done.error().text);
    while (!session_is_active()) {
        // With pages of 4,096 bytes a step gives back about 2 MB, and the pause of five seconds
        // leaves the disk to others: 100 MB take 48 steps, or some four minutes.
        if (const auto done = incremental_vacuum_samples(db, 512); !done) {
            log_info("[RETENTION] CVX-6177: incremental vacuum stopped: {}", done.error().text);
            return;
        }
        const auto size = measure_samples(db);
        // Ends when no free page is left, when the program stops, or when the size cannot be read.
        if (!size || size->free == 0 || !sleep_unless_stopped(stop, seconds(5))) return;
    }
}

// False: the program ends first.
bool wait_until_nobody_drives(const std::stop_token& stop, const SessionIsActive& session_is_active,
                              milliseconds quiet) {
    constexpr milliseconds between_looks{1000};
    // The quiet time has to pass in one piece. With 60 seconds that is 60 idle looks in a row, a
    // second apart; with 0 it returns at once without looking.
    for (milliseconds idle{0}; idle < quiet; idle += between_looks) {
        // The loop adds one step after the sleep, so minus one step makes the count begin again at
        // exactly 0.
        if (session_is_active()) idle = -between_looks;
        if (!sleep_unless_stopped(stop, std::min(between_looks, quiet))) return false;
    }
    return true;
}

// Stops what `maintenance` is doing as soon as somebody drives, or the program ends.
std::jthread give_way_to_sessions(const Interrupter& maintenance, const std::stop_token& program_ends,
                                  const SessionIsActive& session_is_active) {
    // A thread of its own, as the one that runs a VACUUM is blocked in it. The lambda holds
    // copies, since it outlives this call. `stop` ends the watcher itself, `program_ends` belongs
    // to the thread it watches.
    return start_thread("vacuum watcher", [=](const std::stop_token& stop) {
        do {
            // Repeated at every look while the reason lasts: an interrupt ends only the statements
            // that are running at that moment, and the next one would go on undisturbed.
            if (program_ends.stop_requested() || session_is_active()) maintenance.interrupt();
        } while (sleep_unless_stopped(stop, milliseconds(250)));
    });
}

Result<> checkpoint_files(const Files& files, const Program& program, bool is_busy) {
    Database own = TRY(Database::open_for_maintenance(files, program));
    return checkpoint(own, is_busy);
}

void checkpoint_now_and_then(const std::stop_token& stop, Store& store,
                             const SessionIsActive& session_is_active) {
    // Copies, so the shared write handle is not needed during the checkpoints.
    const auto [files, program] =
        store.write.with([](Database& db) { return std::pair(db.files(), db.program()); });
    bool is_start = true;  // the last run left its logs as they were, but nobody waits for them now
    do {
        const Instant start = program.clock->now();
        // The first round counts as busy without asking, and so takes the checkpoint that does not
        // wait; from the second on the session decides.
        const bool is_busy = std::exchange(is_start, false) || session_is_active();
        if (const auto done = checkpoint_files(files, program, is_busy); done)
            log_info("[WAL] CVX-5133: checkpoint done in {} ms (lock wait 0 ms)",
                     std::llround(seconds_between(start, program.clock->now()) * 1000));
        else
            log_info("[WAL] CVX-5133: checkpoint failed: {}", done.error().text);
    } while (sleep_unless_stopped(stop, seconds(300)));
    log_info("[WAL] Checkpoint thread shutting down");
}

}

void clean_up_samples(const std::stop_token& stop, Store& store, const CurrentSettings& current_settings,
                      const SessionIsActive& session_is_active, milliseconds quiet) {
    if (!wait_until_nobody_drives(stop, session_is_active, quiet)) return;
    // Read only after the wait, which can last as long as somebody drives, so that a change made
    // meanwhile still counts.
    const settings::DatabaseConfig settings = current_settings();
    if (!wants_clean_up(settings)) return;
    log_info("Running sample cleanup in background (retention: {} days)", settings.telemetry_retention_days);
    const auto [files, program] =
        store.write.with([](Database& db) { return std::pair(db.files(), db.program()); });
    if (auto own = Database::open_for_maintenance(files, program)) {
        // Declared inside the block and so destroyed before `own`: its thread is stopped and
        // joined while the connection it interrupts still exists.
        const std::jthread watcher = give_way_to_sessions(own->interrupter(), stop, session_is_active);
        prune(*own, settings, session_is_active);
        vacuum_while_idle(stop, *own, session_is_active);
    } else {
        log_info("Database cleanup: own connection failed ({}), using the shared one", own.error().text);
        // The whole prune runs within one use of the shared write handle. No watcher interrupts
        // it, so it gives way only between two laps.
        store.write.with([&](Database& db) { prune(db, settings, session_is_active); });
        log_info("[RETENTION] CVX-6177: no maintenance connection, full and incremental vacuum skipped");
    }
}

// The short busy timeout stays set on `own` afterwards, so pass a connection that is not needed
// for other writing, as `checkpoint_files` does.
Result<> checkpoint(Database& own, bool session_is_active) {
    // Emptying the logs keeps writers waiting for readers, so it does not try for long. While laps are
    // written, a log begins anew only if nothing came meanwhile: on a slow disk the second, short round sees
    // to that.
    own.set_busy_timeout(milliseconds(100));
    // PASSIVE copies what it can and waits for nobody; TRUNCATE waits for readers up to the
    // timeout and then cuts the log to zero bytes.
    return own.run_script(
        session_is_active
            ? Sql("PRAGMA main.wal_checkpoint(PASSIVE); PRAGMA samples.wal_checkpoint(PASSIVE); "
                  "PRAGMA samples.wal_checkpoint(PASSIVE)")
            : Sql("PRAGMA main.wal_checkpoint(TRUNCATE); PRAGMA samples.wal_checkpoint(TRUNCATE)"));
}

void fold_logs(Store& store) {
    // Passes false, so the logs are emptied and not just copied. A failure is only logged; the
    // caller does not learn of it.
    const auto [files, program] =
        store.write.with([](Database& db) { return std::pair(db.files(), db.program()); });
    if (const auto done = checkpoint_files(files, program, false); !done)
        log_info("[WAL] The logs stay beside the database: {}", done.error().text);
}

// The threads refer to `store`, which has to outlive the returned handles; the two functions are
// copied into them.
std::vector<std::jthread> start_upkeep(Store& store, const CurrentSettings& settings,
                                       const SessionIsActive& session_is_active) {
    std::vector<std::jthread> workers;
    workers.push_back(start_thread("database warm-up", [&store](const std::stop_token&) { warm_up(store); }));
    // Decides only about the log lines. The thread starts in any case, since cleaning may be
    // switched on later, and `clean_up_samples` looks at the settings each time.
    if (wants_clean_up(settings())) {
        log_info("Database cleanup scheduled (non-blocking)");
        log_info("Database cleanup scheduled (will start in 20 seconds to avoid blocking startup)");
    }
    workers.push_back(start_thread("sample clean-up", [=, &store](const std::stop_token& stop) {
        if (!sleep_unless_stopped(stop, seconds(20))) return;
        // The lock is let go at the end of this line; only the clock is kept.
        const Clock& clock = *store.read.lock()->program().clock;
        do {
            // The day counts from here, so waiting and cleaning are part of it. With a look every
            // ten minutes the next round may begin that much late.
            const WallTime start = clock.wall_now();
            clean_up_samples(stop, store, settings, session_is_active);
            // By the wall clock, since the other one stands still while a computer sleeps
            while (clock.wall_now() - start < std::chrono::days(1))
                if (!sleep_unless_stopped(stop, std::chrono::minutes(10))) return;
        } while (!stop.stop_requested());
    }));
    workers.push_back(start_thread("checkpoint", [=, &store](const std::stop_token& stop) {
        checkpoint_now_and_then(stop, store, session_is_active);
    }));
    return workers;
}

}
