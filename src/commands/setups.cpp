/*
 * Registers the commands about car setups: planned and applied changes, the file in the garage,
 * missing baselines and how a setup evolved. The lists of changes are fetched from the database
 * first and then have their descriptions rewritten for a driver who does not use metric units.
 * Questions about the present moment are answered from what the garage, the game connection and
 * the exporter hold, without a query through the store.
 */
#include "commands/all.h"
#include "commands/reading.h"
#include "database/setups/advice.h"
#include "settings/settings_store.h"
#include "setups/baselines/baseline_lookup.h"
#include "setups/baselines/baseline_store.h"
#include "setups/exporter/exporter.h"
#include "setups/history/evolution.h"
#include "setups/planned_changes.h"
#include "setups/step/garage_setup.h"
#include "setups/value_display.h"
#include "telemetry/game_connection.h"

namespace commands {
namespace {

struct NewestChanges {
    std::optional<std::int64_t> limit;
};
constexpr auto description(Of<NewestChanges>) {
    return record("NewestChanges", field<&NewestChanges::limit>());
}

struct OfSetup {
    std::string car, track;
    std::optional<std::string> game;
};
constexpr auto description(Of<OfSetup>) {
    return record("OfSetup", field<&OfSetup::car>(), field<&OfSetup::track>(), field<&OfSetup::game>());
}

struct InGarage {
    std::optional<std::string> game;
    std::optional<std::string> car, track;  // none: those that are driven, of which no lap is stored yet
};
constexpr auto description(Of<InGarage>) {
    return record("InGarage", field<&InGarage::game>(), field<&InGarage::car>(), field<&InGarage::track>());
}

// Rewrites the descriptions in place, in the fetched lists and not in the database. With metric
// units they stay as they came.
void in_his_units(auto& changes, const settings::Config& config, const Texts& texts) {
    if (config.ui.units == settings::DisplayUnits::metric) return;
    for (auto& change : changes)
        change.description = database::advice_in_imperial_units(texts, change.description);
}

}

void add_setups(Commands& commands) {
    commands.add(In::pool, "get_setup_plans",
                 [](database::Store& store, const settings::SettingsStore& settings, const Texts& texts) {
                     constexpr std::size_t most_changes = 12;
                     // One get serves both the flag for the query and the units further down, so
                     // both come from the same settings.
                     const auto chosen = settings.get();
                     const bool writes_files = chosen->setup_engineer.auto_apply_enabled;
                     auto plans = store.read.with([&](database::Database& db) {
                         return setups::get_planned_changes(db, texts, most_changes, writes_files);
                     });
                     // Must come before the loop, which dereferences plans. The error is logged
                     // and still handed to the page.
                     if (!plans) {
                         log_warning("[SETUP] get_setup_plans failed: {}", plans.error().text);
                         return plans;
                     }
                     // Each plan carries two lists, and both need the units. The read handle is no
                     // longer held here.
                     for (database::SetupPlan& plan : *plans)
                         for (auto* changes : {&plan.changes, &plan.awaiting})
                             in_his_units(*changes, *chosen, texts);
                     return plans;
                 });
    commands.add(In::order, "get_garage_setup",
                 [](const setups::GarageSetup& in_garage) -> std::optional<std::string> {
                     const auto file = in_garage.file.get();
                     std::error_code unreadable;
                     // With an error code exists does not throw: a path that cannot be checked
                     // counts as missing, and the page gets no name.
                     if (!std::filesystem::exists(*file, unreadable))
                         return std::nullopt;  // he may delete it
                     // Drops the folder and the last extension only: "cars/quali.v2.svm" becomes
                     // "quali.v2".
                     return file->stem().string();
                 });
    commands.add<InGarage>(
        In::pool, "lacks_base_setup",
        [](const InGarage& asked, const setups::GarageSetup& in_garage, setups::BaselineStore& baselines) {
            const auto game = names::game_id_from_str(asked.game.value_or(""));
            // First the baselines are asked about the car and track the page named. If that does
            // not settle it, or the game has no id, the seat noted by the garage decides.
            if (game && is_without_baseline(baselines, *game, asked.car, asked.track)) return true;
            const auto seat = in_garage.has_no_baseline_for.get();
            // A request without a game ends here with false, because an empty optional equals no
            // id.
            if (!*seat || names::game((*seat)->game).id != asked.game) return false;
            const names::CarName car = (*seat)->stored_car();
            // A car or track left out is replaced by the seat's own and so matches. With a seat at
            // track key "spa", asking for no track or for "spa" passes this half and "monza" fails
            // it. Cars are compared by key, not by their text.
            return car.key() == names::CarName{asked.car.value_or(car.text)}.key()
                   && (*seat)->track_key == asked.track.value_or((*seat)->track_key);
        });
    commands.add(In::order, "has_fixed_setup", [](const telemetry::GameConnection& connection) {
        // Taken once, so the frame that is tested is the frame that is read. Before the first
        // frame the answer is false.
        const auto last = connection.last_frame.get();
        return last->frame && last->frame->session.fixed_setup;
    });
    commands.add(In::order, "get_unsaved_setup",
                 [](const setups::Exporter& exporter) { return exporter.unsaved(); });
    commands.add<NewestChanges>(In::pool, "get_applied_setup_changes",
                                [](const NewestChanges& asked, database::Store& store,
                                   const settings::SettingsStore& settings, const Texts& texts) {
                                    // The lock is a temporary that ends with this statement, so
                                    // the read handle is free again before the units are handled.
                                    // Without a limit, 200 is passed.
                                    auto changes = setups::get_applied_setup_changes(
                                        *store.read.lock(), texts, asked.limit.value_or(200));
                                    // A failed result has no list to rewrite and is returned as it
                                    // is.
                                    if (changes) in_his_units(*changes, *settings.get(), texts);
                                    return changes;
                                });
    commands.add(In::pool, "get_setup_evolution_combos",
                 [](database::Store& store) { return store.read.with(setups::get_setup_evolution_combos); });
    add_query<OfSetup>(
        commands, "get_setup_evolution_data", [](database::Database& db, const OfSetup& asked) {
            return setups::get_setup_evolution_data(db, {asked.car}, {asked.track}, asked.game);
        });
}

}
