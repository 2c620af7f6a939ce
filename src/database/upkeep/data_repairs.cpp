/*
 * Corrects stored sector times and world positions, each repair once per file. run_once looks up
 * the repair's key, runs it in a transaction and records the key with a summary line in that same
 * transaction, so a repair that fails leaves no record and is tried again. Lap sectors have to be
 * repaired before those of personal bests, which are copied from the laps: in the other order a
 * best could be left alone for good because its lap was not yet put right.
 */
#include "database/upkeep/data_repairs.h"

#include "database/driving/lap_rules.h"

#include <cmath>
#include <map>

namespace database {

constinit const Sql data_repairs_tables = R"sql(
-- The repairs that have run to their end on this file.
CREATE TABLE IF NOT EXISTS data_repairs (
    repair_key TEXT PRIMARY KEY,
    completed_at INTEGER NOT NULL,
    detail TEXT
);
)sql";

namespace {

// The SQL conditions in has_broken_sectors and read_sectors_again carry the same figure as text,
// so all three have to change together. A lap time of 100 allows sectors that are off by 1.5.
constexpr double tolerance = 0.015;  // of the lap time

// `repair` changes the rows, fills the summary and answers with a line about it for the file.
template <class Summary>
Result<std::optional<Summary>> run_once(Database& db, std::string_view key,
                                        Result<std::string> (*repair)(Database&, Summary&)) {
    // The key is all that tells a finished repair, so a renamed key would make it run again on
    // files that have had it.
    if (TRY(db.row<bool>("SELECT COUNT(*) FROM data_repairs WHERE repair_key = ?1", key)))
        return std::nullopt;
    auto transaction = TRY(db.begin());
    Summary summary{};
    const std::string detail = TRY(repair(db, summary));
    // Recorded even if there was nothing to repair, which spares later starts the search.
    TRY(db.run("INSERT INTO data_repairs (repair_key, completed_at, detail) VALUES (?1, ?2, ?3)", key,
               db.now(), detail));
    TRY(transaction.commit());
    return summary;
}

// ---- laps ------------------------------------------------------------------------------------------------

constexpr std::string_view has_broken_sectors =
    "abs(sector_1_time + sector_2_time + sector_3_time - lap_time) > abs(lap_time) * 0.015";

// The times at which one lap's samples changed from sector to sector.
struct SectorChanges {
    // The times of the first and the last sample, not of the lap's own start and finish.
    double start = 0, end = 0;
    // The sector of the sample before, with which the next one is compared.
    std::int64_t sector = 0;
    std::vector<double> changes;

