#pragma once
#include "base/clock.h"
#include "broadcast/server/http.h"

#include <map>

namespace settings {
class SettingsStore;
}

// Who may ask what. Any page that is open in a browser can reach the server, and with `bind_lan` any machine.
namespace broadcast {

struct ApiResponse {
    std::optional<bool> ok = {};
    std::optional<std::string> error = {};
};
constexpr auto description(Of<ApiResponse>) {
    return record("ApiResponse", field<&ApiResponse::ok>(only_if_present),
                  field<&ApiResponse::error>(only_if_present));
}

struct VerifyPinRequest {
    std::string pin;
};
constexpr auto description(Of<VerifyPinRequest>) {
    return record("VerifyPinRequest", field<&VerifyPinRequest::pin>(required, secret));
}

// Our own pages, and clients that are no page. A host's name does not count: anybody can point one at us.
[[nodiscard]] bool is_ws_origin_allowed(const Request& request);
// None: it is a WebSocket upgrade, from an origin that may have one.
[[nodiscard]] std::optional<Response> refuse_upgrade(const Request& request);

// What every answer to this request carries, and all that a preflight gets.
[[nodiscard]] Headers cors_headers(const Request& request);

// Belongs to the server's thread.
class PinGuard {
public:
    PinGuard(const settings::SettingsStore& settings, const Clock& clock)
        : settings_(settings), clock_(clock) {}

    // None: the request's header holds the PIN.
    [[nodiscard]] std::optional<Response> check_race_control_pin(const Request& request);
    // For a page that wants to know before it acts. While no PIN is set, every one passes.
    [[nodiscard]] Response verify_pin(const Request& request, const VerifyPinRequest& typed);

private:
    struct Guesser {
        std::vector<Instant> wrong;  // within the last minute
        bool is_locked_out = false;
    };
    // None: it is the PIN.
    [[nodiscard]] std::optional<Response> refuse(const Peer& peer, std::string_view given,
                                                 std::string_view pin, const char* why);
    void forget_old_guesses(Instant now);

    const settings::SettingsStore& settings_;
    const Clock& clock_;
    std::map<std::string, Guesser> guessers_;  // by address
};

}
