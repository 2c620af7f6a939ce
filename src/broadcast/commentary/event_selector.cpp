/*
 * Turns the facts of a race, frame by frame, into commentary jobs, each with its event time and a
 * maximum age. Every call of select_commentary_events makes a Tick, which the detectors share:
 * they compare the facts with what session_ remembers, add jobs to the Tick and note what they
 * called. Two sources can report the same incident, so stewards' and game penalties, accidents and
 * stopped cars check each other's notes. Much depends on order: the phase is stored last, so that
 * detectors can see it change, and the delivery of a finisher has to be reported back before the
 * result is put together.
 */
#include "broadcast/commentary/event_selector.h"

#include "base/log.h"
#include "base/numbers.h"
#include "base/pattern.h"
#include "base/row_for.h"
#include "base/text.h"
#include "driving/analyses/phrases.h"
#include "driving/standings/rival_name.h"
#include "overlays/feeds/session.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/shared/passes.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace commentary {
namespace {

namespace phases = telemetry::session_phase;
using namespace std::chrono_literals;

// How long after its event a call still makes sense, ms
constexpr std::int32_t of_the_moment = 5000, of_the_course = 30'000, of_the_order = 120'000;
// The game and the stewards' room may both report one penalty, ms apart
constexpr std::int32_t same_penalty = 30'000;
// Both the leader's call and the grid walk wait this long, so that a camera that is merely passing
// over a car causes no call.
constexpr std::chrono::seconds held_by_camera{4};
constexpr std::uint16_t last_called_home = 20;  // place: in a large field nobody listens to all of them

// Looks both ways: an event up to ms later than now counts as well, since the two sources of a
// penalty may come in either order. The limit itself is included, and without an earlier time the
// answer is no. The subtraction is done in 64 bits so that it cannot overflow.
bool is_within(std::optional<EventTime> earlier, EventTime now, std::int64_t ms) {
    return earlier && std::abs(std::int64_t{now} - *earlier) <= ms;
}

// Without a start time the answer is yes, so a first call never has to wait. This is the opposite
// of is_within, which answers no to an empty time.
bool has_passed(std::optional<Instant> since, Instant now, std::chrono::milliseconds duration) {
    return !since || now - *since >= duration;
}

template <class Kind>
bool is(const Happening& what) {
    return std::holds_alternative<Kind>(what);
}

// The last filter before a job is made, applied by Tick::add. Some kinds pass here in qualifying
// and are still held back by their own detectors, such as penalties short of a disqualification.
bool commentary_kind_allowed(const Happening& what, SessionKind session) {
    switch (session) {
        case SessionKind::practice:
            return is<Accident>(what) || is<FastestLap>(what) || is<SessionStart>(what);
        case SessionKind::qualifying:
            return !is<Overtake>(what) && !is<BatchedOvertakes>(what) && !is<LeaderOnCamera>(what);
        default: return true;
    }
}

std::string_view name_of(SessionKind session) {
    constexpr std::array<std::string_view, 3> names{"Practice", "Qualifying", "Race"};
    return row_for(names, session);
}

// Of the race: what somebody drives behind the flag does not count.
const overlays::Car* fastest_of(const RaceFacts& facts, const std::vector<overlays::Car>& retired) {
    // The finishers go in first, with their cars as recorded at the flag, and a car from the other
    // lists is added if its id is not among them. Of equal laps the first in the list wins, hence
    // a finisher. The pointer returned leads into facts or into retired, so both must outlive it.
    const auto& finished = facts.memory.session.finish.finished();
    std::vector<const overlays::Car*> cars;
    for (const overlays::Car& car : finished) cars.push_back(&car);
    for (const std::vector<overlays::Car>* others : {&facts.field.cars, &retired})
        for (const overlays::Car& car : *others)
            if (std::ranges::count(finished, car.id, &overlays::Car::id) == 0) cars.push_back(&car);
    // A car without a plausible lap gets the largest number and sorts last. If even the best has
    // that number, nobody set a lap and the result is null.
    const auto best = [](const overlays::Car* car) {
        return overlays::plausible(car->best_lap_time_ms).value_or(INT32_MAX);
    };
    const auto fastest = std::ranges::min_element(cars, {}, best);
    const bool is_told = fastest != cars.end() && best(*fastest) != INT32_MAX && car_index(**fastest);
    return is_told ? *fastest : nullptr;
}

std::string clean_name(const std::optional<std::string>& name) {
    return name ? overlays::shown_name(repair_utf8(*name)) : "";
}

std::optional<std::string> if_any(std::string text) {
    return text.empty() ? std::nullopt : std::optional(std::move(text));
}

// Cars for which grid_entry gives nothing are left out, so the list may be shorter than the field
// and an index into one does not fit the other.
std::vector<GridEntry> grid_entries(const std::vector<overlays::Car>& cars) {
    std::vector<GridEntry> entries;
    for (const overlays::Car& car : cars)
        if (auto entry = grid_entry(car)) entries.push_back(*std::move(entry));
    return entries;
}

// Gives places by order alone and closes gaps: entries at 1, 3 and 4 become 1, 2 and 3.
std::vector<GridEntry> numbered(std::vector<GridEntry> order) {
    for (std::uint16_t place = 0; GridEntry & entry : order) entry.position = ++place;
    return order;
}

// Whoever has taken the flag keeps his place, even if he has left since.
std::vector<GridEntry> order_at_the_line(const RaceFacts& facts) {
    std::vector<GridEntry> order = grid_entries(facts.memory.session.finish.finished());
    // The recorded places still count the cars disqualified since, so they are converted before
    // they are compared with those of the field.
    for (GridEntry& entry : order)
        entry.position = static_cast<std::uint16_t>(facts.field.without_disqualified(entry.position));
    for (GridEntry& entry : grid_entries(facts.field.cars))
        if (std::ranges::count(order, entry.car, &GridEntry::car) == 0) order.push_back(std::move(entry));
    // Stable, because a car that is still driving may be listed at the place of one that has
    // finished: the finishers were put in first and stay ahead.
    std::ranges::stable_sort(order, {}, &GridEntry::position);
    return order;
}

// As far as the stewards' decisions leave it settled: up to the first car that may still lose places.
std::vector<GridEntry> final_classification(const RaceFacts& facts, const Stewards& stewards) {
    std::vector<GridEntry> order = order_at_the_line(facts);
    // The disqualified have to go before the cut, or one of them could end the list although his
    // case is settled. If the third of the remaining cars may still lose places, the first two are
    // returned, since anyone behind him might move up.
    std::erase_if(order, [&](const GridEntry& each) { return stewards.has_disqualified(each.car); });
    order.erase(std::ranges::find_if(
                    order, [&](const GridEntry& each) { return stewards.may_lose_places(each.car); }),
                order.end());
    return numbered(std::move(order));
}

// Most games go on listing him with a place, and in a small field that is one of the first ten.
bool has_given_up(const RaceFacts& facts, const GridEntry& entry) {
    // A car that is no longer in the field does not count as given up here, and neither does one
    // that took the flag and then stopped.
    const overlays::Car* car = find_car(facts.field, entry.car);
    return car && !car->drives() && !overlays::find_home(facts.memory.session.finish.finished(), *car);
}

// Expects the cars in their classified order: it drops those without a plausible lap and the
// disqualified, then numbers the rest without sorting them.
std::vector<GridEntry> qualified(std::vector<overlays::Car> cars, const Stewards& stewards) {
    std::erase_if(cars, [&](const overlays::Car& car) {
        return !overlays::plausible(car.best_lap_time_ms) || stewards.has_disqualified(car);
    });
    return numbered(grid_entries(cars));
}

// Some games add the seconds of their penalties when all are home, and who is near enough moves up then.
bool may_seconds_move(const overlays::Field& field, std::uint16_t index) {
    // Tells whether the car in front may fall behind the other once the seconds are added. With 5
    // s against none and a gap of 3200 ms the answer is yes, as 3200 is less than 5000; with a gap
    // of 5000 ms it is no. Cars on different laps are not compared, nor are cars without a known
    // gap to the leader.
    const auto swap = [](const overlays::Car& front, const overlays::Car& back) {
        const int added_s = front.penalties_seconds.value_or(0) - back.penalties_seconds.value_or(0);
        return added_s > 0 && front.delta_to_leader_ms && back.delta_to_leader_ms
               && front.laps_behind_leader == back.laps_behind_leader
               && *back.delta_to_leader_ms - *front.delta_to_leader_ms < added_s * 1000;
    };
    const overlays::Car* car = find_car(field, index);
    // Asks in both directions, since a car's place is just as open when somebody ahead may drop
    // behind it.
    return car && std::ranges::any_of(field.cars, [&](const overlays::Car& other) {
               return other.race_position < car->race_position ? swap(other, *car) : swap(*car, other);
           });
}

Finisher finisher_of(const GridEntry& car, const std::vector<GridEntry>& order, const overlays::Field& field,
                     const Stewards& stewards) {
    // The car must be in the order, as the iterator is used unchecked. It holds for finishers(),
    // whose cars come from the same finish list that order_at_the_line starts with.
    const std::uint16_t place = std::ranges::find(order, car.car, &GridEntry::car)->position;
    // Looks at the car itself and at those ahead, since a penalty for somebody behind cannot
    // change this place. A disqualified car leaves nothing open any more.
    const auto may_move_him = [&](const GridEntry& each) {
        return each.position <= place && stewards.may_lose_places(each.car)
               && !stewards.has_disqualified(each.car);
    };
    return {.driver = car.driver,
            .car = car.car,
            .position = place,
            .is_provisional = std::ranges::any_of(order, may_move_him) || may_seconds_move(field, car.car),
            .has_moved_up = place < car.position};
}

}

