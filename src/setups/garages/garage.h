#pragma once
#include "setups/cars/limits.h"
#include "setups/formats/sectioned_setup.h"
#include "setups/variant_key.h"

#include <filesystem>

namespace setups {

struct AcEvoSetup;
struct Baselines;
struct BaselineQuestion;
struct ExportPlace;
struct FoundBaseline;
struct LmuCar;
struct ManagedSetup;
struct PressureTargets;
struct SetupFileOrder;
struct ValueDisplay;

// By what one sees that the driver has loaded our file. No game says it.
enum class ShowsFile : std::uint8_t {
    by_pit_visit,       // taken for granted when he comes out of the pits
    by_cold_pressures,  // that the game tells
    by_hot_pressures,   // below the cold ones that we wrote, it is another file
};

// How far the differential's preload goes: with one step, with one action, and from the baseline to a seeded
// setup
struct PreloadMoves {
    float step = 1, most = 5;
    std::int32_t band = 2;
};

// All that the program has to know of a simulator's garage: what its setup files are like, and what holds for
// its cars. Each game has a file in this folder that fills one; what has no initial value here is needed.
struct Garage {
    names::GameKind game;

    // ---- its files
    std::string_view label, extension;
    // Where they all lie. It need not exist yet, but the game's Documents or its installation must.
    std::optional<std::filesystem::path> (*setups_dir)(const std::filesystem::path& home);
    // The folders below it, for a car on a track, as the game names them
    std::vector<std::string> (*folders)(const ExportPlace& place);
    // What a name begins with, where the files of all cars lie together
    std::string (*file_prefix)(std::string_view car) = nullptr;
    // The bytes of one. `own_file`: the driver's, which gives it all that we do not manage.
    Result<std::string> (*compose)(const SetupFileOrder& order,
                                   const std::optional<std::filesystem::path>& own_file);
    // Whether a file of the driver's is for this car; an error for one that does not read. Null: his are no
    // use.
    Result<bool> (*is_of_car)(const std::filesystem::path& file, const ExportPlace& place,
                              const LmuCar& lmu) = nullptr;
    bool uses_files_of_other_tracks = false;  // ... where he has none for this one
    // His file, where the setup itself starts from it (KnownCar::own_file)
    Result<SectionedSetup> (*read_own_file)(const std::filesystem::path& file) = nullptr;

    // ---- its cars
    // None: it does not know this one. `told`: what the game itself has said of it.
    std::optional<CarSetupLimits> (*limits_of)(std::string_view car, const GarageValues* told);
    // Of assets/setups/<game>_baselines.json. Null: it has none, and a setup starts from the driver's file.
    Result<> (*read_baselines)(std::string_view json, Baselines& into) = nullptr;
    bool (*start_from_baseline)(const BaselineQuestion& asked, FoundBaseline& found);  // false: there is none
    bool may_lack_baseline = false;  // not every car has one, and a setup starts from nothing else
    // In percent, once the file is loaded. Null, none: it does not carry it.
    std::optional<float> (*bias_in_file)(const ManagedSetup& setup, VariantKey variant,
                                         const LmuCar& lmu) = nullptr;
    // A wheel's cold pressure, once the file is loaded; 0: it carries none. Null: it is the setup's.
    float (*psi_in_file)(const ManagedSetup& setup, std::size_t wheel, float psi) = nullptr;
    // How the garage shows a value. Null: as the click that it is.
    ValueDisplay (*display)(std::string_view car, std::string_view label,
                            const std::optional<std::array<float, 2>>& range) = nullptr;
    // Where its cold pressures lie, if not in the usual window: that of dry tyres, and that of any.
    void (*move_dry_window)(PressureTargets& targets, std::string_view car) = nullptr;
    void (*move_window)(PressureTargets& targets, std::string_view car, const LmuCar& lmu) = nullptr;

    // ---- what holds for them
    Counting counting = Counting::bounds;
    bool files_chassis = true;  // ride heights, springs, dampers and toe
    bool files_brake_ducts = false, files_bump_stops = false;
    bool has_rain_tyres = true, has_tyre_sets = false;
    ShowsFile shows_file = ShowsFile::by_pit_visit;
    // What is measured of the pressures goes into the next file. Elsewhere the baseline's follow the weather.
    bool learns_pressures = false;
    bool has_usual_tyres = false;           // our usual figures are those of its tyres
    bool is_fastest_on_lowest_psi = false;  // that the rules allow
    bool knows_ranges = false;              // our tables have those of each car
    // The game tells where a car's settings stand, in clicks that each car counts in its own way. Until it
    // does, ours are placeholders.
    bool tells_clicks = false;
    bool reads_car_files = false;     // an installed car's own data say what it allows
    bool changes_baseline = false;    // a file is the baseline, moved by what the setup differs from it
    bool files_pit_strategy = false;  // a file names the stops of a race
    bool has_fixed_setups = false;    // sessions in which the driver can load none
    // It sends nothing from the race's garage: the file has to lie there by then.
    bool is_silent_before_race = false;
    bool is_open_on_grid = false;  // until the formation lap; the car already stands there
    bool stands_at_rest = true;    // on the grid, its springs hold the car alone
    bool had_early_names = false;  // of our files, in any letter case: "corvex_race_wet"
    PreloadMoves preload = {};
    std::int64_t snapshots_hold_since = 0;  // older ones were recorded without the car's limits

    [[nodiscard]] bool files(SetupParameter parameter) const;
    // By the car's own settings. Elsewhere it is taken for granted, more or less.
    [[nodiscard]] bool shows_loaded_file() const {
        return tells_clicks || shows_file == ShowsFile::by_cold_pressures;
    }
};

// One a game, each in a file of its own
namespace acc {
extern const Garage garage;
}
namespace ac {
extern const Garage garage;
}
namespace ac_evo {
extern const Garage garage;
}
namespace raceroom {
extern const Garage garage;
}
namespace lmu {
extern const Garage garage;
}

// Null: no setup files are written for this game.
[[nodiscard]] const Garage* garage_of(names::GameKind game);
// ... and what is asked of any game's cars
[[nodiscard]] const Garage& garage_or_none(names::GameKind game);

}
