#pragma once
#include "base/result.h"
#include "broadcast/server/http.h"

namespace broadcast {

// One thread, "stream-server", for the listener and all connections. It starts with the first `listen`.
class HttpServer {
public:
    using Serve = std::function<void(Request, Reply)>;  // on that thread: it may not wait

    explicit HttpServer(Serve serve);
    ~HttpServer();
    HttpServer(const HttpServer&) = delete;
    HttpServer& operator=(const HttpServer&) = delete;

    // These three wait for the thread, and are called by one caller at a time.
    // Answers the port, which the system chooses for 0. An error is the system's own text.
    [[nodiscard]] Result<std::uint16_t> listen(const std::string& address, std::uint16_t port);
    // The port is free at once. Requests in progress are still answered, and WebSockets stay open.
    void stop_listening();
    void shut_down();  // for good: nothing is called any more

    void post(std::function<void()> work);  // to the thread; never waits

private:
    struct Inside;
    std::unique_ptr<Inside> inside_;
};

[[nodiscard]] bool is_ip_address(std::string_view text);  // version 4 or 6

}
