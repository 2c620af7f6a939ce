#pragma once
#include "account/keys.h"
#include "base/result.h"

namespace account {
class Service;
}

// The servers that the maker's service offers to a linked account.
namespace lan_servers {

enum class ServerType : std::uint8_t { competition, hotlap, practice };  // in the order of the game's list
constexpr auto description(Of<ServerType>) {
    return enumeration("ServerType", "competition", "hotlap", "practice");
}

struct ApiServer {
    ServerType type = ServerType::practice;
    std::string name;
    std::optional<std::string> ip;
    std::optional<std::uint16_t> port;
    std::optional<std::string> password;
    std::optional<std::int32_t> sa;  // the safety rating that it asks for
    std::optional<std::int32_t> starts_in_minutes;

    [[nodiscard]] bool is_live() const { return ip && port; }  // otherwise it is upcoming
};
constexpr auto description(Of<ApiServer>) {
    using R = ApiServer;
    return record("ApiServer", field<&R::type>(required), field<&R::name>(required), field<&R::ip>(),
                  field<&R::port>(), field<&R::password>(secret), field<&R::sa>(),
                  field<&R::starts_in_minutes>());
}

struct ServersResponse {
    std::vector<ApiServer> servers;
    std::uint64_t refresh_interval = 300;  // s
    std::optional<std::string> error;
};
constexpr auto description(Of<ServersResponse>) {
    using R = ServersResponse;
    return record("ServersResponse", field<&R::servers>(required), field<&R::refresh_interval>(),
                  field<&R::error>());
}

// Waits for the service, 10 s at most. No error text holds a key.
[[nodiscard]] Result<ServersResponse> fetch_service_servers(const account::Service& service,
                                                            const account::AccountKeys& keys);

}
