/*
 * Keeps one client registered with the game, however often the connection is lost. The per-frame
 * update drives it: the client takes in what has arrived, then a registered link renews its entry
 * list and an unregistered one tries to register again, at growing intervals. Time stamps and the
 * attempt count carry the state between frames, so that no step has to block or wait.
 */
#include "telemetry/acc/broadcasting/link.h"

#include "telemetry/acc/car_list.h"
#include "telemetry/acc/log_target.h"

#include <fmt/ranges.h>

#include <algorithm>

namespace telemetry::acc::broadcasting {
namespace {

using acc::target;
using std::chrono::seconds;

// A step that has never run is due at once.
bool is_due(const std::optional<Instant>& last, Instant now, seconds interval) {
    return !last || now - *last >= interval;
}

}

Result<> Link::open() {
    client_.reset();
    client_ = TRY(Client::open(port_, *clock_));
    return {};
}

// When the game does not hear it, it is asked again.
void Link::enrol() {
    last_attempt_ = clock_->now();
    (void)client_->enrol(password_);
}

void Link::close() {
    if (client_) client_->leave();
    client_.reset();
}

Result<> Link::update(std::string_view log_prefix) {
    // Held back until the end, so that a failed read does not keep the link from being renewed or
    // reconnected in the same frame.
    Result<> updated = client_ ? client_->update() : Result<>();
    if (is_up()) renew_entries(log_prefix);
    if (!is_up()) reconnect();
    return updated;
}

// A game that has restarted may go on sending cars without ever saying who they are.
void Link::renew_entries(std::string_view log_prefix) {
    const Instant now = clock_->now();
    const auto active = client_->active_cars();
    const auto& entries = client_->heard().entries;
    // Times one unbroken stretch of active cars without entries: a single entry, or no active car,
    // ends it.
    if (active.empty() || !entries.empty())
        no_entries_since_.reset();
    else if (!no_entries_since_)
        no_entries_since_ = now;
    if (active.empty()) return;
    if (no_entries_since_ && now - *no_entries_since_ >= seconds(30)
        && is_due(last_forgotten_, now, seconds(60)))
        return enrol_forgotten_client(log_prefix, now - *no_entries_since_);

    const auto unknown = unknown_car_indices(active, entries);
    // A failed request also waits out the interval, because the stamp is set before it is sent.
    if (unknown.empty() || !is_due(last_entry_request_, now, seconds(entries.empty() ? 3 : 10))) return;
    last_entry_request_ = now;
    if (auto requested = client_->request_entry_list(); !requested)
        target.info("{}Failed to request entry list refresh: {}", log_prefix, requested.error().text);
    else
        target.info("{}Requested entry list refresh due to unknown cars {} ({} entries)", log_prefix, unknown,
                    entries.size());
}

void Link::enrol_forgotten_client(std::string_view log_prefix, Seconds without_entries) {
    // Stamping last_attempt_ too keeps reconnect, which may run later in this same frame, from
    // enrolling a second time at once.
    last_forgotten_ = last_entry_request_ = last_attempt_ = clock_->now();
    target.info(
        "[BROADCAST_RECONNECT] {}CVX-5451 entry list empty for {:.0f}s while {} cars update, re-registering",
        log_prefix, without_entries.count(), client_->active_cars().size());
    if (auto enrolled = client_->enrol_again(password_); !enrolled)
        target.info("[BROADCAST_RECONNECT] {}Re-register failed: {}", log_prefix, enrolled.error().text);
}

void Link::reconnect() {
    constexpr std::uint32_t longest = 3, attempts_a_socket = 4;
    // Counts the attempts before this one: 0, 1 and 2 give 5, 10 and 20 s, and 3 or more give 40
    // s.
    const seconds pause{5 << std::min(attempts_, longest)};
    const Instant now = clock_->now();
    if (!is_due(last_attempt_, now, pause)) return;
    last_attempt_ = now;
    ++attempts_;
    if (client_) {
        target.info("[BROADCAST_RECONNECT] Re-registering on existing socket (attempt {}, backoff {}s)",
                    attempts_, pause.count());
        const Result<> enrolled = client_->enrol_again(password_);
        if (enrolled) return;
        target.info("[BROADCAST_RECONNECT] Re-registration failed: {}", enrolled.error().text);
        // With a client at hand, only a failed attempt whose number is a multiple of 4 goes on to
        // a new socket. Without one, each due attempt does.
        if (attempts_ % attempts_a_socket != 0) return;
    }
    replace_socket();
}

void Link::replace_socket() {
    target.info("[BROADCAST_RECONNECT] Creating new socket on port {} (attempt {})", port_, attempts_);
    auto client = Client::open(port_, *clock_);
    if (!client) {
        target.info("[BROADCAST_RECONNECT] Failed to create Broadcasting client: {}", client.error().text);
        return;
    }
    if (auto enrolled = (*client)->enrol(password_); !enrolled) {
        target.info("[BROADCAST_RECONNECT] Registration failed: {}", enrolled.error().text);
        return;
    }
    target.info("[BROADCAST_RECONNECT] Registration sent on new socket, waiting for ACC response...");
    // The old client stays until the new one is open and enrolled, so a failure above loses
    // nothing. The handover must come before the move, which destroys the old client.
    if (client_) (*client)->take_over_hud(*client_);
    client_ = std::move(*client);
}

}
