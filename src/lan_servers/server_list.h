#pragma once
#include "base/clock.h"
#include "lan_servers/acc_hook/server_block.h"
#include "lan_servers/service_servers.h"

#include <stop_token>

namespace account {
class LinkedAccount;
}
namespace settings {
class SettingsStore;
}

namespace lan_servers {

struct LanServersStatus {
    bool enabled = false;
    std::size_t api_server_count = 0, live_api_server_count = 0, upcoming_server_count = 0;
    std::size_t custom_server_count = 0;  // that are switched on
    std::size_t total_server_count = 0;   // that are known: hidden ones and doubles count too
    std::uint64_t last_fetch_time = 0, refresh_interval = 0;
    std::optional<std::string> last_error;
    bool account_linked = false, ipc_initialized = false;
    std::vector<ApiServer> api_servers;
};
constexpr auto description(Of<LanServersStatus>) {
    using R = LanServersStatus;
    return record("LanServersStatus", field<&R::enabled>(), field<&R::api_server_count>(),
                  field<&R::live_api_server_count>(), field<&R::upcoming_server_count>(),
                  field<&R::custom_server_count>(), field<&R::total_server_count>(),
                  field<&R::last_fetch_time>(), field<&R::refresh_interval>(), field<&R::last_error>(),
                  field<&R::account_linked>(), field<&R::ipc_initialized>(), field<&R::api_servers>());
}

// Keeps the game's list of servers: those of the service, then the user's own. It follows the settings by
// itself, whoever changes them. From any thread.
class ServerList {
public:
    ServerList(settings::SettingsStore& settings, const account::Service& service,
               const account::LinkedAccount& account, ServerBlock& block, const Clock& clock);

    // Both answer how many were published. After a fetch that failed, that is the last good list: see the
    // status.
    Result<std::size_t> fetch_lan_servers();
    Result<std::size_t> inject_lan_servers();
    // These and no others, until the next publication.
    Result<> update_lan_servers(std::vector<LanServerEntry> servers);

    void lan_servers_refresh_task(const std::stop_token& stop);  // a thread's whole life
    void refresh_if_due();                                       // what that does every 30 s
    void reset_fetch_schedule();

    [[nodiscard]] std::vector<ApiServer> cached_api_servers();  // none while no account is linked
    [[nodiscard]] LanServersStatus status();

private:
    // Times are ms since 1970, and 0 for never.
    struct State {
        std::vector<ApiServer> api_servers;  // of the last fetch that succeeded
        std::optional<std::string> last_error;
        std::uint64_t last_fetch_time = 0, last_attempt_time = 0;
        std::uint64_t refresh_interval = 300;  // s
    };

    void fetch_at_start();
    void note_fetch(Result<ServersResponse> answer);
    [[nodiscard]] bool is_due();
    void publish_changes();
    Result<> write(const std::vector<LanServerEntry>& servers);
    [[nodiscard]] std::uint64_t now_ms() const;

    const settings::SettingsStore& settings_;
    const account::Service& service_;
    const account::LinkedAccount& account_;
    ServerBlock& block_;
    const Clock& clock_;
    Guarded<State> state_;
    std::mutex publishing_;  // or an older list might be written last
    std::shared_ptr<void> settings_watch_;
};

}