// One simulator event with its car index checked and its driver's name cleaned. It refers to the
// event in the frame and must not outlive it.
struct EventSelector::Report {
    const Event& event;
    std::uint16_t car;
    std::string driver;

    [[nodiscard]] EventTime time() const { return event.time_ms; }
};

// What the detectors share during one call of select_commentary_events. It refers to the facts, so
// it lives no longer than that call.
struct EventSelector::Tick {
    const RaceFacts& facts;
    std::vector<CommentaryJob> jobs = {};
    CarList cars = {};  // made when somebody needs it

    // Needs a clock. The detectors that use it run behind a check of facts.clock; those that must
    // work without one are given their time as a parameter.
    [[nodiscard]] EventTime now() const { return *facts.clock; }
    [[nodiscard]] bool is_green() const { return facts.phase == phases::running; }
    // Where the clock ends a race, its phase is over while they drive the last lap.
    [[nodiscard]] bool is_driven() const {
        return is_green() || (facts.is_race() && facts.phase == phases::over);
    }
    [[nodiscard]] bool is_behind_flag() const {
        return facts.is_race() && !facts.memory.session.finish.finished().empty();
    }
    // Built on first use and then kept, so the jobs of one tick carry the same list, and a tick
    // without calls outside the grid phases does not pay for it.
    const CarList& field() {
        if (!cars) cars = car_list(facts.field);
        return cars;
    }
    // Returns false if the session has no use for this kind of call. Callers that note a call for
    // later comparison do so on true, or a call nobody heard would silence the next one. max_age
    // is in milliseconds, and the session must be known.
    bool add(Happening what, EventTime time, std::int32_t max_age) {
        if (!commentary_kind_allowed(what, *facts.session)) return false;
        jobs.push_back({.what = std::move(what),
                        .event_time = time,
                        .max_age = max_age,
                        .session_phase = facts.phase,
                        .session = *facts.session,
                        .cars = field()});
        return true;
    }
};

// The order matters. The stewards' penalties come before the simulator's events, so that a game
// message about the same penalty is recognised and a pit exit sees the current list. The finishers
// come before the result, which asks who has been seen at the flag. Without a clock the camera,
// the grid and the best laps are still followed, and the calls before the start can still be made.
std::vector<CommentaryJob> EventSelector::select_commentary_events(const RaceFacts& facts,
                                                                   const Reports& reports,
                                                                   EventTime before_start) {
    Tick tick{facts};
    // Kept when a later frame has no clock, so that start_and_finish can go on with the last known
    // time.
    if (facts.clock) session_.latest = facts.clock;
    follow_camera(tick);
    save_grid(tick);
    note_best_laps(facts.field);
    if (facts.clock) {
        stewards_penalties(tick, reports.stewards.penalties());
        withdrawn_penalties(tick, reports.stewards.withdrawn());
        safety_car(tick);
    }
    // Runs without a clock too: its events are then marked as listed and dropped, so they do not
    // come up as news once the clock appears.
    simulator_events(tick);
    if (facts.clock) {
        leader_on_camera(tick);
        track_cuts(tick, reports.track_cuts);
        stopped_cars(tick);
        last_lap(tick, reports.stewards);
        finishers(tick, reports);
    }
    start_and_finish(tick, reports, before_start);
    if (facts.clock) rain(tick);
    return std::move(tick.jobs);
}

