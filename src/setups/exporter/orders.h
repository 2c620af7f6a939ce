#pragma once
#include "base/channel.h"
#include "base/result.h"
#include "coaching/line.h"
#include "setups/conditions.h"
#include "setups/events.h"
#include "setups/pipeline/applied_change.h"
#include "setups/pipeline/live_values.h"
#include "setups/pipeline/pressure_outcome.h"
#include "setups/pipeline/race_fuel.h"
#include "setups/seat.h"

#include <filesystem>
#include <functional>

// What the exporter can be asked for:
//
//     ExportOrder order = export_order(Occasion::session_change, seat, frame, session_id, green_at_ms);
//     order.race.pace_s = ...;
//     post_export(exporter, std::move(order), answers);
namespace setups {

class Exporter;

enum class Occasion : std::uint8_t {
    session_change,       // with the file for the other weather, and in LMU that for the race ahead
    weather_change,       // the same
    mid_session,          // a file only if a finding or the correction of the pressures changes something
    pressure_correction,  // the same, but of the findings only those about pressures
    menus,                // the game has named car and track, and nothing else
    race_garage           // LMU has loaded a race that nobody drives yet
};

struct PressureCorrection {
    PerWheel<float> cold_psi{};  // as they shall be
    PerWheel<bool> moved{};
    PerWheel<std::optional<float>> hot_psi;  // as they were measured
    PerWheel<float> target_hot_psi{};
    std::int32_t rain_intensity = 0;
    float wetness = 0, fuel_l = 0;
    bool is_only_learned = false;  // no file: a race has locked the setup, or the driver wants none
    std::optional<PerWheel<float>> driven_psi = {};  // cold, on which they were measured

    [[nodiscard]] bool is_empty() const { return moved == PerWheel<bool>{}; }
    // For a tenth or two nobody is sent to the garage.
    [[nodiscard]] bool is_worth_loading() const;
};

// All that an export needs of the frame and the settings.
struct ExportOrder {
    Occasion occasion = Occasion::session_change;
    Seat seat;
    VariantKey variant = practice_dry;
    std::optional<std::int64_t> session_id = {};
    std::int32_t lap_number = 0;
    std::optional<std::int32_t> air_temp = {}, track_temp = {};  // Celsius
    LiveCar live = {};
    RaceFacts race = {};
    PressureCorrection correction = {};
};

// The caller adds what no frame shows: consumption, pace and `plans_stops` of `race`; the pressures of
// `correction`.
[[nodiscard]] ExportOrder export_order(Occasion occasion, const Seat& seat,
                                       const telemetry::TelemetryData& frame,
                                       std::optional<std::int64_t> session_id, float green_at_ms);

struct Exported {
    // None: mid-session nothing was to be changed, or the pressures were only to be learned.
    std::optional<std::filesystem::path> path;
    std::vector<AppliedChange> changes;
    bool is_as_before = false;  // the file lay there, byte for byte
    PressureOutcome pressures = PressureOutcome::plain;
    bool has_gone_back = false;         // without changes that had surely cost the driver time
    bool is_as_good_as_loaded = false;  // what he drives on hardly differs from it
};

// Errors with a code: `no_baseline` (formats/setup_file.h), and these.
enum ExportError : std::uint8_t { no_setup_folder = 3, store_busy, no_baseline_before_garage, fixed_setup };

struct ExportAnswer {
    ExportOrder order;
    Result<Exported> result;
};

// Never waits. An order that gives way to a newer one of its kind is not answered; every other one is.
void post_export(const Exporter& exporter, ExportOrder order, Sender<ExportAnswer> answers = {});

// That nothing was to be corrected. No file follows.
void post_right_pressures(const Exporter& exporter, ExportOrder order);

// For what the car has shown: measured levels, the tyre set.
void post_setup_change(const Exporter& exporter, const Seat& seat, std::function<void(ManagedSetup&)> change);

// Of a clean lap
void post_slides(const Exporter& exporter, const Seat& seat, const EventCounts& events);

// In-car changes that the driver has been told of, or has made unasked.
struct Announced {
    Seat seat;
    VariantKey variant = practice_dry;
    std::vector<coaching::InCarRow> rows = {};
    std::vector<AppliedChange> changes = {};  // as he was told them, from what his car had
};
void post_rows_announced(const Exporter& exporter, Announced announced);
// Their line was never heard after all: they are pending again.
void post_rows_reopened(const Exporter& exporter, std::vector<coaching::InCarRow> rows);

}
