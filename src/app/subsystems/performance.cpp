#include "app/subsystems/performance.h"

#include "lan_servers/acc_hook/installation.h"
#include "platform/folders.h"

namespace app {

Hardware::Hardware(AppState& state) {
    state.with_windows.emplace_back(
        [this, &state] { state.pool.run("hardware-warm-up", [this] { cache.warm_up(); }); });
    state.modules.offer(cache);
}

Performance::Performance(AppState& state, performance::HardwareCache& hardware,
                         Guarded<telemetry::PacketMonitor>& monitor, const lan_servers::AccInstallation& acc,
                         const Texts& texts)
    : analyst{.games = {.home = platform::home_folder().value_or("/"),
                        .is_acc_installed = [&acc] { return acc.folder().has_value(); }},
              .hardware = hardware,
              .monitor = monitor,
              .texts = texts,
              .clock = state.clock},
      lmu_plugin(
          analyst.games.home,
          {.resources = platform::program_file().parent_path() / "resources", .sha256 = LMU_PLUGIN_SHA256},
          texts, state.clock) {
    state.modules.offer(analyst, lmu_plugin);
}

}
