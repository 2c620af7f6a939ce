/*
 * Turns each telemetry tick into JSON for the overlay windows and, while somebody listens, for the
 * stream. A tick first settles which session it belongs to, then builds the field and the Moment,
 * then brings memory_ up to date, and only then makes feeds, because they read both. The stream
 * and the windows draw on one Feeds object per tick, so they share what is already made. What each
 * window last got is kept in sent_, which holds back repeats.
 */
#include "overlays/builder.h"

#include "base/contain.h"
#include "base/log.h"
#include "driving/coaching_state.h"
#include "driving/seen_from_outside.h"
#include "overlays/events.h"

#include <algorithm>

namespace overlays {
namespace {

// The floor for windows: even a trace whose divisor is 1 goes out on every second tick at most.
constexpr std::uint32_t windows_every = 2;  // ticks

// An interval of 0 counts as 1, which keeps the remainder from dividing by zero.
bool is_due(std::uint32_t tick, std::uint32_t every) { return tick % std::max(every, 1U) == 0; }

// The field, and those that no list shows: without a place, or the second of one name.
std::vector<Car> cars_out(const Moment& now) {
    std::vector<Car> cars = now.field.cars;
    // The count runs over the growing list, so an id that occurs twice among the opponents is
    // added once.
    for (const Car& car : now.frame.opponents.opponents)
        if (car.is_active && std::ranges::count(cars, car.id, &Car::id) == 0) cars.push_back(car);
    return cars;
}

// Leaves the object open for more members; the caller adds the closing brace. Two calls give
// {"a":1,"b":2 so far. The name is not escaped, and json must be a complete value.
void add_member(std::string& object, std::string_view name, std::string_view json) {
    object.append(object.empty() ? "{\"" : ",\"").append(name).append("\":").append(json);
}

}

// The feeds of one tick, each made when it is first asked for. One that throws has no data.
class Builder::Feeds {
public:
    // Holds references to the tick's locals, so it may not outlive build_overlay_data.
    Feeds(const Moment& now, const Memory& memory, KnownFailures& failures)
        : now_(now), memory_(memory), failures_(failures) {}

    // The cache goes by function, not by name: rows that share a function share its text. The
    // reference stays valid while others are made, since a map does not move its entries.
    const std::string& json(std::string_view name, Feed::Json* feed) {
        std::string& made = made_[feed];
        // Empty means not made yet. A failure is stored as null, so the feed is not tried again
        // for the next window of this tick.
        if (made.empty()
            && contain(
                name, [&] { made = feed(now_, memory_); }, &failures_))
            made = "null";
        return made;
    }

