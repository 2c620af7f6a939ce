#include "telemetry/shared/udp_intake.h"

namespace telemetry {

bool UdpIntake::may_be_the_game(std::uint32_t sender, Instant now) {
    constexpr std::chrono::minutes longest_pause{10};
    if (game_ && game_->address == sender) return true;
    if (!stranger_ || stranger_->address != sender) stranger_ = {sender, is_this_machine_(sender), now};
    return !game_ || stranger_->is_here || (!game_->is_here && now - game_->heard_at >= longest_pause);
}

Result<> UdpIntake::drain(Instant now, const std::function<bool(std::span<const std::byte>)>& take) {
    constexpr int most = 512;  // so that a flood cannot hold up the loop
    for (int i = 0; i < most; ++i) {
        const auto length = TRY(socket_.receive(buffer_));
        if (!length) break;
        const std::uint32_t sender = socket_.sender();
        if (!may_be_the_game(sender, now) || !take(std::span(buffer_).first(*length))) continue;
        if (!game_ || game_->address != sender) game_ = stranger_;
        game_->heard_at = now;
    }
    return {};
}

}
