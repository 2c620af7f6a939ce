#pragma once
#include "setups/exporter/orders.h"

namespace setups {

struct Workbench;

// The one road from an order to a setup file.
[[nodiscard]] Result<Exported> export_setup(Workbench& bench, const ExportOrder& order);

}
