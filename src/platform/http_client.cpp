#include "platform/http_client.h"

#include "base/texts.h"
#include "platform/system_proxy.h"

#include <curl/curl.h>

#include <algorithm>
#include <memory>

namespace platform {
namespace {

using Headers = std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)>;

Headers list_of(std::vector<std::string> headers) {
    headers.emplace_back("Expect:");  // or a large upload waits a second for a go-ahead that few servers give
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
    bool is_too_long = false;
};
std::size_t receive(const char* bytes, std::size_t size, std::size_t count, Body* body) {
    body->is_too_long = size * count > body->most - body->text.size();
    if (body->is_too_long) return 0;  // ends the transfer
    body->text.append(bytes, size * count);
    return size * count;
}

using Form = std::unique_ptr<curl_mime, decltype(&curl_mime_free)>;

// Hands the library a part's content from where it lies.
struct PartReader {
    std::string_view content;
    std::size_t at = 0;

    static std::size_t read(char* into, std::size_t size, std::size_t count, void* self) {
        auto& reader = *static_cast<PartReader*>(self);
        const std::size_t copied = reader.content.copy(into, size * count, reader.at);
        reader.at += copied;
        return copied;
    }
    static int seek(void* self, curl_off_t to, int origin) {
        if (origin != SEEK_SET || to != 0) return CURL_SEEKFUNC_CANTSEEK;
        static_cast<PartReader*>(self)->at = 0;
        return CURL_SEEKFUNC_OK;
    }
    static void free(void* self) { delete static_cast<PartReader*>(self); }
};

Form form_of(const std::vector<FormPart>& parts, CURL* curl) {
    Form form(curl_mime_init(curl), curl_mime_free);
    for (const FormPart& each : parts) {
        curl_mimepart* part = curl_mime_addpart(form.get());
        curl_mime_name(part, each.name.c_str());
        curl_mime_data_cb(part, static_cast<curl_off_t>(each.content.size()), PartReader::read,
                          PartReader::seek, PartReader::free, new PartReader{each.content});
        if (!each.file_name.empty()) curl_mime_filename(part, each.file_name.c_str());
        if (!each.content_type.empty()) curl_mime_type(part, each.content_type.c_str());
    }
    return form;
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
        case CURLE_RANGE_ERROR: return http_declined;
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
        // Windows would ask for a list of revoked certificates, and fail where a network or a virus scanner
        // lets nobody reach it.
        set(CURLOPT_SSL_OPTIONS, long{CURLSSLOPT_REVOKE_BEST_EFFORT});
        if (is_on_this_machine(address)) {
            set(CURLOPT_NOPROXY, "*");
        } else if (const SystemProxy proxy = system_proxy(address); !proxy.address.empty()) {
            set(CURLOPT_PROXY, proxy.address.c_str());
            set(CURLOPT_NOPROXY, proxy.not_for.c_str());
        }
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

    void post(const std::vector<FormPart>& parts) {
        form_ = form_of(parts, curl_.get());
        set(CURLOPT_MIMEPOST, form_.get());
    }

    Result<> perform() {
        const CURLcode failure = curl_easy_perform(curl_.get());
        if (failure != CURLE_OK) return fail_with(kind_of(failure), curl_easy_strerror(failure));
        return {};
    }

private:
    std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> curl_{curl_easy_init(), curl_easy_cleanup};
    Form form_{nullptr, curl_mime_free};
};

struct Stream {
    const Transfer& transfer;
    const HttpDownload& download;
};
std::size_t hand_on(const char* bytes, std::size_t size, std::size_t count, Stream* stream) {
    if (stream->transfer.status() / 100 != 2) return 0;  // the headers have said all that is needed
    const auto length = stream->transfer.get<curl_off_t>(CURLINFO_CONTENT_LENGTH_DOWNLOAD_T);
    const std::uint64_t announced =
        length > 0 ? stream->download.from + static_cast<std::uint64_t>(length) : 0;
    return stream->download.receive({bytes, size * count}, announced) ? size * count : 0;
}

int ask_whether_to_go_on(const HttpDownload* download, curl_off_t, curl_off_t, curl_off_t, curl_off_t) {
    return download->is_wanted() ? 0 : 1;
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

bool is_private_way(const std::string& address) {
    return address.starts_with("https://") || is_on_this_machine(address);
}

Result<HttpReply> http_exchange(const HttpRequest& request) {
    const Headers headers = list_of(request.headers);
    Body body{{}, request.largest_answer};
    Transfer transfer(request.address, request.time_limit);
    transfer.set(CURLOPT_CONNECTTIMEOUT_MS, static_cast<long>(request.connect_limit.count()));
    transfer.set(CURLOPT_HTTPHEADER, headers.get());
    transfer.set(CURLOPT_WRITEFUNCTION, receive);
    transfer.set(CURLOPT_WRITEDATA, &body);
    if (request.body) {
        transfer.set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request.body->size()));
        transfer.set(CURLOPT_POSTFIELDS, request.body->data());
    }
    if (!request.form.empty()) transfer.post(request.form);
    const Result<> done = transfer.perform();
    const long status = transfer.status();
    if (done) return HttpReply{status, std::move(body.text)};
    if (status < 200) return tl::unexpected(done.error());
    if (body.is_too_long)
        return HttpReply{status, fail_with(http_too_long, fmt::format("Longer than {} bytes", body.most))};
    return HttpReply{status, tl::unexpected(done.error())};
}

