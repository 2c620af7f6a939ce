/*
 * Tells whether a setup file still waits to be loaded.
 */
#include "setups/step/garage_setup.h"

#include "setups/exporter/exporter.h"

namespace setups {

bool has_file_to_load(const GarageSetup& in_garage, const Exporter& exporter) {
    const auto last = exporter.last_export();
    const auto file = in_garage.file.get();
    // The file from before a restart needs no confirmation lap.
    const bool is_loaded = last->confirmation_lap || *file == *in_garage.loaded.get();
    return !file->empty() && (!is_loaded || last->is_ignored);
}

}
