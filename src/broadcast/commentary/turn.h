#pragma once
#include "base/clock.h"
#include "base/guarded.h"

#include <cstdint>
#include <optional>

namespace commentary {

class Turn;

// Which exchange has the floor. Cutting one short raises the number: from then on the old one can do nothing.
class Turns {
public:
    explicit Turns(const Clock& clock) : clock_(clock) {}

    // Nobody else can take the floor, or cut anybody short, while this is held. The loop only tries it.
    using Floor = Guarded<std::uint64_t>::Locked;
    [[nodiscard]] Floor try_hold() { return current_.try_lock(); }

    // Until the deadline, if there is one, or until the next cut
    [[nodiscard]] Turn take(std::optional<Instant> deadline = {});
    [[nodiscard]] Turn take(const Floor& floor, std::optional<Instant> deadline);
    // `before_the_next` is done before anybody else can take the floor.
    template <class Do>
    void cut(Do before_the_next) {
        cut(current_.lock(), before_the_next);
    }
    template <class Do>
    static void cut(const Floor& floor, Do before_the_next) {
        ++*floor;
        before_the_next();
    }

private:
    friend Turn;
    const Clock& clock_;
    Guarded<std::uint64_t> current_;
};

// One exchange's leave to speak. Copies stand for the same.
class Turn {
public:
    // Does it only while the turn is current; nobody can cut it short meanwhile. So it may not wait.
    template <class Do>
    bool if_current(Do action) const {
        return if_not_cut([&] {
            if (is_late()) return false;
            action();
            return true;
        });
    }
    [[nodiscard]] bool is_current() const {
        return if_current([] {});
    }

    // Hands the floor back, which a turn that is late does as well.
    template <class Do>
    bool finish(Do action) const {
        return if_not_cut([&] {
            action();
            return true;
        });
    }

    [[nodiscard]] bool is_late() const { return deadline_ && turns_->clock_.now() >= *deadline_; }
    // Whether that much time is left
    [[nodiscard]] bool fits_before_deadline(Instant::duration time) const {
        return !deadline_ || turns_->clock_.now() + time <= *deadline_;
    }

private:
    friend Turns;
    Turn(Turns& turns, std::uint64_t number, std::optional<Instant> deadline)
        : turns_(&turns), number_(number), deadline_(deadline) {}

    template <class Do>
    bool if_not_cut(Do action) const {
        const Turns::Floor floor = turns_->current_.lock();
        return number_ == *floor && action();
    }

    Turns* turns_;
    std::uint64_t number_;
    std::optional<Instant> deadline_;
};

inline Turn Turns::take(std::optional<Instant> deadline) { return take(current_.lock(), deadline); }
inline Turn Turns::take(const Floor& floor, std::optional<Instant> deadline) {
    return {*this, *floor, deadline};
}

}
