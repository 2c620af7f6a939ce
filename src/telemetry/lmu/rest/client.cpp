#include "telemetry/lmu/rest/client.h"

#include "base/text.h"
#include "platform/http_client.h"

namespace telemetry::lmu {
namespace {

bool says_unavailable(const Json& answer) {
    if (!answer.is_object()) return false;
    const auto status = answer.find("status");
    return status != answer.end() && status->is_string()
           && equal_ignoring_ascii_case(status->get_ref<const std::string&>(), "unavailable");
}

tl::unexpected<Error> without_answer(int why) {
    switch (why) {
        case platform::http_refused: return fail_with(rest_unavailable, "is not there");
        case platform::http_timed_out: return fail_with(rest_timed_out, "timed out");
        default: return fail_with(rest_failed, "failed before an answer");
    }
}

}

tl::unexpected<Error> RestClient::unreadable(const std::string& reason) {
    return fail_with(rest_failed, "body did not parse: " + reason);
}

Result<Json> RestClient::get(std::string_view path) const {
    constexpr long ok = 200, service_unavailable = 503;
    const auto answer =
        platform::http_request({.address = fmt::format("http://127.0.0.1:{}/rest/{}", port_, path),
                                .time_limit = std::chrono::milliseconds(1500)});
    if (!answer) return without_answer(answer.error().code);
    auto body = parse_json(answer->body);
    if (answer->status == service_unavailable || (body && says_unavailable(*body)))
        return fail_with(rest_unavailable, "is unavailable");
    if (answer->status != ok) return fail_with(rest_failed, fmt::format("answered HTTP {}", answer->status));
    if (!body) return unreadable(body.error().text);
    return body;
}

}
