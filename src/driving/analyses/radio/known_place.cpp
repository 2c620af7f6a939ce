/*
 * Keeps the place the driver knows beside the one that changes_ holds as settled, and works out
 * from the two what is news to him. observe() feeds changes_ first, then find_news() steps it, and
 * find_untold() compares the outcome with known_. A fight is not marked as known here: that waits
 * for heard(), and until then find_untold() can offer it again. A rival's stop or a smaller field
 * is adopted at once. Both results last for one tick.
 */
#include "driving/analyses/radio/known_place.h"

#include "base/log.h"
#include "driving/tick/race_moment.h"

#include <utility>

namespace driving {

void KnownPlace::observe(const Tick& tick) {
    if (tick.frame_tick.events.flashback) go_back(tick);
    changes_.observe(tick);
    news_.reset();
    untold_.reset();
    // told_at goes back to minus infinity too, so a place heard before the stop cannot pass for
    // already told in find_news().
    if (tick.in_pits) known_ = {};
    // A place that changes on the last metres is told by the result.
    if (!is_place_worth_a_word(tick) || is_as_good_as_home(tick)) return;
    news_ = find_news(tick);
    untold_ = find_untold(tick);
}

// What he was told of the places that he has taken back is no longer what he knows.
void KnownPlace::go_back(const Tick& tick) {
    const std::int32_t before = changes_.place();
    changes_.go_back(tick);
    // held_s() now counts from the start of the restored place. If he was told P4 at 113 s and P5
    // is restored as held since 100 s, known_ falls back to P5.
    const bool was_told_since = known_.told_at > tick.now - changes_.held_s(tick.now);
    if (changes_.place() != before || was_told_since) known_.place = changes_.place();
    last_ = Direction::none;
}

bool KnownPlace::is_fresh(double now) const {
    constexpr double fresh_s = 10;
    return is_settling_ || (now >= known_.told_at && now - known_.told_at < fresh_s);
}

bool KnownPlace::is_about_to_hear(const Tick& tick) const {
    constexpr double longest_s = 10;
    return known_.place > 0 && known_.place != tick.place.position && tick.place_held_s < longest_s;
}

std::optional<PlaceChange> KnownPlace::find_news(const Tick& tick) {
    using enum PlaceChange::Cause;
    if (const auto place = changes_.step_after_stop(tick); place && known_.place != *place) {
        log_info("[RADIO] Rejoin position settled at P{}: announcing once", *place);
        known_.place = *place;
        return PlaceChange{0, *place, own_stop};
    }
    // Until the rejoin place has settled step() is not run, so the held place stays the one from
    // before the stop and the change is measured from there.
    if (changes_.is_coming_out()) return std::nullopt;
    const std::int32_t before = changes_.place();
    if (known_.place == 0) known_.place = before;
    const auto change = changes_.step(tick);
    if (!change) {
        // step() also moves on without a change when the old place was held for under 2 s.
        // Following it keeps find_untold() quiet.
        if (changes_.place() != before) known_.place = changes_.place();  // the old one was none
        return find_settled(tick);
    }
    const auto& [from, to, cause] = *change;
    // Being told counts only if it came after this place began: held for 3 s and told 2 s ago is
    // known, told 20 s ago belongs to an earlier spell.
    const bool is_known = known_.place == to && changes_.held_s(tick.now) >= tick.now - known_.told_at;
    if (cause == own_stop) {
        // While the others stop as well, the place will change again.
        log_info(
            "[RADIO] Pit cycle position change P{} -> P{}: rejoin position already announced, adopting "
            "silently",
            from, to);
        last_ = Direction::none;
        is_settling_ = true;
        return std::nullopt;
    }
    if (cause == fight && !is_known) {
        if (tick.frame.lap_number <= 1) known_.place = from;  // nobody has told him, but he was there
        return goes_to_and_fro(*change, tick.now) ? std::nullopt : change;
    }
    known_.place = to;
    if (is_known || cause == smaller_field) {
        log_info(
            "[RADIO] Suppressed position announce P{} -> P{}: {}", from, to,
            is_known ? fmt::format("already announced P{}", to) : "field shrank (disconnect, not overtake)");
        return std::nullopt;
    }
    last_ = Direction::none;
    log_info("[RADIO] Pit cycle position change P{} -> P{} (rival pitted: true): announcing neutrally", from,
             to);
    return change;
}

// What has come of the place he heard behind his stop.
std::optional<PlaceChange> KnownPlace::find_settled(const Tick& tick) {
    constexpr double settled_s = 15;
    const std::int32_t place = changes_.place();
    if (!is_settling_ || place != tick.place.position || changes_.held_s(tick.now) < settled_s)
        return std::nullopt;
    is_settling_ = false;
    // Told P8 behind his stop, and P6 once the others have stopped: known_ is still 8 here, so the
    // change reads P8 -> P6.
    const std::int32_t before = std::exchange(known_.place, place);
    return before == place ? std::nullopt
                           : std::optional(PlaceChange{before, place, PlaceChange::Cause::own_stop});
}

bool KnownPlace::goes_to_and_fro(const PlaceChange& change, double now) {
    const Direction direction = change.is_gain() ? Direction::gained : Direction::lost;
    if (last_ != Direction::none && last_ != direction && !last_fight_.is_due(now)) {
        log_info("[RADIO] Suppressed contradicting position change P{} -> P{}", change.from, change.to);
        // Forgetting the direction lets the next fight through, whichever way it goes.
        last_ = Direction::none;
        return true;
    }
    last_ = direction;
    is_settling_ = false;
    last_fight_.start(now);
    return false;
}

std::optional<PlaceChange> KnownPlace::find_untold(const Tick& tick) {
    constexpr double settled_s = 7, news_for_s = 40;
    const std::int32_t place = changes_.place();
    const double held_s = changes_.held_s(tick.now);
    if (is_settling_ || changes_.is_coming_out() || place == known_.place || place != tick.place.position
        || held_s < settled_s)
        return std::nullopt;
    // With P6 known and P5 held since 100 s, this is offered on each tick from 107 s until he
    // hears it. From 140 s on P5 counts as known.
    if (held_s < news_for_s) return PlaceChange{known_.place, place};
    known_.place = place;  // by now he has seen it himself
    return std::nullopt;
}

}
