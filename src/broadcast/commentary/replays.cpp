/*
 * Matches a replay on the screen with the call that was made on it, and picks the words for it.
 * Calls that could be shown again collect in candidates_. When a replay begins, on_replay_update()
 * takes the director's request and searches them for the event it names, and take() then hands out
 * the introduction once. The search is made only at that change, so a call must have been added
 * before its replay starts.
 */
#include "broadcast/commentary/replays.h"

#include "broadcast/commentary/lines/english.h"
#include "broadcast/commentary/race_facts.h"

#include <algorithm>
#include <cmath>

namespace commentary {
namespace {

constexpr std::size_t most_candidates = 128;
constexpr float early_or_late_ms = 500, longest_ms = 60'000;

bool is_same_event(const CommentaryJob& a, const CommentaryJob& b) {
    const auto car_of = [](const CommentaryJob& job) {
        const auto ref = race_event_driver_ref(job.what);
        return ref ? std::optional(ref->car) : std::nullopt;
    };
    // The index tells the kinds apart, so an overtake and an accident of one car at the same time
    // remain two events. Where neither has a driver reference, kind and time alone decide.
    return a.what.index() == b.what.index() && a.event_time == b.event_time && car_of(a) == car_of(b);
}

bool shows(const broadcast::PendingReplay& request, float session_time) {
    // A request from 10000 to 15000 ms accepts pictures from 9500 to 15500 ms.
    return session_time >= request.start_ms - early_or_late_ms
           && session_time <= request.end_ms + early_or_late_ms;
}

// Introduction and reply both come through here and differ only in their pools, so a happening has
// a reply exactly when it has an introduction.
std::optional<Phrase> phrase_for(const Happening& shown, std::string_view of_accident,
                                 std::string_view of_overtake) {
    if (const auto* accident = std::get_if<Accident>(&shown); accident && !accident->stopped)
        return Phrase{.key = of_accident,
                      .pools = {of_accident},
                      .values = {{"drivers", replay_driver_names(*accident)}}};
    // From 5 to 4 is a pass worth words; 4 to 5, an unchanged place or an inherited one is not.
    if (const auto* pass = std::get_if<Overtake>(&shown);
        pass && pass->to < pass->from && !pass->is_inherited)
        return Phrase{.key = of_overtake,
                      .pools = {of_overtake},
                      .values = {{"driver", pass->driver},
                                 {"old", english_ordinal_words(pass->from)},
                                 {"new", english_ordinal_words(pass->to)},
                                 {"position", english_ordinal_words(pass->to)}}};
    return {};
}

}

// ---- what is shown ----------------------------------------------------------------------------------------

void Replays::add_replay_candidates(std::span<const CommentaryJob> jobs) {
    for (const CommentaryJob& job : jobs) {
        // phrase_for() has words for these two kinds only, so others would just push out useful
        // candidates.
        const bool can_be_shown =
            std::holds_alternative<Overtake>(job.what) || std::holds_alternative<Accident>(job.what);
        const auto is_same = [&](const CommentaryJob& known) { return is_same_event(known, job); };
        if (can_be_shown && std::ranges::none_of(candidates_, is_same)) candidates_.push_back(job);
    }
    while (candidates_.size() > most_candidates) candidates_.pop_front();
}

bool Replays::on_replay_update(const RaceFacts& facts, TryOnly<broadcast::ReplayTracker> requests) {
    if (facts.replay_is_playing == is_playing_) return false;
    std::optional<broadcast::PendingReplay> request;
    // is_playing_ must not change before the lock is held: the next tick then still sees the
    // difference and tries again.
    if (const auto tracker = requests.try_lock())
        request = tracker->take_pending_replay();
    else
        return false;
    is_playing_ = facts.replay_is_playing;
    due_.reset();
    // Still true, since a replay did begin or end; only the introduction is missing.
    if (!is_playing_ || !request || !request->is_fresh(facts.at) || !facts.replay_times) return true;

    const auto [session_time, left_ms] = *facts.replay_times;
    const CommentaryJob* featured = shows(*request, session_time) ? find_featured(*request) : nullptr;
    // NaN has to be stopped here, because it would pass through std::min below into the deadline.
    if (!featured || !replay_intro_lines(featured->what) || !std::isfinite(left_ms) || left_ms <= 0)
        return true;
    // With 90000 ms left, the introduction counts on 60000.
    const std::chrono::duration<double, std::milli> left(std::min(left_ms, longest_ms));
    due_ = Replay{*featured, featured->event_time,
                  facts.at + std::chrono::duration_cast<Instant::duration>(left)};
    return true;
}

const CommentaryJob* Replays::find_featured(const broadcast::PendingReplay& request) const {
    if (!request.event_time_ms) return nullptr;
    const auto time = static_cast<float>(*request.event_time_ms);
    // The event itself must lie within the request; the tolerance of shows() is for the pictures
    // only.
    if (time < request.start_ms || time > request.end_ms) return nullptr;
    // Searched from the newest back: if an accident and an overtake share car and time, the one
    // added last is featured.
    const auto featured = std::find_if(candidates_.rbegin(), candidates_.rend(), [&](const auto& job) {
        const auto ref = race_event_driver_ref(job.what);
        return job.event_time == *request.event_time_ms && ref && ref->car == request.car_index;
    });
    return featured == candidates_.rend() ? nullptr : &*featured;
}

// ---- what is said to it -----------------------------------------------------------------------------------

std::string replay_driver_names(const Accident& accident) {
    return accident.other ? accident.driver + " and " + *accident.other : accident.driver;
}

std::optional<Phrase> replay_intro_lines(const Happening& shown) {
    return phrase_for(shown, "replay_accident", "replay_overtake");
}

std::optional<Phrase> replay_reply_lines(const Happening& shown) {
    return phrase_for(shown, "replay_accident_reply", "replay_overtake_reply");
}

}
