#pragma once
#include "database/setups/tyre_pressures.h"
#include "setups/pipeline/decision.h"

#include <span>

// A decision goes into the store. The caller has begun the transaction, in which it also writes the file.
namespace setups {

inline constexpr int row_applied_meanwhile = 10;  // the code of an error: decide once more

// What became of each row.
[[nodiscard]] Result<> record_decision(database::Database& db, const Decision& decision,
                                       const PassContext& context);

// On its row, as the garage shows it.
[[nodiscard]] Result<> record_change(database::Database& db, const AppliedChange& change,
                                     const PassContext& context);

// Without its session and its time.
[[nodiscard]] SetupSnapshot snapshot_of_export(const ManagedSetup& setup,
                                               std::span<const AppliedChange> changes, VariantKey variant,
                                               const KnownCar& car);

// A wheel whose pressure came from the learned reference takes its correction back there.
[[nodiscard]] Result<> move_learned_pressures(database::Database& db, const database::PressureKey& key,
                                              const SetupVariant& from, const SetupVariant& to);

}
