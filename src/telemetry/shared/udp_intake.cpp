#include "telemetry/shared/udp_intake.h"

namespace telemetry {

using namespace std::chrono_literals;

UdpIntake::UdpIntake(platform::UdpSocket socket, RunsHere runs_here, IsThisMachine is_this_machine)
    : socket_(std::move(socket)),
      runs_here_(std::move(runs_here)),
      is_this_machine_(std::move(is_this_machine)),
      buffer_(65'536),
      is_own_(runs_here_()) {}

UdpIntake::Sender UdpIntake::who(std::uint32_t address, Instant now) {
    if (game_ && game_->address == address) return *game_;
    if (!stranger_ || stranger_->address != address) stranger_ = {address, is_this_machine_(address), now};
    return *stranger_;
}

bool UdpIntake::may_be_the_game(const Sender& sender, Instant now) const {
    constexpr auto longest_pause = 10min;
    if (sender.is_here || is_own_) return sender.is_here;
    if (!game_ || game_->address == sender.address) return true;
    return !game_->is_here && now - game_->heard_at >= longest_pause;
}

void UdpIntake::look_for_game(Instant now) {
    if (const auto runs = look_.take(); runs && *runs) is_own_ = **runs;
    if (look_.is_pending() || (looked_at_ && now - *looked_at_ < 3s)) return;
    looked_at_ = now;
    look_.start(pool_, runs_here_);
}

bool UdpIntake::hears_game(std::chrono::milliseconds limit) {
    const auto now = [] { return std::chrono::steady_clock::now(); };
    for (const Instant until = now() + limit; now() < until;) {
        if (!socket_.wait(std::chrono::ceil<std::chrono::milliseconds>(until - now()))) return false;
        const auto length = socket_.receive(buffer_);
        if (length && *length && may_be_the_game(who(socket_.sender(), now()), now())) return true;
    }
    return false;
}

Result<> UdpIntake::drain(Instant now, const std::function<bool(std::span<const std::byte>)>& take) {
    constexpr int most = 512;  // so that a flood cannot hold up the loop
    for (int i = 0; i < most; ++i) {
        const auto length = TRY(socket_.receive(buffer_));
        if (!length) break;
        const Sender sender = who(socket_.sender(), now);
        if (!sender.is_here) look_for_game(now);  // the driver may have started or left it meanwhile
        if (may_be_the_game(sender, now) && take(std::span(buffer_).first(*length)))
            game_ = {sender.address, sender.is_here, now};
    }
    return {};
}

}
