/*
 * Decides which requests may open a WebSocket, which pages may read answers from another origin,
 * and who knows the race control PIN. The first two look at the request alone. Both ways to give a
 * PIN, by header and typed, end in `PinGuard::refuse`, so they share one count of wrong guesses
 * for each address. The PIN is read from the settings at each check, so a new one counts at once.
 */
#include "broadcast/server/request_guards.h"

#include "base/log.h"
#include "base/text.h"
#include "broadcast/server/http_server.h"
#include "settings/settings_store.h"

#include <algorithm>

namespace broadcast {
namespace {

// The program's own windows, and the pages' development server
constexpr std::array<std::string_view, 7> own_origins{
    "app://localhost",       "http://app.localhost",  "https://app.localhost", "http://localhost:1420",
    "http://localhost:1421", "http://localhost:1422", "http://localhost:1423"};

constexpr std::size_t most_wrong_pins = 10;
constexpr std::chrono::minutes guessing_time(1);

bool is_visible_ascii(std::string_view text) {
    // Bytes above '~' fail whether `char` is signed or not.
    return std::ranges::all_of(text, [](char c) { return (c >= ' ' && c <= '~') || c == '\t'; });
}

// "localhost:1420" gives "localhost" and "[::1]:8080" gives "::1". A bracket that is never closed
// gives an empty host, which is neither localhost nor an address.
std::string_view host_of(std::string_view authority) {
    if (!authority.starts_with('[')) return authority.substr(0, authority.find(':'));
    const std::size_t end = authority.find(']');
    return end == authority.npos ? "" : authority.substr(1, end - 1);
}

// Takes as long wherever the two differ.
bool is_same_secret(std::string_view given, std::string_view secret) {
    const auto byte = [](std::string_view text, std::size_t i) { return i < text.size() ? text[i] : '\0'; };
    // Starts at 1 when the lengths differ, as the shorter text is filled up with zeros and a real
    // zero byte would look the same. Bits are only added, so a difference stays. `volatile` keeps
    // the compiler from leaving the loop early.
    volatile int difference = given.size() != secret.size();
    for (std::size_t i = 0; i < std::max(given.size(), secret.size()); ++i)
        difference = difference | (byte(given, i) ^ byte(secret, i));
    return difference == 0;
}

Response forbidden(const char* why) { return json_response(ApiResponse{.error = why}, 403); }

}

bool is_ws_origin_allowed(const Request& request) {
    const auto origin = request.header("Origin");
    // Browsers send an Origin with each WebSocket request, so one without it comes from another
    // kind of program.
    if (!origin) return true;
    if (!is_visible_ascii(*origin)) return false;
    if (std::ranges::count(own_origins, lower_ascii(*origin)) > 0) return true;
    const std::size_t scheme_end = origin->find("://");
    // An Origin of "null" ends here.
    if (scheme_end == origin->npos) return false;
    const std::string_view authority = origin->substr(scheme_end + 3), host = host_of(authority);
    return equal_ignoring_ascii_case(authority, request.header("Host").value_or(""))
           && (equal_ignoring_ascii_case(host, "localhost") || is_ip_address(host));
}

std::optional<Response> refuse_upgrade(const Request& request) {
    const auto value = [&](std::string_view name) { return lower_ascii(request.header(name).value_or("")); };
    if (request.method != "GET") return text_response(405, "Request method must be `GET`");
    // Searched and not compared, as the header may be a list such as "keep-alive, Upgrade".
    if (value("Connection").find("upgrade") == std::string::npos)
        return text_response(400, "Connection header did not include 'upgrade'");
    if (value("Upgrade") != "websocket")
        return text_response(400, "`Upgrade` header did not include 'websocket'");
    if (value("Sec-WebSocket-Version") != "13")
        return text_response(400, "`Sec-WebSocket-Version` header did not include '13'");
    if (!request.header("Sec-WebSocket-Key")) return text_response(400, "`Sec-WebSocket-Key` header missing");
    if (is_ws_origin_allowed(request)) return std::nullopt;
    return Response{.status = 403};
}

Headers cors_headers(const Request& request) {
    Headers headers{{"Vary", "origin, access-control-request-method, access-control-request-headers"}};
    const auto origin = request.header("Origin");
    for (const char* host : {"localhost", "127.0.0.1"})
        if (origin == fmt::format("http://{}:{}", host, request.port))
            headers.emplace_back("Access-Control-Allow-Origin", *origin);
    if (request.method == "OPTIONS") {
        headers.emplace_back("Access-Control-Allow-Methods", "GET,POST,HEAD,OPTIONS");
        headers.emplace_back("Access-Control-Allow-Headers", "content-type,x-race-control-pin");
    }
    return headers;
}

// Without a PIN in the settings this refuses everybody, while `verify_pin` then accepts what was
// typed.
std::optional<Response> PinGuard::check_race_control_pin(const Request& request) {
    const std::string pin = settings_.get()->ui.overlay_server.race_control_pin;
    if (pin.empty())
        return forbidden("Race control PIN not configured. Set one in Settings to enable chat/camera");
    // A header with other characters is treated as missing: refused, but not counted as a guess.
    const std::string_view given = request.header("X-Race-Control-Pin").value_or("");
    return refuse(request.peer, is_visible_ascii(given) ? given : "", pin,
                  "Invalid or missing X-Race-Control-Pin header");
}

Response PinGuard::verify_pin(const Request& request, const VerifyPinRequest& typed) {
    const std::string pin = settings_.get()->ui.overlay_server.race_control_pin;
    const auto refusal = pin.empty() ? std::nullopt : refuse(request.peer, typed.pin, pin, "Invalid PIN");
    return refusal.value_or(json_response(ApiResponse{.ok = true}));
}

// None means that the PIN is right. `pin` must not be empty, or a missing one would match it; both
// callers see to that first.
std::optional<Response> PinGuard::refuse(const Peer& peer, std::string_view given, std::string_view pin,
                                         const char* why) {
    const bool is_right = is_same_secret(given, pin);
    const auto refusal = is_right ? std::nullopt : std::optional(forbidden(why));
    if (peer.is_this_machine || given.empty()) return refusal;  // who names no PIN does not guess
    const Instant now = clock_.now();
    // Before the lookup, so that an expired lock is gone, and because it may erase the very entry
    // that `guesser` refers to.
    forget_old_guesses(now);
    Guesser& guesser = guessers_[peer.address];
    // A right PIN is refused as well during the lock, so the guesser cannot tell that it was
    // right. These attempts are not recorded and do not prolong the lock.
    if (guesser.is_locked_out)
        return json_response(ApiResponse{.error = "Too many wrong PINs: wait a minute."}, 429);
    if (is_right) return std::nullopt;
    guesser.wrong.push_back(now);
    // The tenth wrong PIN still gets the 403, and what follows gets 429. A right one in between
    // does not clear the earlier wrong ones.
    if (guesser.wrong.size() == most_wrong_pins) {
        guesser.is_locked_out = true;
        log_info("[OVERLAY SERVER] {} wrong PINs from {}: refused for a minute", most_wrong_pins,
                 peer.address);
    }
    return refusal;
}

// With wrong PINs at seconds 0 to 9, the first is forgotten at 60 but the lock stays. At 69 the
// last one goes, and the entry goes with its lock.
void PinGuard::forget_old_guesses(Instant now) {
    // The guess that locks an address out is its last one, so the lock ends when that is forgotten.
    for (auto& [address, guesser] : guessers_)
        std::erase_if(guesser.wrong, [&](Instant at) { return now - at >= guessing_time; });
    // Also removes the empty entries that a right PIN leaves behind.
    std::erase_if(guessers_, [](const auto& entry) { return entry.second.wrong.empty(); });
}

}
