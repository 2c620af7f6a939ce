#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace simulator {

// Bytes to a server of this machine and back, for what no HTTP client would send. Reading gives up after 20
// s.
class TcpClient {
public:
    explicit TcpClient(std::uint16_t port);
    ~TcpClient();
    TcpClient(const TcpClient&) = delete;
    TcpClient& operator=(const TcpClient&) = delete;

    [[nodiscard]] bool is_connected() const { return is_connected_; }
    void send(std::string_view bytes) const;
    // All that came, up to the piece with this text in it; or up to the end, when there is none.
    std::string read_until(std::string_view text = {}) const;
    // Drops that many bytes. False: they did not come.
    bool skip(std::size_t bytes) const;
    // Upgrades to a WebSocket on /ws. True: the greeting has come.
    bool join_stream() const;

private:
    struct Socket;
    std::unique_ptr<Socket> socket_;
    bool is_connected_;
};

}
