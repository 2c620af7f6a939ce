#include "lan_servers/service_servers.h"

#include "account/service.h"
#include "base/log.h"
#include "base/record/json.h"
#include "base/text.h"
#include "telemetry/shared/log_text.h"

namespace lan_servers {
namespace {

using account::excerpt_for_log;

void log_servers(const ServersResponse& answer) {
    log_info("[LAN_SERVERS] Received {} servers from API (refresh: {}s)", answer.servers.size(),
             answer.refresh_interval);
    for (const ApiServer& server : answer.servers) {
        const auto ip = server.ip ? std::optional(json_quoted(excerpt_for_log(*server.ip))) : std::nullopt;
        log_info("[LAN_SERVERS] Raw API server: name={}, type={}, ip={}, port={}, is_live={}",
                 excerpt_for_log(server.name), capitalised(name_of(server.type)), telemetry::option_text(ip),
                 telemetry::option_text(server.port), server.is_live());
    }
}

}

Result<ServersResponse> fetch_service_servers(const account::Service& service,
                                              const account::AccountKeys& keys) {
    const auto excerpt = [&](std::string_view text) {
        return excerpt_for_log(text, {keys.key_1, keys.key_2});
    };
    log_info("[LAN_SERVERS] Fetching servers from API...");
    const auto reply =
        account::call_service(service, {.path = "/cxl/servers",
                                        .headers = {"X-CXL-Key: " + keys.key_1, "X-VAL-Key: " + keys.key_2},
                                        .time_limit = std::chrono::seconds(10),
                                        .largest_answer = 1 << 20});
    if (!reply) return fail("API request failed: {}", reply.error().text);
    if (!account::is_success(reply->status))
        return fail("API returned HTTP {}: {}", reply->status, excerpt(reply->body.value_or("")));
    Result<ServersResponse> answer = reply->body.and_then(from_json<ServersResponse>);
    if (!answer) return fail("Failed to parse API response: {}", excerpt(answer.error().text));
    if (answer->error) return fail("API error: {}", excerpt(*answer->error));
    log_servers(*answer);
    return answer;
}

}
