#pragma once
#include "base/contain.h"
#include "base/guarded.h"
#include "overlays/catalogue.h"
#include "overlays/feed_table.h"
#include "overlays/virtual_safety_car.h"
#include "telemetry/race_clock.h"
#include "telemetry/step.h"

#include <atomic>
#include <functional>
#include <map>
#include <optional>
#include <set>

namespace driving {
struct CoachingState;
}

namespace overlays {

// Where other subsystems join in. Set before the loop starts; called on its thread, and may not wait.
struct BuilderHooks {
    std::function<bool()> stream_listens = [] { return false; };
    std::function<void(std::string json)> stream;  // all feeds, on every tick while somebody listens
    // Answers whom the stewards have disqualified; none: that is not known now.
    std::function<std::optional<std::set<std::int32_t>>(const Moment&, const Memory&)> commentary;
    std::function<void()> safety_car_stopped;  // by a change of session
};

struct BuilderParts {
    const Clock& clock;
    const Texts& texts;
    const driving::CoachingState& coaching_state;
    const Snapshot<std::optional<telemetry::SpectatorState>>& spectator;
    const Snapshot<std::optional<setups::Findings>>& setup_findings;
    TryOnly<VirtualSafetyCar> safety_car;
    const BuilderHooks& hooks;
    std::function<std::optional<coaching::CoachingMessage>()> current_line;

    Emit emit;
    std::function<std::shared_ptr<const std::vector<const Overlay*>>()> visible;
    std::function<void(const Overlay&, EventName, const std::string& json)> send;  // to its window alone
};

// The overlays' step of the loop: makes the feeds that somebody reads, each once, and sends them.
class Builder {
public:
    explicit Builder(BuilderParts parts) : parts_(std::move(parts)) {}

    [[nodiscard]] telemetry::Step step();
    void build_overlay_data(const telemetry::FrameTick& tick);

    // To the best lap, as the windows show it. From any thread.
    [[nodiscard]] std::optional<std::int32_t> delta_ms() const { return delta_ms_; }

private:
    class Feeds;
    void new_session();
    void follow_session(std::uint32_t session);
    void watch_safety_car(const Moment& now);
    [[nodiscard]] bool is_from_earlier_session(const VscStatus& safety_car, const Moment& now,
                                               std::int64_t now_ms);
    void remember(const Moment& now);
    void send_to(const Overlay& overlay, const telemetry::FrameTick& tick, Feeds& feeds);
    void send_news(const Overlay& overlay, std::string_view event, const std::string& json, Instant now);

    struct Sent {
        std::string json;
        Instant at;
    };

    BuilderParts parts_;
    Memory memory_;
    KnownFailures failures_;
    telemetry::RaceClock race_clock_;
    std::map<const Overlay*, Sent> sent_;   // each window has one event
    std::optional<std::uint32_t> session_;  // of telemetry::DriveEvents
    std::atomic<std::optional<std::int32_t>> delta_ms_;
    bool must_stop_safety_car_ = false, has_checked_safety_car_ = false;
};

}
