/*
 * Carries out the calls of one race control room at the service. Each method picks a RoomCall;
 * send adds the room's id and token as headers and turns a refusal into an error, and ask also
 * reads the JSON answer. Text of an answer passes through excerpt before it gets into an error or
 * the log. A room is a copy of the settings at one moment and keeps no state between calls.
 */
#include "broadcast/race_control/room.h"

#include "account/keys.h"
#include "account/service.h"
#include "base/log.h"
#include "base/record/json.h"
#include "broadcast/log_text.h"
#include "settings/settings_store.h"

#include <algorithm>

namespace broadcast {
namespace {

using namespace std::chrono_literals;

struct ClaimResponse {
    bool ok = false;
    std::int64_t created_at_ms = 0, expires_at_ms = 0;
    std::optional<std::string> error;
};
constexpr auto description(Of<ClaimResponse>) {
    using R = ClaimResponse;
    return record("ClaimResponse", field<&R::ok>(required), field<&R::created_at_ms>(),
                  field<&R::expires_at_ms>(), field<&R::error>());
}

struct VerifyResponse {
    bool ok = false, exists = false;
    std::int64_t created_at_ms = 0, expires_at_ms = 0, server_ts_ms = 0;
    std::optional<std::string> error;
};
constexpr auto description(Of<VerifyResponse>) {
    using R = VerifyResponse;
    return record("VerifyResponse", field<&R::ok>(required), field<&R::exists>(), field<&R::created_at_ms>(),
                  field<&R::expires_at_ms>(), field<&R::server_ts_ms>(), field<&R::error>());
}

struct RoomCall {
    std::string_view name;
    std::chrono::seconds time_limit;
    std::string_view logged_as = {};  // when the service refuses it
};
// End and poll have no log name, so send returns their refusal without logging it and leaves that
// to the callers.
constexpr RoomCall claim_call{"claim", 5s, "Claim"}, verify_call{"verify", 3s, "Verify"}, end_call{"end", 5s},
    publish_call{"publish", 5s, "Publish"}, poll_call{"poll", 3s};

bool fits_a_header(std::string_view value) {
    // A line break would end the header and begin another. The char must be unsigned: byte 0xC3 of
    // a UTF-8 letter is 195 and passes, while as a signed char it would be -61, below the space,
    // and be refused.
    return std::ranges::none_of(value, [](unsigned char c) { return (c < ' ' && c != '\t') || c == 0x7F; });
}

// An error page may repeat what we sent.
std::string excerpt(const RaceControlRoom& room, std::string_view answer) {
    return account::excerpt_for_log(answer, {room.token});
}

// A success of the service; the code of a refusal is its status.
Result<platform::HttpReply> send(const RaceControlRoom& room, const RoomCall& call, std::string json = "{}") {
    if (room.id.empty()) return fail("Empty room id");
    if (room.token.empty()) return fail("Empty room token");
    if (!fits_a_header(room.id) || !fits_a_header(room.token))
        return fail("Network error: invalid header value");
    auto reply = account::call_service(room.service,
                                       {.path = fmt::format("/race-control/{}", call.name),
                                        .json = std::move(json),
                                        .headers = {"X-Room-Id: " + room.id, "X-Room-Token: " + room.token},
                                        .time_limit = call.time_limit,
                                        .largest_answer = 1 << 20});
    if (!reply) return fail("Network error: {}", reply.error().text);
    if (account::is_success(reply->status)) return reply;
    const std::string body = excerpt(room, reply->body.value_or(""));
    if (!call.logged_as.empty())
        log_info("[RC-SHARE] {} failed: HTTP {} body={}", call.logged_as, reply->status, body);
    // The error carries the HTTP status as its code, which lets verify tell a 403 from other
    // failures; a 500 ends there as network_error.
    return fail_with(static_cast<int>(reply->status), fmt::format("HTTP {}: {}", reply->status, body));
}

template <class Answer>
Result<Answer> ask(const RaceControlRoom& room, const RoomCall& call, std::string json = "{}") {
    const platform::HttpReply reply = TRY(send(room, call, std::move(json)));
    // A reply without a usable body and one with the wrong JSON end in the same error. An answer
    // whose ok is false still counts as a result here: claim checks it, poll hands it on.
    Result<Answer> answer = reply.body.and_then(from_json<Answer>);
    if (!answer) return fail("Invalid response from server: {}", excerpt(room, answer.error().text));
    if (answer->error) answer->error = excerpt(room, *answer->error);
    return answer;
}

}

Result<std::int64_t> RaceControlRoom::claim() const {
    const ClaimResponse answer = TRY(ask<ClaimResponse>(*this, claim_call));
    // The service's text is an argument, not the format, so braces in it stay plain text.
    if (!answer.ok) return fail("{}", answer.error.value_or("Server rejected claim"));
    return answer.created_at_ms;
}

VerifyRaceControlSessionResult RaceControlRoom::verify() const {
    if (!is_set()) return {};
    const auto room = ask<VerifyResponse>(*this, verify_call);
    if (!room) {
        log_info("[RC-SHARE] Verify session failed: {}", room.error().text);
        return {
            .status = room.error().code == 403 ? RoomStatus::invalid_credentials : RoomStatus::network_error,
            .error = room.error().text};
    }
    if (!room->exists) return {.server_ts_ms = room->server_ts_ms};
    // A time of 0 or less does not expire the room. With the service's time at 5000, an expiry of
    // 5001 is valid, 5000 is expired and 0 is valid. Both times come from the answer, so this
    // machine's clock plays no part.
    const bool valid =
        room->expires_at_ms > room->server_ts_ms || room->expires_at_ms <= 0 || room->server_ts_ms <= 0;
    return {.exists = true,
            .valid = valid,
            .created_at_ms = room->created_at_ms,
            .expires_at_ms = room->expires_at_ms,
            .server_ts_ms = room->server_ts_ms,
            .status = valid ? RoomStatus::valid : RoomStatus::expired};
}

Result<> RaceControlRoom::end_room_session() const {
    // The HTTP status alone decides; the body is not read, and the same holds for publishing.
    TRY(send(*this, end_call));
    log_info("[RC-SHARE] Ended session");
    return {};
}

Result<> RaceControlRoom::publish_penalty_to_room(const PenaltyEvent& event) const {
    TRY(send(*this, publish_call, to_json(event)));
    log_info("[RC-SHARE] Published penalty {} ({} on #{})", for_log(event.id), for_log(event.label),
             for_log(event.race_number));
    return {};
}

Result<PollResponse> RaceControlRoom::poll(const PollRequest& request) const {
    return ask<PollResponse>(*this, poll_call, to_json(request));
}

RaceControlRoom get_race_control_room(const account::Service& service,
                                      const settings::SettingsStore& settings) {
    const auto all = settings.get();
    // Refers into what all holds, so all has to live until the id and token are copied into the
    // room.
    const settings::OverlayServerConfig& config = all->ui.overlay_server;
    return {service, config.race_control_room_id, config.race_control_room_token,
            config.race_control_share_to_website};
}

void end_race_control_session(const account::Service& service, settings::SettingsStore& settings) {
    const RaceControlRoom room = get_race_control_room(service, settings);
    if (!room.is_set()) return;
    if (const Result<> ended = room.end_room_session(); !ended)
        log_info("[RC-SHARE] End session failed (server cleanup at 48h): {}", ended.error().text);
    const Result<> forgotten = settings.change([&](settings::Config& config) {
        // Compared inside the change, because ending the room may have taken seconds: if token A
        // was ended and B was stored meanwhile, they differ and B stays. The id is kept, yet
        // without a token is_set is false.
        std::string& token = config.ui.overlay_server.race_control_room_token;
        if (token == room.token) token.clear();  // unless another room was joined meanwhile
    });
    if (!forgotten) log_info("[RC-SHARE] Failed to remove the room token: {}", forgotten.error().text);
}

}
