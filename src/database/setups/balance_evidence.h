#pragma once
#include "database/database.h"

namespace database {

extern const Sql balance_evidence_tables;

// One pass of the balance rules. The names are stored as they are.
struct BalanceEvidence {
    std::string game;
    std::string car;
    std::string track;
    std::optional<std::int64_t> session_id;
    std::string source;  // live or seed
    std::uint32_t understeer_events = 0, oversteer_events = 0;
    std::array<std::uint32_t, 3> understeer_by_band{}, oversteer_by_band{};  // low, mid, high speed
    std::uint32_t sample_count = 0;
    std::optional<float> snapshots_per_lap;
    std::optional<float> slip_threshold;
};
constexpr auto description(Of<BalanceEvidence>) {
    using R = BalanceEvidence;
    return record("BalanceEvidence", field<&R::game>(), field<&R::car>(), field<&R::track>(),
                  field<&R::session_id>(), field<&R::source>(), field<&R::understeer_events>(),
                  field<&R::oversteer_events>(), field<&R::understeer_by_band>(),
                  field<&R::oversteer_by_band>(), field<&R::sample_count>(), field<&R::snapshots_per_lap>(),
                  field<&R::slip_threshold>());
}
Result<> insert_balance_evidence(Database& db, const BalanceEvidence& evidence);

}
