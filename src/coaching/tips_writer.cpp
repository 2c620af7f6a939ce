/*
 * Writes what happens to the coach's tips into the database, on a thread of its own. A queued tip
 * becomes a row, whose id is remembered under the id of the line; a played or skipped event finds
 * the row through it and updates it. A rejected tip is inserted with its final status at once. The
 * maps have no lock, because the writer is moved into the thread and used there alone, while the
 * database is reached through store_->with().
 */
#include "coaching/tips_writer.h"

#include "base/log.h"
#include "base/threads.h"
#include "coaching/queue/categories.h"

#include <algorithm>
#include <vector>

namespace coaching {

namespace {

std::optional<std::string> unless_empty(const std::string& text) {
    return text.empty() ? std::nullopt : std::optional(text);
}

// Empty texts become nullopt, except `text`, which goes in as it is. The level is derived from the
// category. An unsigned fingerprint above the signed range turns negative in the cast but keeps
// its bits.
database::CoachingTipRow row_of(const Tip& tip, std::int64_t session) {
    database::CoachingTipRow row{
        .session_id = session,
        .category = unless_empty(tip.category),
        .coaching_level = message_key_level(tip.category),
        .priority = tip.priority,
        .text = tip.text,
        .reason = unless_empty(tip.reason),
        .evidence = unless_empty(tip.evidence),
        .corner_label = unless_empty(tip.corner_label),
        .fingerprint = static_cast<std::int64_t>(tip.fingerprint),
        .enqueue_time = tip.enqueue_time,
    };
    if (tip.lap_number) row.lap_number = static_cast<std::int32_t>(*tip.lap_number);
    return row;
}

void report(const Result<>& result, std::string_view what) {
    if (!result) log_info("[TIPS] Failed to {}: {}", what, result.error().text);
}

}

TipsWriter::TipsWriter(Guarded<database::Database>& store, Session session, Emit emit)
    : store_(&store), session_(std::move(session)), emit_(std::move(emit)) {}

void TipsWriter::write(const TipEvent& event) {
    std::visit([this](const auto& kind) { keep(kind); }, event);
    forget_oldest();
}

void TipsWriter::keep(const TipQueued& event) {
    // Asked anew for each tip, so the rows follow a change of session. A tip that comes without
    // one is not remembered either, and its later played or skipped event finds nothing to update.
    const auto session = session_();
    if (!session) return;
    const auto row = store_->with(
        [&](database::Database& db) { return insert_coaching_tip(db, row_of(event.tip, *session)); });
    if (!row) return log_info("[TIPS] Failed to insert coaching tip: {}", row.error().text);
    // Comes after the check of the insert: a line in `pending_` has a row in the store.
    pending_[event.line_id] = row->tip_id;
    coaching_tip_added.emit(emit_, *row);
}

void TipsWriter::keep(const TipRejected& event) {
    const auto session = session_();
    if (!session) return;
    database::CoachingTipRow tip = row_of(event.tip, *session);
    tip.status = "rejected";
    tip.skip_reason = event.reason;
    const auto row =
        store_->with([&](database::Database& db) { return insert_coaching_tip(db, std::move(tip)); });
    if (!row) log_info("[TIPS] Failed to insert rejected coaching tip: {}", row.error().text);
}

void TipsWriter::keep(const TipPlayed& event) {
    const auto row = pending_.extract(event.line_id);
    if (!row || event.played_time != played_time_) played_.clear();
    if (!row) return;
    played_time_ = event.played_time;
    played_[event.line_id] = row.mapped();
    report(store_->with([&](database::Database& db) {
        return mark_tip_played(db, row.mapped(), event.played_time, event.text);
    }),
           "update tip played status");
}

void TipsWriter::keep(const TipSkipped& event) {
    auto row = pending_.extract(event.line_id);
    // A skip may come after the line was reported as played, so the lines played last are searched
    // too. The entry is taken out either way, and a second skip of the same line does nothing.
    if (!row) row = played_.extract(event.line_id);
    if (!row) return;
    report(store_->with(
               [&](database::Database& db) { return mark_tip_skipped(db, row.mapped(), event.reason); }),
           "update tip skipped status");
}

// Lines whose end nobody tells stay as queued in the store.
void TipsWriter::forget_oldest() {
    // Cutting down to half, and not to the limit, lets many tips come in before the rows have to
    // be sorted out again.
    constexpr std::size_t most = 500, kept = 250;
    if (pending_.size() <= most) return;
    std::vector<std::int64_t> rows;
    for (const auto& [line, row] : pending_) rows.push_back(row);
    // A smaller row id counts as older. With 501 entries this points at index 251; nth_element
    // puts the id there that belongs there in sorted order, the 251 smaller ones are erased and
    // 250 stay.
    const auto first_kept = rows.end() - kept;
    std::ranges::nth_element(rows, first_kept);
    std::erase_if(pending_, [oldest = *first_kept](const auto& entry) { return entry.second < oldest; });
}

std::jthread start_tips_writer(Receiver<TipEvent> events, TipsWriter writer) {
    struct Work {
        Receiver<TipEvent> events;
        TipsWriter writer;
    };
    // Shared, so that the lambda can be copied whatever its two parts allow.
    auto work = std::make_shared<Work>(Work{std::move(events), std::move(writer)});
    return start_thread("coaching-tips-writer", [work](const std::stop_token& stop) {
        // The wait ends after 200 ms at the latest, so a request to stop is noticed even when no
        // tips come.
        while (!stop.stop_requested() && !work->events.ended())
            if (const auto event = work->events.receive_for(std::chrono::milliseconds(200)))
                work->writer.write(*event);
        while (const auto event = work->events.try_receive()) work->writer.write(*event);
    });
}

}
