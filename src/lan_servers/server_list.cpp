#include "lan_servers/server_list.h"

#include "account/linked_account.h"
#include "base/log.h"
#include "base/text.h"
#include "base/threads.h"
#include "lan_servers/custom_servers.h"
#include "settings/settings_store.h"

#include <algorithm>

namespace lan_servers {
namespace {

using namespace std::chrono_literals;
constexpr std::size_t most_servers = ServerBlock::most_servers;

std::vector<LanServerEntry> offered(std::vector<ApiServer> servers, bool hide_practice) {
    std::erase_if(servers, [&](const ApiServer& server) {
        return !server.is_live() || (hide_practice && server.type == ServerType::practice);
    });
    std::ranges::stable_sort(
        servers, {}, [](const ApiServer& server) { return std::pair(server.type, lower(server.name)); });
    std::vector<LanServerEntry> entries;
    for (const ApiServer& server : servers) entries.push_back({server.name, *server.ip, *server.port});
    return entries;
}

void append_custom(std::vector<LanServerEntry>& entries, const CustomServers& own) {
    for (const settings::CustomServer& server : own) {
        const auto is_same = [&](const auto& entry) {
            return entry.address == server.ip && entry.port == server.port;
        };
        if (server.enabled && entries.size() < most_servers && std::ranges::none_of(entries, is_same))
            entries.push_back({server.name, server.ip, server.port});
    }
}

// The last attempt as it must be remembered for the next to come in a minute.
std::uint64_t backdated(std::uint64_t now_ms, std::uint64_t interval_s) {
    constexpr std::uint64_t retry_s = 60;
    const std::uint64_t earlier_s = interval_s - std::min(interval_s, retry_s);
    return earlier_s > now_ms / 1000 ? 0 : now_ms - earlier_s * 1000;
}

}

ServerList::ServerList(settings::SettingsStore& settings, const account::Service& service,
                       const account::LinkedAccount& account, ServerBlock& block, const Clock& clock)
    : settings_(settings), service_(service), account_(account), block_(block), clock_(clock) {
    settings_watch_ = settings.subscribe([this](const settings::SettingsChange& change) {
        if (change.has("lan_servers")) publish_changes();
    });
}

std::uint64_t ServerList::now_ms() const {
    const auto since_1970 =
        std::chrono::floor<std::chrono::milliseconds>(clock_.wall_now().time_since_epoch());
    return static_cast<std::uint64_t>(std::max(since_1970, 0ms).count());
}

// ---- fetching ---------------------------------------------------------------------------------------------

Result<std::size_t> ServerList::fetch_lan_servers() {
    state_.lock()->last_attempt_time = now_ms();
    if (settings_.get()->lan_servers.enabled) {
        if (const auto linked = account_.current_account())
            note_fetch(fetch_service_servers(service_, linked->keys()));
        else
            log_info("[LAN_SERVERS] CXM account not linked, using custom servers only");
    }
    return inject_lan_servers();
}

void ServerList::note_fetch(Result<ServersResponse> answer) {
    const auto state = state_.lock();
    if (!answer) {
        log_info("[LAN_SERVERS] API fetch failed: {}", answer.error().text);
        state->last_error = answer.error().text;
        state->last_attempt_time = backdated(now_ms(), state->refresh_interval);
        return;
    }
    state->api_servers = std::move(answer->servers);
    state->last_fetch_time = now_ms();
    state->refresh_interval = answer->refresh_interval;
    state->last_error.reset();
}

void ServerList::lan_servers_refresh_task(const std::stop_token& stop) {
    if (sleep_unless_stopped(stop, 500ms)) fetch_at_start();
    while (sleep_unless_stopped(stop, 30s)) refresh_if_due();
}

void ServerList::fetch_at_start() {
    if (!account_.is_linked()) return log_info("[LAN_SERVERS] Account not linked - skipping auto-fetch");
    log_info("[LAN_SERVERS] Account linked - auto-fetching servers on startup");
    if (const auto published = fetch_lan_servers())
        log_info("[LAN_SERVERS] Auto-fetched {} servers on startup", *published);
    else
        log_info("[LAN_SERVERS] Auto-fetch failed: {}", published.error().text);
}

void ServerList::refresh_if_due() {
    if (!settings_.get()->lan_servers.enabled) return;
    const bool was_unlinked = !account_.is_linked() && !std::exchange(state_.lock()->api_servers, {}).empty();
    if (!was_unlinked && !is_due()) return;
    log_info("[LAN_SERVERS] Background refresh triggered (interval elapsed)");
    if (const auto published = fetch_lan_servers())
        log_info("[LAN_SERVERS] Background refresh complete: {} servers", *published);
    else
        log_info("[LAN_SERVERS] Background refresh failed: {}", published.error().text);
}

// An attempt in the future means that the clock was put back, perhaps by years.
bool ServerList::is_due() {
    const auto state = state_.lock();
    const std::uint64_t now = now_ms(), last = state->last_attempt_time;
    return last == 0 || last > now || (now - last) / 1000 >= state->refresh_interval;
}

void ServerList::reset_fetch_schedule() { state_.lock()->last_attempt_time = 0; }

// ---- publishing -------------------------------------------------------------------------------------------

Result<std::size_t> ServerList::inject_lan_servers() {
    const std::lock_guard one_at_a_time(publishing_);
    const settings::LanServersConfig config = settings_.get()->lan_servers;
    if (!config.enabled) {
        log_info("[LAN_SERVERS] Server injection disabled");
        TRY(block_.write({}));
        return 0;
    }
    const std::vector<ApiServer> cached = cached_api_servers();
    std::vector<LanServerEntry> entries = offered(cached, config.hide_practice_servers);
    const std::size_t kept = entries.size();
    append_custom(entries, config.custom_servers);
    if (entries.size() > most_servers) {
        log_info("[LAN_SERVERS] Too many servers ({}), truncating to {}", entries.size(), most_servers);
        entries.resize(most_servers);
    }
    TRY(write(entries));
    const std::size_t total = entries.size(), live = std::min(total, kept);
    log_info("[LAN_SERVERS] Updated shared memory: {} live API + {} custom = {} total ({} upcoming)", live,
             total - live, total, cached.size() - kept);
    return total;
}

void ServerList::publish_changes() {
    if (const auto published = inject_lan_servers(); !published)
        log_info("Failed to update shared memory: {}", published.error().text);
}

Result<> ServerList::update_lan_servers(std::vector<LanServerEntry> servers) {
    return write(filter_server_names(std::move(servers)));
}

Result<> ServerList::write(const std::vector<LanServerEntry>& servers) {
    if (!block_.is_open()) TRY(block_.open());
    return block_.write(servers);
}

// ---- for the pages ----------------------------------------------------------------------------------------

std::vector<ApiServer> ServerList::cached_api_servers() {
    return account_.is_linked() ? state_.lock()->api_servers : std::vector<ApiServer>();
}

LanServersStatus ServerList::status() {
    const settings::LanServersConfig config = settings_.get()->lan_servers;
    std::vector<ApiServer> cached = cached_api_servers();
    const std::size_t known = cached.size();
    const auto live = static_cast<std::size_t>(std::ranges::count_if(cached, &ApiServer::is_live));
    const auto own = static_cast<std::size_t>(
        std::ranges::count_if(config.custom_servers, &settings::CustomServer::enabled));
    const bool has_block = block_.is_open();
    const auto state = state_.lock();
    return {.enabled = config.enabled,
            .api_server_count = known,
            .live_api_server_count = live,
            .upcoming_server_count = known - live,
            .custom_server_count = own,
            .total_server_count = live + own,
            .last_fetch_time = state->last_fetch_time,
            .refresh_interval = state->refresh_interval,
            .last_error = state->last_error,
            .account_linked = account_.is_linked(),
            .ipc_initialized = has_block,
            .api_servers = std::move(cached)};
}

}
