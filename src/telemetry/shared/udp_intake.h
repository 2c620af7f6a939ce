#pragma once
#include "base/clock.h"
#include "base/slow_read.h"
#include "platform/network_addresses.h"
#include "platform/udp_socket.h"

#include <functional>
#include <vector>

namespace telemetry {

// The datagrams that a game sends to a port of ours, from this machine or a console. Anybody on the network
// could send there as well, and the formats have no sign-on; somebody else in the house may play the same
// game and broadcast it. So while the game runs on this machine nobody else is heard, however long it is
// silent. Of others the first is taken, until it has been silent for longer than any pause.
class UdpIntake {
public:
    using RunsHere = std::function<bool()>;  // the game, on this machine; may take a while
    using IsThisMachine = std::function<bool(std::uint32_t address)>;

    // Looks whether the game runs here: not for the loop's thread.
    UdpIntake(platform::UdpSocket socket, RunsHere runs_here,
              IsThisMachine is_this_machine = platform::is_address_of_this_machine);

    // Waits for somebody who may be the game. His first datagram is lost.
    [[nodiscard]] bool hears_game(std::chrono::milliseconds limit);
    // Hands over all that waits. The function answers whether it was valid.
    Result<> drain(Instant now, const std::function<bool(std::span<const std::byte>)>& take);

private:
    struct Sender {
        std::uint32_t address;
        bool is_here;
        Instant heard_at;
    };
    [[nodiscard]] Sender who(std::uint32_t address, Instant now);
    [[nodiscard]] bool may_be_the_game(const Sender& sender, Instant now) const;
    void look_for_game(Instant now);

    platform::UdpSocket socket_;
    RunsHere runs_here_;
    IsThisMachine is_this_machine_;
    std::vector<std::byte> buffer_;
    std::optional<Sender> game_, stranger_;  // who was asked about last: a flood costs one question
    bool is_own_ = false;                    // the game runs on this machine
    std::optional<Instant> looked_at_;
    SlowRead<bool> look_{"look for the game"};
    BlockingPool pool_{1};  // has no thread while only this machine sends
};

}
