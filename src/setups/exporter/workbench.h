#pragma once
#include "database/database.h"
#include "setups/cars/known_car.h"
#include "setups/exporter/export_book.h"
#include "setups/exporter/exporter.h"
#include "setups/exporter/store_writer.h"
#include "setups/formats/export_files.h"
#include "setups/formats/template.h"

namespace setups {

class CarRecords;
struct AcEvoSetup;

// What the exporter owns. Only its orders see it, one after the other.
struct Workbench {
    const ExporterParts& parts;
    database::Database db;  // read-only, with the samples attached
    Snapshot<PreparedCar>& published;
    Snapshot<std::optional<UnsavedSetup>>& unsaved;
    ExportBook book;
    std::map<names::GameKind, SetupDatabase> setups = {};  // a mod may have the id of another game's car
    StoreWriter writer = StoreWriter(parts.store, *db.program().clock);
    LmuClassSetups lmu_setups = {};
    bool corners_are_judged = false;  // once for each car that is prepared: they hardly change with a session
    ExportFiles files = ExportFiles(parts.data_folder, garages(), has_written_before());

    [[nodiscard]] std::vector<std::filesystem::path> garages() const;  // of all games
    // Not in a new installation: what has a name like ours there came from somebody else.
    [[nodiscard]] bool has_written_before();

    // Histories and pressures are read by the game: every order begins with this.
    void turn_to(const Seat& seat) { db.set_active_game(names::game(seat.game).id); }
    [[nodiscard]] ManagedSetup& setup_of(const Seat& seat) {
        return setups[seat.game].ensure_setup_variants(seat.car, seat.track_key);
    }
    [[nodiscard]] Result<CarSetupLimits> limits_of(const Seat& seat);
    [[nodiscard]] KnownCar car_of(const Seat& seat) const;
    // Back to its baseline, and on from the setups that were driven. False: it has no baseline.
    bool rebuild(ManagedSetup& setup, const Seat& seat, VariantKey variant, const KnownCar& car,
                 CarRecords& records) const;
    // Null in every other game.
    [[nodiscard]] std::shared_ptr<const AcEvoSetup> evo_baseline(const Seat& seat, bool wet) const;

    // Another car or track is driven from now on.
    void prepare(const Seat& seat, VariantKey variant = practice_dry);
    // After an order that changed its setup or its rows. Nothing for a car that is no longer driven.
    void publish(const Seat& seat);
};

}
