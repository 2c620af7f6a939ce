#pragma once
#include "setups/cars/lmu_car.h"
#include "setups/formats/ac_evo_setup.h"
#include "setups/formats/acc_file.h"
#include "setups/formats/export_files.h"

// One variant of a setup becomes a file that the simulator's garage lists:
//
//     const ExportPlace place{game, *setup_dir_for_game(home, game), car, track};
//     const auto path = exported_setup_path(place, export_label(variant, temperature));
//     TRY(build_setup_file(files, *path, {game, setup, variant, find_export_template(place)}));
//     files.remove_old_exports(place, variant.session, {{*path}});
namespace setups {

struct SetupFileOrder {
    names::GameKind game;
    const ManagedSetup& setup;
    VariantKey variant;
    std::optional<std::filesystem::path> template_path;
    std::optional<AccStintContext> stints;     // ACC
    LmuCar lmu;                                // LMU
    const AcEvoSetup* evo_baseline = nullptr;  // AC EVO: the wet one for a wet variant, else the safe one
};

struct WrittenSetup {
    std::filesystem::path path;
    bool changed;
};

// A missing baseline is no fault. The text of its error holds this, too: "NO_BASELINE:". That of a file which
// the system, or a file of the driver's, keeps from being written ends with the reason.
enum SetupFileError : std::uint8_t { no_baseline = 1, not_saved };
[[nodiscard]] Result<> has_baseline(const SetupFileOrder& order);

[[nodiscard]] Result<WrittenSetup> build_setup_file(ExportFiles& files, const std::filesystem::path& path,
                                                    const SetupFileOrder& order);

}
