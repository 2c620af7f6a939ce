#include "telemetry/shared/udp_intake.h"

namespace telemetry {

Result<> UdpIntake::drain(Instant now, const std::function<bool(std::span<const std::byte>)>& take) {
    constexpr int most = 512;  // so that a flood cannot hold up the loop
    constexpr std::chrono::seconds silence{3};
    for (int i = 0; i < most; ++i) {
        const auto length = TRY(socket_.receive(buffer_));
        if (!length) break;
        const std::uint32_t sender = socket_.sender();
        if (game_ && game_->address != sender && now - game_->heard_at < silence) continue;
        if (take(std::span(buffer_).first(*length))) game_ = {sender, now};
    }
    return {};
}

}
