#pragma once
#include "telemetry/lmu/garage/garage.h"
#include "telemetry/lmu/rest/client.h"
#include "telemetry/lmu/rest/live_values.h"
#include "telemetry/shared/now_and_then.h"

#include <array>
#include <stop_token>

namespace telemetry::lmu {

// Asks the game for what its blocks do not tell, one page after the other, as long as somebody drives.
class LivePoller {
public:
    LivePoller(const RestClient& client, Garage& garage, LiveExchange& exchange, const Clock& clock,
               GarageVisit visit, bool is_spectator)
        : client_(client),
          garage_(garage),
          exchange_(exchange),
          clock_(clock),
          visit_(std::move(visit)),
          is_spectator_(is_spectator) {}

    void run(const std::stop_token& stop);
    // At most one question. False: the session is over, or the game has stopped answering.
    bool cycle();

private:
    struct Page {
        std::string_view path;
        enum class When : std::uint8_t { again, each_lap, once } when;
        std::chrono::seconds interval;
        void (LivePoller::*take)(const Json& answer);
    };
    static const std::array<Page, 7> pages;

    [[nodiscard]] std::string why_closed(const std::optional<Heartbeat>& heartbeat, Instant now) const;
    [[nodiscard]] bool is_due(std::size_t page, Instant now) const;
    [[nodiscard]] bool failed(std::string_view path, const Error& error);

    void take_standings(const Json& answer);
    void take_condition(const Json& answer);
    void take_discs(const Json& answer);
    void take_pit_menu(const Json& answer);
    void take_usage(const Json& answer);
    void take_weather(const Json& answer);
    void take_garage(const Json& answer);
    void publish_energy_per_lap();
    template <class Change>
    void publish(Change change);

    RestClient client_;
    Garage& garage_;
    LiveExchange& exchange_;
    const Clock& clock_;
    GarageVisit visit_;
    bool is_spectator_;

    std::string gate_;     // why nothing is asked; empty while it is open
    Heartbeat heartbeat_;  // the last with an open gate
    std::array<std::optional<Instant>, 7> asked_{};
    std::int32_t asked_in_lap_ = 0;
    std::chrono::seconds back_off_{0};
    std::optional<Instant> silent_until_;
    int time_outs_ = 0;  // in a row

    std::optional<std::string> driver_;                  // as the standings have it
    std::optional<float> energy_in_menu_, energy_used_;  // per lap
    std::optional<Wheels> first_discs_;
    std::string logged_condition_, logged_discs_;
    NowAndThen misses_player_{std::chrono::seconds(30)}, misses_discs_{std::chrono::seconds(60)},
        misses_balance_{std::chrono::seconds(60)};
};

}