// Reported back when the call has been delivered, not when it was queued. result() then leaves out
// a winner already named, and finishing_order() leaves out a car already called at that same
// place.
void EventSelector::selector_finisher_delivered(std::uint16_t car, std::uint16_t position) {
    session_.cars[car].called_home = position;
    if (position == 1) session_.winner_called = car;
}

// Leaves listed_ alone on purpose: the simulator may still list the events of the session before,
// and these must not count as new.
void EventSelector::new_session() { session_ = {}; }

void EventSelector::save_grid(Tick& tick) {
    const auto phase = tick.facts.phase;
    // Overwritten in each such frame, so what remains at green is the last order before the start,
    // which race_start reads. An empty field does not wipe out a good one.
    if ((phase == phases::formation_lap || phase == phases::pre_session) && !tick.facts.field.cars.empty())
        session_.grid = tick.field();
}

void EventSelector::note_best_laps(const overlays::Field& field) {
    for (const overlays::Car& car : field.cars) {
        const auto best = overlays::plausible(car.best_lap_time_ms);
        // Stored under the car and the lap time, and try_emplace keeps the first name. If a
        // team-mate takes over, the car shows the same best lap under his name, but the entry
        // still has the driver who set it.
        if (best && !driving::is_placeholder(car.name))
            session_.best_laps.try_emplace({car.id, *best}, car.name);
    }
}

// A team-mate may sit in the car by now.
overlays::Car EventSelector::as_on_best_lap(overlays::Car car) const {
    // Without an entry for this car and lap the present name stays.
    const auto driven = session_.best_laps.find({car.id, car.best_lap_time_ms.value_or(0)});
    if (driven != session_.best_laps.end()) car.name = driven->second;
    return car;
}

void EventSelector::stewards_penalties(Tick& tick, const std::vector<Stewards::Penalty>& penalties) {
    // Collects the whole list, including what is not called, and replaces the old one at the end.
    // Until then session_.penalties is the list of the previous tick, which is what a penalty has
    // to differ from to be called.
    std::map<std::uint16_t, PenaltyCode> seen;
    for (const Stewards::Penalty& penalty : penalties) {
        seen[penalty.car] = penalty.code;
        if (!penalty.is_news) continue;
        if (!session_.penalties) continue;  // the first list tells what was given before
        const auto last = session_.penalties->find(penalty.car);
        // The same code as last time has had its turn. A different code for the same car, say a
        // disqualification after a time penalty, goes on to the checks below.
        if (last != session_.penalties->end() && last->second == penalty.code) continue;
        if (!tick.facts.is_race() && penalty.code != PenaltyCode::disqualified) continue;
        // A disqualification after the first car is home changes the finishing order, so it stays
        // worth telling for two minutes instead of five seconds.
        const bool moves_finishers = penalty.code == PenaltyCode::disqualified && tick.is_behind_flag();
        CarMemory& car = session_.cars[penalty.car];
        // Two stewards may decide on one incident.
        if (penalty.code == PenaltyCode::time && is_within(car.stewards_penalty, tick.now(), same_penalty))
            continue;
        // The game's message was first. The stewards' time is not noted here, so
        // withdrawn_penalties will not announce the withdrawal of a call made by the game alone.
        if (is_within(car.games_penalty, tick.now(), same_penalty))
            log_info("[COMMENTARY] LAN penalty for car {} skipped, ACC message already called it",
                     penalty.car);
        else if (tick.add(Penalty{penalty.driver, penalty.car, penalty.code, moves_finishers}, tick.now(),
                          moves_finishers ? of_the_order : of_the_moment))
            car.stewards_penalty = tick.now();
    }
    session_.penalties = std::move(seen);
}

// Of those that were called
void EventSelector::withdrawn_penalties(Tick& tick, const std::set<std::uint16_t>& cars) {
    for (const std::uint16_t index : cars) {
        const overlays::Car* listed = find_car(tick.facts.field, index);
        // The exchange clears the note, so a withdrawal is told once even if it stays on the list.
        // While the car is missing from the field the note is left, and the call can follow when
        // the car returns.
        if (listed && std::exchange(session_.cars[index].stewards_penalty, std::nullopt))
            tick.add(PenaltyWithdrawn{listed->name, index}, tick.now(), of_the_course);
    }
}

// A state has to hold for two seconds before it is called. seen is the state of the last tick,
// since the time it last changed, called the last state that was accepted. A yellow phase that
// comes and goes within a second ends where called already is, and no job is made.
void EventSelector::safety_car(Tick& tick) {
    // In some games all sectors are yellow for a moment.
    constexpr std::chrono::seconds long_enough{2};
    using telemetry::safety_car::none, telemetry::safety_car::full, telemetry::safety_car::virtual_car;
    const RaceFacts& facts = tick.facts;
    auto& [seen, called, since, had_pit_rule] = session_.safety_car;
    const bool is_racing =
        facts.is_race() && tick.is_driven() && facts.memory.session.finish.finished().empty();
    // Before the start and from the first finisher on, the safety car counts as gone, whatever the
    // game reports.
    const std::uint8_t out = is_racing ? facts.safety_car : none;
    // Games with a rule for the pit lane have none any more on the last lap behind the safety car.
    const bool has_pit_rule = facts.frame.session.pit_lane.has_value();
    // Remembers that a pit rule was seen during this safety car and forgets it as soon as the code
    // is no longer full. Games that never report such a rule therefore never seem to lose it, and
    // comes_in stays false for them.
    had_pit_rule = out == full && (had_pit_rule || has_pit_rule);
    const SafetyCarCalls::State now{out, had_pit_rule && !has_pit_rule};
    if (std::exchange(seen, now) != now) since = facts.at;
    if (now == called || facts.at - since < long_enough) return;
    // Accepted before the checks below, so a state that is passed over in silence is not called
    // later. The old code is kept because, once nothing is out, it alone tells whether the virtual
    // one or the real one has ended.
    const std::uint8_t last = std::exchange(called, now).code;
    const overlays::Car* leader = facts.field.at(1);
    if (!is_racing || !leader || leader->name.empty()) return;  // the flag has ended it
    // With the leader on the last lap there will be no racing after it has come in.
    if (now.comes_in && overlays::laps_to_begin(facts.field, facts.frame.session) == 0) return;
    tick.add(SafetyCar{.driver = leader->name,
                       .car = car_entry(*leader).car,
                       .is_virtual = (out == none ? last : out) == virtual_car,
                       .is_out = out != none,
                       .comes_in = now.comes_in},
             tick.now(), of_the_course);
}