Result<HttpAnswer> http_request(const HttpRequest& request) {
    HttpReply reply = TRY(http_exchange(request));
    return HttpAnswer{.status = reply.status, .body = TRY(std::move(reply.body))};
}

Result<> http_download(const HttpDownload& download) {
    const auto [status, body] = TRY(http_stream(download));
    return status / 100 == 2 ? body : fail_with(http_declined, fmt::format("HTTP status {}", status));
}

std::string download_refusal(const Error& failure) {
    switch (failure.code) {
        case http_timed_out: return refusal("download_timed_out");
        case http_refused: return refusal("download_unreachable");
        default: return refusal("download_broke_off");
    }
}

Result<HttpStreamed> http_stream(const HttpDownload& download) {
    using namespace std::chrono;
    constexpr int most_redirects = 10;
    constexpr long next_to_nothing = 1000;  // bytes a second
    const bool is_limited = download.time_limit > 0ms;
    const auto end = steady_clock::now() + download.time_limit;
    std::string address = download.address;
    for (int redirects = 0; redirects <= most_redirects; ++redirects) {
        if (!download.takes_plain_http && !is_private_way(address))
            return fail_with(http_declined, "Not an https address: " + address);
        Transfer transfer(address, is_limited
                                       ? std::max(duration_cast<milliseconds>(end - steady_clock::now()), 1ms)
                                       : 0ms);
        transfer.set(CURLOPT_LOW_SPEED_LIMIT, next_to_nothing);
        transfer.set(CURLOPT_LOW_SPEED_TIME, static_cast<long>(download.patience.count()));
        Stream stream{transfer, download};
        transfer.set(CURLOPT_CONNECTTIMEOUT_MS, static_cast<long>(download.connect_limit.count()));
        transfer.set(CURLOPT_WRITEFUNCTION, hand_on);
        transfer.set(CURLOPT_WRITEDATA, &stream);
        transfer.set(CURLOPT_XFERINFOFUNCTION, ask_whether_to_go_on);
        transfer.set(CURLOPT_XFERINFODATA, &download);
        transfer.set(CURLOPT_NOPROGRESS, 0L);
        transfer.set(CURLOPT_RESUME_FROM_LARGE, static_cast<curl_off_t>(download.from));
        Result<> done = transfer.perform();
        if (transfer.status() < 200 && !done) return tl::unexpected(done.error());
        const auto next = redirect_of(transfer, address);
        if (!next) return HttpStreamed{transfer.status(), done};
        address = *next;
    }
    return fail_with(http_declined, "Too many redirects");
}

}
