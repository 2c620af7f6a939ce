#pragma once
#include "database/database.h"
#include "setups/exporter/orders.h"
#include "setups/exporter/store_writer.h"

// What a pressure correction leaves behind, whether or not a file follows.
namespace setups {

// The race of the same weather gets them too.
void take_corrected_pressures(ManagedSetup& setup, const ExportOrder& order);

// For the next visit, but only when all four tyres were measured near their target.
[[nodiscard]] Result<> store_learned_reference(database::Database& db, const ExportOrder& order);
// The same, as soon as the store is free
void learn_reference(StoreWriter& writer, const ExportOrder& order);

}
