/*
 * Keeps the list of what happened in the race, newest first, for the overlays and the cameras.
 * Each step takes the frame's broadcast events and the cars that have stopped, gives them names
 * and places as the boards show them, and puts them in front. The marks of events already seen
 * keep one that a game reports for many frames from being listed again. Later steps also take
 * events back, when a stopped car drives on or a passed car turns out to have been on its way to
 * the pits. The camera state is translated here as well, without any use of that list.
 */
#include "overlays/feeds/events.h"

#include "base/numbers.h"
#include "base/row_for.h"
#include "base/text.h"

#include <fmt/format.h>

#include <algorithm>

namespace overlays {
namespace {

// Applied at the end of a step, where the oldest drop off the back.
constexpr std::size_t most_events = 50;

// Stops and broadcast events are numbered apart, so the ids of stops are moved up by 2^32: event 7
// stays 7, and stop 7 becomes 4294967303. Without a time the timestamp is an empty text.
RaceEvent stopped_car_race_event(const StoppedCars::Stop& stop) {
    constexpr std::uint64_t beyond_the_games_events = std::uint64_t{1} << 32;
    return {stop.id + beyond_the_games_events,
            RaceEventKind::stopped,
            stop.time_ms ? format_hms(saturated<std::int32_t>(*stop.time_ms)) : "",
            "high",
            stop.driver,
            {},
            "Stopped on track",
            stop.car_index};
}

// Only for an event that has places, as they are read untested. Places that the field counts as 5
// and 4 give "P5→P4".
std::string places_text(const Field& field, const telemetry::BroadcastEvent& pass) {
    return fmt::format("P{}→P{}", field.place(pass.places->from), field.place(pass.places->to));
}

// Changes the name only where it is the plain name of the event's own car. A car that is not in
// the field, or an event with another name, stays as it is.
void tell_apart(const Field& field, RaceEvent& news) {
    const auto car = std::ranges::find(field.cars, news.car_index, &Car::id);
    if (car != field.cars.end() && news.driver1 == car->name) news.driver1 = name_among(field, *car);
}

// With places as the boards count them: who is disqualified has none.
std::vector<telemetry::BroadcastEvent> events_with_places(const Moment& now) {
    // A copy, so the frame keeps the details as the game told them.
    std::vector<telemetry::BroadcastEvent> events = now.frame.broadcast_events;
    for (telemetry::BroadcastEvent& event : events)
        if (event.places) event.detail = places_text(now.field, event);
    return events;
}

// A stop soon after an accident of the same car is no news for the cameras. Stopped at 95,000 ms,
// an accident at 88,000 is 7,000 before and counts; one at 80,000 does not. An accident later than
// the stop gives a negative difference and counts, too.
bool has_just_crashed(const telemetry::TelemetryData& frame, const StoppedCars::Stop& stop) {
    constexpr float of_its_accident = 10'000;  // ms
    return std::ranges::any_of(frame.broadcast_events, [&](const telemetry::BroadcastEvent& event) {
        return event.event_type == telemetry::BroadcastEventType::Accident
               && event.car_index == stop.car_index
               && stop.time_ms.value_or(0) - static_cast<float>(event.time_ms) <= of_its_accident;
    });
}

// All that is known but neither a race nor a qualifying reads as practice; only a session without
// a kind is unknown.
std::string session_text(const telemetry::SessionContext& session) {
    using enum telemetry::SessionKind;
    const auto kind = session.kind();
    if (!kind) return "Unknown";
    return *kind == race ? "Race" : *kind == qualifying ? "Qualifying" : "Practice";
}

}

RaceEvent race_event_from_broadcast(const telemetry::BroadcastEvent& event, std::uint64_t id) {
    using enum RaceEventKind;
    using Kind = std::pair<RaceEventKind, const char*>;
    // The rows carry no key of their own: they are picked by the event type, so their order must
    // follow its values.
    constexpr std::array kinds{
        Kind{flag, "medium"},          Kind{session, "low"},   Kind{penalty, "high"},
        Kind{incident, "high"},        Kind{lap, "low"},       Kind{session_best, "medium"},
        Kind{personal_best, "medium"}, Kind{pit_entry, "low"}, Kind{pit_exit, "low"},
        Kind{overtake, "medium"},      Kind{battle, "medium"}, Kind{unknown, "low"}};
    const auto [type, priority] = row_for(kinds, event.event_type);
    const auto driver = [](const std::optional<std::string>& name) {
        return name ? std::optional(shown_name(*name)) : std::nullopt;
    };
    // The detail wins over the message. The message is used only if there is no detail and it is
    // not empty; with neither, the event has none.
    std::optional<std::string> detail =
        event.detail || event.message.empty() ? event.detail : std::optional(event.message);
    if (detail) detail = replace_all(*detail, "->", "→");  // as some readers write it
    return {.id = id,
            .event_type = type,
            .timestamp = format_hms(event.time_ms),
            .priority = priority,
            .driver1 = driver(event.driver_name),
            .driver2 = driver(event.driver2_name),
            .detail = detail,
            .car_index = event.car_index};
}

CameraStateData camera_state(const telemetry::SpectatorState& state,
                             const telemetry::SessionContext& session) {
    // The two replay times are one pair, so either both are shown or none. A focus on no car is
    // told as -1.
    const auto& times = state.replay_times;
    return {.focused_car_index = state.focused_car_index ? *state.focused_car_index : -1,
            .active_camera_set = state.active_camera_set.value_or(""),
            .active_camera = state.active_camera.value_or(""),
            .current_hud_page = state.current_hud_page.value_or(""),
            .hud_pages = state.hud_pages,
            .camera_sets = state.camera_sets,
            .is_replay_playing = state.is_replay_playing,
            .replay_session_time_ms = times ? std::optional(times->first) : std::nullopt,
            .replay_remaining_ms = times ? std::optional(times->second) : std::nullopt,
            .session_index = session.session_index,
            .session_type = session_text(session),
            .camera_control_available = state.camera_control_available,
            .replay_window = state.replay_window};
}

void RaceEvents::step(const Moment& now, const std::vector<StoppedCars::Stop>& stops,
                      const StoppedCars& stopped) {
    // Comes first, so that a stop added in this same step is not judged yet.
    forget_who_drives_on(stopped, now.tick.at);
    // The marks of this frame, which take the place of the former ones only after the loop.
    std::set<Mark> listed;
    for (const telemetry::BroadcastEvent& event : now.frame.broadcast_events) {
        const Mark mark{event.event_type, event.time_ms, event.car_index};
        // The insert has to come first. Were a known mark skipped before it, it would be missing
        // from the new set, and its event would be listed again in a later frame. The insert also
        // drops an event that stands twice in one frame.
        if (!listed.insert(mark).second || listed_.contains(mark)) continue;
        // The count also goes up for a pass that is left out below, so ids rise but can have gaps.
        RaceEvent news = race_event_from_broadcast(event, ++count_);
        if (event.event_type == telemetry::BroadcastEventType::PitEntry)
            forget_passes_of(event.car_index, now.tick.at);
        // Looked up by the name as the event has it, so this must happen before driver2 is
        // replaced.
        const Car* other = news.driver2 ? find_passed(now.field, *news.driver2, event.car_index) : nullptr;
        const bool is_pass = other && event.event_type == telemetry::BroadcastEventType::Overtake;
        const auto is_out = [&](std::int32_t id) { return now.field.disqualified.contains(id); };
        // A pass by or of a disqualified car is no change of place on the boards. Its mark is
        // already kept, so it is not looked at again in the next frame.
        if (is_pass && (is_out(event.car_index) || is_out(other->id))) continue;
        if (event.places) news.detail = places_text(now.field, event);
        if (other) news.driver2 = name_among(now.field, *other);
        tell_apart(now.field, news);
        // The passed car is kept only for a pass, which lets forget_passes_of find it later.
        events_.push_front({now.tick.at, std::move(news), is_pass ? std::optional(other->id) : std::nullopt});
    }
    // A frame without events keeps the old marks: an event that is gone for a moment and comes
    // back is not told again.
    if (!listed.empty()) listed_ = std::move(listed);
    for (const StoppedCars::Stop& stop : stops)  // Forza tells neither names nor pits
        if (!stop.driver.empty()) {
            RaceEvent news = stopped_car_race_event(stop);
            tell_apart(now.field, news);
            // The stop is listed either way. Without its time, though, for_cameras leaves it out,
            // as the accident is there already.
            const bool is_known = has_just_crashed(now.frame, stop);
            events_.push_front({now.tick.at, std::move(news), {}, is_known ? std::nullopt : stop.time_ms});
        }
    if (events_.size() > most_events) events_.resize(most_events);
}

// Where a game tells little else, he would be shown as stopped for the rest of the race.
void RaceEvents::forget_who_drives_on(const StoppedCars& stopped, Instant now) {
    // A stop stays for ten seconds even if the car moves at once. After that it goes as soon as
    // the car no longer stands; a car that still stands keeps its entry.
    constexpr std::chrono::seconds is_read_in{10};
    std::erase_if(events_, [&](const Listed& each) {
        return each.event.event_type == RaceEventKind::stopped && now - each.at > is_read_in
               && !stopped.is_stopped(each.event.car_index);
    });
}

// He was not beaten: he slowed down for the pits.
void RaceEvents::forget_passes_of(std::int32_t car, Instant now) {
    // Passed at 100 s and in the pits at 102.5 s, the pass goes; in the pits at 103.5 s, it stays.
    // Events that are no passes have no passed car and so never match.
    constexpr std::chrono::seconds slows_for{3};
    std::erase_if(events_,
                  [&](const Listed& each) { return each.passed == car && now - each.at <= slows_for; });
}

// The frame's own events come first, then the stops, dressed as accidents, so the result is not in
// order of time. A stop is added on each call for as long as it is listed.
std::optional<std::vector<telemetry::BroadcastEvent>> RaceEvents::for_cameras(const Moment& now) const {
    std::vector<telemetry::BroadcastEvent> events = events_with_places(now);
    for (const Listed& each : events_)
        if (each.stopped_at)
            events.push_back({.event_type = telemetry::BroadcastEventType::Accident,
                              .time_ms = saturated<std::int32_t>(*each.stopped_at),
                              .car_index = each.event.car_index,
                              .driver_name = each.event.driver1,
                              .detail = each.event.detail});
    return events.empty() ? std::nullopt : std::optional(std::move(events));
}

// Goes by when an event was listed, not by its time in the race, and includes what came exactly at
// the given moment. The newest comes first, and none at all gives an empty result.
std::optional<std::vector<RaceEvent>> RaceEvents::since(Instant from) const {
    std::vector<RaceEvent> events;
    for (const Listed& each : events_)
        if (each.at >= from) events.push_back(each.event);
    return events.empty() ? std::nullopt : std::optional(std::move(events));
}

}