    std::string all() {
        std::string object;
        // Takes the full json of each feed, where send_to takes the one cut down to what is drawn.
        for (const Feed& feed : feed_table()) add_member(object, feed.name, json(feed.name, feed.json));
        return object + "}";
    }

private:
    const Moment& now_;
    const Memory& memory_;
    KnownFailures& failures_;
    std::map<Feed::Json*, std::string> made_;
};

// Both callbacks hold this, so the Builder must outlive the step and stay where it is.
telemetry::Step Builder::step() {
    telemetry::Step step;
    step.frame = [this](const telemetry::FrameTick& tick) { build_overlay_data(tick); };
    // Clears the memory as a new session number does, but does not ask for the safety car to be
    // stopped.
    step.reset = [this](telemetry::SessionBreak) {
        new_session();
        return true;
    };
    return step;
}

void Builder::build_overlay_data(const telemetry::FrameTick& tick) {
    const telemetry::TelemetryData& frame = *tick.frame;
    const driving::CoachingState& state = parts_.coaching_state;
    auto driving = tick.spectator ? std::make_shared<const driving::DrivingSnapshot>() : state.driving.get();
    // Not in a replay: that shows another moment of the race.
    if (frame.is_out_of_car() && driving->at) driving = seen_from_outside(*driving, frame);
    const auto track = state.live_track.get();
    const auto fuel = state.fuel.get();
    // Before the first use of memory_.session: otherwise the new session's first tick would be
    // counted in the old memory and then wiped with it.
    follow_session(tick.events.session);
    FinishTracker& finish = memory_.session.finish;
    Field field = field_of(frame, driving->at ? driving->standings : frame.opponents, tick.spectator,
                           finish.finished());
    // The field above was built with the finishers known up to the last tick; this one's are taken
    // in only now.
    finish.step(field, tick.at, frame.game_session_status == telemetry::GameSessionStatus::Paused);
    memory_.session.laps_after_zero.step(field, frame.session);
    // The disqualified come from the commentary hook, which runs later in the tick, so its answer
    // shows from the next tick on.
    follow_stewards(field, memory_.session.disqualified, finish.finished());
    race_clock_.step(frame.session);
    const Moment now{tick,
                     frame,
                     field,
                     *driving,
                     *track,
                     *fuel,
                     parts_.texts,
                     state.state_of_mind,
                     race_clock_.green_at_ms()};

    watch_safety_car(now);
    remember(now);
    // A copy for delta_ms(), which other threads may call while this one changes memory_.
    delta_ms_ = memory_.session.delta.ms();

    Feeds feeds(now, memory_, failures_);
    if (parts_.hooks.stream_listens()) parts_.hooks.stream(feeds.all());
    const auto visible = parts_.visible();
    for (const Overlay* overlay : *visible) send_to(*overlay, tick, feeds);
}

// The subtitle and the setup findings do not belong to a session and stay.
void Builder::new_session() {
    sent_.clear();  // the pages forget it, too
    memory_.session = {};
    memory_.events.new_session();
}

void Builder::follow_session(std::uint32_t session) {
    // The first number seen is no change, as value_or then answers the number itself. After 7 is
    // stored, an 8 clears the memory.
    if (std::exchange(session_, session).value_or(session) == session) return;
    new_session();
    must_stop_safety_car_ = true;
}

// One that was out when the program was closed may belong to a session that has ended since.
bool Builder::is_from_earlier_session(const VscStatus& safety_car, const Moment& now, std::int64_t now_ms) {
    constexpr std::int64_t longest_pause_ms = 120'000;  // in which the game's clock stood still
    const auto elapsed_ms = now.frame.session.session_elapsed_ms;
    // Settled once, at the first tick that has an elapsed time. Without one the flag is not
    // touched, and the question stays open.
    if (!elapsed_ms || std::exchange(has_checked_safety_car_, true)) return false;
    // The wall clock less the elapsed time gives the session's start. With 600,000 ms elapsed at
    // 12:20 it began at 12:10, and a safety car sent out before 12:08 is from an earlier one.
    return safety_car.started_at_ms + longest_pause_ms < now_ms - static_cast<std::int64_t>(*elapsed_ms);
}

void Builder::watch_safety_car(const Moment& now) {
    auto safety_car = parts_.safety_car.try_lock();
    // The loop does not wait for the lock. must_stop_safety_car_ stays set, so a stop is made up
    // for on a later tick.
    if (!safety_car) return;
    const std::int64_t now_ms =
        std::chrono::duration_cast<std::chrono::milliseconds>(parts_.clock.wall_now().time_since_epoch())
            .count();
    const bool is_over = is_from_earlier_session(safety_car->status(), now, now_ms);
    const bool is_another_session = std::exchange(must_stop_safety_car_, false) || is_over;
    const bool stops = is_another_session && safety_car->status().active;
    if (is_another_session) safety_car->begin_session();
    // One about to be stopped no longer counts as out, so this tick's feeds do not show it.
    memory_.virtual_safety_car = safety_car->status().active && !stops;
    if (!safety_car->status().active) return;
    const auto violations = stops ? safety_car->stop_vsc(now_ms) : safety_car->check(cars_out(now), now_ms);
    // Given back before the events, the log and the hook, so that nobody waits for those.
    safety_car.unlock();
    for (const VscViolation& violation : violations) vsc_violation.emit(parts_.emit, violation);
    if (!stops) return;
    log_info("[VSC] Session change detected, stopping Virtual Safety Car");
    if (parts_.hooks.safety_car_stopped) parts_.hooks.safety_car_stopped();
}

void Builder::remember(const Moment& now) {
    const Instant at = now.tick.at;
    Memory::OfSession& session = memory_.session;
    memory_.spectator = parts_.spectator.get();
    memory_.setup_findings = parts_.setup_findings.get();
    // What one of them throws costs the overlays of the others nothing.
    const auto keep = [this](std::string_view name, auto&& step) { contain(name, step, &failures_); };
    keep("traces", [&] { session.traces.step(now.frame); });
    keep("radar", [&] { session.radar.step(now.frame); });
    keep("delta", [&] { session.delta.step(now); });
    keep("corner score", [&] { session.corner_score.step(parts_.coaching_state.corner_score.get(), at); });
    keep("battle", [&] { session.battle = battle_box(now, session.trends); });
    keep("fight", [&] { session.comparison = session.fight.driver_comparison(now); });
    keep("blue flags", [&] { session.blue_flags.step(now.field); });
    keep("pit stops", [&] { session.pit_stops.step(now); });
    keep("retired cars", [&] { session.retired.step(now.field, now.frame.session, at); });
    keep("race events", [&] {
        // Must run before the events step, which takes both the new stops and the updated list.
        const auto stops = session.stopped.step(now.field, now.frame.session, at);
        memory_.events.step(now, stops, session.stopped);
    });
    keep("subtitle", [&] { memory_.subtitle.step(parts_.current_line(), at); });
    keep("commentary", [&] {
        if (!parts_.hooks.commentary) return;
        // No answer keeps the earlier set; an empty set clears it. The hook comes last and so sees
        // the memory of this tick.
        if (auto cars = parts_.hooks.commentary(now, memory_)) session.disqualified = *std::move(cars);
    });
}

void Builder::send_to(const Overlay& overlay, const telemetry::FrameTick& tick, Feeds& feeds) {
    std::string object;
    for (const Feed& feed : feed_table()) {
        const bool alone = !feed.own_event.empty();
        // With an overlays divisor of 3 and a pace of 4 a feed is due every 2 * 3 * 4 = 24 ticks.
        // A trace with a divisor of 5 is due every 5.
        const std::uint32_t every = alone ? std::max(windows_every, tick.divisors.input_traces)
                                          : windows_every * tick.divisors.overlays * feed.pace;
        if (!is_due(tick.tick, every) || std::ranges::count(overlay.feeds, feed.name) == 0) continue;
        const std::string& json = feeds.json(feed.name, feed.drawn);
        if (alone)
            send_news(overlay, feed.own_event, json, tick.at);
        else
            add_member(object, feed.name, json);
    }
    if (!object.empty()) send_news(overlay, overlay_data_update.name, object + "}", tick.at);
}

void Builder::send_news(const Overlay& overlay, std::string_view event, const std::string& json,
                        Instant now) {
    // What has not changed is sent again now and then: a page that hears nothing takes the game for gone.
    Sent& last = sent_[&overlay];
    // A repeat after 0.4 s is dropped, one after 1 s goes out. A new entry holds an empty text,
    // which no feed gives, so the first is always sent.
    if (last.json == json && now - last.at < std::chrono::seconds(1)) return;
    last = {json, now};
    parts_.send(overlay, {.text = event, .newest_only = true}, json);
}

}
