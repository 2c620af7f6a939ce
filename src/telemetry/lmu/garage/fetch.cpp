/*
 * Asks the garage pages about one car and puts the answers into Garage. The summary comes first,
 * because without an install folder and a known model the other pages are not asked; then come the
 * classes from SessionSetup and the settings from CarSetupOverview. Most results are stored under
 * the visit, so Garage refuses them once the car or its generation has changed. In a fetch that
 * need not be complete, a missing page is logged and what was known before stays.
 */
#include "telemetry/lmu/garage/fetch.h"

#include "base/text.h"
#include "names/lmu_cars.h"
#include "telemetry/lmu/rest/log_target.h"
#include "telemetry/shared/log_text.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

namespace telemetry::lmu {
namespace {

// False: the car's setups cannot be found, so there is no use for the rest.
bool take_summary(Garage& garage, const GarageVisit& visit, const GarageSummary& summary) {
    const std::string livery = summary.livery().value_or("none");
    // Stored before the folder is looked at, so the fixed setup flag is kept even when the fetch
    // ends here.
    const bool stored =
        garage.store(visit, [&](LoadedCar& car) { car.fixed_setup_race = summary.fixedSetupRace; });
    rest_target.info("[LMU_API] garage/summary: livery={} fixedSetupRace={} applied={}", livery,
                     option_text(summary.fixedSetupRace), stored);
    const auto folder = summary.install_folder();
    if (!folder) {
        rest_target.info("[LMU_API] garage/summary for {} carried no install folder", visit.car);
        return false;
    }
    const auto model = names::lmu_car_model(*folder);
    // Goes by the car's name alone and not by the visit: the folder belongs to the car and stays
    // right when a new session begins during the request.
    const bool is_here = garage.store_folder(visit.car, *folder);
    rest_target.info("[LMU_API] garage/summary: livery={} folder={} tree={} model={} applied={}", livery,
                     *folder, summary.car->fullPathTree.value_or("none"), model.value_or("none"), is_here);
    return is_here && model.has_value();
}

// The part of the SessionSetup answer that is used. Without desc there is nothing to compare, and
// take_classes accepts the classes as they are.
struct SelectedCar {
    std::vector<std::string> classes;
    std::optional<std::string> desc;
};
constexpr auto description(Of<SelectedCar>) {
    return record("SelectedCar", field<&SelectedCar::classes>(), field<&SelectedCar::desc>());
}
struct SessionSetup {
    SelectedCar selectedCar;
};
constexpr auto description(Of<SessionSetup>) {
    return record("SessionSetup", field<&SessionSetup::selectedCar>());
}

void take_classes(Garage& garage, const GarageVisit& visit, const SelectedCar& car) {
    const auto log = [&](const std::string& what) {
        rest_target.info("[LMU_API] CVX-5831: SessionSetup {}", what);
    };
    if (car.classes.empty())
        return log(fmt::format("carried no classes for {}, keeping the livery header", visit.car));
    // The page describes the car that is selected at the moment of the answer, which may no longer
    // be that of the visit. Blanks at the ends do not count as a difference.
    if (car.desc && trim(*car.desc) != trim(visit.car))
        return log(
            fmt::format("describes {}, not {}, keeping the livery header", trim(*car.desc), visit.car));
    // The list becomes one string with single blanks: "A" and "B" give "A B".
    const std::string classes = fmt::format("{}", fmt::join(car.classes, " "));
    const bool stored = garage.store(visit, [&](LoadedCar& loaded) { loaded.garage_classes = classes; });
    log(fmt::format("classes for {}: {} applied={}", visit.car, classes, stored));
}

void take_settings(Garage& garage, const GarageVisit& visit, GarageValues values) {
    rest_target.info("[LMU_API] CarSetupOverview for {}: {} settings, rear wing {}, front wing {}", visit.car,
                     values.size(), garage_value_text(values, "VM_REAR_WING"),
                     garage_value_text(values, "VM_FRONT_WING"));
    // Checks the name only, not the generation. It is needed because store_values below does not
    // check whether the car is still loaded.
    if (!garage.loaded(visit.car)) {
        rest_target.info("[LMU_API] CarSetupOverview for {} dropped: {} is no longer the loaded car",
                         visit.car, visit.car);
        return;
    }
    // Labels that cannot be read store nothing, so a pressure stored earlier in this generation is
    // not wiped out.
    if (const auto cold = garage_cold_pressures(values)) {
        const bool stored = garage.store(visit, [&](LoadedCar& car) { car.cold_pressures = cold; });
        rest_target.info("[LMU_API] garage cold pressures for {}: {:.1f} psi applied={}", visit.car,
                         fmt::join(*cold, " "), stored);
    } else {
        const auto label = value_of(values, "WM_PRESSURE-W_FL");
        rest_target.info(
            "[LMU_API] garage cold pressures for {} unreadable (FL label '{}'), keeping the estimate",
            visit.car, label ? label->text : "");
    }
    const auto balance = value_of(values, brake_balance), fuel = value_of(values, fuel_level);
    // Both go in together under one lock, and a missing one clears what was stored before.
    const bool stored = garage.store_setup_pair(visit, balance, fuel);
    rest_target.info("[LMU_API] garage setup for {}: brake balance {}, fuel level {} applied={}", visit.car,
                     setting_text(balance), setting_text(fuel), stored);
    // Must be last, since values is moved away here. The settings are kept by car name and so
    // outlive the visit.
    garage.store_values(visit.car, std::move(values));
}

}

// As ask does, but for a page taken as a plain tree. The code of the error is kept, so callers can
// still tell "unavailable" from the rest.
Result<Json> ask_tree(const RestClient& client, std::string_view page) {
    return client.get(page).map_error([&](const Error& error) {
        return Error{fmt::format("{} {}", page, error.text), error.code};
    });
}

Result<> fetch_garage(const RestClient& client, Garage& garage, const GarageVisit& visit,
                      const GarageSummary& summary, bool complete) {
    // A car without folder or known model counts as success, even for a complete fetch.
    if (!take_summary(garage, visit, summary)) return {};

    const auto setup = ask<SessionSetup>(client, "garage/UIScreen/SessionSetup");
    if (setup) {
        take_classes(garage, visit, setup->selectedCar);
    } else {
        rest_target.info("[LMU_API] CVX-5831: SessionSetup unavailable for {}, keeping the livery header: {}",
                         visit.car, setup.error().text);
        // The page's own code is replaced by rest_failed, so even a screen that was merely
        // unavailable reaches the caller as a failure. Without complete, the overview is still
        // asked.
        if (complete) return fail_with(rest_failed, setup.error().text);
    }

    const auto overview = ask_tree(client, "garage/UIScreen/CarSetupOverview");
    if (!overview) {
        rest_target.info("[LMU_API] CarSetupOverview unavailable for {}, keeping the generic limits: {}",
                         visit.car, overview.error().text);
        if (complete) return fail_with(rest_failed, overview.error().text);
        return {};
    }
    take_settings(garage, visit, garage_values(*overview));
    return {};
}

void run_garage_fetch(const RestClient& client, Garage& garage, const GarageVisit& visit) {
    const auto summary = ask<GarageSummary>(client, "garage/summary");
    // The result can be dropped: with complete false, fetch_garage has no path that returns an
    // error.
    if (summary) return void(fetch_garage(client, garage, visit, *summary, false));
    rest_target.info("[LMU_API] garage/summary unavailable for {}, keeping the livery match: {}", visit.car,
                     summary.error().text);
}

}
