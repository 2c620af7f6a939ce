#pragma once
#include "coaching/practice/corner_record.h"
#include "coaching/practice/focus_writer.h"

namespace coaching {

// The corner coach's dealings with the store: what this session has lost and practised, and what earlier ones
// have. Nothing here waits.
class SessionLedger {
public:
    SessionLedger(const FocusWriter* writer, const Clock& clock) : writer_(writer), clock_(&clock) {}

    [[nodiscard]] const std::optional<database::PracticeKey>& session() const { return session_; }
    // Asks for what the earlier ones have left. The losses of another session stay behind.
    void begin_session(database::PracticeKey session);
    void take_replies();
    void close_session();

    // What a lap brings is final when it has ended at the line; before that it may still lead into the pits.
    void begin_lap();
    void forget_lap();
    void forget_pass(std::int16_t corner);  // the one of this lap
    void lap_ended(std::span<const CornerRecord> corners);

    // The corners are other ones now, or the weather has changed.
    void restart_losses(std::string_view why);
    void note_pass(const CornerRecord& corner, double loss_s, std::span<const SegmentCause> ranked);
    // These have been no faults of his.
    void withdraw(bool (*which)(LoopAction));
    void record_focus_outcome(const CornerRecord& corner, const LoopFocus& focus, Outcome outcome,
                              bool corner_removed = false);

    [[nodiscard]] const FocusHistory& history() const { return history_; }
    // The dearest habit first. None: not known yet.
    [[nodiscard]] const std::optional<std::vector<database::CauseLossRow>>& last_session() const {
        return last_session_;
    }

private:
    // What he has put right on his last passes is no lesson any more: he would overdo it. Once is enough when
    // he was told, unless it came back before: few make a mistake on every lap.
    static constexpr int until_put_right = 3;
    struct CauseLosses {
        database::CauseLossRow row;
        int passes_without = 0;  // since it last showed
        bool came_back = false;

        [[nodiscard]] bool is_put_right() const { return passes_without >= until_put_right; }
    };
    struct CornerLosses {
        std::string name;
        double loss_s = 0;
        std::int64_t passes = 0;
        std::map<Advice, CauseLosses> causes;
    };
    // With the tries of the foci that are still open
    void send_losses(std::span<const CornerRecord> corners, bool is_over = false) const;
    void write_outcomes();

    const FocusWriter* writer_;  // null: nothing is stored
    const Clock* clock_;
    std::optional<database::PracticeKey> session_;
    bool is_closed_ = false;  // and nothing has happened since

    std::map<std::int16_t, CornerLosses> losses_, losses_before_lap_;
    std::int64_t geometry_epoch_ = 0;
    std::vector<database::FocusOutcomeRow> outcomes_;  // until the lap has ended, and the session is known

    FocusHistory history_;
    std::optional<Receiver<std::vector<database::FocusCredit>>> history_reply_;
    std::vector<database::FocusCredit> history_backlog_;  // what that reply cannot know of
    std::optional<Receiver<std::vector<database::CauseLossRow>>> last_session_reply_;
    std::optional<std::vector<database::CauseLossRow>> last_session_;
};

// The corner coach's log
inline constexpr LogTarget loop_log{"corvex_lumora_lib::coaching::segment_loop"};

}
