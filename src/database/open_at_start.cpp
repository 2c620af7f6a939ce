/*
 * Opens the main database and the samples database at program start and decides, by the kind of
 * error, whether a file that fails is left alone or moved aside. The main file comes first,
 * because its number tells whether the samples belong to its laps. The writer then marks leftover
 * laps, the reader is opened, and the samples file is opened and attached to both. Only after that
 * can the repairs run, since they compare the two files. Failing to open or attach ends the start,
 * while a failed sweep or repair is merely logged.
 */
#include "database/open_at_start.h"

#include "base/text.h"
#include "database/driving/sessions_and_laps.h"
#include "database/set_aside.h"
#include "database/sqlite/damage.h"
#include "database/upkeep/data_repairs.h"
#include "database/upkeep/future_dates.h"

#include <cmath>
#include <filesystem>

namespace database {
namespace {

constexpr LogTarget program_log;

// Returns the bare unexpected value, which converts to a Result of any type, so each opening
// function can return it directly.
tl::unexpected<Error> held_elsewhere(const Error& error) {
    program_log.info("[DATABASE] Database is locked by another process, not touching it: {}", error.text);
    return fail(
        "Fatal: the database is locked by another process, and it held the lock for longer than the 5 second "
        "timeout. That is usually a second copy of Corvex Lumora, but a leftover process or a backup or sync "
        "tool holding the file will do it too. Close whatever has it open and try again: {}",
        error.text);
}

// SQLite has several words for a full disk, by the moment at which it notices.
Result<> refuse_full_disk(const StartOfStore& start, const Error& error) {
    constexpr std::uintmax_t next_to_nothing = 1'000'000;
    std::error_code unknown;
    // An I/O error or a file that cannot be opened has other causes too, so these two count as a
    // full disk only with less than 1 MB free. If the free space cannot be read, the library
    // reports the largest possible number and the test is false.
    const bool is_full = error.code == code::full
                         || ((error.code == code::input_output || error.code == code::cannot_open)
                             && std::filesystem::space(start.folder, unknown).available < next_to_nothing);
    // Success here means only that this was not the reason. Callers wrap the call in TRY and go on
    // to the next possible cause.
    if (!is_full) return {};
    return fail_with(code::full, fmt::format("Fatal: the disk that holds '{}' is full. Free some space on it "
                                             "and start Corvex Lumora again. Your "
                                             "database has been left as it was: {}",
                                             start.folder.string(), error.text));
}

// So are the files of another account, or of a backup, for instance
Result<> refuse_read_only(const std::string& file, const Error& error) {
    // As in refuse_full_disk, success lets the caller look for another cause.
    if (error.code != code::read_only) return {};
    return fail(
        "Fatal: this account may not write to '{}'. Allow it to change the files in that folder and "
        "start Corvex Lumora again. Your database has been left as it was: {}",
        file, error.text);
}

Result<std::string> set_aside_and_tell(const StartOfStore& start, const std::string& file,
                                       const std::string& reason) {
    // A failed move returns here, so the listener hears only of files that really have a new name.
    std::string aside = TRY(set_aside(file, *start.program.clock));
    start.was_set_aside({.file = aside, .reason = reason});
    return aside;
}

// What can still be read of a damaged file is copied, and its indexes pass through the write-ahead log.
Result<> refuse_without_room_to_recover(const StartOfStore& start, const std::string& file) {
    std::error_code unknown;
    const auto available = std::filesystem::space(start.folder, unknown).available;
    // Twice the size, for the copy and for the log: a damaged file of 300 MB needs more than 600
    // MB free, and the message then asks for 601 MB.
    const auto needed = 2 * std::filesystem::file_size(file, unknown);
    // A size that cannot be read does not stop the recovery.
    if (unknown || available > needed) return {};
    // The error is made up with code::full, so refuse_full_disk takes it as a full disk without
    // looking at the free space again.
    return refuse_full_disk(
        start, {.text = fmt::format("repairing it takes {} MB", needed / 1'000'000 + 1), .code = code::full});
}

// The lap ids of a new main file start at 1 again: its laps would inherit the samples of the old ones.
Result<Database> open_or_begin_main(const StartOfStore& start, const Files& files) {
    // Must come before the test for a new file. A recovered copy that takes the empty place counts
    // as an existing main file, and its samples stay.
    TRY(put_copy_in_place(files.main));
    std::error_code error;
    // A file of 0 bytes holds no laps either and is treated like a missing one.
    const bool is_new =
        !std::filesystem::exists(files.main, error) || std::filesystem::file_size(files.main, error) == 0;
    // If the file system could not answer, the main file may well exist, so the samples are not
    // moved.
    if (is_new && !error && std::filesystem::exists(files.samples, error)) {
        const std::string aside =
            TRY(set_aside_and_tell(start, files.samples, "its laps are no longer in the database"));
        program_log.info("[DATABASE] Samples without their laps were moved to '{}'", aside);
    }
    return Database::open(files, start.program);
}

Result<Database> open_main(const StartOfStore& start, const Files& files) {
    // Copies left by an earlier attempt go only while the main file exists. If a start ended
    // between moving the damaged file aside and renaming its copy, that copy is the only readable
    // one, and open_or_begin_main puts it in place.
    remove_old_copies(files.main);
    // An error from the check of the mark skips the opening and is sorted below like one from
    // SQLite.
    auto db = check_if_marked(files.main).and_then([&] { return open_or_begin_main(start, files); });
    if (db) return db;
    const std::string reason = db.error().text;
    // From here to the test for damage, each known cause that says nothing against the file ends
    // the start. Only an error that is_damaged accepts may lead to the file being moved.
    if (is_held_elsewhere(db.error())) return held_elsewhere(db.error());
    TRY(refuse_full_disk(start, db.error()));
    TRY(refuse_read_only(files.main, db.error()));
    if (!is_damaged(db.error())) {
        program_log.warning(
            "[DATABASE] Refusing to touch '{}': initialization failed with an error that does not mean the "
            "file is damaged: {}",
            files.main, reason);
        return fail(
            "Fatal: the database could not be opened, but SQLite did not report it as damaged, so this is a "
            "bug in Corvex Lumora rather than a problem with your data. Your database has been left exactly "
            "as it was and nothing has been deleted or renamed. Please report this error: {}",
            reason);
    }
    TRY(refuse_without_room_to_recover(start, files.main));
    program_log.warning("[DATABASE] SQLite reports the database at '{}' is damaged: {}. Moving it aside...",
                        files.main, reason);
    mark_damaged(files.main);  // until it is set aside, each start tries again
    // The copy is read from the file under its usual name, so this has to happen before set_aside.
    // A failed recovery comes back as Recovered::nothing and does not stop the start.
    const Recovered recovered = copy_readable_part(files, start.program);
    const auto no_recovery = [](const Error& error) {
        return fail("Fatal: database initialization failed after recovery attempt: {}", error.text);
    };
    // Calls set_aside directly, since the listener must also learn how much was recovered, which
    // set_aside_and_tell does not pass on.
    const auto aside = set_aside(files.main, *start.program.clock);
    if (!aside) {
        program_log.info("[DATABASE] Could not rename corrupt database: {}", aside.error().text);
        return no_recovery(aside.error());
    }
    program_log.info("[DATABASE] Renamed problematic database to '{}'", *aside);
    start.was_set_aside({.file = *aside, .reason = reason, .recovered = recovered});
    // The name is free now, so a finished copy is renamed into it. With nothing recovered an empty
    // main file is begun and the samples are moved aside too.
    db = open_or_begin_main(start, files);
    if (db) return db;
    program_log.info("[DATABASE] Recovery also failed: {}. Application cannot continue without a database.",
                     db.error().text);
    return no_recovery(db.error());
}

Result<Database> open_reader(const StartOfStore& start, const Files& files) {
    // Opened after the writer, because a read-only connection cannot create a missing file. If it
    // fails, an ordinary connection takes its place.
    auto db = Database::open_read_only(files, start.program);
    if (db) return db;
    program_log.info(
        "[DATABASE] Failed to initialize read-only database connection: {}. Falling back to read-write.",
        db.error().text);
    db = Database::open(files, start.program);
    if (db) return db;
    program_log.info("[DATABASE] Fallback connection also failed: {}. Application cannot continue.",
                     db.error().text);
    return fail("Fatal: all database initialization attempts failed: {}", db.error().text);
}

// Somebody may copy one of the two files from another computer without the other, and laps would wear the
// samples of those that have their ids there. So both files of a store bear the same number. What has none is
// never refused: it may come from an earlier version, or be what was recovered of a damaged file.
constexpr Sql number_of_file = "PRAGMA application_id";

Result<Database> refuse_samples_of_other_laps(Database samples, int number) {
    const auto theirs = TRY(samples.row<int>(number_of_file));
    // Only two different numbers other than 0 speak against the file: 5 and 7 are compared
    // further, 0 and 7 pass.
    if (theirs == 0 || number == 0 || theirs == number) return samples;
    // Without a single sample there is nothing a lap could wrongly inherit, so the file may stay
    // and number_both_files gives it the main file's number.
    if (!TRY(samples.first_row<int>("SELECT 1 FROM telemetry_samples LIMIT 1"))) return samples;
    // open_samples relies on this code: code::error sends the file down the path that moves it
    // aside and begins a new one.
    return fail_with(code::error, "its laps are in another database");
}

Result<> number_both_files(Database& db) {
    const auto main = TRY(db.row<int>(number_of_file));
    const auto samples = TRY(db.row<int>("PRAGMA samples.application_id"));
    if (main != 0 && main == samples) return {};
    // The main file's number wins, so 5 and 7 become 5 and 5, while 0 and 7 become 7 and 7. A new
    // number lies between 1 and 2000000000: it fits a signed 32-bit field and is never 0, which
    // means no number. The remainder is taken before ABS, because ABS fails on the smallest 64-bit
    // integer.
    const auto number = main != 0      ? main
                        : samples != 0 ? samples
                                       : TRY(db.row<int>("SELECT 1 + ABS(RANDOM() % 2000000000)"));
    return db.run_script(Sql::assembled(
        fmt::format("PRAGMA main.application_id = {0}; PRAGMA samples.application_id = {0}", number)));
}

// An older copy of the main file was put back, or a power cut took its last rows: the samples of the laps
// that it has lost are still there, and no new lap may get their ids.
Result<> begin_after_known_laps(Database& db) {
    // The row for 'laps' is added first, as the UPDATE could not raise a missing one. If seq is 40
    // and the samples go up to lap 57, seq becomes 57 and the next lap gets 58. Without samples
    // MAX is NULL, the comparison is not true and nothing changes. A seq that is already higher is
    // never lowered.
    return db.run_script(R"sql(
        INSERT INTO main.sqlite_sequence SELECT 'laps', 0
            WHERE NOT EXISTS (SELECT 1 FROM main.sqlite_sequence WHERE name = 'laps');
        UPDATE main.sqlite_sequence SET seq = (SELECT MAX(lap_id) FROM samples.telemetry_samples)
            WHERE name = 'laps' AND seq < (SELECT MAX(lap_id) FROM samples.telemetry_samples);)sql");
}

// A full disk or a missing right says nothing against the file, so it stays and the start ends.
Result<Database> open_samples(const StartOfStore& start, const Files& files, int number) {
    // Each step runs only if the one before succeeded, so a mark, a failed opening and samples of
    // other laps all end up in the same db.error().
    auto db = check_if_marked(files.samples)
                  .and_then([&] { return Database::open_samples(files, start.program); })
                  .and_then([&](Database samples) {
                      return refuse_samples_of_other_laps(std::move(samples), number);
                  });
    if (db) return db;
    TRY(refuse_full_disk(start, db.error()));
    TRY(refuse_read_only(files.samples, db.error()));
    if (is_held_elsewhere(db.error())) return held_elsewhere(db.error());
    // code::error covers the refusal by refuse_samples_of_other_laps as well as SQLite's general
    // error. Unlike the main file, this one is not copied first: it is moved aside whole and an
    // empty one is begun. A second failure falls through to the last return.
    if (is_damaged(db.error()) || db.error().code == code::error) {
        program_log.info("[DATABASE] Failed to open samples DB at '{}': {}. Recreating...", files.samples,
                         db.error().text);
        if (const auto aside = set_aside_and_tell(start, files.samples, db.error().text); !aside)
            return fail("Fatal: samples DB initialization failed after recovery: {}", aside.error().text);
        db = Database::open_samples(files, start.program);
        if (db) return db;
    }
    return fail("Fatal: samples DB initialization failed after recovery: {}", db.error().text);
}

void sweep(Database& db) {
    // No handle has been given out yet, so this run has no lap of its own that could be tagged by
    // mistake. Failures are logged and the start goes on.
    if (const auto abandoned = sweep_open_laps(db))
        program_log.info("[DATABASE] CVX-6049: tagged {} open lap rows from earlier runs abandoned",
                         *abandoned);
    else
        program_log.info("[DATABASE] CVX-6049: open lap sweep failed: {}", abandoned.error().text);
    if (const auto moved = move_future_dates_back(db); !moved)
        program_log.info("[DATABASE] Dates ahead of the clock stay: {}", moved.error().text);
}

void repair(Database& db) {
    const auto skipped = [](std::string_view what, const Error& error) {
        program_log.info("[STARTUP] {} skipped: {}", what, error.text);
    };
    // Each step logs its own failure and the next one still runs. The numbering has to wait until
    // open_samples has compared the numbers, because it makes them equal.
    if (const auto done = number_both_files(db); !done) skipped("Numbering the files", done.error());
    if (const auto done = begin_after_known_laps(db); !done)
        skipped("Looking for the highest lap", done.error());
    if (const auto done = repair_sector_times(db); !done)
        skipped("CVX-3703 sector repair", done.error());
    else if (const auto& laps = *done)
        program_log.info(
            "[STARTUP] CVX-3703 sector repair: {} repaired, {} unreconstructable, {} without samples",
            laps->repaired, laps->unreconstructable, laps->without_samples);
    if (const auto done = repair_pb_sectors(db); !done)
        skipped("CVX-4026 personal best sector repair", done.error());
    else if (const auto& bests = *done)
        program_log.info(
            "[STARTUP] CVX-4026 personal best sector repair: {} re-read from their lap, {} left alone, {} "
            "cleared",
            bests->re_read, bests->left_alone, bests->cleared);
    if (const auto done = purge_bad_world_positions(db); !done)
        skipped("LUM2-59 world position purge", done.error());
    else if (const auto& positions = *done)
        program_log.info(
            "[STARTUP] LUM2-59 world position purge: {} player samples nulled, {} opponent samples deleted",
            positions->player_samples_nulled, positions->opponent_samples_deleted);
}

}

Result<std::unique_ptr<Store>> open_at_start(const StartOfStore& start) {
    const auto milliseconds = [&] {
        // Counted from the start of the program, not from the call of this function.
        return std::llround(seconds_between(start.program_started, start.program.clock->now()) * 1000);
    };
    // SQLite takes file names as UTF-8, so another path is turned down before any file is touched.
    if (!is_utf8(start.folder.string())) return fail("Invalid path");
    const Files files{.main = (start.folder / "corvex_lumora.db").string(),
                      .samples = (start.folder / "telemetry.db").string()};
    program_log.info("Database location: {}", files.main);
    program_log.info("Polling rate: {}Hz fixed ({}ms)", start.program.polling_rate_hz,
                     std::lround(1000 / start.program.polling_rate_hz));
    program_log.info("[STARTUP] Initializing database at {}ms...", milliseconds());

    // May also move the samples file aside, when the main file is new, so the samples must not be
    // open yet.
    Database write = TRY(open_main(start, files));
    sweep(write);
    Database read = TRY(open_reader(start, files));
    read.set_active_game(start.selected_game);
    program_log.info("[STARTUP] Database initialized (write + read connections) at {}ms", milliseconds());

    // If the number cannot be read it counts as 0, and refuse_samples_of_other_laps then accepts
    // the file whatever its number.
    Database samples = TRY(open_samples(start, files, write.row<int>(number_of_file).value_or(0)));
    if (const auto done = read.attach_samples(); !done)
        return fail("Fatal: failed to attach samples DB to read connection: {}", done.error().text);
    if (const auto done = write.attach_samples(); !done)
        return fail("Fatal: failed to attach samples DB to write connection: {}", done.error().text);
    program_log.info("[STARTUP] Samples DB (telemetry.db) initialized + attached");
    // Needs the attached samples, since its statements name both main and samples. It comes before
    // the Store is built, so no other part of the program uses the handles meanwhile.
    repair(write);
    return std::make_unique<Store>(std::move(write), std::move(read), std::move(samples));
}

}
