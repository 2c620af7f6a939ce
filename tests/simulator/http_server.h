#pragma once
#include "base/guarded.h"

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

namespace simulator {

// A web server of this machine that answers one request after the other, as it is told.
class HttpServer {
public:
    struct Answer {
        std::string body;
        int status = 200;
        std::chrono::milliseconds after{0};
        std::string header = {};                      // one more line
        std::size_t missing = 0;                      // of the announced bytes, when the connection ends
        std::chrono::milliseconds every_kilobyte{0};  // so slowly it comes
    };
    using Respond = std::function<Answer(const std::string& path)>;

    HttpServer(std::uint16_t port, Respond respond);  // 0: any free one
    ~HttpServer();
    HttpServer(const HttpServer&) = delete;
    HttpServer& operator=(const HttpServer&) = delete;

    [[nodiscard]] std::uint16_t port() const { return port_; }
    Guarded<std::vector<std::string>> requests;  // all that ever came, whole

private:
    Respond respond_;
    struct Door;
    std::unique_ptr<Door> door_;
    std::uint16_t port_ = 0;
    std::jthread thread_;
};

}
