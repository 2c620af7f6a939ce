#pragma once
#include "telemetry/lmu/rest/rest_side.h"
#include "telemetry/lmu/scene.h"

#include <memory>

namespace telemetry::lmu {

// The reader's end of the line to the game's web interface: tells it who drives what, starts its tasks, and
// takes what they have found out. Never waits for them.
class RestCoupling {
public:
    // `rest` may be null: then the blocks are all there is.
    explicit RestCoupling(std::shared_ptr<RestSide> rest) : rest_(std::move(rest)) {}

    void follow(const Scene& scene, Instant now);  // every new frame
    [[nodiscard]] LiveValues values(Instant now);  // every read
    [[nodiscard]] std::shared_ptr<const GarageValues> garage_values(std::string_view car) const;
    void end_session();
    void disconnect();

private:
    void publish_heartbeat(const Scene& scene, Instant now);
    void start_when_settled(const std::string& car, const Scene& scene, Instant now);

    std::shared_ptr<RestSide> rest_;
    std::optional<Garage::Seat> seat_;
    LiveState live_;  // as of the last look

    struct Settling {
        std::string car;
        std::int32_t session = 0;
        std::optional<Instant> since, last_seen;
        bool has_started = false;
    };
    Settling settling_;
};

}
