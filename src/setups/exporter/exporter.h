#pragma once
#include "base/channel.h"
#include "base/guarded.h"
#include "database/setups/tyre_pressures.h"
#include "setups/cars/ac_car_files.h"
#include "setups/cars/limits.h"
#include "setups/events.h"
#include "setups/exporter/last_export.h"
#include "setups/exporter/unsaved_setup.h"
#include "setups/issues/lever_history.h"
#include "setups/managed_setup.h"
#include "setups/seat.h"

#include <functional>
#include <thread>

class Texts;
namespace database {
struct Store;
}
namespace telemetry {
struct TelemetryData;
namespace lmu {
class Garage;
}
}

namespace setups {

class BaselineStore;
struct Workbench;

// All that the loop may not read for itself about the car that is driven.
struct PreparedCar {
    Seat seat;  // of no car until one was prepared
    Result<CarSetupLimits> limits = fail("no car");
    std::optional<AcPressureWindow> pressure_window;
    LeverHistory levers;
    EventCounts earlier_slides;  // on these bars and this wing
    bool has_history = false;
    std::optional<database::TirePressureReference> learned_pressures;  // in the weather of the setup
    ManagedSetup setup;
};

struct ExporterParts {
    database::Store& store;
    BaselineStore& baselines;
    telemetry::lmu::Garage& lmu_garage;
    const Texts& texts;
    std::filesystem::path home, data_folder;
};

// The one thread that owns the stored setups, opens the setup files and runs the long reads. The loop decides
// when, and posts an order. An order carries all that it needs, and the channel for its answer if it has one:
//
//     exporter.post({.name = "prepare", .work = [seat](Workbench& bench) { bench.prepare(seat); }});
class Exporter {
public:
    struct Order {
        std::string name;  // under which it is reported when it throws
        // Unless empty: an order of the same name and subject that still waits gives way to this one.
        std::string subject = {};
        std::function<void(Workbench&)> work;
    };

    explicit Exporter(ExporterParts parts);
    ~Exporter();  // works off what was posted

    void post(Order order) const;  // never waits
    // Until all that was posted is done. False: not in time.
    bool drain(std::chrono::milliseconds limit) const;

    [[nodiscard]] std::shared_ptr<const PreparedCar> prepared() const { return prepared_.get(); }
    [[nodiscard]] std::shared_ptr<const LastExport> last_export() const { return last_export_.get(); }
    [[nodiscard]] std::optional<UnsavedSetup> unsaved() const { return *unsaved_.get(); }

private:
    void work_off(Receiver<Order> orders);

    ExporterParts parts_;
    Snapshot<PreparedCar> prepared_;
    Snapshot<LastExport> last_export_;
    Snapshot<std::optional<UnsavedSetup>> unsaved_;
    std::jthread thread_;
    Sender<Order> orders_;  // goes first, which ends the thread
};

// As the newest file of this session has them, or as a correction has left them since. None: it has had no
// file for a car like this one.
[[nodiscard]] std::optional<PerWheel<float>> filed_cold_pressures(const Exporter& exporter,
                                                                  const telemetry::TelemetryData& frame);

}
