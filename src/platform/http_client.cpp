#include "platform/http_client.h"

#include <curl/curl.h>

#include <memory>
#include <string_view>

namespace platform {
namespace {

using Headers = std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)>;

Headers list_of(const std::vector<std::string>& headers) {
    Headers list(nullptr, curl_slist_free_all);
    for (const std::string& header : headers) {
        curl_slist* longer = curl_slist_append(list.get(), header.c_str());
        if (!longer) break;
        (void)list.release();
        list.reset(longer);
    }
    return list;
}

struct Body {
    std::string text;
    std::size_t most;
};
std::size_t receive(const char* bytes, std::size_t size, std::size_t count, Body* body) {
    if (size * count > body->most - body->text.size()) return 0;  // ends the transfer
    body->text.append(bytes, size * count);
    return size * count;
}

bool is_on_this_machine(std::string_view address) {
    return address.starts_with("http://127.0.0.1:") || address.starts_with("http://localhost:");
}

HttpFailure kind_of(CURLcode failure) {
    switch (failure) {
        case CURLE_OPERATION_TIMEDOUT: return http_timed_out;
        case CURLE_COULDNT_CONNECT: return http_refused;
        default: return http_failed;
    }
}

}

Result<HttpAnswer> http_request(const HttpRequest& request) {
    const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> curl(curl_easy_init(), curl_easy_cleanup);
    const Headers headers = list_of(request.headers);
    Body body{{}, request.largest_answer};
    const auto set = [&](CURLoption option, auto value) { curl_easy_setopt(curl.get(), option, value); };
    set(CURLOPT_URL, request.address.c_str());
    set(CURLOPT_PROTOCOLS_STR, "http,https");
    set(CURLOPT_HTTPHEADER, headers.get());
    set(CURLOPT_TIMEOUT_MS, static_cast<long>(request.time_limit.count()));
    set(CURLOPT_NOSIGNAL, 1L);
    if (is_on_this_machine(request.address)) set(CURLOPT_NOPROXY, "*");
    set(CURLOPT_WRITEFUNCTION, receive);
    set(CURLOPT_WRITEDATA, &body);
    if (request.body) {
        set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request.body->size()));
        set(CURLOPT_POSTFIELDS, request.body->data());
    }
    if (const CURLcode failure = curl_easy_perform(curl.get()); failure != CURLE_OK)
        return fail_with(kind_of(failure), curl_easy_strerror(failure));
    HttpAnswer answer{.status = 0, .body = std::move(body.text)};
    curl_easy_getinfo(curl.get(), CURLINFO_RESPONSE_CODE, &answer.status);
    return answer;
}

}
