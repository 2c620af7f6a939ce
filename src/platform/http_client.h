#pragma once
#include "base/result.h"

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// It only points to its content, which may be large and is not copied.
struct FormPart {
    std::string name;
    std::string_view content;
    std::string file_name = {}, content_type = {};  // of a file
};

struct HttpRequest {
    std::string address;
    std::vector<std::string> headers = {};  // "Content-Type: text/plain"
    std::optional<std::string> body = {};   // sent as POST; a request without one is a GET
    std::vector<FormPart> form = {};        // in place of a body: multipart, in this order
    std::chrono::milliseconds time_limit = std::chrono::seconds(10);  // for all of it
    std::chrono::milliseconds connect_limit = {};                     // 0: none of its own
    std::size_t largest_answer = 8 << 20;
};
struct HttpAnswer {
    long status;
    std::string body;
};

// Why there is no answer, as the code of the error. Declined: one came, and asking again brings the same.
enum HttpFailure : std::uint8_t {
    http_timed_out = 1,
    http_refused,
    http_failed,
    http_too_long,
    http_declined
};

// Waits for the answer. Redirects are answers like any other. This machine's own addresses are asked without
// a proxy, whatever the environment says.
[[nodiscard]] Result<HttpAnswer> http_request(const HttpRequest& request);

// The same, for a caller that tells a failure before the answer's head from one in its body.
struct HttpReply {
    long status;
    Result<std::string> body;
};
[[nodiscard]] Result<HttpReply> http_exchange(const HttpRequest& request);

// Nobody can listen in on the way there: https, or http to this machine.
[[nodiscard]] bool is_private_way(const std::string& address);

struct HttpDownload {
    std::string address;
    // Each piece as it arrives, with the length that the server announced, or 0. False ends the transfer.
    std::function<bool(std::string_view bytes, std::uint64_t announced)> receive;
    // Asked about once a second, also while nothing arrives. False ends the transfer.
    std::function<bool()> is_wanted = [] { return true; };
    std::uint64_t from = 0;  // so many bytes are there already; a server that cannot leave them out declines
    std::chrono::milliseconds connect_limit = std::chrono::seconds(30);
    // What has brought next to nothing for so long has ended. A large file may take hours on a thin line.
    std::chrono::seconds patience = std::chrono::minutes(1);
    std::chrono::milliseconds time_limit = {};  // for all of it; 0: none
    bool takes_plain_http = false;              // for what is checked against a digest that came a safe way
};

// For a body of any size. Follows redirects, but asks only https addresses and this machine. An answer other
// than 2xx, of which nothing is received, and a body that ends early are failures.
[[nodiscard]] Result<> http_download(const HttpDownload& download);
// What the user is told of such a failure.
[[nodiscard]] std::string download_refusal(const Error& failure);

// The same, for a caller that tells those failures apart. An error: no status came.
struct HttpStreamed {
    long status;
    Result<> body;
};
[[nodiscard]] Result<HttpStreamed> http_stream(const HttpDownload& download);

}
