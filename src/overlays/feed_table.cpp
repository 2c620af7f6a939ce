/*
 * Lists the feeds and turns each function that builds one into plain function pointers that give
 * JSON. The templates bring functions of different signatures and results to that one form at
 * compile time; the small adapters fetch from Memory what a function needs. Builder walks the
 * table on its ticks, using json for the stream and drawn for the windows. Memory comes in as
 * const, so making a feed leaves it as it was.
 */
#include "overlays/feed_table.h"

#include "base/record/json.h"
#include "overlays/events.h"
#include "overlays/feeds/drawn.h"
#include "overlays/feeds/session.h"
#include "overlays/feeds/setup_engineer.h"
#include "overlays/feeds/standings.h"

namespace overlays {
namespace {

using Now = const Moment&;
using Kept = const Memory&;

// Lets a row name a function of the moment alone or one that also takes the memory. Whatever can
// be called with the moment alone gets just that.
template <auto build>
auto call(Now now, [[maybe_unused]] Kept kept) {
    if constexpr (std::is_invocable_v<decltype(build), Now>)
        return build(now);
    else
        return build(now, kept);
}

// The function is a template argument, so the lambdas below capture nothing and can become plain
// function pointers.
template <auto build>
constexpr Feed feed(std::string_view name, std::string_view own_event = {}) {
    using Data = std::invoke_result_t<decltype(call<build>), Now, Kept>;
    // One function gives one pointer: weather and weather_conditions share it, so the Builder
    // makes their text once per tick.
    Feed::Json* const json = [](Now now, Kept kept) { return to_json(call<build>(now, kept)); };
    // Only data that keep_what_is_drawn accepts has a shorter text for windows. For the rest drawn
    // is json itself, and stream and windows share the text.
    if constexpr (requires(Data data) { keep_what_is_drawn(*data); })
        return {name, &records::type_of<Data>, json,
                [](Now now, Kept kept) {
                    // Built anew, since the cut is made in place and the stream needs the whole.
                    Data data = call<build>(now, kept);
                    if (data) keep_what_is_drawn(*data);
                    return to_json(data);
                },
                own_event};
    else
        return {name, &records::type_of<Data>, json, json, own_event};
}

// iRacing and Le Mans Ultimate go on telling of a car that its driver has left: it stands, or its last
// figures do. Others tell of the car behind the menu of the garage.
bool is_left(Now now) {
    // A spectator never counts as having left, whatever the frame says of the car or the menu.
    return (now.frame.is_out_of_car() || now.frame.setup_menu_visible) && !now.tick.spectator;
}

// What is of use at the wheel alone, and would hang over the game's garage and replays.
template <auto build>
auto at_the_wheel(Now now, Kept kept) {
    using Data = decltype(call<build>(now, kept));
    // Answers none, not silence: the page gets null and can clear what it showed.
    return is_left(now) ? Data() : call<build>(now, kept);
}

// For figures that are read, not followed: four times a second.
constexpr Feed slow(Feed feed) {
    // Of no effect on a feed with an event of its own, whose pace send_to takes from the
    // input_traces divisor.
    feed.pace = 4;
    return feed;
}

auto line(Now, Kept kept) { return kept.subtitle.shown(); }
auto delta(Now now, Kept kept) { return kept.session.delta.delta(now); }
auto corner_score(Now now, Kept kept) { return kept.session.corner_score.corner_score(now); }
auto tank(Now now, Kept) { return fuel(now); }
auto stint(Now now, Kept kept) { return kept.session.pit_stops.stint(now); }
auto pit_tracker(Now now, Kept kept) { return kept.session.pit_stops.pit_tracker(now); }
// The pointer is filled by Builder::remember, which must have run before any feed is made.
auto setup_engineer(Now, Kept kept) { return setup_engineer_data(*kept.setup_findings); }
auto input_trace(Now, Kept kept) { return std::optional(kept.session.traces.input); }
auto oversteer_trace(Now, Kept kept) {
    const Traces& traces = kept.session.traces;
    // Without tells_balance the trace is none at all, not an empty one.
    return traces.tells_balance ? std::optional(traces.oversteer) : std::nullopt;
}
auto radar(Now now, Kept kept) { return kept.session.radar.proximity_radar(now); }
auto bar(Now now, Kept kept) { return driver_bar(now, kept.session.delta.ms()); }
auto tower(Now now, Kept kept) {
    return timing_tower(now, kept.session.blue_flags, kept.session.stopped,
                        kept.session.retired.cars(now.tick.at));
}
auto battle(Now, Kept kept) { return kept.session.battle; }
auto comparison(Now, Kept kept) { return kept.session.comparison; }
auto map(Now now, Kept kept) { return track_map(now, kept.session.stopped); }
// From the earliest instant there is, so everything still kept is included.
auto race_events(Now, Kept kept) { return kept.events.since(Instant::min()); }
// The last 30 seconds, counted back from the tick's own time.
auto recent_events(Now now, Kept kept) { return kept.events.since(now.tick.at - std::chrono::seconds(30)); }
auto broadcast_events(Now now, Kept kept) { return kept.events.for_cameras(now); }
auto camera(Now now, Kept kept) {
    // The first star follows the shared pointer; what it gives may still be empty, hence the test
    // below.
    const auto& state = *kept.spectator;
    return now.tick.spectator && state ? std::optional(camera_state(*state, now.frame.session))
                                       : std::nullopt;
}

// The order here is the order of the members in the JSON. recent_events and broadcast_events stand
// in no row of the catalogue, so send_to never picks them and they go out with the stream alone.
constexpr std::array table{
    // The driver's lap
    slow(feed<session_coach>("session_coach")),
    feed<line>("coaching"),
    feed<delta>("delta"),
    slow(feed<sector_comparison>("sector_comparison")),
    feed<corner_name>("corner_name"),
    feed<corner_approach>("corner_approach"),
    feed<brake_point_marker>("brake_point_marker"),
    feed<corner_score>("corner_score"),
    slow(feed<steering_smoothness>("steering_smoothness")),
    // The car
    slow(feed<tires>("tires")),
    feed<at_the_wheel<speedometer>>("speedometer"),
    feed<at_the_wheel<gforce_meter>>("gforce_meter"),
    feed<at_the_wheel<overlay_wheel_slip>>("wheel_slip"),
    feed<slip_limit>("slip_limit"),
    slow(feed<damage_indicator>("damage_indicator")),
    slow(feed<setup_engineer>("setup_engineer")),
    feed<at_the_wheel<input_trace>>("input_trace", input_trace_update.name),
    feed<at_the_wheel<oversteer_trace>>("oversteer_trace", oversteer_trace_update.name),
    feed<at_the_wheel<radar>>("proximity_radar", proximity_radar_update.name),
    // Strategy and session
    slow(feed<tank>("fuel")),
    slow(feed<pit_strategy>("pit_strategy")),
    slow(feed<stint>("stint")),
    slow(feed<endurance_timer>("endurance_timer")),
    slow(feed<weather>("weather")),
    slow(feed<weather>("weather_conditions")),
    slow(feed<race_progress>("race_progress")),
    slow(feed<flag_status>("flag_status")),
    // The field
    slow(feed<standings>("standings")),
    slow(feed<bar>("driver_bar")),
    slow(feed<tower>("timing_tower")),
    slow(feed<focus_driver>("focus_driver")),
    slow(feed<battle>("battle_box")),
    slow(feed<comparison>("driver_comparison")),
    feed<live_telemetry>("live_telemetry"),
    slow(feed<broadcast_marquee>("broadcast_marquee")),
    slow(feed<pit_tracker>("pit_tracker")),
    feed<map>("track_map"),
    slow(feed<race_events>("race_events")),
    slow(feed<recent_events>("recent_events")),
    slow(feed<broadcast_events>("broadcast_events")),
    slow(feed<camera>("camera_state")),
};

}

std::span<const Feed> feed_table() { return table; }

}
