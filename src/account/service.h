#pragma once
#include "platform/http_client.h"

namespace account {

// The maker's service: accounts, support, liveries, the server list and the rooms of race control.
class Service {
public:
    // An https address, or an http address of this machine. Anything else is logged and counts as none.
    explicit Service(std::string_view base_address);

    // Empty in a build without a service.
    [[nodiscard]] std::string address_of(std::string_view path) const;

private:
    std::string base_;
};

struct ServiceCall {
    std::string path;                      // "/cxl/verify"
    std::optional<std::string> json = {};  // one of these two makes it a POST
    std::vector<platform::FormPart> form = {};
    std::vector<std::string> headers = {};
    std::chrono::milliseconds time_limit = std::chrono::seconds(15);  // for all of it
    std::chrono::milliseconds connect_limit = {};                     // 0: none of its own
    std::size_t largest_answer = 16 << 20;
};

// Waits for the status and the body; an error: no status came. Follows no redirect, which would
// hand the keys to the next host.
[[nodiscard]] Result<platform::HttpReply> call_service(const Service& service, ServiceCall call);

[[nodiscard]] constexpr bool is_success(long status) { return status / 100 == 2; }
[[nodiscard]] std::string status_text(long status);  // "404 Not Found"

}
