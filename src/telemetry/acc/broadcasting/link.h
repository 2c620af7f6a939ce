#pragma once
#include "telemetry/acc/broadcasting/client.h"
#include "telemetry/reader/reader_options.h"

namespace telemetry::acc::broadcasting {

// Keeps a client registered with a game that starts, restarts and forgets its clients.
class Link {
public:
    Link(const ReaderOptions& options, const Clock& clock)
        : port_(options.acc_broadcasting_port),
          password_(options.acc_broadcasting_password),
          clock_(&clock) {}

    Result<> open();  // a new client in the place of the old one
    void enrol();     // asks the game to register it
    void close();

    // Once a frame: takes in what has arrived and renews what the game has forgotten.
    Result<> update(std::string_view log_prefix);

    [[nodiscard]] Client* client() const { return client_.get(); }
    [[nodiscard]] bool is_up() const { return client_ && client_->is_registered(); }
    // How many attempts the connection took, told once when it is up again.
    [[nodiscard]] std::uint32_t take_attempts() { return is_up() ? std::exchange(attempts_, 0) : 0; }

private:
    void renew_entries(std::string_view log_prefix);
    void enrol_forgotten_client(std::string_view log_prefix, Seconds without_entries);
    void reconnect();
    void replace_socket();

    std::uint16_t port_;
    std::string password_;
    const Clock* clock_;
    std::unique_ptr<Client> client_;
    std::uint32_t attempts_ = 0;
    std::optional<Instant> last_attempt_, no_entries_since_, last_entry_request_, last_forgotten_;
};

}