// Compares the weather with what was last told. known is that state, news the change that is
// waiting, since when it began to wait, turned_at the last call of a beginning or an end, and
// heavy_at when heavy rain was last seen.
void EventSelector::rain(Tick& tick) {
    constexpr std::chrono::seconds long_enough{20};
    constexpr std::chrono::minutes between_turns{3};  // showers that come and go are one story
    using enum Rainfall;
    const RaceFacts& facts = tick.facts;
    const telemetry::SessionContext& session = facts.frame.session;
    if (session.rain() == telemetry::Rain::unknown) return;
    auto& [known, news, since, turned_at, heavy_at] = session_.rain;
    const bool is_heavy = session.rain_intensity >= 4 || session.rain_level > 0.7F;
    const Rainfall now = !session.is_raining() ? none : is_heavy ? heavy : some;
    // What begins a session tells the weather, too.
    if (!known || (!tick.is_driven() && !session_.formation_called)) known = now;
    // That it eases off is no call, but after a while it may get heavier once more.
    if (now == heavy) heavy_at = facts.at;
    // Lowered in silence, so that the next heavy rain counts as a change again. Heavy rain
    // returning within three minutes still matches known and is no news.
    if (now == some && known == heavy && has_passed(heavy_at, facts.at, between_turns)) known = some;
    std::optional<RainChange> change;
    // Relies on Rainfall being declared in ascending order: none, some, heavy.
    if (now > *known)
        change = known == none ? RainChange::begins : RainChange::gets_heavier;
    else if (now == none && known != none)
        change = RainChange::ends;
    // The wait of 20 seconds restarts when the kind of change differs, not when the amount does.
    // If light rain starts and turns heavy after 15 seconds, both are "begins" against a dry
    // track, so the call comes 5 seconds later and known becomes heavy at once.
    if (std::exchange(news, change) != change) since = facts.at;
    if (!change || !tick.is_driven() || !facts.memory.session.finish.finished().empty()
        || facts.at - since < long_enough)
        return;
    if (change != RainChange::gets_heavier) {
        // Leaves known as it is, so the change is tried again in later ticks. If a beginning was
        // called at 0:00 and the rain stops at 1:00, its end is called at 3:00, provided it is
        // still dry.
        if (!has_passed(turned_at, facts.at, between_turns)) return;
        turned_at = facts.at;
    }
    known = now;
    tick.add(Rain{*change}, tick.now(), of_the_course);
}

// The simulator lists what it has reported for minutes, in every frame.
std::vector<const telemetry::BroadcastEvent*> EventSelector::new_events(const RaceFacts& facts) {
    const std::vector<Event>& events = facts.frame.broadcast_events;
    const auto mark_of = [](const Event& event) {
        return Mark{event.event_type, event.time_ms, event.car_index};
    };
    // The usual case is an unchanged list, which ends here. An empty list leaves listed_
    // untouched, so events that vanish for a frame and return are not taken for new ones.
    if (events.empty() || std::ranges::equal(events, listed_, {}, mark_of)) return {};
    // The pointers lead into the frame of these facts and are valid as long as it is.
    std::vector<const Event*> fresh;
    std::vector<Mark> marks;
    marks.reserve(events.size());
    for (const Event& event : events) {
        const Mark mark = mark_of(event);
        // An event is known by type, time and car. The second count catches the same event listed
        // twice within one frame.
        const bool is_new = std::ranges::count(listed_, mark) == 0 && std::ranges::count(marks, mark) == 0;
        if (is_new) fresh.push_back(&event);
        marks.push_back(mark);
    }
    // Replaced rather than extended, so it stays as short as the simulator's own list.
    listed_ = std::move(marks);
    return fresh;
}

void EventSelector::simulator_events(Tick& tick) {
    using enum telemetry::BroadcastEventType;
    // The event's clock may run slightly ahead: with the session at 50,000 ms an event at 50,800
    // passes, while one at 900,000 belongs to the race before a restart. What is refused has
    // already been marked as listed and is not looked at again.
    constexpr std::int64_t clocks_may_differ = 1000;
    const auto now = tick.facts.clock;
    for (const Event* event : new_events(tick.facts)) {
        // After a restart the list still holds what happened in the race before.
        if (!now || std::int64_t{event->time_ms} > *now + clocks_may_differ) continue;
        // A negative index or one that is too large would turn into some other car in the cast
        // below.
        if (!std::in_range<std::uint16_t>(event->car_index)) continue;
        const Report report{*event, static_cast<std::uint16_t>(event->car_index),
                            clean_name(event->driver_name)};
        if (report.driver.empty()) continue;
        switch (event->event_type) {
            case Penalty: games_penalty(tick, report); break;
            case Accident: accident(tick, report); break;
            case BestSessionLap: fastest_lap(tick, report); break;
            case PitEntry: pit_entry(tick, report); break;
            case PitExit: pit_exit(tick, report); break;
            case Overtake: overtake(tick, report); break;
            default: break;
        }
    }
}

void EventSelector::games_penalty(Tick& tick, const Report& report) {
    CarMemory& car = session_.cars[report.car];
    // The game's message tells a disqualification apart, but no other kind, so the code stays
    // empty for the rest.
    const auto code =
        report.event.is_disqualification ? std::optional(PenaltyCode::disqualified) : std::nullopt;
    const bool moves_finishers = code && tick.is_behind_flag();
    // The counterpart of the check in stewards_penalties. The event's own time is compared, not
    // the present one, because the message may be read late.
    if (is_within(car.stewards_penalty, report.time(), same_penalty))
        log_info("[COMMENTARY] ACC penalty message for car {} skipped, LAN already called it", report.car);
    else if (tick.add(Penalty{report.driver, report.car, code, moves_finishers}, report.time(),
                      moves_finishers ? of_the_order : of_the_moment))
        car.games_penalty = report.time();
}

