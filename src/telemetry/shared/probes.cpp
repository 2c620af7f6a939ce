#include "telemetry/shared/probes.h"

#include "base/log.h"

#include <algorithm>
#include <atomic>

namespace telemetry {
namespace {

constexpr LogTarget target{"corvex_lumora_lib::telemetry::common"};

std::atomic<bool> dirt_is_armed, dirt_is_alive, tyres_out_is_armed;
std::atomic<std::int32_t> most_tyres_out;

}

void probe_log_tyre_dirt(std::string_view game, const Wheels& dirt) {
    if (!dirt_is_armed.exchange(true)) target.info("[PROBE-4451] ARMED tyre_dirty_level on {}", game);
    const bool is_dirty = std::ranges::any_of(dirt, [](float level) { return level != 0; });
    if (is_dirty && !dirt_is_alive.exchange(true))
        target.info("[PROBE-4451] ALIVE tyre_dirty_level on {}: [{:.4f}, {:.4f}, {:.4f}, {:.4f}]", game,
                    dirt[0], dirt[1], dirt[2], dirt[3]);
}

void probe_log_tyres_out(std::string_view game, std::int32_t count) {
    if (!tyres_out_is_armed.exchange(true)) target.info("[PROBE-4451] ARMED number_of_tyres_out on {}", game);
    std::int32_t most = most_tyres_out;
    while (count > most)
        if (most_tyres_out.compare_exchange_weak(most, count))
            return target.info("[PROBE-4451] ALIVE number_of_tyres_out on {}: {}", game, count);
}

}
