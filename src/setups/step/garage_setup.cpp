#include "setups/step/garage_setup.h"

#include "setups/exporter/exporter.h"

namespace setups {

bool has_file_to_load(const GarageSetup& in_garage, const Exporter& exporter) {
    const auto last = exporter.last_export();
    return !in_garage.file.get()->empty() && (!last->confirmation_lap || last->is_ignored);
}

}
