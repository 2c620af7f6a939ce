#pragma once
#include "base/result.h"

#include <chrono>
#include <cstddef>
#include <optional>
#include <string>
#include <vector>

namespace platform {

struct HttpRequest {
    std::string address;
    std::vector<std::string> headers = {};  // "Content-Type: text/plain"
    std::optional<std::string> body = {};   // sent as POST; a request without one is a GET
    std::chrono::milliseconds time_limit = std::chrono::seconds(10);  // for all of it
    std::size_t largest_answer = 8 << 20;
};
struct HttpAnswer {
    long status;
    std::string body;
};

// Why there is no answer, as the code of the error.
enum HttpFailure : std::uint8_t { http_timed_out = 1, http_refused, http_failed };

// Waits for the answer. Redirects are answers like any other. This machine's own addresses are asked without
// a proxy, whatever the environment says.
[[nodiscard]] Result<HttpAnswer> http_request(const HttpRequest& request);

}
