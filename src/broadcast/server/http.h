#pragma once
#include "base/record/json.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// What the routes see of HTTP and WebSocket. The library behind it stays in http_server.cpp.
namespace broadcast {

using Headers = std::vector<std::pair<std::string, std::string>>;

struct Peer {
    std::string address;
    bool is_this_machine = false;
};

struct Request {
    std::string method, path, query;  // as they came, escapes included
    Headers headers;
    std::string body;
    Peer peer;
    std::uint16_t port = 0;  // ours

    // The first of that name, in any letter case.
    [[nodiscard]] std::optional<std::string_view> header(std::string_view name) const;
};

// An open WebSocket. It belongs to the server's thread, and so do its events.
class WebSocket {
public:
    using Text = std::shared_ptr<const std::string>;  // many sockets send the same one
    struct Ending {
        bool while_sending = false;
        std::optional<std::string> error = {};  // none: one of the two sides closed it
    };
    struct Events {
        std::function<void()> sent, pinged;
        std::function<void(const Ending&)> ended;  // once, and nothing comes after it
    };

    virtual ~WebSocket() = default;
    virtual void listen(Events events) = 0;  // what the peer sends is read and dropped
    virtual void send(Text text) = 0;        // as one frame; the next only after `sent`
    virtual void close() = 0;
};

struct Response {
    int status = 200;
    Headers headers = {};
    std::string body = {};
    // In place of all that: the request is an upgrade, and this gets the socket.
    std::function<void(std::shared_ptr<WebSocket>)> upgraded = {};
};

using Reply = std::function<void(Response)>;  // once, from any thread

[[nodiscard]] Response text_response(int status, std::string_view text);
[[nodiscard]] Response json_text_response(int status, std::string json);

template <class Record>
[[nodiscard]] Response json_response(const Record& record, int status = 200) {
    return json_text_response(status, to_json(record));
}

}
