/*
 * Registers the commands of the overlay server and of the race control room. Each entry ties a
 * name to a body and to the In value it runs under; the body takes the request first, if there is
 * one, and then the parts it works on. The description functions give requests and answers their
 * record names and the outer names of their fields. Changing the server's settings and restarting
 * it are separate commands.
 */
#include "broadcast/race_control/endpoints.h"
#include "broadcast/server/stream_server.h"
#include "commands/all.h"
#include "platform/network_addresses.h"
#include "settings/settings_store.h"

namespace commands {
namespace {

using account::Service;
using broadcast::StreamServer;
using settings::OverlayServerConfig;
using settings::SettingsStore;

// Wider than the settings, so that a wrong rate gets its own refusal.
struct ServerUpdate {
    // An empty field means "leave as stored", so a caller sends only what changes. A given false
    // is not empty and does switch off.
    std::optional<bool> enabled;
    std::optional<std::uint16_t> port;
    // In 32 bits a rate of 286 arrives as 286 and is refused; cut to eight bits it would have
    // become 30 and passed.
    std::optional<std::uint32_t> update_rate_hz;
    std::optional<std::string> password;
    std::optional<bool> bind_lan;
};
constexpr auto description(Of<ServerUpdate>) {
    using R = ServerUpdate;
    return record("ServerUpdate", field<&R::enabled>(), field<&R::port>(),
                  field<&R::update_rate_hz>("updateRateHz"), field<&R::password>(secret),
                  field<&R::bind_lan>("bindLan"));
}

struct NetworkInfo {
    std::vector<std::string> ip_addresses;
};
constexpr auto description(Of<NetworkInfo>) {
    return record("NetworkInfo", field<&NetworkInfo::ip_addresses>("ipAddresses"));
}

struct RoomKeys {
    std::string room_id, token;
};
constexpr auto description(Of<RoomKeys>) {
    return record("RoomKeys", field<&RoomKeys::room_id>("roomId"), field<&RoomKeys::token>(secret));
}

// Checks the port and the rate before it writes, so a refused update leaves the settings
// untouched. The answer is the full stored configuration, including the fields that were not
// given.
Result<OverlayServerConfig> update_overlay_server_settings(const ServerUpdate& given, SettingsStore& store) {
    // Ports below 1024 are the system range: 1023 is refused, 1024 passes. The upper end needs no
    // check, since the type stops at 65535.
    constexpr std::uint16_t lowest_port = 1024;
    if (given.port && *given.port < lowest_port) return fail("proxy.port_min");
    // A missing rate passes; a given one must be exactly 30 or 60, so 0 is refused too. This is
    // also what lets the cast to eight bits below keep the value.
    if (given.update_rate_hz && given.update_rate_hz != 30U && given.update_rate_hz != 60U)
        return fail("proxy.rate_invalid");
    TRY(store.change([&](settings::Config& config) {
        OverlayServerConfig& server = config.ui.overlay_server;
        // Falls back to the value already in the configuration. With only a port of 9000 given,
        // the other four fields are written back as they were.
        server.enabled = given.enabled.value_or(server.enabled);
        server.port = given.port.value_or(server.port);
        server.update_rate_hz =
            static_cast<std::uint8_t>(given.update_rate_hz.value_or(server.update_rate_hz));
        server.password = given.password.value_or(server.password);
        server.bind_lan = given.bind_lan.value_or(server.bind_lan);
    }));
    return store.get()->ui.overlay_server;
}

void add_stream_server(Commands& commands) {
    // The answer carries the server's password, hence add_with_secret, as with the update below.
    commands.add_with_secret(In::order, "get_overlay_server_settings",
                             [](const SettingsStore& store) { return store.get()->ui.overlay_server; });
    commands.add_with_secret<ServerUpdate>(In::settings, "update_overlay_server_settings",
                                           update_overlay_server_settings);
    commands.add(In::pool, "restart_overlay_server",
                 [](StreamServer& server) { return server.restart_overlay_server(); });
    commands.add(In::order, "get_overlay_server_status",
                 [](const StreamServer& server) { return server.status(); });
    commands.add(In::pool, "get_network_info", [] { return NetworkInfo{platform::lan_ipv4_addresses()}; });
}

void add_race_control(Commands& commands) {
    commands.add<RoomKeys>(In::pool, "claim_race_control_session",
                           [](const RoomKeys& keys, const Service& service) {
                               // This room is built from the keys in the request, while verifying
                               // below takes its room from the service and the settings.
                               return broadcast::RaceControlRoom{service, keys.room_id, keys.token}.claim();
                           });
    commands.add(In::pool, "verify_race_control_session",
                 [](const Service& service, const SettingsStore& store) {
                     return broadcast::get_race_control_room(service, store).verify();
                 });
    commands.add(In::pool, "end_race_control_session", broadcast::end_race_control_session);
    commands.add<broadcast::PollRequest>(
        In::pool, "get_race_control_feed",
        [](const broadcast::PollRequest& asked, const broadcast::RaceControl& stewards) {
            return stewards.get_race_control_feed(asked);
        });
}

}

void add_broadcast(Commands& commands) {
    add_stream_server(commands);
    add_race_control(commands);
}

}