    // A third change is the start of the next lap.
    [[nodiscard]] std::optional<std::array<double, 3>> sector_times() const {
        // Three sectors need two changes between them. With start 0, changes at 30 and 65 and end
        // 100 they are 30, 35 and 35; a third change at 98 makes the last one 33.
        if (changes.size() < 2) return std::nullopt;
        const double finish = changes.size() > 2 ? changes[2] : end;
        return std::array{changes[0] - start, changes[1] - changes[0], finish - changes[1]};
    }
};

// Laps without usable samples are missing from the answer. The order by lap and time is needed,
// because a change is found by comparing each sample with the one before it.
Result<std::map<std::int64_t, SectorChanges>> sector_changes_of_broken_laps(Database& db) {
    std::map<std::int64_t, SectorChanges> laps;
    auto samples =
        TRY(db.query({"SELECT lap_id, timestamp, sector_index FROM samples.telemetry_samples",
                      "WHERE sector_index IS NOT NULL AND lap_id IN", "(SELECT lap_id FROM laps WHERE",
                      has_broken_sectors, ") ORDER BY lap_id, timestamp"}));
    while (const auto sample = TRY(samples.next<std::int64_t, double, std::int64_t>())) {
        const auto& [lap_id, time, sector] = *sample;
        // Creates the entry at the lap's first sample only. That sample also sets the sector, so
        // it does not count as a change.
        const auto [found, is_first] =
            laps.try_emplace(lap_id, SectorChanges{.start = time, .sector = sector});
        SectorChanges& lap = found->second;
        if (lap.sector != sector) lap.changes.push_back(time);
        lap.sector = sector;
        lap.end = time;
    }
    return laps;
}

// A lap with a sector that is NULL is not among the broken: its sum is NULL, and the comparison is
// then not true.
Result<std::string> measure_sectors_again(Database& db, SectorRepairSummary& summary) {
    const auto broken =
        TRY(db.rows<std::int64_t, double>({"SELECT lap_id, lap_time FROM laps WHERE", has_broken_sectors}));
    if (broken.empty()) return "no broken laps";
    const auto changes = TRY(sector_changes_of_broken_laps(db));
    for (const auto& [lap_id, lap_time] : broken) {
        const auto found = changes.find(lap_id);
        // None both for a lap without samples and for one with fewer than two changes; the two are
        // counted together.
        const auto times = found == changes.end() ? std::nullopt : found->second.sector_times();
        if (!times) {
            ++summary.without_samples;
        } else if (std::abs((*times)[0] + (*times)[1] + (*times)[2] - lap_time)
                   > tolerance * std::abs(lap_time)) {
            // The three times add up to the span from the first sample to the finish, so this
            // catches laps that were sampled only in part. For a lap time of 100 a span of 98.9 is
            // accepted and one of 98 is not; the lap then keeps its stored sectors.
            ++summary.unreconstructable;
        } else {
            // The array supplies ?2 to ?4.
            TRY(
                db.run("UPDATE laps SET sector_1_time = ?2, sector_2_time = ?3, sector_3_time = ?4 WHERE "
                       "lap_id = ?1",
                       lap_id, *times));
            ++summary.repaired;
        }
    }
    std::string detail =
        fmt::format("{} repaired, {} unreconstructable, {} without samples, of {} broken", summary.repaired,
                    summary.unreconstructable, summary.without_samples, broken.size());
    log.info("[DB] CVX-3703 sector repair: {}", detail);
    return detail;
}

// ---- personal bests --------------------------------------------------------------------------------------

struct BestWithItsLap {
    std::int64_t pb_id = 0;
    double best_lap_time = 0;
    // Those of the lap, not the ones stored with the best; empty where the lap is gone or has
    // none.
    SectorTimes lap_sectors;

