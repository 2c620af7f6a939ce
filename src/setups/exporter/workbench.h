#pragma once
#include "database/database.h"
#include "setups/exporter/exporter.h"
#include "setups/formats/export_files.h"

namespace setups {

// What the exporter owns. Only its orders see it, one after the other.
struct Workbench {
    const ExporterParts& parts;
    database::Database db;  // read-only, with the samples attached
    Snapshot<PreparedCar>& published;
    SetupDatabase setups = {};
    ExportFiles files = ExportFiles(parts.data_folder);

    // Histories and pressures are read by the game: every order begins with this.
    void turn_to(const Seat& seat) { db.set_active_game(names::game(seat.game).id); }
    [[nodiscard]] ManagedSetup& setup_of(const Seat& seat) {
        return setups.ensure_setup_variants(seat.car, seat.track_key);
    }
    [[nodiscard]] Result<CarSetupLimits> limits_of(const Seat& seat) const;

    // Another car or track is driven from now on.
    void prepare(const Seat& seat);
    // After an order that changed its setup or its rows. Nothing for a car that is no longer driven.
    void publish(const Seat& seat);
};

}
