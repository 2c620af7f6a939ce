/*
 * Deletes a session in one transaction, working from the lap ids outwards: rows tied to its laps
 * go first, then those tied to the session itself, and last of all the bests are settled. Its
 * setup snapshots stay, with their lap figures emptied, and are matched by the session id as text.
 */
#include "database/upkeep/delete_session.h"

#include "database/driving/lost_bests.h"

namespace database {

Result<std::int64_t> delete_session(Database& db, std::int64_t session_id) {
    // Read before anything is deleted, since the ids cannot be found once the laps are gone. For
    // an unknown session the list is empty.
    const auto laps = TRY(db.rows<std::int64_t>("SELECT lap_id FROM laps WHERE session_id = ?1", session_id));
    log.info("[DELETE_SESSION] Deleting session {} ({} laps)", session_id, laps.size());

    auto transaction = TRY(db.begin());
    const std::int64_t samples = TRY(delete_by_lap_ids(db, "samples.telemetry_samples", laps));
    const std::int64_t opponents = TRY(delete_by_lap_ids(db, "samples.opponent_samples", laps));
    for (const auto* table :
         {"samples.opponent_meta", "brake_points", "brake_release_points", "corner_performance", "mistakes"})
        TRY(delete_by_lap_ids(db, table, laps));
    // Mistakes are in both lists, so that those with the session's id but none of its laps go too.
    for (const auto* table :
         {"laps", "mistakes", "setup_issues", "coaching_tips", "balance_evidence", "coaching_focus_outcomes",
          "coaching_session_cause_losses", "coaching_session_loss_contexts", "sessions"})
        TRY(db.run(Sql::assembled(fmt::format("DELETE FROM {} WHERE session_id = ?1", table)), session_id));
    // Later sessions may go on from its setup, but how fast it was goes.
    TRY(
        db.run("UPDATE setup_snapshots SET total_laps = 0, avg_lap_time = NULL, best_lap_time = NULL, "
               "median_lap_time = NULL, lap_spread = NULL, slide_laps = 0 WHERE session_id = ?1",
               std::to_string(session_id)));
    // Has to follow the deletion of the laps, or one of them could be chosen as the new best.
    // Inside the transaction, a failure here brings the session back.
    TRY(replace_lost_bests(db, "[DELETE_SESSION]"));
    TRY(transaction.commit());

    log.info("[DELETE_SESSION] Session {} removed: {} laps, {} telemetry samples, {} opponent samples",
             session_id, laps.size(), samples, opponents);
    return static_cast<std::int64_t>(laps.size());
}

}
