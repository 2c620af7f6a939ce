#pragma once
#include "base/channel.h"
#include "base/guarded.h"
#include "database/coaching/focus_outcomes.h"

#include <thread>
#include <variant>

namespace coaching {

// All that a session has lost so far; each row takes the place of its last version.
struct SessionLosses {
    database::PracticeKey session;
    std::vector<database::CauseLossRow> rows;
    bool is_over = false;
};
// A reply that cannot be given is not sent: its channel ends.
struct LastSessionWanted {
    database::PracticeKey session;
    Sender<std::vector<database::CauseLossRow>> reply;
};
struct HistoryWanted {
    Sender<std::vector<database::FocusCredit>> reply;
};
using FocusMessage = std::variant<database::FocusOutcomeRow, SessionLosses, LastSessionWanted, HistoryWanted>;

// Stores what is practised and reads it back, in the order in which it was asked to. The loop only sends.
class FocusWriter {
public:
    explicit FocusWriter(Guarded<database::Database>& store) : store_(store) {}

    void send(FocusMessage message) const { channel_.first.send(std::move(message)); }
    // False: there was nothing to do, or another program holds the store and the message has to wait.
    bool work_on_next(std::chrono::milliseconds patience = {});
    // All that is left. Waits for another program only as long as the store does.
    void finish();
    // Until all that was sent so far has been seen to. False: that took too long.
    [[nodiscard]] bool drain(std::chrono::milliseconds patience) const;

private:
    bool take_next(std::chrono::milliseconds patience);
    bool work();

    Guarded<database::Database>& store_;
    std::optional<FocusMessage> next_;
    std::pair<Sender<FocusMessage>, Receiver<FocusMessage>> channel_ = make_channel<FocusMessage>();
};

// It does what is left before it ends.
[[nodiscard]] std::jthread start_focus_writer(FocusWriter& writer);

}
