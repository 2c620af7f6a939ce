// What the client makes of each kind of message.
#include "base/numbers.h"
#include "base/pattern.h"
#include "base/row_for.h"
#include "base/text.h"
#include "names/acc_car_models.h"
#include "telemetry/acc/broadcasting/client.h"
#include "telemetry/acc/broadcasting/log_target.h"
#include "telemetry/shared/log_text.h"

#include <algorithm>

namespace telemetry::acc::broadcasting {
namespace {

constexpr std::string_view blank_page = "Blank";

// Ignores case, so a page called "BLANK" counts too.
bool is_blank(std::string_view page) { return equal_ignoring_ascii_case(page, blank_page); }

std::string_view name_of(EventType type) {
    constexpr std::array<std::string_view, 8> names{"None",           "GreenFlag",      "SessionOver",
                                                    "PenaltyCommMsg", "Accident",       "LapCompleted",
                                                    "BestSessionLap", "BestPersonalLap"};
    return row_for(names, type);
}

// "1:47.203", alone or within the message
std::optional<std::int32_t> lap_time_in(std::string_view message) {
    // Digits touching either end rule a match out, so "1:47.2035" is not read as 1:47.203. Seconds
    // go up to 59.
    static const Pattern time(R"((?<!\d)(\d{1,3}):([0-5]\d)\.(\d{3})(?!\d))");
    const std::string text = repair_utf8(message);
    const auto found = time.matches(text);
    if (found.empty()) return std::nullopt;
    const auto figure = [&](std::size_t group) {
        return number_from<std::int32_t>(found.front()[group]).value_or(0);
    };
    // For "1:47.203" this is (1 * 60 + 47) * 1000 + 203 = 107203. A time of 0:00.000 counts as
    // none.
    const std::int32_t ms = (figure(1) * 60 + figure(2)) * 1000 + figure(3);
    return ms > 0 ? std::optional(ms) : std::nullopt;
}

}

// A refusal is only logged and leaves the connection id as it was. Success stores the id twice,
// because the second copy outlives a lost connection and lets the HUD page be restored.
void Client::handle(const RegistrationResult& result) {
    target.info(
        "ACC Broadcasting: Registration response - success={}, readonly={}, connection_id={}, error='{}'",
        result.success, result.read_only, result.connection_id, result.error);
    if (!result.success) {
        target.info("ACC Broadcasting registration failed: {}", result.error);
        return;
    }
    connection_ = last_connection_ = result.connection_id;
    is_read_only_ = result.read_only;
    target.info("ACC Broadcasting registered: connection_id={}, readonly={}", connection_, result.read_only);
    if (auto requested = request_entry_list(); !requested)
        target.info("Failed to request entry list: {}", requested.error().text);
    // A negative id counts as unregistered even when the game reports success; the entry list
    // request has then quietly sent nothing.
    if (!is_registered()) return;
    if (auto requested = send(track_data_request(connection_)); !requested)
        target.info("Failed to request track data: {}", requested.error().text);
    else
        target.info("ACC Broadcasting: Requested track data (msg_type=11, connection_id={})", connection_);
}

// Compares the update with the one before it, so the new one is stored last. A changed index
// starts a new session; the same index with a clock that has begun anew keeps the cars. The very
// first update does neither.
void Client::handle(RealtimeUpdate update) {
    // Read before a new session clears what was heard.
    const bool was_playing = heard_.session && heard_.session->is_replay_playing;
    if (heard_.session && heard_.session->session_index != update.session_index)
        begin_session(update);
    else if (heard_.session && has_begun_anew(heard_.session->session_time, update.session_time))
        begin_anew(update);
    // Comes after the session change, which carries a waiting focus across, so a replay that
    // starts with the same update still gets it.
    if (was_playing != update.is_replay_playing) follow_replay(update);
    last_update_ = clock_->now();
    heard_.session = std::move(update);
}

void Client::begin_session(const RealtimeUpdate& update) {
    target.info(
        "ACC Broadcasting: Session changed from {} to {}, clearing all data and refreshing entry list",
        heard_.session->session_index, update.session_index);
    // Clears cars, entries, events and the old update, but keeps the focus a requested replay is
    // waiting for. The caller stores the new update afterwards.
    heard_ = {.replay_starts_at = update.session_time, .focus_of_replay = std::move(heard_.focus_of_replay)};
    target.info("ACC Broadcasting: Replay buffer anchored to session change (lower={}ms)",
                update.session_time);
    // The entries have just been dropped, and driver names depend on them.
    if (auto requested = request_entry_list(); !requested)
        target.info("Failed to request entry list on session change: {}", requested.error().text);
}

// The same session, with the same cars: nothing of it has happened, and a replay from before cannot be asked
// for.
void Client::begin_anew(const RealtimeUpdate& update) {
    target.info("ACC Broadcasting: Session {} has begun anew", update.session_index);
    heard_.events.clear();
    heard_.replay_starts_at = update.session_time;
}

void Client::follow_replay(const RealtimeUpdate& update) {
    // Taken out whether the replay starts or ends, so a focus serves one replay at most and cannot
    // turn up in a later one.
    const auto focus = std::exchange(heard_.focus_of_replay, std::nullopt);
    if (!update.is_replay_playing) {
        target.info("ACC Broadcasting: is_replay_playing -> FALSE (replay ended)");
        return;
    }
    target.info(
        "ACC Broadcasting: is_replay_playing -> TRUE (replay_session_time={}ms, replay_remaining_time={}ms)",
        update.replay_session_time, update.replay_remaining_time);
    if (!focus) return;
    target.info(
        "[ACC CAMERA] Replay started, applying deferred CHANGE_FOCUS (car_index={}, camera_set='{}', "
        "camera='{}')",
        option_text(focus->car), focus->camera_set, focus->camera);
    if (auto changed = change_focus(focus->car, focus->camera_set, focus->camera); !changed)
        target.info("[ACC CAMERA] Deferred CHANGE_FOCUS failed: {} (replay will use ACC's default view)",
                    changed.error().text);
}

// The time of arrival is what later decides whether the car still counts as active.
void Client::handle(RealtimeCarUpdate car) { heard_.cars.put({std::move(car), clock_->now()}); }

// Only the header is handled here, and only logged; the cars are stored as their own messages
// arrive.
void Client::handle(const EntryList& list) {
    target.info(
        "ACC Broadcasting: Received entry list header expecting {} cars (current list has {} entries)",
        list.car_count, heard_.entries.size());
}

void Client::handle(TrackData track) {
    std::string sets;
    for (const CameraSet& set : track.camera_sets) sets.append(sets.empty() ? "" : ", ").append(set.name);
    target.info("ACC Broadcasting: Track data - {} ({}m), camera sets: [{}], {} HUD pages", track.name,
                track.length, sets, track.hud_pages.size());
    track_ = std::move(track);
    // Reads the stored track, since the message has been moved from. The page is blanked only if
    // the game lists a blank one.
    if (blanks_hud && std::ranges::any_of(track_->hud_pages, is_blank)) blank_hud();
}

void Client::blank_hud() {
    const std::string page = heard_.session ? heard_.session->current_hud_page : "";
    // The first real page is kept, and the blank one is never saved. Track data arriving again
    // while the blank page shows therefore cannot overwrite what is to be restored.
    if (!hud_page_before_ && !page.empty() && !is_blank(page)) {
        hud_page_before_ = page;
        target.info("ACC Broadcasting: Saving current HUD page '{}' for restore on disconnect",
                    *hud_page_before_);
    }
    if (auto requested = request_hud_page(blank_page); !requested)
        target.info("ACC Broadcasting: Failed to auto-set Blank HUD: {}", requested.error().text);
    else
        target.info("ACC Broadcasting: Auto-set HUD to 'Blank' for clean overlay display");
}

void Client::handle(EntryListCar car) {
    std::string drivers;
    for (const Driver& driver : car.drivers)
        drivers.append(drivers.empty() ? "\"" : ", \"").append(driver.full_name()).append("\"");
    // Has to come before the storing, which moves the entry away and would make each car look like
    // an update.
    target.info("ACC Broadcasting: {} entry car_index={}, #{}, model={} ({}), drivers=[{}]",
                heard_.entries.find(car.car_index) ? "Updated" : "New", car.car_index, car.race_number,
                names::acc_car_model_key(car.car_model).value_or("unknown"), car.car_model, drivers);
    heard_.entries.put(std::move(car));
}

// Stores the event with the session time and driver known at this moment, since both may change
// before anyone asks. The label "Car 12" for an unknown driver is for the log only; the stored
// name stays empty.
void Client::handle(BroadcastingEvent event) {
    constexpr std::size_t most_events = 50;
    std::string driver = driver_name(event.car_index);
    std::string car = event.car_index < 0 ? "No Car" : driver;
    if (car.empty()) car = fmt::format("Car {}", event.car_index);
    target.info("ACC Broadcasting Event: type={} car={} ({}) msg='{}' time_ms={}", name_of(event.type),
                event.car_index, car, event.message, event.time);
    std::optional<float> session_time;
    if (heard_.session) session_time = heard_.session->session_time;
    if (!heard_.replay_starts_at && session_time) {
        // With the session at 90000 ms and an event time of 2000, replays can start from 88000. An
        // event time above the session time gives 0.
        heard_.replay_starts_at = std::max(*session_time - static_cast<float>(event.time), 0.0F);
        target.info(
            "ACC Broadcasting: Replay buffer anchored to first event (lower={}ms, derived from "
            "session_time={}ms - "
            "event.time_ms={}ms)",
            *heard_.replay_starts_at, *session_time, event.time);
    }
    if (heard_.events.size() == most_events) {
        // Forty cars report that many laps in little more than one, and a crash is still wanted for its
        // replay.
        const auto is_a_lap = [](const Event& each) {
            return each.type == EventType::lap_completed || each.type == EventType::best_personal_lap;
        };
        const auto lap = std::ranges::find_if(heard_.events, is_a_lap);
        // Makes room by dropping the oldest lap report, or the oldest event if there is no such
        // report. Best laps of the session do not count as lap reports here, so the list stays at
        // 50.
        heard_.events.erase(lap == heard_.events.end() ? heard_.events.begin() : lap);
    }
    // Read from the message before the event is moved into the list.
    const auto lap_time_ms =
        event.type == EventType::best_session_lap ? lap_time_in(event.message) : std::nullopt;
    heard_.events.push_back({std::move(event), clock_->now(), session_time, lap_time_ms, std::move(driver)});
}

}
