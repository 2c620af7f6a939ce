#pragma once
#include "base/record/describe.h"

namespace settings {

// How long stored telemetry is kept.
struct DatabaseConfig {
    bool wal_enabled = true;                      // only carried: the journal is always written ahead
    std::uint32_t telemetry_retention_days = 30;  // 0: for ever
    bool keep_pb_laps = true;
    bool auto_cleanup_on_startup = true;
    double telemetry_max_gb = 3;  // of 1,000,000,000 bytes
    std::uint32_t telemetry_keep_sessions = 20;
    bool telemetry_size_cap_enabled = true;
};
constexpr auto description(Of<DatabaseConfig>) {
    using C = DatabaseConfig;
    return record("DatabaseConfig", field<&C::wal_enabled>(required), field<&C::telemetry_retention_days>(),
                  field<&C::keep_pb_laps>(), field<&C::auto_cleanup_on_startup>(),
                  field<&C::telemetry_max_gb>(), field<&C::telemetry_keep_sessions>(),
                  field<&C::telemetry_size_cap_enabled>());
}

}
