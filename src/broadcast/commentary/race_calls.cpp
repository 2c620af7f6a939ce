/*
 * Decides at each tick what the booth says next, and whether what it says now must be cut off.
 * `step` shows the facts to the watchers even off air; on air it then fills the queue and, if the
 * booth may start, hands out one item with the number of its turn. That number comes back through
 * `turn_done` and `finisher_called`, which do nothing once that turn is no longer the running one.
 * It all lies in one State behind a lock, which `step` and `disqualified` only try to take, while
 * the others wait for it.
 */
#include "broadcast/commentary/race_calls.h"

#include "base/log.h"
#include "broadcast/commentary/call_queue.h"
#include "broadcast/commentary/event_selector.h"
#include "broadcast/commentary/quiet_spells.h"
#include "broadcast/commentary/replays.h"
#include "telemetry/frame/session_codes.h"

#include <algorithm>

namespace commentary {

namespace {

// Who is on his way into the pits lets the others by, and who is disqualified drives for nothing. A pass may
// have been answered before anybody could tell it, and who has won is no new leader.
bool is_hollow(const Happening& what, const overlays::Field& field, const Stewards& stewards) {
    // Takes the null of a `get_if` that did not match, so each kind of event can be asked without
    // a test of its own.
    const auto is_disqualified = [&](const auto* event) {
        return event && stewards.has_disqualified(event->car);
    };
    const auto* pass = std::get_if<Overtake>(&what);
    if (is_disqualified(pass) || is_disqualified(std::get_if<FastestLap>(&what))
        || is_disqualified(std::get_if<Finisher>(&what))
        || is_disqualified(std::get_if<LeaderOnCamera>(&what))
        || is_disqualified(std::get_if<PitEntry>(&what)) || is_disqualified(std::get_if<PitExit>(&what)))
        return true;
    const auto* penalty = std::get_if<Penalty>(&what);
    if (penalty && penalty->moves_finishers && !stewards.has_disqualified(penalty->car))
        return true;  // withdrawn
    const overlays::Car* passed =
        pass && pass->passed ? overlays::find_passed(field, *pass->passed, pass->car) : nullptr;
    const overlays::Car* by = pass ? find_car(field, pass->car) : nullptr;
    if (by && by->has_finished == true && pass->to == 1) return true;
    // A pass is also hollow once it is undone: with the passer fifth and the passed car fourth
    // again there is nothing to tell.
    return passed
           && (!passed->is_on_track() || stewards.has_disqualified(*passed)
               || (by && by->race_position > passed->race_position));
}

}

struct RaceCalls::State {
    explicit State(std::uint64_t seed) : quiet_spells(seed) {}

    // These watch on air and off.
    std::optional<std::uint32_t> session;
    // In seconds. A value lower than at the last tick means that the connection was made anew.
    double since_connected = 0;
    std::optional<names::GameKind> game;
    ResultWatch result;
    bool result_is_final = false;
    bool result_is_old = false;  // it was final before the connection was lost
    TrackLimits track_limits;
    Stewards stewards;
    Replays replays;

    EventSelector selector;
    FieldLooks looks;
    CallQueue queue;
    QuietSpells quiet_spells;

    struct Turn {
        std::uint64_t number = 0;
        EventTime at = 0;
    };
    std::optional<Turn> turn;  // that the booth is busy with
    // Counts on through new sessions and resets, so a late answer from an old turn cannot match a
    // newer one.
    std::uint64_t turns = 0;
    std::optional<Instant> first_tick;  // since the booth went live

    void start_afresh();
    [[nodiscard]] EventTime clock_before_start(Instant now) const;
    [[nodiscard]] std::optional<EventTime> booth_clock(const RaceFacts& facts) const;