void EventSelector::accident(Tick& tick, const Report& report) {
    // Noted whether or not a call follows: stopped_cars uses it to tell that the car now standing
    // still is the one from this accident.
    session_.cars[report.car].accident = report.time();
    const overlays::Car* car = find_car(tick.facts.field, report.car);
    tick.add(Accident{.driver = report.driver,
                      .other = if_any(clean_name(report.event.driver2_name)),
                      .detail = report.event.detail,
                      .car = report.car,
                      .place = car ? tick.facts.place_on_lap(*car) : std::nullopt},
             report.time(), of_the_moment);
}

void EventSelector::fastest_lap(Tick& tick, const Report& report) {
    const overlays::Car* car = find_car(tick.facts.field, report.car);
    const CarEntry holder = car ? car_entry(*car) : CarEntry{"", report.driver, report.car};
    // Kept before any of the returns below, because result() falls back on it when no car shows a
    // plausible best lap. The list need not be in order of time, so an older event does not
    // replace a newer one.
    if (!session_.fastest_lap || report.time() >= session_.fastest_lap->first)
        session_.fastest_lap = {report.time(), holder};
    const auto lap_ms = report.event.lap_time_ms;
    // It would come at the same moment as the flag, and the result tells it.
    if (session_.last_lap_called) return;
    // On the first lap of a race somebody always is the fastest, from the start and with cold tyres.
    if (lap_ms && session_.green_at && report.time() - *session_.green_at < std::int64_t{*lap_ms} * 3 / 2)
        return;
    std::optional<std::string> lap_time;
    if (lap_ms) {
        lap_time = driving::lap_time_phrase(*lap_ms);
        // Beaten by less than a tenth, nobody would hear a difference.
        const bool sounds_like_last = lap_time == session_.fastest_lap_time;
        session_.fastest_lap_time = lap_time;
        if (sounds_like_last) lap_time = driving::exact_lap_time(*lap_ms);
    }
    // Hands over the previous holder and stores the new one. Laps refused above never get here, so
    // the first call after the opening phase does not mention a holder from the first lap.
    tick.add(FastestLap{report.driver, std::move(lap_time), report.car,
                        std::exchange(session_.fastest_since_first_lap, holder)},
             report.time(), of_the_moment);
}

void EventSelector::overtake(Tick& tick, const Report& report) {
    const auto places = report.event.places;
    // Behind a safety car somebody was let by, or will have to give the place back.
    if (tick.facts.is_neutralized()) return;
    if (!places || places->from <= 0 || places->to <= 0) return;
    auto passed = if_any(clean_name(report.event.driver2_name));
    // A name equal to the overtaker's own tells nothing about who was passed, so the call goes
    // without it.
    if (passed == report.driver) passed.reset();
    const auto place = [&](std::int32_t by_game) {
        return static_cast<std::uint16_t>(tick.facts.field.place(by_game));
    };
    const overlays::Car* by = find_car(tick.facts.field, report.car);
    const overlays::Car* other = passed ? find_passed(tick.facts.field, *passed, report.car) : nullptr;
    // The pass of a slower car is reported seconds later: by now it is clear what has become of him.
    const bool is_inherited =
        by && other && by->speed && other->speed && telemetry::is_past_a_wreck(*by->speed, *other->speed);
    // Who comes back through a slower class has beaten no rival. The lead is everybody's.
    const bool is_of_another_class =
        by && other && !overlays::are_of_one_class(by->car_class, other->car_class);
    // Passing a stopped car or one of another class is left out unless it brings the lead. If
    // either car cannot be found, neither reason can be shown and the call is made.
    if ((is_inherited || is_of_another_class) && place(places->to) > 1) return;
    tick.add(Overtake{report.driver, std::move(passed), report.car, place(places->from), place(places->to),
                      is_inherited},
             report.time(), of_the_moment);
}

void EventSelector::pit_entry(Tick& tick, const Report& report) {
    auto served = stewards_penalty_of(report.car);
    // Relies on the order of PenaltyCode: the codes before time can be served on this visit, while
    // time and those after it cannot. An empty value compares as less and stays empty.
    if (served >= PenaltyCode::time) served.reset();
    session_.cars[report.car].penalty_at_pit_entry = served;
    tick.add(PitEntry{report.driver, report.car, served}, report.time(), of_the_moment);
}

void EventSelector::pit_exit(Tick& tick, const Report& report) {
    // Taken and cleared, so that a later stop does not claim the same penalty. The stewards' list
    // was brought up to date earlier in this tick, and a penalty that has left it, or has changed,
    // since the entry is reported as served.
    auto served = std::exchange(session_.cars[report.car].penalty_at_pit_entry, std::nullopt);
    if (served && stewards_penalty_of(report.car) == served) served.reset();  // it is still to be served
    tick.add(PitExit{report.driver, report.car, served}, report.time(), of_the_moment);
}

std::optional<PenaltyCode> EventSelector::stewards_penalty_of(std::uint16_t car) const {
    if (!session_.penalties) return std::nullopt;
    const auto found = session_.penalties->find(car);
    return found == session_.penalties->end() ? std::nullopt : std::optional(found->second);
}

void EventSelector::follow_camera(const Tick& tick) {
    const overlays::Car* shown = tick.facts.on_camera();
    const auto car = shown ? car_index(*shown) : std::nullopt;
    if (!car) return session_.camera.reset();
    // Compares addresses, so the car on camera must be an element of this very list and not a
    // copy. The list is taken to be in race order, leader first.
    const bool leads = shown == &tick.facts.field.cars.front();
    // Another car starts a new shot: the time begins again and the note that the leader was called
    // is dropped.
    if (!session_.camera || session_.camera->car != *car)
        session_.camera = {.car = *car, .since = tick.facts.at, .always_led = leads};
    // Once he has lost the lead during a shot he does not count as the leader in it again, even if
    // he retakes it.
    session_.camera->always_led &= leads;
}

