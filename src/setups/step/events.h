/*
 * Defines the event that tells the page which setup changes were applied unasked, and why. The
 * description lists the struct's fields one by one, so a new field needs an entry there.
 */
#pragma once
#include "base/page_event.h"

namespace setups {

struct SetupAutoApplied {
    bool applied = true;
    std::uint32_t recommendations_count = 0;
    std::vector<std::string> changes = {};  // "rear_wing: 3.00 -> 5.00"
    std::string reason = "Auto-applied from telemetry analysis";
};
constexpr auto description(Of<SetupAutoApplied>) {
    using R = SetupAutoApplied;
    return record("SetupAutoApplied", field<&R::applied>(), field<&R::recommendations_count>(),
                  field<&R::changes>(), field<&R::reason>());
}
inline constexpr PageEvent<SetupAutoApplied> setup_auto_applied{"setup-auto-applied"};

}
