/*
 * Turns requests about setups into jobs for the exporter, which hands each one the `Workbench`
 * when it runs. A job owns copies of what it needs, since the caller may have gone on by then.
 * `export_order` condenses a telemetry frame into an order, and `post_export` carries it out and
 * sends back the result or the error. The other jobs send no answer: they learn pressures, change
 * a setup, add slides or mark rows, and all but the first publish the driven car afterwards.
 */
#include "setups/exporter/orders.h"

#include "base/contain.h"
#include "base/row_for.h"
#include "database/setups/issues.h"
#include "setups/exporter/export_road.h"
#include "setups/exporter/learned_reference.h"
#include "setups/exporter/workbench.h"
#include "setups/log_target.h"
#include "setups/or_zero.h"
#include "setups/pipeline/record.h"
#include "telemetry/frame/telemetry_data.h"

namespace setups {
namespace {

using database::Database;

struct OrderKind {
    std::string_view name, failure;
};
// In the order of Occasion
constexpr std::array<OrderKind, 6> kinds{{
    {"setup for a new session", "Failed to auto-export setup"},
    {"setup for new weather", "Failed to auto-export setup"},
    {"mid-session setup", "CVX-2992 mid-session apply failed"},
    {"pressure correction", "Failed to export corrected setup"},
    {"setup from the menus", "Menu pre-export failed"},
    {"setup for the race garage", "CVX-5829: pre-race garage export failed"},
}};

// Runs inside one `StoreWriter::write`: the first error leaves through TRY before the commit, so
// the whole batch is marked or none of it.
Result<> mark_announced(Database& db, const Announced& announced, const PassContext& context) {
    const std::string variant = announced.variant.text();
    for (const auto& [id, session] : announced.rows) {
        // On false the row is passed over, without a log line or a recorded change.
        if (!TRY(database::mark_issue_applied(db, id, {variant, session, {}}))) continue;
        step_log.info("[SETUP] CVX-4999: in-car issue {} has been announced, marking it applied to {}", id,
                      variant);
        // Matched by issue id. A row without a change is still marked, it just adds nothing to the
        // record.
        const auto told = std::ranges::find(announced.changes, id, &AppliedChange::issue_id);
        if (told != announced.changes.end()) TRY(record_change(db, *told, context));
    }
    return {};
}

// Asks for the seat that is already published, so the comparison in `Workbench::publish` holds
// whichever car the rows belonged to.
void publish_driven_car(Workbench& bench) { bench.publish(Seat(bench.published.get()->seat)); }

}

bool PressureCorrection::is_worth_loading() const {
    constexpr float least_psi = 0.25F;
    return !driven_psi || !std::ranges::equal(cold_psi, *driven_psi, [](float wanted, float driven) {
        return std::fabs(wanted - driven) < least_psi;
    });
}

// `moved` stays all false here, so `correction.is_empty()` holds until the caller fills in the
// pressures. A rain intensity that the frame lacks counts as 0.
ExportOrder export_order(Occasion occasion, const Seat& seat, const telemetry::TelemetryData& frame,
                         std::optional<std::int64_t> session_id, float green_at_ms) {
    const telemetry::SessionContext& session = frame.session;
    return {.occasion = occasion,
            .seat = seat,
            .variant = variant_of(frame),
            .session_id = session_id,
            .lap_number = frame.lap_number,
            .air_temp = session.ambient_temp,
            .track_temp = session.track_temp,
            .live = live_car(frame),
            .race = race_facts(frame, green_at_ms),
            .correction = {.rain_intensity = session.rain_intensity.value_or(0),
                           .wetness = session.wetness_level(),
                           .fuel_l = or_zero(frame.fuel.if_told())}};
}

void post_export(const Exporter& exporter, ExportOrder order, Sender<ExportAnswer> answers) {
    const OrderKind kind = row_for(kinds, order.occasion);
    // Must be built before the lambda below moves `order` away.
    std::string subject = fmt::format("{}|{}|{}", order.seat.car, order.seat.track_key, order.variant.text());
    auto work = [kind, order = std::move(order), answers = std::move(answers)](Workbench& bench) {
        Result<Exported> result;
        // An exception becomes an error text here, so that the answer below is sent in either
        // case.
        if (const auto thrown = contain(kind.name, [&] { result = export_setup(bench, order); }))
            result = fail("{}", *thrown);
        if (!result) step_log.info("[SETUP] {}: {}", kind.failure, result.error().text);
        answers.try_send({order, std::move(result)});
    };
    exporter.post({std::string(kind.name), std::move(subject), std::move(work)});
}

void post_right_pressures(const Exporter& exporter, ExportOrder order) {
    exporter.post({.name = "right pressures", .work = [order = std::move(order)](Workbench& bench) {
                       learn_reference(bench.writer, order);
                   }});
}

// `change` runs later, within the job: whatever it refers to must still exist then.
void post_setup_change(const Exporter& exporter, const Seat& seat,
                       std::function<void(ManagedSetup&)> change) {
    exporter.post({.name = "setup change", .work = [seat, change = std::move(change)](Workbench& bench) {
                       change(bench.setup_of(seat));
                       bench.publish(seat);
                   }});
}

void post_slides(const Exporter& exporter, const Seat& seat, const EventCounts& events) {
    using enum Event;
    // Picked out now, as `events` is only a reference to something of the caller's.
    const database::Slides slides{1,
                                  {events[understeer], events[slow_understeer], events[fast_understeer]},
                                  {events[oversteer], events[slow_oversteer], events[fast_oversteer]}};
    exporter.post({.name = "slides of a lap", .work = [seat, slides](Workbench& bench) {
                       bench.book.add_slides(bench, slides);
                       bench.publish(seat);
                   }});
}

void post_rows_announced(const Exporter& exporter, Announced announced) {
    if (announced.rows.empty()) return;
    // No retry: it might come after the news that the line was never heard.
    exporter.post(
        {.name = "announced rows", .work = [announced = std::move(announced)](Workbench& bench) {
             // Looked up before the write, so that the store is not held while car data is read.
             const KnownCar car = bench.car_of(announced.seat);
             const Result<> marked = bench.writer.write([&](Database& db) {
                 return mark_announced(db, announced, {.car = car, .variant = announced.variant});
             });
             if (!marked)
                 step_log.info(
                     "[SETUP] CVX-4999: leaving announced in-car row(s) pending to be re-offered: {}",
                     marked.error().text);
             publish_driven_car(bench);
         }});
}

void post_rows_reopened(const Exporter& exporter, std::vector<coaching::InCarRow> rows) {
    if (rows.empty()) return;
    // May run again as a retry, so it keeps its own rows and counts from 0 in each run.
    const auto reopen = [rows = std::move(rows)](Database& db) -> Result<> {
        int returned = 0;
        for (const auto& [id, session] : rows)
            returned += TRY(database::clear_issue_applied(db, id, session));
        step_log.info(
            "[SETUP] CVX-5967 {} of {} in-car row(s) dropped unspoken (session change, disconnect, reset or "
            "TTS "
            "flush) are pending again",
            returned, rows.size());
        return {};
    };
    exporter.post({.name = "unheard rows", .work = [reopen](Workbench& bench) {
                       bench.writer.write_or_retry("CVX-5967 return of in-car rows to pending", reopen);
                       publish_driven_car(bench);
                   }});
}

}
