/*
 * Follows the grip level of the session and picks a line when it changes. The first level seen is
 * taken at once; a later one waits in coming_ until it has held for 10 s, and only then replaces
 * grip_. The pair of old and new level selects the line from a table, and tell() decides whether
 * it is said.
 */
#include "driving/analyses/strategy/track_condition.h"

#include <array>
#include <utility>

namespace driving {
namespace {

constexpr std::size_t told_grips = 5;  // green, fast, optimum, greasy, damp; of a wet track others speak

constexpr std::array<std::string_view, told_grips> at_start{
    "trackcond.start_green", "trackcond.start_fast", "", "trackcond.start_greasy", "trackcond.start_damp"};
constexpr std::string_view rubbering = "trackcond.trans_rubbering", optimum = "trackcond.trans_optimum",
                           losing = "trackcond.trans_regression", greasy = "trackcond.trans_greasy_onset",
                           cleaning = "trackcond.trans_cleaning", damp = "trackcond.trans_damp",
                           drying = "trackcond.trans_drying", none;
// From (row) to (column)
constexpr std::array<std::array<std::string_view, told_grips>, told_grips> changes{{
    {none, rubbering, optimum, none, damp},
    {losing, none, optimum, none, damp},
    {losing, losing, none, greasy, damp},
    {cleaning, cleaning, cleaning, none, damp},
    {drying, drying, drying, drying, none},
}};

bool is_told(std::int32_t grip) { return grip >= 0 && grip < std::ssize(at_start); }

}

void TrackCondition::judge(const Tick& tick, Lines& lines) {
    constexpr double lasting_s = 10;
    const auto grip = tick.frame.session.track_grip;
    if (!grip) return;
    if (!grip_) {
        grip_ = grip;
        if (is_told(*grip)) tell(tick, lines, at_start[static_cast<std::size_t>(*grip)]);
    } else if (grip == grip_) {
        coming_.reset();
    } else if (!coming_ || coming_->grip != *grip || tick.now < coming_->since) {
        // Another level, or a clock that has gone back, starts the wait again: level 3 seen at 100
        // s and level 4 at 106 s means that 4 is taken over at 116 s at the earliest.
        coming_ = Change{*grip, tick.now};
    } else if (tick.now - coming_->since >= lasting_s) {
        // Taken over even if no line exists for it, so that the next change is judged from the
        // true level.
        const std::int32_t before = *std::exchange(grip_, grip);
        coming_.reset();
        if (is_told(before) && is_told(*grip))
            tell(tick, lines, changes[static_cast<std::size_t>(before)][static_cast<std::size_t>(*grip)]);
    }
}

void TrackCondition::tell(const Tick& tick, Lines& lines, std::string_view key) {
    // What is held back here is dropped, not said later, as grip_ has already moved on.
    if (key.empty() || tick.in_pits || !rest_.is_due(tick.now)) return;
    rest_.start(tick.now);
    lines.add({.key = std::string(key), .expiry_s = 8});
}

}
