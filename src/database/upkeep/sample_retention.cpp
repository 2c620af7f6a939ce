/*
 * Finds the laps whose recorded frames may go, deletes them lap by lap, and gives the emptied
 * pages back to the disk. Cleaning by age and pruning to a budget share one course: gather the ids
 * of protected laps, list the candidates, take the protected ones out, then ask `gives_way` before
 * each lap. Deleting only moves pages to SQLite's free list, so progress is read from the used
 * bytes and not from the file's length. The file itself gets shorter in the two vacuum functions,
 * which are to be called afterwards.
 */
#include "database/upkeep/sample_retention.h"

#include "database/driving/personal_bests.h"

#include <unordered_set>

namespace database {
namespace {

using LapIds = std::vector<std::int64_t>;

// Whole sizes are logged in decimal megabytes, differences after deleting in binary ones:
// 100,000,000 bytes read as 100 MB in the first and as 95.37 MB in the second.
constexpr double mb = 1'000'000;
constexpr double binary_mb = 1'048'576;

Result<> log_stats(Database& db) {
    const auto [sessions, laps, samples] = TRY(db.row<std::int64_t, std::int64_t, std::int64_t>(
        {"SELECT (SELECT COUNT(*) FROM sessions), (SELECT COUNT(*) FROM laps),",
         "(SELECT COUNT(*) FROM samples.telemetry_samples)"}));
    const SamplesSize size = TRY(measure_samples(db));
    log.info("Database stats: {} sessions, {} laps, {} telemetry samples, {:.2f} MB estimated", sessions,
             laps, samples, static_cast<double>(size.used()) / binary_mb);
    return {};
}

// One lap is one transaction, and the log is checkpointed after each: freeing space must not need as much
// space again, and what was deleted before an interruption stays deleted.
Result<> delete_samples(Database& db, std::int64_t lap_id, SampleCleanupSummary& deleted) {
    auto transaction = TRY(db.begin());
    const std::int64_t own =
        TRY(db.change("DELETE FROM samples.telemetry_samples WHERE lap_id = ?1", lap_id));
    const std::int64_t others =
        TRY(db.change("DELETE FROM samples.opponent_samples WHERE lap_id = ?1", lap_id));
    TRY(db.run("DELETE FROM samples.opponent_meta WHERE lap_id = ?1", lap_id));
    TRY(transaction.commit());
    // Counted only after the commit, so a lap whose transaction failed adds nothing to the totals.
    deleted.telemetry_samples_deleted += own;
    deleted.opponent_samples_deleted += others;
    // The cleanup by age comes back to laps that were emptied long ago; where no frame went, the
    // checkpoint is spared. PASSIVE folds in what it can without waiting for readers or writers.
    return own + others > 0 ? db.run("PRAGMA samples.wal_checkpoint(PASSIVE)") : Result<>();
}

// By their ids: a clock that was once wrong must not cost the driver his last evenings. Nor must the sessions
// in which he finished no lap.
Result<LapIds> laps_of_newest_sessions(Database& db, std::uint32_t sessions) {
    // The inner query picks sessions with at least one timed lap, the outer one takes every lap of
    // those, timed or not. With 0 sessions the LIMIT yields none, and nothing is protected here.
    return db.rows<std::int64_t>(
        {"SELECT lap_id FROM laps WHERE session_id IN",
         "(SELECT DISTINCT session_id FROM laps WHERE lap_time > 0", "ORDER BY session_id DESC LIMIT ?1)"},
        sessions);
}

// Oldest first.
Result<LapIds> prunable_sample_laps(Database& db, const SampleBudget& budget) {
    std::unordered_set<std::int64_t> kept;
    const auto keep = [&](const LapIds& laps) { kept.insert(laps.begin(), laps.end()); };
    if (budget.keep_pb_laps) {
        keep(TRY(db.readable_rows<std::int64_t>("SELECT lap_id FROM personal_bests")));
        keep(TRY(get_best_sector_lap_ids(db)));
    }
    keep(TRY(db.rows<std::int64_t>("SELECT lap_id FROM laps WHERE pinned = 1")));
    keep(TRY(laps_of_newest_sessions(db, budget.keep_sessions)));
    // Laps that are already without telemetry frames are left out, so an empty list means that
    // pruning has nothing more to take. The order matters: the caller deletes from the front and
    // stops once enough is free.
    LapIds laps = TRY(db.rows<std::int64_t>(
        {"SELECT l.lap_id FROM laps l JOIN sessions s USING (session_id)",
         "WHERE EXISTS (SELECT 1 FROM samples.telemetry_samples t WHERE t.lap_id = l.lap_id)",
         "ORDER BY s.started_at, l.lap_id"}));
    std::erase_if(laps, [&](std::int64_t lap) { return kept.contains(lap); });
    return laps;
}

}

Result<SamplesSize> measure_samples(Database& db) {
    // Pages times their size: with pages of 4,096 bytes, 1,000 in the file and 250 on the free
    // list, the file has 4,096,000 bytes, of which 1,024,000 are free and 3,072,000 used.
    const auto page = TRY(db.row<std::int64_t>("PRAGMA samples.page_size"));
    return SamplesSize{.file = page * TRY(db.row<std::int64_t>("PRAGMA samples.page_count")),
                       .free = page * TRY(db.row<std::int64_t>("PRAGMA samples.freelist_count"))};
}

Result<SampleCleanupSummary> cleanup_old_samples(Database& db, const SampleAge& age,
                                                 const GivesWay& gives_way) {
    if (age.days == 0) {
        log.info("Sample cleanup skipped: retention_days is 0 (keep forever)");
        return {};
    }
    // In seconds: 30 days before 1,700,000,000 is 1,697,408,000. The days are widened first, as a
    // product in 32 bits would wrap from 49,711 days on.
    const std::int64_t cutoff = db.now() - std::int64_t{age.days} * 86'400;
    log.info("Starting sample cleanup: removing raw samples older than {} days (before timestamp {})",
             age.days, cutoff);
    TRY(log_stats(db));
    const SamplesSize before = TRY(measure_samples(db));

    const LapIds bests = TRY(db.rows<std::int64_t>("SELECT lap_id FROM personal_bests"));
    const LapIds sectors = TRY(get_best_sector_lap_ids(db));
    std::unordered_set<std::int64_t> kept(bests.begin(), bests.end());
    kept.insert(sectors.begin(), sectors.end());
    // The first number counts a lap once even if it is in both lists: 10 personal bests and 12
    // best sectors with 4 laps in common give 18. The newest sessions are added only after this
    // line, so they are not in it.
    log.info("Preserving samples for {} laps ({} PB, {} best-sector)", kept.size(), bests.size(),
             sectors.size());
    const LapIds recent = TRY(laps_of_newest_sessions(db, age.keep_sessions));
    kept.insert(recent.begin(), recent.end());

    // Strictly before the cutoff, and without asking whether frames are left: a lap that was
    // emptied in an earlier run is found again and costs three deletes without effect.
    LapIds old = TRY(db.rows<std::int64_t>(
        "SELECT l.lap_id FROM laps l JOIN sessions s USING (session_id) WHERE s.started_at < ?1", cutoff));
    std::erase_if(old, [&](std::int64_t lap) { return kept.contains(lap); });
    log.info("Found {} laps older than {} days whose samples can be pruned", old.size(), age.days);

    SampleCleanupSummary summary;
    for (const std::int64_t lap : old) {
        // The caller gets an error in place of the summary, so the counts up to here are lost,
        // though the deletions stand. The next run builds its list anew and goes on with what is
        // left.
        if (gives_way()) return fail_with(code::interrupted, "interrupted");
        TRY(delete_samples(db, lap, summary));
    }
    log.info("Deleted {} telemetry samples", summary.telemetry_samples_deleted);
    log.info("Deleted {} opponent samples", summary.opponent_samples_deleted);

    TRY(log_stats(db));
    // The drop in used bytes, while the file keeps its length. Frames recorded meanwhile on
    // another connection make it smaller.
    summary.reclaimed_mb = static_cast<double>(before.used() - TRY(measure_samples(db)).used()) / binary_mb;
    log.info("Sample cleanup complete: {:.2f} MB reclaimed", summary.reclaimed_mb);
    return summary;
}

Result<BudgetPruneSummary> prune_samples_to_budget(Database& db, const SampleBudget& budget,
                                                   const GivesWay& gives_way) {
    // Used bytes and not the file's length: deleting does not shorten the file, so by its length
    // the loop below would run through every prunable lap.
    const std::int64_t before = TRY(measure_samples(db)).used();
    if (budget.bytes <= 0 || before <= budget.bytes) return {};
    const LapIds laps = TRY(prunable_sample_laps(db, budget));
    if (laps.empty()) {
        log.info("[RETENTION] CVX-3490: samples DB over budget ({} MB) but no prunable laps (all protected)",
                 before / 1'000'000);
        return {};
    }

    // A frame takes from 500 bytes to 6,000, by the number of opponents, so only the file itself can tell how
    // much is free.
    const std::int64_t target = budget.bytes / 10 * 9;
    BudgetPruneSummary summary;
    std::int64_t used = before;
    std::size_t pruned = 0;
    SampleCleanupSummary deleted;
    // Measured anew after each lap. If the laps run out first, the file stays above the target,
    // and that still counts as success.
    for (; pruned < laps.size() && used > target; ++pruned) {
        if (gives_way()) return fail_with(code::interrupted, "interrupted");
        TRY(delete_samples(db, laps[pruned], deleted));
        used = TRY(measure_samples(db)).used();
    }
    summary.samples_deleted = deleted.telemetry_samples_deleted;
    summary.reclaimed_mb = static_cast<double>(before - used) / binary_mb;
    log.info("[RETENTION] CVX-3490: pruned {} samples from {} laps; {} MB -> {} MB ({:.1f} MB reclaimed)",
             summary.samples_deleted, pruned, before / 1'000'000, used / 1'000'000, summary.reclaimed_mb);
    return summary;
}

Result<std::int64_t> vacuum_samples_if_needed(Database& db, const std::function<bool()>& session_is_active) {
    constexpr int incremental = 2;
    const bool shrinks_in_steps = TRY(db.row<int>("PRAGMA samples.auto_vacuum")) == incremental;
    const SamplesSize size = TRY(measure_samples(db));
    const double file_mb = static_cast<double>(size.file) / mb;
    const double free_mb = static_cast<double>(size.free) / mb;
    // A full VACUUM is worth its cost from 500 MB free, or from a tenth of the file: 300 MB free
    // of 4,000 is left to the small steps, 300 MB of 2,000 is not. A file that is not yet in
    // incremental mode goes on whatever it has free, because those steps do nothing for it.
    if (shrinks_in_steps && (size.free == 0 || (size.free < 500'000'000 && 10 * size.free < size.file))) {
        log.info(
            "[RETENTION] CVX-6177: {:.2f} MB free of {:.0f} MB, below the full VACUUM threshold; incremental "
            "vacuum reclaims it while idle",
            free_mb, file_mb);
        return 0;
    }
    if (session_is_active()) {
        log.info("[RETENTION] CVX-6177: a session is active, full VACUUM skipped until the next launch");
        return 0;
    }
    log.info("[RETENTION] CVX-6177: full VACUUM of the samples database ({:.0f} MB, {:.2f} MB free{})",
             file_mb, free_mb, shrinks_in_steps ? "" : ", switching to auto_vacuum=INCREMENTAL");
    // The order matters: on a file that has tables, SQLite takes over the new mode only in the
    // VACUUM that follows.
    if (const auto done = db.run_script("PRAGMA samples.auto_vacuum = INCREMENTAL; VACUUM samples"); !done) {
        // Being interrupted is an expected end and answers 0, like the skipped cases above; other
        // errors go to the caller.
        if (done.error().code != code::interrupted) return tl::unexpected(done.error());
        log.info(
            "[RETENTION] CVX-6177: full VACUUM interrupted by a session start; it runs again at the next "
            "launch");
        return 0;
    }
    const std::int64_t after = TRY(measure_samples(db)).file;
    log.info("[RETENTION] CVX-6177: full VACUUM done, {:.0f} MB -> {:.0f} MB", file_mb,
             static_cast<double>(after) / mb);
    return size.file - after;
}

Result<> incremental_vacuum_samples(Database& db, std::uint32_t pages) {
    if (pages == 0) return {};  // SQLite would take it for all of them
    return db.run_script(Sql::assembled(fmt::format("PRAGMA samples.incremental_vacuum({})", pages)));
}

}
