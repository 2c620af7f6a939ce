#pragma once
#include "telemetry/acc/broadcasting/client.h"
#include "telemetry/shared/passes.h"
#include "telemetry/shared/recent_events.h"

#include <map>
#include <set>
#include <vector>

namespace telemetry::acc {

// What the game itself has announced in the last minutes, newest first.
[[nodiscard]] std::vector<BroadcastEvent> game_events(const broadcasting::Client& client, Instant now);

// Overtakes, pit visits and battles, found out from the cars' records. A change counts once it has lasted for
// some frames.
class SpectatorEvents {
public:
    explicit SpectatorEvents(float frames_per_second);

    void update(const broadcasting::Client& client, std::int32_t session_time);  // ms
    [[nodiscard]] const RecentEvents& recent() const { return recent_; }

private:
    using Car = broadcasting::Car;
    using Cars = std::vector<const Car*>;
    using Pair = std::pair<std::uint16_t, std::uint16_t>;
    struct Place {
        std::uint16_t position, candidate;
        int frames = 0;  // that the candidate has been there
        std::uint16_t before = 0;
        std::optional<std::int32_t> changed_at = {};
    };
    struct PitState {
        float x, y;
        broadcasting::Location location;
    };
    struct Battle {
        int frames = 0;
        std::optional<std::int32_t> announced_at;
        bool is_close = false;
    };

    void follow_finish(const Cars& cars, bool time_is_up);
    std::vector<BroadcastEvent> overtakes(const Cars& cars);
    std::optional<BroadcastEvent> overtake(const Car& car, std::uint16_t from, const Cars& cars);
    [[nodiscard]] bool has_changed_sides(const Car& other, const Car& car, std::uint16_t from) const;
    std::vector<BroadcastEvent> pit_visits(const Cars& cars);
    std::vector<BroadcastEvent> battles(Cars cars);
    [[nodiscard]] BroadcastEvent event(BroadcastEventType type, const Car& car, std::string detail) const;

    int overtake_frames_, battle_frames_;
    const broadcasting::Client* client_ = nullptr;  // of this update
    std::int32_t now_ = 0;
    std::map<std::uint16_t, std::uint16_t> laps_;
    std::set<std::uint16_t> home_;
    std::map<std::uint16_t, Place> places_;
    ToldPasses passes_;
    std::map<std::uint16_t, PitState> pit_states_;
    std::map<Pair, Battle> battles_;
    RecentEvents recent_;
};

}
