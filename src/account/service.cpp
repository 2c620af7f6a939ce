#include "account/service.h"

#include "base/log.h"

#include <boost/beast/http/status.hpp>

namespace account {

Service::Service(std::string_view base_address) : base_(base_address) {
    while (base_.ends_with('/')) base_.pop_back();
    if (base_.empty() || platform::is_private_way(base_)) return;
    log_warning("The address of the service is neither https nor on this machine, so there is no service");
    base_.clear();
}

std::string Service::address_of(std::string_view path) const {
    return base_.empty() ? "" : base_ + std::string(path);
}

Result<platform::HttpReply> call_service(const Service& service, ServiceCall call) {
    std::string address = service.address_of(call.path);
    if (address.empty()) return fail_with(platform::http_failed, "no service configured");
    if (call.json) call.headers.emplace_back("Content-Type: application/json");
    return platform::http_exchange({.address = std::move(address),
                                    .headers = std::move(call.headers),
                                    .body = std::move(call.json),
                                    .form = std::move(call.form),
                                    .time_limit = call.time_limit,
                                    .connect_limit = call.connect_limit,
                                    .largest_answer = call.largest_answer});
}

std::string status_text(long status) {
    namespace http = boost::beast::http;
    const std::string_view phrase = http::obsolete_reason(http::int_to_status(static_cast<unsigned>(status)));
    return fmt::format("{} {}", status, phrase);
}

}