    struct News {
        bool replay_changed = false, new_session = false, result_is_final = false;
        std::vector<std::uint16_t> track_cuts = {};
    };
    // The steps of a tick; off air only the first
    News watch(const RaceFacts& facts, TryOnly<broadcast::ReplayTracker> replay_requests);
    CallsStep::Cut find_calls(const RaceFacts& facts, const News& news, bool interruptible);
    std::optional<BoothItem> next_item(const RaceFacts& facts, EventTime now);
};

// Forgets what belongs to one session on air. The stewards, the track limits, the result and the
// count of turns are left as they are.
void RaceCalls::State::start_afresh() {
    selector.new_session();
    looks = {};
    queue = {};
    quiet_spells.reset();
    replays.reset();
    turn.reset();
}

// Far below every session time, and running on
EventTime RaceCalls::State::clock_before_start(Instant now) const {
    // Runs from -1,073,741,824 to -536,870,913 and then stands still. Ten seconds after the first
    // tick it shows -1,073,731,824. The clamp keeps it below zero and within EventTime.
    constexpr std::int64_t start = -1'073'741'824, longest = 536'870'911;
    const auto passed = std::chrono::duration_cast<std::chrono::milliseconds>(now - first_tick.value_or(now));
    return static_cast<EventTime>(start + std::clamp<std::int64_t>(passed.count(), 0, longest));
}

std::optional<EventTime> RaceCalls::State::booth_clock(const RaceFacts& facts) const {
    namespace phases = telemetry::session_phase;
    // The clock of the session goes first. The made-up one serves only on the grid of a race, and
    // elsewhere there is none.
    if (facts.clock) return facts.clock;
    const bool on_the_grid =
        facts.is_race() && facts.phase >= phases::pre_formation && facts.phase <= phases::pre_session;
    return on_the_grid ? std::optional(clock_before_start(facts.at)) : std::nullopt;
}

RaceCalls::State::News RaceCalls::State::watch(const RaceFacts& facts,
                                               TryOnly<broadcast::ReplayTracker> replay_requests) {
    // Behind a lost connection the clock begins anew, and there may be another game.
    const bool is_reconnected = std::exchange(since_connected, facts.since_connected) > facts.since_connected;
    // Each `exchange` stores the new value and hands back the old, so every tick has to pass
    // through here, or the next one compares with the wrong state.
    const auto session_before = std::exchange(session, facts.session_number);
    const bool was_final = std::exchange(result_is_final, result.step(facts));
    // After a reconnection a final result is old if it was final before; otherwise the mark stays
    // until the result is no longer final. So only a result that became final on this connection
    // is news.
    result_is_old = result_is_final && (is_reconnected ? was_final : result_is_old);
    News news{.replay_changed = replays.on_replay_update(facts, replay_requests),
              .new_session = is_reconnected || session_before.value_or(*session) != *session,
              .result_is_final = result_is_final && !result_is_old};
    constexpr double settles = 10;  // s, until it is clear which session the game has come back with
    // The change of game is reported before the new session, and both before the stewards take in
    // the facts of this tick. The first game seen is no change.
    if (const auto before = std::exchange(game, facts.game); before && before != game)
        stewards.new_game(facts.at);
    if (news.new_session) stewards.new_session(is_reconnected || facts.since_connected < settles);
    stewards.step(facts);
    news.track_cuts = track_limits.step(facts);
    return news;
}

// Answers why the running turn is over, if it is.
CallsStep::Cut RaceCalls::State::find_calls(const RaceFacts& facts, const News& news, bool interruptible) {
    using enum CallsStep::Cut;
    if (news.replay_changed) {
        queue.replay_changed();
        turn.reset();
    }
    // A new session clears more than a replay does, and it also wins as the reason when both come
    // in one tick.
    if (news.new_session) start_afresh();
    const CallsStep::Cut cut = news.new_session ? new_session : news.replay_changed ? replay : none;
    // While a replay plays no calls are sought and no looks taken, or its pictures would count as
    // the race.
    if (facts.replay_is_playing) return cut;

    const auto now = booth_clock(facts);
    std::vector<CommentaryJob> jobs = selector.select_commentary_events(
        facts, {.result_is_final = news.result_is_final, .track_cuts = news.track_cuts, .stewards = stewards},
        clock_before_start(facts.at));
    if (facts.clock) stewards.news_told();
    // Must come before the queue takes the jobs, as they are moved away there.
    replays.add_replay_candidates(jobs);
    // Recorded first, so that the queue gets the look of this very tick. Without a clock none is
    // recorded.
    if (now) looks.record_field_look(*now, facts.field, facts.is_neutralized());
    const bool is_major = queue.enqueue(std::move(jobs), looks.latest().get());
    // A major event cuts only a turn that may be interrupted, and gives no second reason for one
    // already cut. Forgetting the turn makes its late `turn_done` count for nothing.
    if (cut != none || !is_major || !interruptible) return cut;
    turn.reset();
    return major_event;
}

// A call, else the introduction of a replay, else something to fill a quiet spell with
std::optional<BoothItem> RaceCalls::State::next_item(const RaceFacts& facts, EventTime now) {
    if (!facts.replay_is_playing) {
        // Tested just before the pick, since a call may have become hollow while it waited.
        queue.drop_if([&](const Happening& what) { return is_hollow(what, facts.field, stewards); });
        if (auto job = queue.pick(now)) {
            // Whether he drives again is judged now, when it is told, and not when he stopped.
            if (auto* accident = std::get_if<Accident>(&job->what)) {
                const overlays::Car* car = find_car(facts.field, accident->car);
                accident->drives_again = accident->stopped && car && !car->stands();
            }
            // Starts the silence anew, and lets the quiet spells learn who was named as leader.
            quiet_spells.call_made(now);
            quiet_spells.hear(*job, looks);
            return *std::move(job);
        }
    }
    // Replays and discussions have to wait until the queue is idle; calls go first.
    if (!queue.is_idle(now)) return std::nullopt;
    if (auto replay = replays.take()) return *std::move(replay);
    if (facts.replay_is_playing) return std::nullopt;
    auto discussion = quiet_spells.pick(now, facts, looks, stewards);
    if (!discussion) return std::nullopt;
    looks.look_again(now, facts.field, facts.is_neutralized());
    return *std::move(discussion);
}

RaceCalls::RaceCalls(std::uint64_t seed, TryOnly<broadcast::ReplayTracker> requests)
    : replay_requests_(requests), state_(std::make_unique<State>(seed)) {}
RaceCalls::~RaceCalls() = default;

CallsStep RaceCalls::step(const RaceFacts& facts, const BoothState& booth) {
    const auto locked = state_.try_lock();
    // A tick that finds the lock taken is skipped with an empty step, and does not hold up its
    // caller.
    if (!locked || !facts.session) return {};
    State& state = **locked;
    const State::News news = state.watch(facts, replay_requests_);
    if (!booth.live) return {};
    if (!state.first_tick) state.first_tick = facts.at;
    CallsStep step{.cut = state.find_calls(facts, news, booth.interruptible)};

    const auto clock = state.booth_clock(facts);
    // In a replay it goes on without a clock, with 0 in its place, so that the introduction can
    // still be handed out.
    if (!clock && !facts.replay_is_playing) return step;
    const EventTime now = clock.value_or(0);
    // On a busy machine a model needs seconds to stop. The event that it gives way to must not grow old
    // meanwhile.
    if (step.cut == CallsStep::Cut::major_event) state.queue.begin_turn(now);
    // A turn that was cut is already forgotten here, so its `turn_done` will not count. That the
    // booth may start again is the sign that it has ended.
    if (booth.may_start && !state.turn) state.queue.cut_turn_done(now);
    if (!facts.replay_is_playing) state.queue.thin_out(now);
    if (booth.may_start) step.item = state.next_item(facts, now);
    if (!step.item) return step;
    // The queue and `turn` get the same start, and `turn_done` reckons the end from it.
    state.queue.begin_turn(now);
    state.turn = {.number = ++state.turns, .at = now};
    step.turn = state.turns;
    return step;
}

void RaceCalls::turn_done(std::uint64_t turn, std::chrono::milliseconds lasted, bool was_silent) {
    const auto state = state_.lock();
    if (!(*state)->turn || (*state)->turn->number != turn) return;
    // A turn begun at 600,000 that lasted 4,500 ms ends at 604,500. Added in 64 bits and then
    // capped, so that it cannot overflow.
    const std::int64_t end = (*state)->turn->at + lasted.count();
    (*state)->queue.turn_done(static_cast<EventTime>(std::min<std::int64_t>(end, INT32_MAX)));
    // Nothing was heard, so neither the queue nor the next discussion has to keep a pause after
    // it.
    if (was_silent) {
        (*state)->queue.need_not_wait();
        (*state)->quiet_spells.was_silent();
    }
    (*state)->turn.reset();
}

void RaceCalls::finisher_called(std::uint64_t turn, std::uint16_t car, std::uint16_t position) {
    const auto state = state_.lock();
    // A finisher reported by a turn that is over is not marked as delivered, and his call stays in
    // the queue.
    if (!(*state)->turn || (*state)->turn->number != turn) return;
    log_info("[COMMENTARY] finisher call delivered: car {} P{}", car, position);
    (*state)->selector.selector_finisher_delivered(car, position);
    (*state)->queue.drop_finisher(car, position);
}

bool RaceCalls::queue_is_empty() { return (*state_.lock())->queue.empty(); }

// A copy made under the lock, so the caller may read it while the ticks go on.
FieldLooks RaceCalls::looks() { return (*state_.lock())->looks; }

// The clock before the start begins anew as well, with the next tick on air.
void RaceCalls::reset() {
    const auto state = state_.lock();
    (*state)->start_afresh();
    (*state)->first_tick.reset();
}

void RaceCalls::penalty_published(const broadcast::PenaltyEvent& penalty) {
    (*state_.lock())->stewards.penalty_published(penalty);
}

void RaceCalls::penalties_polled(const broadcast::PollResponse& answer, Instant now) {
    (*state_.lock())->stewards.penalties_polled(answer, now);
}

std::optional<std::set<std::int32_t>> RaceCalls::disqualified() {
    const auto state = state_.try_lock();
    // None means that the lock was taken, not that nobody is disqualified; that would be an empty
    // set.
    if (!state) return std::nullopt;
    const std::set<std::uint16_t>& cars = (*state)->stewards.disqualified();
    return std::set<std::int32_t>(cars.begin(), cars.end());
}

}
