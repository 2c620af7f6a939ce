/*
 * Keeps the calls that wait to be spoken and decides which comes next. enqueue adds them and
 * removes what they make obsolete, thin_out drops the stale and the minor, and pick takes one out
 * and merges related ones into it. pick does not look at age, so thin_out has to run before it.
 * begin_turn and turn_done enclose the speaking: in between pick yields nothing, and afterwards
 * each waiting job is credited with the time it was held up. Cooldowns by kind, the end of the
 * last turn and the last contact called carry over from one pick to the next.
 */
#include "broadcast/commentary/call_queue.h"

#include "base/log.h"
#include "broadcast/commentary/names.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace commentary {
namespace {

// The gap runs from the end of one turn to the next call, while longest_wait counts from the event
// itself. a_moment is slack, so that a call is not dropped just as it becomes due.
constexpr std::int64_t gap_between_calls = 8000, together = 4000, contact_lasts = 1000, longest_wait = 12'000,
                       a_moment = 1000;  // ms
constexpr std::uint16_t told_of = 10;    // places whose stops are always called

constexpr std::string_view behind_podium = "behind_podium", pass_behind = "pass_behind";

// The least time between two calls of a kind, ms
std::int64_t cooldown_of(std::string_view kind) {
    // A kind not listed has no cooldown. The names must match those kind_of returns, or the entry
    // has no effect.
    constexpr std::array<std::pair<std::string_view, std::int64_t>, 10> cooldowns{
        {{"accident", 6000},
         {"overtake", 10'000},
         {"batched_overtakes", 10'000},
         {pass_behind, 10'000},
         {"pit_entry", 12'000},
         {"pit_exit", 12'000},
         {"penalty", 8000},
         {"fastest_lap", 20'000},
         {"track_cut", 30'000},
         {behind_podium, 15'000}}};
    const auto* const found = std::ranges::find(cooldowns, kind, &decltype(cooldowns)::value_type::first);
    return found == cooldowns.end() ? 0 : found->second;
}

// Null for another kind. The pointer leads into the job and is good only until that job is moved
// or erased.
template <class Kind>
const Kind* as(const CommentaryJob& job) {
    return std::get_if<Kind>(&job.what);
}

// One that may still turn out to be a part of a contact
const Accident* open_accident(const CommentaryJob& job) {
    const auto* accident = as<Accident>(job);
    return accident && !accident->stopped ? accident : nullptr;
}

// An empty position compares as not greater, so a job without a known place is never routine.
// thin_out_routine relies on that when it dereferences the position.
bool is_routine_outside_top_ten(const CommentaryJob& job) {
    return (as<PitEntry>(job) || as<PitExit>(job) || as<TrackCut>(job)) && job.position > told_of;
}

bool is_before_the_start(const CommentaryJob& job) {
    return as<StartingGrid>(job) || as<FormationLap>(job) || as<GridWalk>(job);
}

bool is_winner(const CommentaryJob& job) {
    const auto* finisher = as<Finisher>(job);
    return finisher && finisher->position == 1;
}

// Before the next car home, or there would be two winners and nobody would know why
bool moves_finishers(const Happening& what) {
    const auto* penalty = std::get_if<Penalty>(&what);
    return penalty && penalty->moves_finishers;
}

bool goes_first(const CommentaryJob& job) {
    return is_winner(job) || as<SafetyCar>(job) || moves_finishers(job.what);
}

template <class... Kinds>
bool is_one_of(const Happening& what) {
    return (std::holds_alternative<Kinds>(what) || ...);
}

// A decision, a result or a state of the race. Nothing else would ever tell it.
bool is_news_behind_a_replay(const Happening& what) {
    return is_one_of<RaceFinish, FinishingOrder, Finisher, QualifyingResult, Penalty, PenaltyWithdrawn,
                     SafetyCar, Rain>(what);
}

const Finisher* finisher_behind_podium(const CommentaryJob& job) {
    const auto* finisher = as<Finisher>(job);
    return finisher && finisher->position > 3 ? finisher : nullptr;
}

std::string_view kind_of(const CommentaryJob& job) {
    // One far behind must not keep one at the front from being told.
    if (const auto* pass = as<Overtake>(job); pass && pass->to > told_of) return pass_behind;
    const auto* order = as<FinishingOrder>(job);
    // A single finisher from fourth place on and a batch of them share one key, so either form
    // starts the cooldown for both.
    return finisher_behind_podium(job) || (order && order->at_the_line) ? behind_podium
                                                                        : commentary_job_kind_name(job.what);
}

// Car and name must both match, so a car now listed under another driver gives no position.
std::optional<std::uint16_t> position_of(const CommentaryJob& job, const FieldLook* latest) {
    const auto driver = race_event_driver_ref(job.what);
    if (!driver || !latest) return std::nullopt;
    const auto row = std::ranges::find_if(latest->cars, [&](const StandingsEntry& car) {
        return car.car_id == driver->car && car.name == driver->driver;
    });
    return row == latest->cars.end() ? std::nullopt : std::optional(row->race_position);
}

}

// Headlines need not wait for the gap between calls, and the newest one that the booth has held up
// does not expire. Their cooldown still applies.
bool is_headline_event(const Happening& what) {
    if (const auto* finisher = std::get_if<Finisher>(&what)) return finisher->position == 1;
    if (const auto* overtake = std::get_if<Overtake>(&what)) return overtake->to == 1 && overtake->from > 1;
    return std::holds_alternative<Accident>(what) || std::holds_alternative<SafetyCar>(what)
           || moves_finishers(what);
}

// True for two open accidents at most a second apart and close together on the track. If either
// place is unknown, time alone decides.
bool commentary_events_similar(const CommentaryJob& a, const CommentaryJob& b) {
    constexpr float near = 100, near_lap_fraction = 0.02F;
    const Accident *one = open_accident(a), *other = open_accident(b);
    if (!one || !other || std::abs(std::int64_t{a.event_time} - b.event_time) > contact_lasts) return false;
    if (!one->place || !other->place) return true;
    const float apart = std::fabs(one->place->lap_fraction - other->place->lap_fraction);
    // The lap is a circle: 0.99 and 0.01 lie 0.98 apart by subtraction but 0.02 across the line,
    // which is 80 m on a 4000 m track and so still near.
    const float distance = std::min(apart, 1 - apart);
    const auto length = one->place->track_length ? one->place->track_length : other->place->track_length;
    // Without a usable length from either report, the fraction of the lap is compared instead of
    // metres.
    return length > 0.0F ? *length * distance <= near : distance <= near_lap_fraction;
}

// True if something major was among the new jobs. A safety car whose news cancelled itself out is
// skipped and does not count.
bool CallQueue::enqueue(std::vector<CommentaryJob> jobs, const FieldLook* latest) {
    bool is_major = false;
    for (CommentaryJob& job : jobs) {
        if (const auto* car = as<SafetyCar>(job); car && !make_way_for(*car)) continue;
        spell_drivers_as_listed(job);  // the place is found by name, too
        job.position = position_of(job, latest);
        is_major |= as<RaceFinish>(job) || as<Accident>(job) || goes_first(job);
        if (as<RaceStart>(job))
            if (const auto dropped = std::erase_if(jobs_, is_before_the_start); dropped > 0)
                log_info("[COMMENTARY] {} queued pre-start call(s) dropped at the green", dropped);
        if (as<RaceFinish>(job)) std::erase_if(jobs_, finisher_behind_podium);  // the result tells them
        // A newer report replaces the one still waiting for the same car, so that a driver is not
        // brought home twice.
        if (const auto* news = as<Finisher>(job))
            std::erase_if(jobs_, [&](const CommentaryJob& each) {
                const auto* finisher = as<Finisher>(each);
                return finisher && finisher->car == news->car;
            });
        jobs_.push_back(std::move(job));
    }
    return is_major;
}

// False: it has gone in again before anybody told that it was out.
bool CallQueue::make_way_for(const SafetyCar& news) {
    const std::size_t waiting = jobs_.size();
    drop_if([](const Happening& what) { return std::holds_alternative<SafetyCar>(what); });
    const bool was_untold = jobs_.size() < waiting;
    // A safety car coming out also removes the passes still waiting to be told.
    if (news.is_out) drop_if([](const Happening& what) { return std::holds_alternative<Overtake>(what); });
    return news.is_out || !was_untold;
}

void CallQueue::thin_out(EventTime now) {
    // Expired jobs go first, or a stale one could be kept as the best placed routine call and push
    // out one that is still fresh.
    drop_expired(now);
    drop_called_contact();
    thin_out_routine();
}

void CallQueue::drop_if(const std::function<bool(const Happening&)>& is_wrong) {
    std::erase_if(jobs_, [&](const CommentaryJob& job) { return is_wrong(job.what); });
}

void CallQueue::replay_changed() {
    constexpr std::int32_t longer_than_a_replay = 120'000;  // ms
    // With a result waiting, every single finisher goes, even the winner. enqueue is milder and
    // leaves those on the podium.
    const bool has_result =
        std::ranges::any_of(jobs_, [](const CommentaryJob& job) { return as<RaceFinish>(job) != nullptr; });
    std::erase_if(jobs_, [&](const CommentaryJob& job) {
        return !is_news_behind_a_replay(job.what) || (has_result && as<Finisher>(job));
    });
    // The jobs are set aside while the assignment clears everything else: cooldowns, the running
    // turn, the gap and the last contact. The longer life then carries the news over the replay.
    std::deque<CommentaryJob> news = std::move(jobs_);
    *this = {};
    jobs_ = std::move(news);
    for (CommentaryJob& job : jobs_) job.max_age = std::max(job.max_age, longer_than_a_replay);
}

std::optional<CommentaryJob> CallQueue::pick(EventTime now) {
    // A contact still waiting for its other half holds back the whole queue, not just itself.
    if (busy_since_ || contact_may_grow(now)) return std::nullopt;
    const auto chosen = choose(now);
    if (chosen == jobs_.end()) return std::nullopt;
    // Taken out before merging, so that the steps below, which search the queue for related jobs,
    // do not find the chosen one again. Each step returns a job of another kind unchanged.
    CommentaryJob job = std::move(*chosen);
    jobs_.erase(chosen);
    job = fold_contact(batch_finishers(batch_overtakes(std::move(job))));
    // Noted under the kind the call has after merging, which may differ from that of the job it
    // grew from.
    last_calls_[kind_of(job)] = now;
    return job;
}

// How long the booth was busy while the job waited
std::int64_t CallQueue::time_held(const CommentaryJob& job, EventTime now) const {
    // Only the part of the turn after the event counts. With a turn begun at 8000 and now at
    // 15'000, an event at 10'000 was held for 5000 and one at 6000 for 7000.
    const std::int64_t of_this_turn =
        busy_since_ ? std::int64_t{now} - std::max(job.event_time, *busy_since_) : 0;
    return job.held + std::max<std::int64_t>(of_this_turn, 0);
}

// Waiting for the booth prolongs a call's life, but not without end. What happens right behind a call lives
// until the next one may follow. The newest headline always stays, and so does a fastest lap that took the
// place of one just called, until it may be called, too: else the wrong name would be the last one heard.
void CallQueue::drop_expired(EventTime now) {
    std::optional<EventTime> newest_headline, fastest_lap;
    for (const CommentaryJob& job : jobs_) {
        if (is_headline_event(job.what))
            newest_headline = std::max(job.event_time, newest_headline.value_or(job.event_time));
        if (as<FastestLap>(job)) fastest_lap = std::max(job.event_time, fastest_lap.value_or(job.event_time));
    }
    constexpr std::string_view fastest = "fastest_lap";
    const auto called = last_calls_.find(fastest);
    // That is up to 21 seconds after the last fastest lap was called: its cooldown of 20 and a
    // moment more.
    const bool is_to_follow =
        called != last_calls_.end() && std::int64_t{now} - called->second <= cooldown_of(fastest) + a_moment;
    std::erase_if(jobs_, [&](const CommentaryJob& job) {
        if (as<FastestLap>(job)) {
            if (job.event_time != fastest_lap) return true;  // beaten since
            if (is_to_follow) return false;
        }
        const std::int64_t held = time_held(job, now), time = job.event_time;
        // held is above 0 only if the booth was busy while the job waited. A headline that met a
        // free booth expires by the limits below.
        if (held > 0 && is_headline_event(job.what) && job.event_time == newest_headline) return false;
        const bool waits_for_gap = last_finished_ && time >= *last_finished_;
        const std::int64_t next_call = waits_for_gap ? *last_finished_ + gap_between_calls + a_moment : time;
        const std::int64_t latest = time + std::max<std::int64_t>(longest_wait, job.max_age);
        // Say the last turn ended at 100'000 and a job of 101'000 has a max_age of 3000. Its own
        // life ends at 104'000, but the next call may come until 109'000, so it stays until then.
        // Had it been held for 20'000, the cap of 12'000 would end it at 113'000.
        return std::min(latest, std::max(time + job.max_age + held, next_call)) < now;
    });
}

void CallQueue::drop_called_contact() {
    if (!contact_) return;
    std::erase_if(jobs_, [&](const CommentaryJob& job) {
        // Being similar implies that both are open accidents, so the report can be read as one
        // below. An accident with a stopped car is never dropped here.
        if (!commentary_events_similar(job, *contact_)) return false;
        log_info("[COMMENTARY] accident report for car {} dropped, its contact was already called",
                 as<Accident>(job)->car);
        return true;
    });
}

void CallQueue::thin_out_routine() {
    // The better place wins, and of two with the same place the earlier event.
    const auto rank = [](const CommentaryJob& job) { return std::pair(*job.position, job.event_time); };
    const CommentaryJob* best = nullptr;
    for (const CommentaryJob& job : jobs_)
        if (is_routine_outside_top_ten(job) && (!best || rank(job) < rank(*best))) best = &job;
    if (!best) return;
    // best points into jobs_, so nothing may be erased there while it is in use: erasing would
    // shift the elements. The survivors are moved to a second queue instead.
    std::deque<CommentaryJob> kept;
    for (CommentaryJob& job : jobs_)
        if (&job == best || !is_routine_outside_top_ten(job)) kept.push_back(std::move(job));
    if (const std::size_t dropped = jobs_.size() - kept.size(); dropped > 0)
        log_info("[COMMENTARY] {} routine call(s) outside the top {} dropped, best placed kept", dropped,
                 told_of);
    jobs_ = std::move(kept);
}

// The other car's report of a contact comes a moment later.
bool CallQueue::contact_may_grow(EventTime now) const {
    // An accident at 50'000 with no other driver named waits until 51'000, or until a matching
    // report from a different car is queued. A second report from the same car does not end the
    // wait.
    return std::ranges::any_of(jobs_, [&](const CommentaryJob& job) {
        const Accident* accident = open_accident(job);
        const auto is_other_half = [&](const CommentaryJob& other) {
            return commentary_events_similar(job, other) && as<Accident>(other)->car != accident->car;
        };
        return accident && !accident->other && now < job.event_time + contact_lasts
               && std::ranges::none_of(jobs_, is_other_half);
    });
}

bool CallQueue::gap_has_passed(EventTime now) const {
    return !last_finished_ || std::int64_t{now} - *last_finished_ >= gap_between_calls;
}

std::deque<CommentaryJob>::iterator CallQueue::choose(EventTime now) {
    // A job that was held up during a turn has waited enough and skips the gap, as a headline
    // does. Neither skips the cooldown of its kind.
    const auto is_due = [&](const CommentaryJob& job) {
        const std::string_view kind = kind_of(job);
        const auto last = last_calls_.find(kind);
        return (gap_has_passed(now) || job.held > 0 || is_headline_event(job.what))
               && (last == last_calls_.end() || std::int64_t{now} - last->second >= cooldown_of(kind));
    };
    const auto first =
        std::ranges::find_if(jobs_, [&](const CommentaryJob& job) { return goes_first(job) && is_due(job); });
    if (first != jobs_.end()) return first;
    // The result closes the race: who came home last is told before it, however short ago the others were.
    if (std::ranges::any_of(jobs_, [](const CommentaryJob& job) { return as<RaceFinish>(job) != nullptr; })) {
        // enqueue drops those waiting when the result arrives, so one found here was reported
        // after it. Its cooldown is not asked. While the gap still runs, end is returned, so that
        // the result does not slip in ahead of it.
        const auto last_home = std::ranges::find_if(jobs_, finisher_behind_podium);
        if (last_home != jobs_.end())
            return gap_has_passed(now) || last_home->held > 0 ? last_home : jobs_.end();
    }
    // Otherwise the job queued longest goes first among those that are due.
    return std::ranges::find_if(jobs_, is_due);
}

CommentaryJob CallQueue::batch_overtakes(CommentaryJob chosen) {
    const auto* first = as<Overtake>(chosen);
    if (!first) return chosen;
    BatchedOvertakes batch{{*first}, together / 1000};
    // The window reaches four seconds to either side of the chosen pass, not from one pass to the
    // next, so a long chain is not drawn in.
    std::erase_if(jobs_, [&](const CommentaryJob& job) {
        const auto* overtake = as<Overtake>(job);
        if (!overtake || std::abs(std::int64_t{job.event_time} - chosen.event_time) > together) return false;
        batch.overtakes.push_back(*overtake);
        return true;
    });
    if (batch.overtakes.size() < 2) return chosen;
    std::ranges::stable_sort(batch.overtakes, {}, &Overtake::to);
    // A pass for the lead is told alone. The others collected with it have already left the queue
    // and are not called.
    if (batch.overtakes.front().to == 1) {
        chosen.what = batch.overtakes.front();
        return chosen;
    }
    chosen.what = std::move(batch);
    chosen.max_age = 5000;
    chosen.held = 0;
    // A batch covers several cars, so no single place describes it any more.
    chosen.position.reset();
    return chosen;
}

// They come home faster than anybody can name them one by one.
CommentaryJob CallQueue::batch_finishers(CommentaryJob chosen) {
    constexpr std::size_t most = 5;
    if (!finisher_behind_podium(chosen)) return chosen;
    FinishingOrder home{.finishers = {}, .at_the_line = true};
    // Both collects and tells erase_if what to remove, so a finisher leaves the queue exactly when
    // he is in the batch. If fourth is chosen and fifth to tenth wait, fourth to eighth are told
    // together and the last two stay queued.
    const auto add = [&](const CommentaryJob& job) {
        const Finisher* finisher = finisher_behind_podium(job);
        if (!finisher || home.finishers.size() == most) return false;
        home.finishers.push_back({finisher->position, "", finisher->driver, finisher->car});
        return true;
    };
    add(chosen);
    std::erase_if(jobs_, add);
    if (home.finishers.size() < 2) return chosen;
    chosen.what = std::move(home);
    chosen.position.reset();
    return chosen;
}

CommentaryJob CallQueue::fold_contact(CommentaryJob chosen) {
    if (!open_accident(chosen)) return chosen;
    auto& accident = std::get<Accident>(chosen.what);
    std::size_t folded = 0;
    std::erase_if(jobs_, [&](const CommentaryJob& job) {
        // Compared with the chosen report, whose time and place stay the same, so one contact
        // cannot grow step by step into the next.
        if (!commentary_events_similar(job, chosen)) return false;
        const auto* report = as<Accident>(job);
        // The first report from a different car supplies the other driver. Later ones, and those
        // from the same car, are only counted.
        if (!accident.other && report->car != accident.car)
            accident.other = report->driver;
        else
            ++folded;
        return true;
    });
    if (folded > 0)
        log_info("[COMMENTARY] {} further accident report(s) folded into one contact call", folded);
    // Remembered so that thin_out can drop reports of this contact that come in after the call.
    contact_ = chosen;
    return chosen;
}

bool CallQueue::is_idle(EventTime now) const { return !busy_since_ && jobs_.empty() && gap_has_passed(now); }

void CallQueue::begin_turn(EventTime now) { busy_since_ = now; }

void CallQueue::turn_done(EventTime now) {
    // Must come before the reset, as time_held reads busy_since_. The sum is capped because held
    // has only 32 bits.
    if (busy_since_)
        for (CommentaryJob& job : jobs_)
            job.held = static_cast<std::int32_t>(std::min<std::int64_t>(time_held(job, now), INT32_MAX));
    busy_since_.reset();
    last_finished_ = now;
}

// The waiting jobs get their held time as after a normal turn, but the gap is waived, so the next
// call may follow at once. Without a running turn nothing happens, which keeps the gap after a
// line that ended normally.
void CallQueue::cut_turn_done(EventTime now) {
    if (!busy_since_) return;
    turn_done(now);
    need_not_wait();
}

// Cooldowns stay in force. Called on its own during a turn, it does not credit the waiting jobs
// with held time.
void CallQueue::need_not_wait() {
    busy_since_.reset();
    last_finished_.reset();
}

void CallQueue::drop_finisher(std::uint16_t car, std::uint16_t position) {
    std::erase_if(jobs_, [&](CommentaryJob& job) {
        // The winner has been told, so the result that waits is kept but no longer names him.
        if (auto* finish = std::get_if<RaceFinish>(&job.what); finish && position == 1 && finish->winner)
            if (finish->winner->car == car) finish->winner.reset();
        const auto* finisher = as<Finisher>(job);
        if (finisher && finisher->car == car) return true;  // the result came while he was on air
        auto* order = std::get_if<FinishingOrder>(&job.what);
        // The place must match as well: a driver listed at a different one is still news.
        const auto is_told = [&](const GridEntry& each) {
            return each.car == car && each.position == position;
        };
        if (order) std::erase_if(order->finishers, is_told);
        // An order with nobody left in it has nothing to tell and goes, too.
        return order && order->finishers.empty();
    });
}

}