void EventSelector::leader_on_camera(Tick& tick) {
    constexpr std::int64_t again_after = 180'000;
    std::optional<Camera>& camera = session_.camera;
    const auto last = session_.leader_called_at;
    if (!tick.facts.is_race() || !tick.is_green() || tick.facts.is_neutralized() || !camera
        || !camera->always_led || camera->leader_called)
        return;
    if (session_.last_lap_called) return;  // he is shown for his finish, which is the next call
    // What it showed on the grid does not count: the start is called first.
    if (!camera->since_green) camera->since_green = tick.facts.at;
    if (tick.facts.at - *camera->since_green < held_by_camera) return;
    // If the clock has gone back behind the last call, that call no longer says anything about the
    // present, and the three minutes are not waited for.
    if (last && tick.now() >= *last && std::int64_t{tick.now()} - *last < again_after) return;
    // One call for a shot, however long it lasts; the next one needs a new shot as well as the
    // three minutes.
    camera->leader_called = true;
    session_.leader_called_at = tick.now();
    tick.add(LeaderOnCamera{tick.facts.on_camera()->name, camera->car}, tick.now(), of_the_moment);
}

void EventSelector::track_cuts(Tick& tick, const std::vector<std::uint16_t>& cuts) {
    constexpr std::int32_t again_after = 120'000;
    if (!tick.is_green() || session_.last_lap_called) return;  // nobody wants to miss who wins
    for (const std::uint16_t index : cuts) {
        CarMemory& car = session_.cars[index];
        // One less because is_within includes its limit: exactly 120,000 ms after the last call
        // the next one is allowed. A car whose penalty has just been called is passed over too, as
        // the penalty is the bigger news.
        if (is_within(car.track_cut, tick.now(), again_after - 1)
            || is_within(car.stewards_penalty, tick.now(), same_penalty)
            || is_within(car.games_penalty, tick.now(), same_penalty))
            continue;
        const overlays::Car* listed = find_car(tick.facts.field, index);
        if (listed && tick.add(TrackCut{listed->name, index}, tick.now(), of_the_moment))
            car.track_cut = tick.now();
    }
}

void EventSelector::stopped_cars(Tick& tick) {
    constexpr std::int32_t of_its_accident = 10'000;
    constexpr double raced_on = 0.5;  // laps: who crawls home stops at every other corner
    // Cars already standing when the selector first looks did not stop just now. Their place is
    // recorded, but they are not called.
    const bool is_first_look = !session_.knows_stopped_cars;
    session_.knows_stopped_cars = true;
    for (const overlays::Car& listed : tick.facts.field.cars) {
        const auto index = car_index(listed);
        if (!index || !tick.facts.memory.session.stopped.is_stopped(listed.id)) continue;
        CarMemory& car = session_.cars[*index];
        // Counts in laps: lap 12 at 0.3 of the way round is 12.3.
        const double place = listed.lap_number + double{listed.lap_distance};
        // Updated in every tick in which the car stands, so distance is measured from the latest
        // stop. Stops at 12.3, 12.6 and 12.9 are 0.3 apart and make no news after the first, while
        // one at 13.5 would.
        const auto last = std::exchange(car.stopped_at, place);
        const bool is_new = !is_first_look && (!last || place - *last >= raced_on);
        if (!is_new || !tick.facts.is_race() || !tick.is_driven() || listed.name.empty()) continue;
        // Removed before it is added, so that a car is listed once. result() goes through this
        // list for those who are out.
        std::erase_if(session_.stopped, [&](const CarEntry& each) { return each.car == *index; });
        session_.stopped.push_back(car_entry(listed));
        // The car stays in the list of stopped cars all the same; just the second call about one
        // crash is saved.
        if (is_within(car.accident, tick.now(), of_its_accident))
            log_info("[COMMENTARY] stop for car {} skipped, its accident was just called", *index);
        else
            tick.add(Accident{.driver = listed.name, .car = *index, .stopped = true}, tick.now(),
                     of_the_moment);
    }
}

void EventSelector::last_lap(Tick& tick, const Stewards& stewards) {
    constexpr std::int32_t of_the_lap = 20'000;
    const RaceFacts& facts = tick.facts;
    if (session_.last_lap_called || !session_.seen_green || !facts.memory.session.finish.finished().empty()
        || overlays::laps_to_begin(facts.field, facts.frame.session) != 0)
        return;
    constexpr float too_late = 0.8F;  // of the lap: there the flag is the next call
    // Nothing is noted in this case, so the other calls are not silenced by a last lap that was
    // never announced.
    if (facts.field.at(1)->lap_distance > too_late) return;
    // Set even if no call follows, for want of a leader with a name. From here on track cuts,
    // fastest laps and the leader's camera call are silent.
    session_.last_lap_called = true;
    const auto first = std::ranges::find_if(
        facts.field.cars, [&](const overlays::Car& car) { return !stewards.has_disqualified(car); });
    if (first == facts.field.cars.end()) return;
    const CarEntry leader = car_entry(*first);
    if (!leader.driver.empty())
        tick.add(LastLap{leader.driver, leader.car, facts.is_neutralized()}, tick.now(), of_the_lap);
}

void EventSelector::finishers(Tick& tick, const Reports& reports) {
    // Who still waits for his call has another place now.
    const std::set<std::int32_t>& disqualified = tick.facts.field.disqualified;
    // A new disqualification shifts the places. Calls that were queued but not yet delivered are
    // opened again and made with the new place; cars already called are left to the final order.
    if (std::exchange(session_.disqualified, disqualified) != disqualified)
        for (auto& [index, car] : session_.cars)
            if (car.finish_queued && !car.called_home) car.finish_seen = false;
    std::vector<GridEntry> finished = grid_entries(tick.facts.memory.session.finish.finished());
    std::erase_if(finished, [&](const GridEntry& each) {
        // Marks the finishers before any check below can return, so that those already home when
        // the selector joins are not called as if they had just arrived.
        return std::exchange(session_.cars[each.car].finish_seen, true);
    });
    const auto phase = tick.facts.phase;
    // session_.phase is still that of the previous tick and empty on the very first one, which
    // keeps a late joiner from calling what he did not see.
    if (!tick.facts.is_race() || reports.result_is_final || !session_.phase
        || (phase != phases::running && phase != phases::over))
        return;
    if (finished.empty()) return;
    std::ranges::sort(finished, {}, &GridEntry::position);
    const std::vector<GridEntry> order = order_at_the_line(tick.facts);
    constexpr std::size_t retired_ahead = 3;  // these may be listed before him for good
    const std::size_t home = tick.facts.memory.session.finish.finished().size();
    for (const GridEntry& car : finished) {
        if (car.driver.empty() || reports.stewards.has_disqualified(car.car)) continue;
        // Who is lapped may cross the line right behind the winner: the podium is the news then.
        if (car.position > home + retired_ahead || car.position > last_called_home) continue;
        Finisher finisher = finisher_of(car, order, tick.facts.field, reports.stewards);
        log_info("[COMMENTARY] car {} finished in P{}, called live", car.car, finisher.position);
        // The podium goes stale after 30 seconds; the other places may wait two minutes for their
        // turn.
        const std::int32_t max_age = finisher.position <= 3 ? of_the_course : of_the_order;
        // Left false if no job was made, so that a change of the disqualified does not bring the
        // car up again for nothing.
        session_.cars[car.car].finish_queued = tick.add(std::move(finisher), tick.now(), max_age);
    }
}

