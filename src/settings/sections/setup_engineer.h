/*
 * Two switches, both on by default, and the description by which they are read and written as a
 * record.
 */
#pragma once
#include "base/record/describe.h"

namespace settings {

struct SetupEngineerConfig {
    bool auto_apply_enabled = true;
    bool pit_strategy_enabled = true;
};
constexpr auto description(Of<SetupEngineerConfig>) {
    using C = SetupEngineerConfig;
    return record("SetupEngineerConfig", field<&C::auto_apply_enabled>(), field<&C::pit_strategy_enabled>());
}

}
