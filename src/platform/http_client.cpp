#include "platform/http_client.h"

#include <curl/curl.h>

#include <algorithm>
#include <memory>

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

using Address = std::unique_ptr<CURLU, decltype(&curl_url_cleanup)>;

Address parsed(const std::string& text) {
    Address address(curl_url(), curl_url_cleanup);
    curl_url_set(address.get(), CURLUPART_URL, text.c_str(), 0);
    return address;
}

// Empty when there is none.
std::string part_of(const Address& address, CURLUPart part) {
    char* found = nullptr;
    if (curl_url_get(address.get(), part, &found, 0) != CURLUE_OK) return {};
    std::string text = found;
    curl_free(found);
    return text;
}

// By the parser that will connect: "http://localhost:80@elsewhere" is not this machine.
bool is_on_this_machine(const std::string& address) {
    const std::string host = part_of(parsed(address), CURLUPART_HOST);
    return address.starts_with("http://") && (host == "127.0.0.1" || host == "localhost");
}

HttpFailure kind_of(CURLcode failure) {
    switch (failure) {
        case CURLE_OPERATION_TIMEDOUT: return http_timed_out;
        case CURLE_COULDNT_RESOLVE_HOST:
        case CURLE_COULDNT_RESOLVE_PROXY:
        case CURLE_COULDNT_CONNECT:
        case CURLE_SSL_CONNECT_ERROR: return http_refused;
        default: return http_failed;
    }
}

// One question to one address.
class Transfer {
public:
    Transfer(const std::string& address, std::chrono::milliseconds time_limit) {
        set(CURLOPT_URL, address.c_str());
        set(CURLOPT_PROTOCOLS_STR, "http,https");
        set(CURLOPT_TIMEOUT_MS, static_cast<long>(time_limit.count()));
        set(CURLOPT_NOSIGNAL, 1L);
        if (is_on_this_machine(address)) set(CURLOPT_NOPROXY, "*");
    }

    template <class Value>
    void set(CURLoption option, Value value) {
        curl_easy_setopt(curl_.get(), option, value);
    }
    template <class Value>
    [[nodiscard]] Value get(CURLINFO what) const {
        Value value{};
        curl_easy_getinfo(curl_.get(), what, &value);
        return value;
    }
    [[nodiscard]] long status() const { return get<long>(CURLINFO_RESPONSE_CODE); }
    [[nodiscard]] std::optional<std::string> header(const char* name) const {
        curl_header* found = nullptr;
        if (curl_easy_header(curl_.get(), name, 0, CURLH_HEADER, -1, &found) != CURLHE_OK)
            return std::nullopt;
        return found->value;
    }

    Result<> perform() {
        const CURLcode failure = curl_easy_perform(curl_.get());
        if (failure != CURLE_OK) return fail_with(kind_of(failure), curl_easy_strerror(failure));
        return {};
    }

private:
    std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> curl_{curl_easy_init(), curl_easy_cleanup};
};

struct Stream {
    const Transfer& transfer;
    const HttpDownload& download;
};
std::size_t hand_on(const char* bytes, std::size_t size, std::size_t count, Stream* stream) {
    if (stream->transfer.status() / 100 != 2) return 0;  // the headers have said all that is needed
    const auto length = stream->transfer.get<curl_off_t>(CURLINFO_CONTENT_LENGTH_DOWNLOAD_T);
    const auto announced = static_cast<std::uint64_t>(std::max<curl_off_t>(length, 0));
    return stream->download.receive({bytes, size * count}, announced) ? size * count : 0;
}

// The library tells where a redirect leads only after its whole body, which may have no end.
std::optional<std::string> redirect_of(const Transfer& transfer, const std::string& from) {
    const std::optional<std::string> location = transfer.header("Location");
    if (transfer.status() / 100 != 3 || !location) return std::nullopt;
    const Address address = parsed(from);
    if (curl_url_set(address.get(), CURLUPART_URL, location->c_str(), 0) != CURLUE_OK) return std::nullopt;
    return part_of(address, CURLUPART_URL);
}

}

Result<HttpAnswer> http_request(const HttpRequest& request) {
    const Headers headers = list_of(request.headers);
    Body body{{}, request.largest_answer};
    Transfer transfer(request.address, request.time_limit);
    transfer.set(CURLOPT_HTTPHEADER, headers.get());
    transfer.set(CURLOPT_WRITEFUNCTION, receive);
    transfer.set(CURLOPT_WRITEDATA, &body);
    if (request.body) {
        transfer.set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request.body->size()));
        transfer.set(CURLOPT_POSTFIELDS, request.body->data());
    }
    TRY(transfer.perform());
    return HttpAnswer{.status = transfer.status(), .body = std::move(body.text)};
}

Result<> http_download(const HttpDownload& download) {
    using namespace std::chrono;
    constexpr int most_redirects = 10;
    const auto end = steady_clock::now() + download.time_limit;
    std::string address = download.address;
    for (int redirects = 0; redirects <= most_redirects; ++redirects) {
        if (!address.starts_with("https://") && !is_on_this_machine(address))
            return fail_with(http_failed, "Not an https address: " + address);
        Transfer transfer(address, std::max(duration_cast<milliseconds>(end - steady_clock::now()), 1ms));
        Stream stream{transfer, download};
        transfer.set(CURLOPT_CONNECTTIMEOUT_MS, static_cast<long>(download.connect_limit.count()));
        transfer.set(CURLOPT_WRITEFUNCTION, hand_on);
        transfer.set(CURLOPT_WRITEDATA, &stream);
        Result<> done = transfer.perform();
        if (transfer.status() == 0 || transfer.status() / 100 == 2) return done;
        const auto next = redirect_of(transfer, address);
        if (!next) return fail_with(http_failed, fmt::format("HTTP status {}", transfer.status()));
        address = *next;
    }
    return fail_with(http_failed, "Too many redirects");
}

}
