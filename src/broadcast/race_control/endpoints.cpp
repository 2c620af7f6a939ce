/*
 * Answers race control's requests: it runs the virtual safety car here and passes penalties to and
 * from a shared room. The safety car lives behind its lock and, while it is out, also in the kept
 * file, from which the constructor resumes it. The room is read from the settings for each
 * request, so a change of sharing counts from the next one. What the room accepts or returns goes
 * on to on_published and on_polled.
 */
#include "broadcast/race_control/endpoints.h"

#include "account/service.h"
#include "base/log.h"
#include "base/record/json.h"
#include "broadcast/server/request_guards.h"
#include "platform/read_file.h"
#include "platform/replace_file.h"
#include "settings/settings_store.h"

namespace broadcast {
namespace {

constexpr const char* sharing_disabled = "sharing_disabled";

std::int64_t now_unix_ms(const Clock& clock) {
    const auto since_1970 = clock.wall_now().time_since_epoch();
    if (since_1970.count() >= 0)
        return std::chrono::duration_cast<std::chrono::milliseconds>(since_1970).count();
    log_info("[VSC] System clock is before UNIX_EPOCH ({}s); using 0 for event id",
             -Seconds(since_1970).count());
    return 0;
}

RaceControlShareResponse outcome(std::string_view action, const Result<>& done) {
    if (done) return {.ok = true};
    log_info("[RC-SHARE] {} failed: {}", action, done.error().text);
    return {.error = done.error().text};
}

}

RaceControl::RaceControl(const account::Service& service, settings::SettingsStore& settings,
                         Guarded<overlays::VirtualSafetyCar>& safety_car, const Clock& clock,
                         std::filesystem::path kept)
    : service_(service), settings_(settings), safety_car_(safety_car), clock_(clock), kept_(std::move(kept)) {
    resume_vsc();
    // The callback keeps its own copy of the limits and swaps it at each change, so a change
    // elsewhere in the settings does not touch the safety car. It captures this, so the object
    // must not go while the callback can still run.
    limits_watch_ = settings.subscribe(
        [this, known = settings.get()->ui.overlay_server.vsc](const settings::SettingsChange&) mutable {
            const auto limits = settings_.get()->ui.overlay_server.vsc;
            if (!same_record(std::exchange(known, limits), limits)) apply_configured_limits();
        });
}

// ---- the safety car ---------------------------------------------------------------------------------------

void RaceControl::apply_configured_limits() {
    const auto limits = settings_.get()->ui.overlay_server.vsc;
    safety_car_.lock()->set_vsc_limits(
        {limits.speed_limit_kmh, limits.speed_tolerance_kmh, limits.time_tolerance_ms});
}

void RaceControl::resume_vsc() {
    const auto kept = platform::read_file(kept_);
    if (!kept) return;
    auto status = from_json<overlays::VscStatus>(*kept);
    if (!status || !status->active) return log_info("[VSC] {} cannot be read", kept_.string());
    constexpr std::int64_t longest_ms = 3'600'000;  // it is from another evening, of which no game may tell
    // A safety car that started at 1,000,000 is resumed up to 4,600,000; from 4,600,001 on its
    // file is removed.
    if (std::error_code none; status->started_at_ms + longest_ms < now_unix_ms(clock_)) {
        std::filesystem::remove(kept_, none);
        return;
    }
    log_info("[VSC] Still out since the last run: limit {} km/h", status->speed_limit_kmh);
    safety_car_.lock()->resume_vsc(std::move(*status));
}

VscApiResponse RaceControl::vsc_start(const VscStartRequest& request) {
    const std::int64_t now_ms = now_unix_ms(clock_);
    // The status is copied under the same lock as the start, so file and announcement tell of this
    // start even if another request follows at once. Both are done without the lock, since the
    // room may take seconds.
    const overlays::VscStatus status = safety_car_.with([&](overlays::VirtualSafetyCar& car) {
        car.start_vsc({request.speed_limit_kmh, request.speed_tolerance_kmh, request.time_tolerance_ms},
                      now_ms);
        return car.status();
    });
    log_info("[VSC] Started: limit {} km/h, tolerance {} km/h, {} ms", status.speed_limit_kmh,
             status.speed_tolerance_kmh, status.time_tolerance_ms);
    if (const auto written = platform::replace_file(kept_, to_json(status)); !written)
        log_info("[VSC] It will be forgotten when the program closes: {}", written.error().text);
    publish_vsc_announcement(
        fmt::format("Virtual Safety Car! Virtual Safety Car! Slow down to {} km/h!", status.speed_limit_kmh),
        "vsc_start");
    return {.status = status};
}

VscApiResponse RaceControl::vsc_stop() {
    const std::int64_t now_ms = now_unix_ms(clock_);
    // The lock ends with this statement, before announce_vsc_end waits for the room and vsc_status
    // locks again.
    const std::size_t flushed = safety_car_.lock()->stop_vsc(now_ms).size();
    log_info("[VSC] Stopped ({} outstanding violation(s) flushed)", flushed);
    announce_vsc_end();
    return vsc_status();
}

VscApiResponse RaceControl::vsc_clear() {
    safety_car_.lock()->clear_vsc_violations();
    return vsc_status();
}

VscApiResponse RaceControl::vsc_status() const { return {.status = safety_car_.lock()->status()}; }

void RaceControl::announce_vsc_end() const {
    std::error_code none;
    // Goes before the announcement, which may wait: if the program closes meanwhile, the next run
    // does not resume a safety car that has ended. The error is ignored, as a leftover file does
    // not stop the announcement.
    std::filesystem::remove(kept_, none);
    publish_vsc_announcement("Virtual Safety Car ending.", "vsc_end");
}

void RaceControl::publish_vsc_announcement(const std::string& text, const std::string& command) const {
    const RaceControlRoom shared = room();
    if (!shared.is_shared()) return;
    // Travels as a penalty event without a race number. The id joins command and time, such as
    // vsc_end-5000 at 5000 ms. A failure is only logged, because the safety car here does not
    // depend on the room.
    const Result<> published =
        shared.publish_penalty_to_room({.id = fmt::format("{}-{}", command, now_unix_ms(clock_)),
                                        .command = command,
                                        .label = "VSC",
                                        .label_long = text});
    if (!published) log_info("[VSC] Announcement publish failed ({}): {}", command, published.error().text);
}

// ---- the room ---------------------------------------------------------------------------------------------

RaceControlShareResponse RaceControl::publish_penalty(const PenaltyEvent& event) const {
    const RaceControlRoom shared = room();
    if (!shared.is_shared()) return {.reason = sharing_disabled};
    const Result<> published = shared.publish_penalty_to_room(event);
    // Comes after the room has accepted the event, so a failed publish is not passed to the
    // commentary from here.
    if (published) on_published(event);
    return outcome("Publish", published);
}

RaceControlShareResponse RaceControl::poll_penalties(const Query<PollRequest>& query) const {
    const RaceControlRoom shared = room();
    const bool asks = shared.is_shared();
    // A page goes on from what it knows, also when the program has started anew and knows nothing.
    const PollRequest asked = knows_evening_ ? query.asked : PollRequest();
    // With sharing off the room is not asked, and the answer is an empty success with a reason.
    // Until a poll has succeeded, since is 0 whatever the page sent: one that asks from 9000 may
    // get older penalties again, but on_polled hears them.
    const Result<PollResponse> polled = asks ? shared.poll(asked) : PollResponse{.ok = true};
    if (asks && polled) {
        knows_evening_ = true;
        on_polled(*polled);
    }
    PollResponse answer = polled ? *polled : PollResponse{.error = polled.error().text};
    if (service_.address_of("").empty())
        answer.error = "This build has no service, so it cannot share penalties.";
    // Penalties and server_ts_ms are filled on every path, after a failed poll too;
    // get_race_control_feed dereferences both without a check.
    return {.ok = answer.ok,
            .reason = asks ? std::nullopt : std::optional<std::string>(sharing_disabled),
            .error = std::move(answer.error),
            .server_ts_ms = answer.server_ts_ms,
            .penalties = std::move(answer.penalties)};
}

RaceControlShareResponse RaceControl::end_session() const {
    const RaceControlRoom joined = room();
    // Asks is_set, not is_shared: a room can be ended while sharing is off. Its token stays in the
    // settings here.
    if (!joined.is_set()) return {.ok = true, .reason = sharing_disabled};
    return outcome("End session", joined.end_room_session());
}

RaceControlFeed RaceControl::get_race_control_feed(const PollRequest& request) const {
    RaceControlShareResponse polled = poll_penalties({request});
    return {std::move(*polled.penalties), *polled.server_ts_ms, vsc_status().status};
}

// The game's chat could only be reached through a relay, which this program does not have.
Response RaceControl::chat(const ChatRequest&) const {
    return json_response(ApiResponse{.error = "Proxy feature not enabled"}, 400);
}

}
