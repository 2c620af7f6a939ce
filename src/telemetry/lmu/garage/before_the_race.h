#pragma once
#include "telemetry/lmu/garage/garage.h"
#include "telemetry/lmu/garage/race_garage.h"
#include "telemetry/lmu/rest/answers.h"
#include "telemetry/lmu/rest/client.h"

#include <stop_token>

// Between qualifying and the race the game stands in its garage and writes nothing into its blocks. That is
// the moment to write a setup for the race, so its web interface is asked which race has been loaded.
namespace telemetry::lmu {

class RaceGaragePoller {
public:
    static constexpr std::chrono::seconds interval{10};

    RaceGaragePoller(const RestClient& client, Garage& garage, RaceGarageDesk& desk, const Clock& clock)
        : client_(client), garage_(garage), desk_(desk), clock_(clock), generation_(desk.generation()) {}

    void run(const std::stop_token& stop);
    // False: the poll is over.
    bool cycle();

private:
    Result<> look();
    [[nodiscard]] bool settle(bool is_loaded, bool in_monitor);
    Result<> hand_over(RaceGarage race, const GarageSummary& summary);
    Result<> stand_down(const std::string& reason);

    RestClient client_;
    Garage& garage_;
    RaceGarageDesk& desk_;
    const Clock& clock_;
    std::uint64_t generation_;
    std::optional<Instant> ready_since_;
    bool stands_down_ = false;  // until the game loads another session
};

}
