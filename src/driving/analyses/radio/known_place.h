#pragma once
#include "driving/analyses/radio/place_changes.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <limits>
#include <optional>

namespace driving {

// What the driver knows of his place, and what of it is news to him. It is followed once a tick, whoever may
// speak; the analyses put it into words.
class KnownPlace {
public:
    void observe(const Tick& tick);
    // He has been told it, in whatever line.
    void heard(std::int32_t place, double now) { known_ = {place, now}; }

    // What has settled in this tick. Behind his own stop he hears first where it has left him: a place that
    // comes `from` none.
    [[nodiscard]] const std::optional<PlaceChange>& news() const { return news_; }
    // ... which was not until the end of a sector: he has long been back by then.
    [[nodiscard]] bool was_place_old() const { return changes_.was_place_old(); }
    // A place won or lost some seconds ago, of which nobody has told him.
    [[nodiscard]] const std::optional<PlaceChange>& untold() const { return untold_; }

    [[nodiscard]] std::int32_t place() const { return known_.place; }  // 0: he has just stopped
    [[nodiscard]] bool is_place_old() const { return changes_.is_place_old(); }
    // He will hear in a moment where his stop has left him.
    [[nodiscard]] bool is_coming_out() const { return changes_.is_coming_out(); }
    // He has another one than he knows of, and hears of it in a moment: who names places lets that go first.
    [[nodiscard]] bool is_about_to_hear(const Tick& tick) const;
    // He is just hearing of his place, or will behind his stop. Advice on it can wait.
    [[nodiscard]] bool is_fresh(double now) const;

private:
    enum class Direction : std::uint8_t { none, gained, lost };
    void go_back(const Tick& tick);
    std::optional<PlaceChange> find_news(const Tick& tick);
    std::optional<PlaceChange> find_settled(const Tick& tick);
    std::optional<PlaceChange> find_untold(const Tick& tick);
    bool goes_to_and_fro(const PlaceChange& change, double now);

    PlaceChanges changes_;
    struct Known {
        std::int32_t place = 0;  // that he was told, or has seen himself
        double told_at = -std::numeric_limits<double>::infinity();
    } known_;
    std::optional<PlaceChange> news_, untold_;
    bool is_settling_ = false;  // the places, behind his own stop
    Direction last_ = Direction::none;
    Cooldown last_fight_{15};
};

}
