#pragma once
#include "platform/shared_memory.h"
#include "settings/sections/telemetry.h"

#include <cstdint>
#include <memory>
#include <string>

namespace telemetry {
namespace lmu {
class RestSide;
}

// What the readers need of the settings, and of the program.
struct ReaderOptions {
    std::uint16_t acc_broadcasting_port = 9000;
    std::string acc_broadcasting_password;
    bool spectator_mode = false;
    std::uint16_t forza_udp_port = 5300;
    std::uint16_t f1_udp_port = 20777;
    float frames_per_second = 1000.0F / 33;  // how often frames are asked for
    std::string shared_memory_folder = {};
    std::shared_ptr<lmu::RestSide> lmu_rest =
        {};  // without it, Le Mans Ultimate is read from its memory alone
    std::shared_ptr<const platform::GameBlocks> game_blocks = {};  // without them, no game under Wine

    [[nodiscard]] platform::BlockSource block_source() const { return {shared_memory_folder, game_blocks}; }
};

[[nodiscard]] inline ReaderOptions reader_options(const settings::TelemetryConfig& config) {
    return {.acc_broadcasting_port = config.acc_broadcasting_port,
            .acc_broadcasting_password = config.acc_broadcasting_password,
            .spectator_mode = config.spectator_mode,
            .forza_udp_port = config.forza_udp_port,
            .f1_udp_port = config.f1_udp_port};
}

}
