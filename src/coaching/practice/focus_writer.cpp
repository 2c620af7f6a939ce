/*
 * Stores practice results and answers questions about them from one queue, in order of arrival.
 * take_next() moves a message into next_, work() hands it to the work_on() overload for its type,
 * and next_ is cleared only once the message is dealt with. A message that finds the store held by
 * another program therefore stays in next_ and is tried again before newer ones, while any other
 * failure is logged and its message dropped.
 */
#include "coaching/practice/focus_writer.h"

#include "base/log.h"
#include "base/threads.h"
#include "database/driving/sessions_and_laps.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <ranges>

namespace coaching {
namespace {

using database::Database;

Result<bool> is_still_there(Database& db, const database::PracticeKey& session) {
    const bool exists = TRY(session_exists(db, session.session_id));
    if (!exists) log_info("[LOOP] focus event for deleted session {} dropped", session.session_id);
    return exists;
}

Result<> log_worst_corners(Database& db, const database::PracticeKey& session) {
    const auto losses = TRY(load_session_losses(db, session.session_id));
    std::vector<std::string> corners;
    for (const database::CauseLossRow& row : losses | std::views::take(2))
        corners.push_back(fmt::format("{} {} {:.2f}s", row.corner_name, row.cause_kind, row.measured_loss_s));
    log_info("[LOOP] session faults top2=[{}]", fmt::join(corners, "; "));
    return {};
}

// A deleted session counts as success, so work() clears the message instead of reporting an error.
Result<> work_on(Database& db, const database::FocusOutcomeRow& row) {
    return TRY(is_still_there(db, row.session)) ? insert_focus_outcome(db, row) : Result<>();
}

Result<> write_losses(Database& db, const SessionLosses& losses) {
    for (const database::CauseLossRow& row : losses.rows)
        TRY(upsert_session_cause_loss(db, losses.session, row));
    return ensure_session_loss_context(db, losses.session);
}

Result<> work_on(Database& db, const SessionLosses& losses) {
    if (!TRY(is_still_there(db, losses.session))) return {};
    auto transaction = TRY(db.begin_writing());
    // The result is kept and not passed through TRY, which would return before the commit below.
    // The first row that fails still ends write_losses().
    const Result<> written = write_losses(db, losses);
    TRY(transaction.commit());  // also the rows before one that failed
    return written && losses.is_over ? log_worst_corners(db, losses.session) : written;
}

Result<> work_on(Database& db, const LastSessionWanted& wanted) {
    wanted.reply.send(TRY(load_last_session_losses(db, wanted.session)));
    return {};
}

Result<> work_on(Database& db, const HistoryWanted& wanted) {
    wanted.reply.send(TRY(load_focus_history(db)));
    return {};
}

}

bool FocusWriter::take_next(std::chrono::milliseconds patience) {
    Receiver<FocusMessage>& messages = channel_.second;
    if (!next_) next_ = patience.count() == 0 ? messages.try_receive() : messages.receive_for(patience);
    return next_.has_value();
}

bool FocusWriter::work() {
    const Result<> done = store_.with([&](Database& db) {
        return std::visit([&](const auto& content) { return work_on(db, content); }, *next_);
    });
    if (!done && database::is_held_elsewhere(done.error())) return false;
    if (!done) log_info("[DB] focus persistence failed: {}", done.error().text);
    next_.reset();
    return true;
}

bool FocusWriter::work_on_next(std::chrono::milliseconds patience) {
    if (!take_next(patience)) return false;
    if (!store_.with([](Database& db) { return db.is_held_elsewhere(); }) && work()) return true;
    // Reached when the store is held, whether the check above or work() found it so. Without the
    // pause the writer thread would spin, since a kept message makes take_next() return at once.
    std::this_thread::sleep_for(patience);
    return false;
}

void FocusWriter::finish() {
    // Ends at an empty queue or at the first message for which the store is held; that one stays
    // in next_.
    while (take_next({}) && work()) {}
}

bool FocusWriter::drain(std::chrono::milliseconds patience) const {
    auto [reply, answer] = make_channel<std::vector<database::FocusCredit>>();
    send(HistoryWanted{std::move(reply)});  // it comes last
    // A history that cannot be loaded gives false too, as no reply is sent then.
    return answer.receive_for(patience).has_value();
}

std::jthread start_focus_writer(FocusWriter& writer) {
    return start_thread("coaching-focus-writer", [&writer](const std::stop_token& stop) {
        while (!stop.stop_requested()) writer.work_on_next(std::chrono::milliseconds(200));
        writer.finish();
    });
}

}
