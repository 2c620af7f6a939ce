#pragma once
#include "base/texts.h"
#include "database/driving/sessions_and_laps.h"
#include "database/open_at_start.h"
#include "database/setups/issues.h"
#include "database/store_folder.h"
#include "setups/baselines/baseline_store.h"
#include "setups/exporter/exporter.h"
#include "setups/exporter/orders.h"
#include "setups/formats/export_names.h"
#include "setups/pipeline/chassis.h"
#include "setups/steam_library.h"
#include "telemetry/lmu/garage/garage.h"

namespace setups {

// The real exporter, on a real database and a Steam library.
struct Workshop {
    using Database = database::Database;

    Workshop() { make_steam_library(home); }

    static void must(const Result<>& done) {
        if (!done) throw std::runtime_error(done.error().text);
    }
    static BaselineStore& baselines() {
        static BaselineStore loaded_once;
        return loaded_once;
    }

    // Practice, dry, 24 °C in the air and 30 on the track
    [[nodiscard]] ExportOrder order(Occasion occasion, VariantKey variant = practice_dry) const {
        return {.occasion = occasion,
                .seat = seat,
                .variant = variant,
                .session_id = live,
                .air_temp = 24,
                .track_temp = 30};
    }
    Result<Exported> run(const ExportOrder& order) const {
        auto [sender, answers] = make_channel<ExportAnswer>();
        post_export(exporter, order, std::move(sender));
        return answers.receive().value().result;
    }
    Result<Exported> run(Occasion occasion, VariantKey variant = practice_dry) const {
        return run(order(occasion, variant));
    }
    void wait() const {
        while (!exporter.drain(std::chrono::seconds(10))) continue;
    }
    ManagedSetup stored_setup() const {
        ManagedSetup copy;
        post_setup_change(exporter, seat, [&](ManagedSetup& setup) { copy = setup; });
        wait();
        return copy;
    }
    [[nodiscard]] std::filesystem::path setups_folder() const {
        return export_folder({seat.game, setup_dir_for_game(home, seat.game).value(), seat.car, seat.track})
            .value();
    }

    std::int64_t begin_session(std::uint8_t type = 0) {
        clock.advance(std::chrono::hours(1));
        const std::string game(names::game(seat.game).id);
        return *(live = create_session(db, {seat.stored_track(), seat.stored_car(), type, game}).value());
    }
    std::int64_t drive_lap(std::int32_t number, double seconds) {
        const auto id = create_lap(db, {*live, number, 180, {}, seat.stored_car()}).value();
        clock.advance(std::chrono::milliseconds(static_cast<int>(seconds * 1000)));
        must(complete_lap(db, id, {seconds}));
        must(set_lap_valid(db, id, true));
        return id;
    }
    std::int64_t file_row(const SetupAction& action, std::string type = "understeer",
                          std::string source = "history", std::int32_t lap = 0) {
        return insert_setup_issue(db, {.session_id = *live,
                                       .issue_type = std::move(type),
                                       .severity = "medium",
                                       .affected_area = std::string(lever(action.parameter).name),
                                       .confidence = 80,
                                       .lap_number = lap,
                                       .source = std::move(source),
                                       .action_json = setup_action_to_json(action)})
            .value();
    }
    void store_snapshot(const ManagedSetup& setup, bool is_proposal = false,
                        VariantKey variant = practice_dry) {
        SetupSnapshot snapshot = snapshot_of(setup, variant);
        snapshot.car = seat.car;
        snapshot.track = seat.track_key;
        snapshot.session_id = std::to_string(*live);
        snapshot.created_at = db.now();
        snapshot.is_proposal = is_proposal;
        must(insert_setup_snapshot(db, snapshot));
    }
    // An expression over its columns, as a text
    std::string row_says(std::int64_t id, const std::string& expression) {
        const std::string sql =
            "SELECT IFNULL(" + expression + ", 'null') || '' FROM setup_issues WHERE issue_id = ?1";
        return db.row<std::string>(database::Sql::assembled(sql), id).value();
    }

    StoreFolder folder;
    ManualClock& clock = folder.clock;
    const std::filesystem::path home = folder.path / "home";
    Database db = Database::open(folder.files, folder.program).value();  // the test's own
    database::Store store{Database::open(folder.files, folder.program).value(),
                          Database::open_read_only(folder.files, folder.program).value(),
                          Database::open_samples(folder.files, folder.program).value()};
    telemetry::lmu::Garage garage;
    Texts texts{1, {}};
    Exporter exporter{{store, baselines(), garage, texts, home, folder.path}};
    Seat seat = seat_of(names::GameKind::ACC, "porsche_992_gt3_r", "monza");
    std::optional<std::int64_t> live;
};

}
