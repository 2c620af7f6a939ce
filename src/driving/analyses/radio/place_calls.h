#pragma once
#include "driving/analyses/radio/place_changes.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>

namespace driving {

// How the radio calls a place won or lost.
class PlaceCalls {
public:
    void observe(const Tick& tick);
    // The driver has just been told his place beside something else.
    void heard(std::int32_t place) { told_ = place; }
    std::optional<coaching::CoachingMessage> step(const Tick& tick);
    [[nodiscard]] bool is_place_old() const { return changes_.is_place_old(); }
    // He will hear in a moment where his stop has left him.
    [[nodiscard]] bool is_coming_out() const { return changes_.is_coming_out(); }
    [[nodiscard]] bool is_settling() const { return is_settling_; }
    // The last place that the driver was told, or knows of anyway.
    [[nodiscard]] std::int32_t told() const { return told_; }

private:
    enum class Direction : std::uint8_t { none, gained, lost };
    std::optional<coaching::CoachingMessage> call_settled();
    std::optional<coaching::CoachingMessage> call_fight(const PlaceChange& change, double now);

    PlaceChanges changes_{3, true};
    std::int32_t told_ = 0;
    bool is_settling_ = false;  // the places, behind his own stop
    Direction last_ = Direction::none;
    Cooldown last_call_{15};
};

}
