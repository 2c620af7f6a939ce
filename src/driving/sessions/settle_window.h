#pragma once
#include "base/clock.h"

#include <cstdint>
#include <optional>

namespace driving {

// A game that has just connected, or begun another session, says for a moment who knows what. Nothing is
// recorded before the window has closed.
class SettleWindow {
public:
    void reader_installed(Instant now);  // starts it again, but only a few times: it has to close some day
    void session_changed(Instant now);
    [[nodiscard]] bool is_open() const { return since_.has_value(); }
    // True once, when two seconds have passed.
    bool close_when_settled(Instant now);

private:
    std::optional<Instant> since_;
    std::uint32_t restarts_ = 0;
};

}
