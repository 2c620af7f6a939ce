#pragma once
#include "base/record/describe.h"
#include "base/result.h"

namespace account {
class Service;
}
namespace settings {
class SettingsStore;
}

// A room at the maker's service, in which several stations of race control share their decisions. Every call
// waits for the service, 5 s at most. No error text holds the token, so each may be logged and shown.
namespace broadcast {

struct PenaltyEvent {
    std::string id;
    std::int64_t ts_ms = 0;  // the service sets it
    std::string race_number, command, label, label_long, reason;
    std::optional<std::int32_t> lap;
    std::optional<std::string> sector;
    std::optional<std::int32_t> pp;  // penalty points
};
constexpr auto description(Of<PenaltyEvent>) {
    using R = PenaltyEvent;
    return record("PenaltyEvent", field<&R::id>(required), field<&R::ts_ms>(),
                  field<&R::race_number>(required), field<&R::command>(required), field<&R::label>(required),
                  field<&R::label_long>(required), field<&R::reason>(required), field<&R::lap>(),
                  field<&R::sector>(), field<&R::pp>());
}

struct PollRequest {
    std::int64_t since = 0;  // ms, by the service's clock
};
constexpr auto description(Of<PollRequest>) { return record("PollRequest", field<&PollRequest::since>()); }

struct PollResponse {
    bool ok = false;
    std::vector<PenaltyEvent> penalties;
    std::int64_t server_ts_ms = 0;
    std::optional<std::string> error;
};
constexpr auto description(Of<PollResponse>) {
    using R = PollResponse;
    return record("PollResponse", field<&R::ok>(required), field<&R::penalties>(), field<&R::server_ts_ms>(),
                  field<&R::error>());
}

enum class RoomStatus : std::uint8_t { missing, valid, expired, invalid_credentials, network_error };
constexpr auto description(Of<RoomStatus>) {
    return enumeration("RoomStatus", "missing", "valid", "expired", "invalid_credentials", "network_error");
}

struct VerifyRaceControlSessionResult {
    bool exists = false, valid = false;
    std::int64_t created_at_ms = 0, expires_at_ms = 0, server_ts_ms = 0;
    RoomStatus status = RoomStatus::missing;
    std::optional<std::string> error;
};
constexpr auto description(Of<VerifyRaceControlSessionResult>) {
    using R = VerifyRaceControlSessionResult;
    return record("VerifyRaceControlSessionResult", field<&R::exists>(), field<&R::valid>(),
                  field<&R::created_at_ms>(), field<&R::expires_at_ms>(), field<&R::server_ts_ms>(),
                  field<&R::status>(), field<&R::error>());
}

struct RaceControlRoom {
    const account::Service& service;
    std::string id, token;
    bool share_to_website = false;

    [[nodiscard]] bool is_set() const { return !id.empty() && !token.empty(); }
    [[nodiscard]] bool is_shared() const { return share_to_website && is_set(); }

    [[nodiscard]] Result<std::int64_t> claim() const;  // answers when the room was made
    [[nodiscard]] VerifyRaceControlSessionResult verify() const;
    [[nodiscard]] Result<> end_room_session() const;
    [[nodiscard]] Result<> publish_penalty_to_room(const PenaltyEvent& event) const;
    [[nodiscard]] Result<PollResponse> poll(const PollRequest& request) const;
};

// As the settings have it now.
[[nodiscard]] RaceControlRoom get_race_control_room(const account::Service& service,
                                                    const settings::SettingsStore& settings);

// Ends the room, and forgets its token even if the service cannot be reached.
void end_race_control_session(const account::Service& service, settings::SettingsStore& settings);

}
