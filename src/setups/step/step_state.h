#pragma once
#include "driving/driving_snapshot.h"
#include "driving/tick/pending_writes.h"
#include "setups/evidence/collector.h"
#include "setups/evidence/electronics.h"
#include "setups/exporter/export_watch.h"
#include "setups/exporter/exporter.h"
#include "setups/exporter/orders.h"
#include "setups/history/fold.h"
#include "setups/issues/issue_aggregator.h"
#include "setups/step/change_lines.h"
#include "setups/step/dial_in_lines.h"
#include "setups/step/events.h"
#include "setups/step/pressure_decision.h"
#include "setups/step/session_watch.h"
#include "setups/step/setup_step.h"
#include "setups/step/tyre_sets.h"
#include "telemetry/frame_tick.h"
#include "telemetry/race_clock.h"

namespace setups {

// Ticks of the loop: two seconds, and ten
inline constexpr std::uint32_t sample_every = 61, analyse_every = 305;

// All that belongs to one car on one track.
struct Seated {
    Seated(Seat driven, const Texts& texts) : seat(std::move(driven)), aggregator(texts) {}

    Seat seat;
    std::shared_ptr<const PreparedCar> prepared;  // null until the exporter has answered
    evidence::Collector collector;
    evidence::ElectronicsCapture electronics;
    evidence::BiasCapture bias;
    std::optional<evidence::DialledIn> dialled_in;  // as it was remembered last
    IssueAggregator aggregator;
    driving::KerbFigures kerbs_before_lap;
    SessionWatch watch;
    TyreSets tyre_sets;
    std::uint32_t run = 0;  // as the events of the drive count them
    std::optional<std::int64_t> seeded_session;
    bool bars_are_ahead = false;    // in a file that he has not loaded yet
    bool baseline_is_fresh = true;  // no session has ended since the setup was built from it
};

using Answers = std::pair<Sender<ExportAnswer>, Receiver<ExportAnswer>>;

// All that belongs to one session, as the watch tells them apart.
struct SessionState {
    Instant began_at = {};
    std::int32_t began_on_lap = 0;

    struct PendingExport {
        bool is_session_change = false;
        std::optional<Instant> since;  // none: the game tells no temperatures yet
    };
    std::optional<PendingExport> pending = {};
    int retries = 0;
    // What the game's folder would not take. It is tried again in the box, where the driver can load it.
    std::optional<Occasion> refused = {};
    Instant tried_at = {};
    bool gets_no_file = false;                       // the game has no folder, or the series a fixed setup
    Answers answers = make_channel<ExportAnswer>();  // those to an earlier session's orders go nowhere
    bool awaits_answer = false;

    HeldLines lines = {};
    std::filesystem::path announced_file = {};  // the last one
    AnnouncedTargets announced = {};
    bool told_of_early_analysis = false;

    struct {
        std::string tried;  // the signature of the last pass
        bool has_exported = false;
    } mid_session = {};
    struct {
        std::optional<Instant> corrected_at;
        PerWheel<std::optional<std::pair<PressureVerdict, std::int32_t>>> last_decisions;
        bool has_reminded = false, was_audited = false, waits_for_tyres = false, are_remembered = false;
    } pressures = {};
};

using CarAndTrack = std::pair<std::string, std::string>;

struct StepState {
    StepParts parts;
    std::optional<Seated> car = {};
    SessionState session = {};
    ExportWatch book = ExportWatch(parts.exporter);
    struct {
        CarAndTrack pair;
        Answers answers = make_channel<ExportAnswer>();
        bool is_untold = false;
    } menus = {};
    std::set<CarAndTrack> told_of_no_baseline = {};
    bool told_of_refusal = false;
    driving::PendingWrites writes = {};
    HistoryKeeper history = {};
    telemetry::RaceClock race_clock = {};
    bool data_stands_still = false;
    bool queue_hears_of_session = false;  // as soon as it is free
    std::optional<Instant> out_of_pits_since = {};
    evidence::BottomingLimits published_limits = {};

    // For the log
    rules::LogPace analysis_inputs = {};
    std::uint32_t told_steering_readings = 0;
    std::optional<Instant> told_steering_at = {};
};

// The step is one record and these functions on it. Unless they are about the menus, there is a car.

// setup_step.cpp
bool write_what_waits(StepState& state);  // false: the store is busy
void remember_levels(StepState& state, const evidence::DialledIn& levels);
[[nodiscard]] coaching::CoachingMessage engineers_line(std::string key,
                                                       coaching::Priority priority = coaching::Priority::high,
                                                       coaching::Trigger trigger = {});

// samples.cpp, analysis.cpp
void take_sample(StepState& state, const telemetry::FrameTick& tick);
// None: it was not time for a pass.
[[nodiscard]] std::optional<Findings> analyse(StepState& state, const telemetry::FrameTick& tick);

// session_export.cpp
[[nodiscard]] bool writes_files(const StepState& state, const telemetry::FrameTick& tick);
[[nodiscard]] ExportOrder order_for(const StepState& state, Occasion occasion,
                                    const telemetry::FrameTick& tick);
void post(StepState& state, ExportOrder order);
void export_when_due(StepState& state, const telemetry::FrameTick& tick, const SessionWatch::News& news);
void take_answers(StepState& state);

// mid_session.cpp
// A file gets ten minutes and five laps to show what it can, and none follows one that was slower.
[[nodiscard]] bool may_reexport(StepState& state, const telemetry::FrameTick& tick);
// Whether these findings are worth a new file.
[[nodiscard]] bool opens_mid_session_pass(StepState& state, const telemetry::FrameTick& tick,
                                          IssueList issues);

// pressure_correction.cpp
// None: there is nothing to correct, or it is not the time.
[[nodiscard]] std::optional<ExportOrder> correct_pressures(StepState& state, const telemetry::FrameTick& tick,
                                                           bool has_new_readings);

// menus.cpp, electronics_sync.cpp
void export_from_menus(StepState& state, const telemetry::MenuContext& menu);
void tell_of_menu_export(StepState& state);
void sync_electronics_at_session_end(StepState& state, const telemetry::TelemetryData& frame);

}
