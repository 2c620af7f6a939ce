/*
 * Makes the bytes of one setup file through the garage of its game and has them written if they
 * changed. The steps run in a fixed order: check the template, check the baseline, compose, write;
 * the first that fails ends the work before the file is touched. `build_setup_file` puts the
 * garage's label in front of the error and hands on its code.
 */
#include "setups/formats/setup_file.h"

#include "setups/baselines/table.h"
#include "setups/garages/garage.h"
#include "setups/log_target.h"

namespace setups {
namespace {

namespace fs = std::filesystem;
using Template = std::optional<fs::path>;

// Only a clear answer that the file is gone drops it. When the system cannot tell, the path stays,
// so that a passing fault does not quietly cost the driver his own settings.
Template still_there(const Template& file) {
    std::error_code error;
    if (!file || fs::exists(*file, error) || error) return file;
    setup_log.info(
        "[SETUP] CVX-3031: template {} disappeared between find and load (race with concurrent cleanup), "
        "proceeding without template",
        file->string());
    return std::nullopt;
}

Result<WrittenSetup> compose_and_store(ExportFiles& files, const fs::path& path, const SetupFileOrder& order,
                                       const Garage& garage) {
    const Template own_file = still_there(order.template_path);
    TRY(has_baseline(order));
    const std::string bytes = TRY(garage.compose(order, own_file));
    const Result<bool> changed = files.write_if_changed(path, bytes);
    if (changed) return WrittenSetup{path, *changed};
    return fail_with(not_saved, fmt::format("IO error for {}: {}", path.string(), changed.error().text));
}

}

Result<> has_baseline(const SetupFileOrder& order) {
    const ManagedSetup& setup = order.setup;
    const Garage& garage = garage_or_none(order.game);
    // A garage that changes a baseline needs both the baseline itself and the values filled from
    // it; the others need the values only.
    if (garage.changes_baseline && !(order.evo_baseline && setup.values.filled))
        return fail_with(no_baseline,
                         fmt::format("NO_BASELINE: {} baseline not found for {}/{} preset={}", garage.label,
                                     setup.car, setup.track, name_of(preset_for(order.variant.wet))));
    if (!setup.values.filled)
        return fail_with(no_baseline,
                         fmt::format("NO_BASELINE: no baseline setup for {}. Skipping .{} export", setup.car,
                                     garage.extension));
    return {};
}

Result<WrittenSetup> build_setup_file(ExportFiles& files, const fs::path& path, const SetupFileOrder& order) {
    const Garage* garage = garage_of(order.game);
    if (!garage) return fail("Unsupported game type: {}", static_cast<int>(order.game));
    auto written = compose_and_store(files, path, order, *garage);
    if (written) return written;
    // The code has to go along with the new text, since callers tell `no_baseline` from
    // `not_saved` by it.
    return fail_with(written.error().code,
                     fmt::format("{} auto-export failed: {}", garage->label, written.error().text));
}

}