    [[nodiscard]] bool lap_has_sectors() const { return lap_sectors[0] && lap_sectors[1] && lap_sectors[2]; }
    // Measured against the time of the best, since that is the row they would be written to.
    [[nodiscard]] bool is_consistent() const { return sector_times_consistent(lap_sectors, best_lap_time); }
};

// `which` has to select best_columns, in that order, and to join laps as l.
Result<std::vector<BestWithItsLap>> bests(Database& db, const Sql& which) {
    std::vector<BestWithItsLap> bests;
    using Sector = std::optional<double>;
    for (const auto& [id, time, s1, s2, s3] :
         TRY(db.rows<std::int64_t, double, Sector, Sector, Sector>(which)))
        bests.push_back({id, time, {s1, s2, s3}});
    return bests;
}

// Sets all three at once; an empty SectorTimes clears them.
Result<> set_sectors(Database& db, std::int64_t pb_id, const SectorTimes& sectors) {
    return db.run(
        "UPDATE personal_bests SET best_sector_1 = ?2, best_sector_2 = ?3, best_sector_3 = ?4 WHERE pb_id = "
        "?1",
        pb_id, sectors);
}

constexpr std::string_view best_columns =
    "b.pb_id, b.best_lap_time, l.sector_1_time, l.sector_2_time, l.sector_3_time FROM personal_bests b";

// The nested IFNULL is NULL only if all three sectors of the best are, so a best with some of them
// is not touched. The sum is NULL as soon as one is, so the lap has to have all three.
Result<std::string> restore_missing_sectors(Database& db, std::int64_t& restored) {
    const auto without =
        TRY(bests(db, {"SELECT", best_columns, "JOIN laps l USING (lap_id)",
                       "WHERE IFNULL(b.best_sector_1, IFNULL(b.best_sector_2, b.best_sector_3)) IS NULL",
                       "AND l.sector_1_time + l.sector_2_time + l.sector_3_time IS NOT NULL"}));
    for (const BestWithItsLap& best : without) {
        // Such a best stays without sectors, and shows only as the gap between the two numbers of
        // the log line.
        if (!best.is_consistent()) continue;
        TRY(set_sectors(db, best.pb_id, best.lap_sectors));
        ++restored;
    }
    std::string detail =
        fmt::format("{} restored from their lap, of {} sectorless", restored, without.size());
    log.info("[DB] CVX-4080 personal best sector restore: {}", detail);
    return detail;
}

// The LEFT JOIN brings in bests whose lap no longer exists; they arrive without lap sectors and
// are cleared. Bests with a NULL sector do not meet the condition.
Result<std::string> read_sectors_again(Database& db, PbSectorRepairSummary& summary) {
    const auto broken =
        TRY(bests(db, {"SELECT", best_columns, "LEFT JOIN laps l USING (lap_id)",
                       "WHERE abs(b.best_sector_1 + b.best_sector_2 + b.best_sector_3 - b.best_lap_time)",
                       "> abs(b.best_lap_time) * 0.015"}));
    if (broken.empty()) return "no broken rows";
    for (const BestWithItsLap& best : broken) {
        if (!best.lap_has_sectors()) {
            TRY(set_sectors(db, best.pb_id, {}));
            ++summary.cleared;
        } else if (best.is_consistent()) {
            TRY(set_sectors(db, best.pb_id, best.lap_sectors));
            ++summary.re_read;
        } else {
            // The lap has all its sectors, but they do not fit the time of the best either, so
            // there is nothing better to write.
            ++summary.left_alone;
        }
    }
    std::string detail =
        fmt::format("{} re-read from their lap, {} left alone, {} cleared with no source, of {} inconsistent",
                    summary.re_read, summary.left_alone, summary.cleared, broken.size());
    log.info("[DB] CVX-4026 personal best sector repair: {}", detail);
    return detail;
}

// ---- positions -------------------------------------------------------------------------------------------

Result<std::string> drop_far_positions(Database& db, WorldPositionPurgeSummary& summary) {
    // One far coordinate is enough, even beside others that are NULL. Exactly 100000 in either
    // direction is still kept.
    constexpr std::string_view is_far =
        "abs(world_x) > 100000 OR abs(world_y) > 100000 OR abs(world_z) > 100000";
    // Only the position is emptied, because the row holds other values, such as the time and
    // sector from which sectors are measured. Opponent samples are deleted whole.
    summary.player_samples_nulled = TRY(db.change(
        {"UPDATE samples.telemetry_samples SET world_x = NULL, world_y = NULL, world_z = NULL WHERE",
         is_far}));
    summary.opponent_samples_deleted = TRY(db.change({"DELETE FROM samples.opponent_samples WHERE", is_far}));
    std::string detail = fmt::format("{} player samples nulled, {} opponent samples deleted",
                                     summary.player_samples_nulled, summary.opponent_samples_deleted);
    log.info("[DB] LUM2-59 world position purge: {}", detail);
    return detail;
}

}

Result<std::optional<SectorRepairSummary>> repair_sector_times(Database& db) {
    return run_once(db, "cvx_3703_sector_times", measure_sectors_again);
}

Result<std::optional<PbSectorRepairSummary>> repair_pb_sectors(Database& db) {
    // Has its own key and transaction, so it stays done if the second repair fails. Its count is
    // not handed to the caller; it goes to the log and the data_repairs row.
    TRY(run_once(db, "cvx_4080_pb_sector_restore", restore_missing_sectors));
    return run_once(db, "cvx_4026_pb_sectors", read_sectors_again);
}

Result<std::optional<WorldPositionPurgeSummary>> purge_bad_world_positions(Database& db) {
    return run_once(db, "lum2_59_world_positions", drop_far_positions);
}

}
