#pragma once
#include "base/record/describe.h"

namespace settings {

enum class PerformanceMode : std::uint8_t { automatic, ultra, full, balanced, efficiency };
constexpr auto description(Of<PerformanceMode>) {
    return enumeration("PerformanceMode", "auto", "ultra", "full", "balanced", "efficiency");
}

struct SystemConfig {
    bool use_bundled_webview2 = false;  // only carried: the start reads it from a file of its own
    PerformanceMode performance_mode = PerformanceMode::automatic;
    bool keyring_migration_done = false;  // the secret store has given a clear answer once
};
constexpr auto description(Of<SystemConfig>) {
    using C = SystemConfig;
    return record("SystemConfig", field<&C::use_bundled_webview2>(), field<&C::performance_mode>(),
                  field<&C::keyring_migration_done>());
}

}