void EventSelector::start_and_finish(Tick& tick, const Reports& reports, EventTime before_start) {
    const auto phase = tick.facts.phase;
    if (!phase) return;
    if (session_.latest) {
        const EventTime now = *session_.latest;
        // Once set it stays, so a phase that falls back does not bring the grid calls again.
        session_.race_started |= *phase >= phases::running;
        grid_calls(tick, now);
        const bool was_green = std::exchange(session_.seen_green, session_.seen_green || tick.is_green());
        if (tick.facts.is_race()) {
            race_start(tick, now);
            result(tick, reports, now);
        } else {
            if (!was_green && tick.is_green()) session_start(tick, now);
            qualifying_result(tick, reports, now);
        }
    } else if (*phase < phases::running) {
        // Before the start there may be no clock yet, so the time handed in by the caller stands
        // in for it.
        grid_calls(tick, before_start);
    } else {
        return;  // green without a clock: the start is called when it runs
    }
    // Has to come last: the calls above recognise a start or a formation lap by comparing the
    // present phase with this one. The return above skips it for the same reason, so the change to
    // green is still visible when the clock begins to run.
    session_.phase = phase;
}

void EventSelector::grid_calls(Tick& tick, EventTime now) {
    if (!tick.facts.is_race() || session_.race_started) return;
    const bool on_the_grid =
        tick.facts.phase >= phases::pre_formation && tick.facts.phase <= phases::pre_session;
    // The read-out goes first and sets grid_call_at, which then keeps the grid walk quiet for 15
    // seconds.
    if (on_the_grid && !session_.grid_read_out) grid_read_out(tick, now);
    if (!session_.formation_called) formation_lap(tick, now);
    if (on_the_grid) grid_walk(tick, now);
}

void EventSelector::grid_read_out(Tick& tick, EventTime now) {
    constexpr std::size_t most = 6;
    std::vector<GridEntry> grid = grid_entries(tick.facts.field.cars);
    const std::size_t listed = grid.size();
    // Counts how many entries from pole follow one another without a gap or a missing name. Places
    // 1, 2, 3 and 5 give three cars to read out.
    std::size_t unbroken = 0;
    const auto is_next = [&](const GridEntry& car) {
        return car.position == unbroken + 1 && !car.driver.empty();
    };
    while (unbroken < std::min(listed, most) && is_next(grid[unbroken])) ++unbroken;
    // A single name is no grid. As grid_read_out stays false it is tried again in the next tick,
    // while the log gets one line.
    if (unbroken < 2) {
        if (!std::exchange(session_.withheld_logged, true))
            log_info("[COMMENTARY] grid read-out withheld: order not unbroken from pole ({} cars)", listed);
        return;
    }
    grid.resize(unbroken);
    tick.add(StartingGrid{std::move(grid)}, now, of_the_course);
    session_.grid_read_out = true;
    session_.grid_call_at = tick.facts.at;
}

void EventSelector::formation_lap(Tick& tick, EventTime now) {
    constexpr float rolls = 30;  // km/h
    const auto phase = tick.facts.phase;
    const std::vector<overlays::Car>& cars = tick.facts.field.cars;
    // Some games go on with the grid's phase while the field has long set off.
    const bool have_set_off = phase == phases::pre_formation && !cars.empty() && cars.front().speed > rolls;
    // Needs the grid phase in the tick before, so whoever joins during the formation lap gets no
    // late call.
    const bool follows_grid = session_.phase == phases::pre_formation
                              && (phase == phases::formation_lap || phase == phases::pre_session);
    if (!have_set_off && !follows_grid) return;
    tick.add(FormationLap{weather_record_from_session(tick.facts.frame.session)}, now, of_the_course);
    session_.formation_called = true;
    session_.grid_call_at = tick.facts.at;
}

void EventSelector::grid_walk(Tick& tick, EventTime now) {
    const Instant at = tick.facts.at;
    // Three waits: four seconds on this car, 20 since the last car of the walk and 15 since the
    // read-out or the formation call.
    if (!session_.camera || at - session_.camera->since < held_by_camera
        || !has_passed(session_.walked_at, at, 20s) || !has_passed(session_.grid_call_at, at, 15s))
        return;
    const std::vector<GridEntry> grid = grid_entries(tick.facts.field.cars);
    const auto shown = std::ranges::find(grid, session_.camera->car, &GridEntry::car);
    // The exchange stands last so that a car is marked as visited when the other conditions hold,
    // and not while its name is still missing.
    if (shown == grid.end() || shown->driver.empty() || std::exchange(session_.cars[shown->car].walked, true))
        return;
    session_.walked_at = at;
    const overlays::Car* car = tick.facts.on_camera();
    // Without a speed the phase has to answer: in pre_formation the cars are taken to be standing.
    const bool stands = car->speed ? *car->speed < 5 : tick.facts.phase == phases::pre_formation;
    tick.add(GridWalk{shown->driver, shown->car_number, shown->car, shown->position, stands}, now,
             of_the_moment);
}

