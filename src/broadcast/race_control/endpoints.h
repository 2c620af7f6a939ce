#pragma once
#include "base/clock.h"
#include "base/guarded.h"
#include "broadcast/race_control/room.h"
#include "broadcast/server/handler.h"
#include "overlays/virtual_safety_car.h"

#include <atomic>
#include <filesystem>
#include <functional>

namespace broadcast {

struct VscStartRequest {
    std::uint16_t speed_limit_kmh = 0, speed_tolerance_kmh = 0;
    std::uint32_t time_tolerance_ms = 0;
};
constexpr auto description(Of<VscStartRequest>) {
    using R = VscStartRequest;
    return record("VscStartRequest", field<&R::speed_limit_kmh>(), field<&R::speed_tolerance_kmh>(),
                  field<&R::time_tolerance_ms>());
}

struct VscApiResponse {
    bool ok = true;
    overlays::VscStatus status;
};
constexpr auto description(Of<VscApiResponse>) {
    return record("VscApiResponse", field<&VscApiResponse::ok>(), field<&VscApiResponse::status>());
}

struct RaceControlShareResponse {
    bool ok = false;
    std::optional<std::string> reason, error;
    std::optional<std::int64_t> server_ts_ms;
    std::optional<std::vector<PenaltyEvent>> penalties;
};
constexpr auto description(Of<RaceControlShareResponse>) {
    using R = RaceControlShareResponse;
    return record("RaceControlShareResponse", field<&R::ok>(), field<&R::reason>(only_if_present),
                  field<&R::error>(only_if_present), field<&R::server_ts_ms>(only_if_present),
                  field<&R::penalties>(only_if_present));
}

struct ChatRequest {
    std::string message;
};
constexpr auto description(Of<ChatRequest>) {
    return record("ChatRequest", field<&ChatRequest::message>(required));
}

// For the overlay's window, which is no page of the server. After a failed poll its time is 0.
struct RaceControlFeed {
    std::vector<PenaltyEvent> penalties;
    std::int64_t server_ts_ms = 0;
    overlays::VscStatus vsc;
};
constexpr auto description(Of<RaceControlFeed>) {
    using R = RaceControlFeed;
    return record("RaceControlFeed", field<&R::penalties>(), field<&R::server_ts_ms>(), field<&R::vsc>());
}

// What the stewards do. From any thread; all but status, clear and chat may wait for the room.
class RaceControl {
public:
    // `kept`: a file that remembers the safety car while it is out. Who closes the program has not ended it.
    RaceControl(const account::Service& service, settings::SettingsStore& settings,
                Guarded<overlays::VirtualSafetyCar>& safety_car, const Clock& clock,
                std::filesystem::path kept);

    [[nodiscard]] VscApiResponse vsc_start(const VscStartRequest& request);
    [[nodiscard]] VscApiResponse vsc_stop();
    [[nodiscard]] VscApiResponse vsc_clear();
    [[nodiscard]] VscApiResponse vsc_status() const;
    void announce_vsc_end() const;   // whoever has ended it; the next run knows of none
    void apply_configured_limits();  // a safety car that is out keeps its own

    [[nodiscard]] RaceControlShareResponse publish_penalty(const PenaltyEvent& event) const;
    [[nodiscard]] RaceControlShareResponse poll_penalties(const Query<PollRequest>& query) const;
    [[nodiscard]] RaceControlShareResponse end_session() const;
    [[nodiscard]] RaceControlFeed get_race_control_feed(const PollRequest& request) const;
    [[nodiscard]] Response chat(const ChatRequest& request) const;

    // For the commentary, which calls the stewards' decisions. Set before the server starts; from its
    // threads.
    std::function<void(const PenaltyEvent&)> on_published = [](const PenaltyEvent&) {};
    std::function<void(const PollResponse&)> on_polled = [](const PollResponse&) {};

private:
    [[nodiscard]] RaceControlRoom room() const { return get_race_control_room(service_, settings_); }
    void publish_vsc_announcement(const std::string& text, const std::string& command) const;
    void resume_vsc();

    const account::Service& service_;
    const settings::SettingsStore& settings_;
    Guarded<overlays::VirtualSafetyCar>& safety_car_;
    const Clock& clock_;
    const std::filesystem::path kept_;
    std::shared_ptr<void> limits_watch_;
    mutable std::atomic<bool> knows_evening_ = false;  // on_polled has heard all that the room holds
};

}
