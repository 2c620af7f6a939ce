#include "coaching/practice/session_ledger.h"

#include <algorithm>

namespace coaching {

namespace {

// As the store reads a row back
database::FocusCredit credit_of(const database::FocusOutcomeRow& row) {
    const bool worked = !row.reference_censored && row.heard_tries > 0 && row.after_count == 3
                        && row.before_mean_s
                        && *row.before_mean_s - row.after_mean_s.value_or(0) > row.noise_s;
    return {row.cause_kind, worked ? "worked" : row.outcome, static_cast<std::uint32_t>(row.no_gain_tries),
            row.session.session_id};
}

std::int64_t open_tries(std::span<const CornerRecord> corners, std::int16_t id, const Advice& advice) {
    const auto corner = std::ranges::find(corners, id, &CornerRecord::id);
    const bool is_open = corner != corners.end() && corner->focus && corner->focus->advice() == advice;
    return is_open ? std::ssize(corner->focus->heard_laps) : 0;
}

bool was_told(const CornerRecord& corner, const Advice& advice) {
    const auto& line = corner.offered;
    return line && line->heard && line->advice == advice && line->lap_epoch == corner.timed_epoch;
}

}

void SessionLedger::begin_session(database::PracticeKey session) {
    if (session_ && session_ != session) losses_.clear();
    session_ = std::move(session);
    is_closed_ = false;
    history_backlog_.clear();
    last_session_.reset();
    if (!writer_) return;
    auto [history, history_reply] = make_channel<std::vector<database::FocusCredit>>();
    auto [last_session, last_session_reply] = make_channel<std::vector<database::CauseLossRow>>();
    history_reply_ = std::move(history_reply);
    last_session_reply_ = std::move(last_session_reply);
    writer_->send(HistoryWanted{std::move(history)});
    writer_->send(LastSessionWanted{*session_, std::move(last_session)});
    write_outcomes();
}

void SessionLedger::take_replies() {
    if (last_session_reply_) {
        last_session_ = last_session_reply_->try_receive();
        if (last_session_ || last_session_reply_->ended()) last_session_reply_.reset();
    }
    if (!history_reply_) return;
    if (const auto credits = history_reply_->try_receive()) {
        history_ = {};
        for (const database::FocusCredit& credit : *credits) history_.credit_focus_outcome(credit);
        for (const database::FocusCredit& credit : history_backlog_) history_.credit_focus_outcome(credit);
    } else if (history_reply_->ended()) {
        loop_log.info("[LOOP] focus history unavailable for this revision");
    } else {
        return;
    }
    history_reply_.reset();
    history_backlog_.clear();
}

void SessionLedger::close_session() {
    write_outcomes();
    if (!session_) losses_.clear();
    if (const auto dropped = std::exchange(outcomes_, {}); !dropped.empty())
        loop_log.info("[LOOP] focus rows dropped without session context count={}", dropped.size());
    if (!std::exchange(is_closed_, true)) send_losses({}, true);
}

void SessionLedger::begin_lap() {
    write_outcomes();
    losses_before_lap_ = losses_;
}

void SessionLedger::forget_lap() {
    outcomes_.clear();
    losses_ = losses_before_lap_;
}

void SessionLedger::forget_pass(std::int16_t corner) {
    std::erase_if(outcomes_, [&](const auto& row) { return row.segment == corner; });
    losses_.erase(corner);
    if (const auto before = losses_before_lap_.find(corner); before != losses_before_lap_.end())
        losses_.insert(*before);
}

void SessionLedger::lap_ended(std::span<const CornerRecord> corners) {
    write_outcomes();
    send_losses(corners);
}

void SessionLedger::restart_losses(std::string_view why) {
    losses_.clear();
    losses_before_lap_.clear();
    const auto now = std::chrono::floor<std::chrono::seconds>(clock_->wall_now().time_since_epoch());
    geometry_epoch_ = std::max<std::int64_t>(now.count(), geometry_epoch_ + 1);
    loop_log.info("[LOOP] CVX-6285: {}, loss totals restart under epoch {}", why, geometry_epoch_);
}

void SessionLedger::note_pass(const CornerRecord& corner, double loss_s,
                              std::span<const SegmentCause> ranked) {
    is_closed_ = false;
    CornerLosses& losses = losses_[corner.id()];
    losses.name = corner.segment.name;
    losses.loss_s += std::max(loss_s, 0.0);
    ++losses.passes;
    // What he came with is on the list from the start: then the store knows that it does not show any more.
    if (last_session_)
        for (const database::CauseLossRow& lesson : *last_session_)
            if (const auto advice = parse_loop_action_key(lesson.cause_kind);
                advice && lesson.segment == corner.id())
                losses.causes.try_emplace(*advice);
    const auto top = std::ranges::find_if(
        ranked, [](const SegmentCause& cause) { return !is_gear_choice(cause.advice.action); });
    for (auto& [advice, cause] : losses.causes)
        if (find_cause(ranked, advice)) {
            cause.came_back = cause.came_back || cause.is_put_right();
            cause.passes_without = 0;
        } else {
            cause.passes_without =
                was_told(corner, advice) && !cause.came_back ? until_put_right : cause.passes_without + 1;
        }
    for (auto cause = ranked.begin(); cause != ranked.end(); ++cause) {
        database::CauseLossRow& row = losses.causes[cause->advice].row;
        row.ranked_first_count += cause == top;
        row.cause_order = std::min<std::int64_t>(row.cause_order, cause - ranked.begin());
        row.source = cause->delta ? "delta" : "technique";
        row.action_args_json = values_as_json(build_corner_focus_items(*cause));
    }
}

void SessionLedger::withdraw(bool (*which)(LoopAction)) {
    for (auto& [id, losses] : losses_)
        for (auto& [advice, cause] : losses.causes)
            if (which(advice.action)) cause.row.ranked_first_count = 0;
}

void SessionLedger::send_losses(std::span<const CornerRecord> corners, bool is_over) const {
    if (!writer_ || !session_ || losses_.empty()) return;  // a visit to the garage teaches nothing
    SessionLosses message{.session = *session_, .is_over = is_over};
    for (const auto& [id, losses] : losses_)
        for (const auto& [advice, so_far] : losses.causes) {
            database::CauseLossRow& row = message.rows.emplace_back(so_far.row);
            // Whose last pass was right may do it again, but now he would overdo it.
            const bool is_too_bold_now =
                !is_over && so_far.passes_without > 0 && row_of(advice.action).is_bolder;
            if (so_far.is_put_right() || is_too_bold_now) row.ranked_first_count = 0;
            row.segment = id;
            row.corner_name = losses.name;
            row.cause_kind = loop_action_key_sided(advice);
            row.measured_loss_s = losses.loss_s;
            row.pass_count = losses.passes;
            row.heard_tries += open_tries(corners, id, advice);
            row.geometry_epoch = geometry_epoch_;
        }
    writer_->send(std::move(message));
}

void SessionLedger::record_focus_outcome(const CornerRecord& corner, const LoopFocus& focus, Outcome outcome,
                                         bool corner_removed) {
    database::FocusOutcomeRow row = outcome_row(focus, outcome, *clock_);
    row.segment = corner.id();
    row.corner_name = corner.segment.name;
    row.corner_removed = corner_removed;
    if (const auto losses = losses_.find(corner.id()); losses != losses_.end())
        losses->second.causes[focus.advice()].row.heard_tries += row.heard_tries;
    is_closed_ = false;
    outcomes_.push_back(std::move(row));
}

void SessionLedger::write_outcomes() {
    if (!session_) return;
    for (database::FocusOutcomeRow& row : std::exchange(outcomes_, {})) {
        row.session = *session_;
        const database::FocusCredit credit = credit_of(row);
        history_.credit_focus_outcome(credit);
        if (history_reply_) history_backlog_.push_back(credit);
        if (writer_) writer_->send(std::move(row));
    }
}

}