void EventSelector::race_start(Tick& tick, EventTime now) {
    // The previous phase must be known and lie before running, so joining a race that is under way
    // calls no start.
    if (session_.start_called || !tick.is_green() || !session_.phase || session_.phase >= phases::running)
        return;
    RaceStart start;
    if (session_.grid && !session_.grid->empty()) {
        start.pole = session_.grid->front();
        // At most two cars, or one if the saved grid has no more.
        start.front_row.assign(
            session_.grid->begin(),
            session_.grid->begin() + std::min<std::ptrdiff_t>(std::ssize(*session_.grid), 2));
    }
    const WeatherRecord weather = weather_record_from_session(tick.facts.frame.session);
    // The formation call has told the weather already. Without it, rain or a wet track is worth a
    // word at the start, and a dry one is not.
    if (!session_.formation_called && (weather.rain > 0 || weather.wet_track == true))
        start.weather = weather;
    tick.add(std::move(start), now, of_the_course);
    session_.start_called = true;
    // From here fastest_lap counts the time in which it stays quiet.
    session_.green_at = now;
}

void EventSelector::result(Tick& tick, const Reports& reports, EventTime now) {
    if (session_.result_called || !reports.result_is_final || !session_.phase
        || session_.phase < phases::running || session_.phase > phases::results)
        return;
    // Without a known winner the order would be a guess, so the classification stays empty, but
    // the fastest lap and the retired are still told.
    const bool knows_winner = tick.facts.memory.session.finish.knows_winner();
    const std::vector<GridEntry> order =
        knows_winner ? final_classification(tick.facts, reports.stewards) : std::vector<GridEntry>();
    RaceFinish finish;
    for (const GridEntry& car : order) {
        // Stops at the first car that gave up without finishing, whatever is listed behind it: if
        // the fourth has parked, three are classified.
        if (has_given_up(tick.facts, car)) break;
        finish.classification.push_back({car.car_number, car.driver, car.car});
    }
    // Named here if the call at the flag was not delivered, or if another car has won since then
    // through a disqualification.
    if (!finish.classification.empty() && session_.winner_called != order.front().car)
        finish.winner = finish.classification.front();
    // A local copy that has to live as long as the pointer from fastest_of, which may lead into
    // it.
    const std::vector<overlays::Car> retired = tick.facts.memory.session.retired.cars(tick.facts.at);
    if (const overlays::Car* fastest = fastest_of(tick.facts, retired))
        finish.fastest_lap = car_entry(as_on_best_lap(*fastest));
    else if (session_.fastest_lap)
        finish.fastest_lap = session_.fastest_lap->second;
    // A disqualified holder is not replaced by the next fastest; the result then goes without a
    // fastest lap.
    if (finish.fastest_lap && reports.stewards.has_disqualified(finish.fastest_lap->car))
        finish.fastest_lap.reset();
    // A stop alone does not make a retirement: who is driving again or has reached the flag is
    // left out.
    for (const CarEntry& car : session_.stopped) {
        const overlays::Car* listed = find_car(tick.facts.field, car.car);
        const bool drives = listed && !tick.facts.memory.session.stopped.is_stopped(listed->id);
        if (!drives && !session_.cars[car.car].finish_seen) finish.retired.push_back(car);
    }
    tick.add(std::move(finish), now, of_the_course);
    finishing_order(tick, order, now);
    session_.result_called = true;
}

// Behind the podium, as far as the flag has not told it so: in equal parts of five at most
void EventSelector::finishing_order(Tick& tick, std::vector<GridEntry> order, EventTime now) {
    constexpr std::size_t at_once = 5;
    constexpr std::uint16_t read_out = 10;
    std::vector<GridEntry> last_home;
    const bool went_on_behind = std::ranges::any_of(order, [&](const GridEntry& each) {
        return each.position > read_out && session_.cars[each.car].called_home;
    });
    // While it removes, this also collects into last_home the cars behind tenth that have finished
    // but were not called. Kept are places four to ten, unless the car was called at that very
    // place: one called fifth and now fourth is told again.
    std::erase_if(order, [&](const GridEntry& each) {
        const CarMemory& car = session_.cars[each.car];
        const bool is_left = each.position > read_out && car.finish_seen && !car.called_home;
        if (is_left && went_on_behind && each.position <= last_called_home) last_home.push_back(each);
        return each.position < 4 || each.position > read_out || car.called_home == each.position
               || has_given_up(tick.facts, each);
    });
    // Rounded up, as is the size of each part: seven cars make two parts of four and three, not
    // five and two. Without cars there are no parts, and the division by parts is never reached.
    const std::size_t parts = (order.size() + at_once - 1) / at_once;
    for (std::size_t part = 0, from = 0; part < parts; ++part) {
        const std::size_t size = (order.size() + parts - 1) / parts, to = std::min(from + size, order.size());
        tick.add(FinishingOrder{{order.begin() + std::ptrdiff_t(from), order.begin() + std::ptrdiff_t(to)}},
                 now, of_the_order);
        from = to;
    }
    // With the last one over the line the race is over, before anybody could call him.
    if (last_home.size() > at_once) return;
    for (const GridEntry& car : last_home)
        tick.add(Finisher{car.driver, car.car, car.position}, now, of_the_order);
}

void EventSelector::qualifying_result(Tick& tick, const Reports& reports, EventTime now) {
    constexpr std::size_t told = 3;
    // The exchange comes last, so the result is marked as called when everything else is in place.
    // After that it is not tried again, even if nobody has a valid lap.
    if (tick.facts.session != SessionKind::qualifying || !session_.seen_green || !reports.result_is_final
        || std::exchange(session_.result_called, true))
        return;
    std::vector<overlays::Car> cars = tick.facts.field.cars;
    // Works on a copy, in which each car gets the name of the driver who set its best lap.
    for (overlays::Car& car : cars) car = as_on_best_lap(std::move(car));
    std::vector<GridEntry> grid = qualified(std::move(cars), reports.stewards);
    if (grid.empty()) return;
    grid.resize(std::min(grid.size(), told));
    tick.add(QualifyingResult{std::move(grid)}, now, of_the_course);
}

void EventSelector::session_start(Tick& tick, EventTime now) {
    constexpr float just_begun_ms = 60'000;
    // Joined in the middle, the session's age decides: up to 60 seconds counts as a beginning, and
    // an unknown age becomes infinite and does not.
    const bool begins = session_.phase ? *session_.phase < phases::running
                                       : tick.facts.session_age_ms.value_or(INFINITY) <= just_begun_ms;
    if (!begins) return;
    log_info("[COMMENTARY] {} session start called", name_of(*tick.facts.session));
    tick.add(
        SessionStart{if_any(tick.facts.frame.track), weather_record_from_session(tick.facts.frame.session)},
        now, of_the_course);
}

}
