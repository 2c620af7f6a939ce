#include "setups/exporter/exporter.h"

#include "base/threads.h"
#include "database/open_at_start.h"
#include "setups/conditions.h"
#include "setups/exporter/workbench.h"
#include "setups/garages/garage.h"
#include "setups/log_target.h"
#include "telemetry/frame/telemetry_data.h"

namespace setups {
namespace {

Result<database::Database> open_own_connection(database::Store& store) {
    const auto [files, program] =
        store.read.with([](database::Database& db) { return std::pair(db.files(), db.program()); });
    auto db = TRY(database::Database::open_read_only(files, program));
    if (const auto attached = db.attach_samples(); !attached)
        setup_log.warning("[SETUP] The exporter reads laps without their fuel: {}", attached.error().text);
    return db;
}

void line_up(std::deque<Exporter::Order>& waiting, Exporter::Order order) {
    if (!order.subject.empty())
        std::erase_if(waiting, [&](const Exporter::Order& older) {
            return older.name == order.name && older.subject == order.subject;
        });
    waiting.push_back(std::move(order));
}

}

Exporter::Exporter(ExporterParts parts) : parts_(std::move(parts)) {
    auto [sender, receiver] = make_channel<Order>();
    orders_ = std::move(sender);
    thread_ = start_thread("setup-exporter",
                           [this, orders = std::make_shared<Receiver<Order>>(std::move(receiver))](
                               const std::stop_token&) { work_off(std::move(*orders)); });
}

Exporter::~Exporter() = default;

void Exporter::post(Order order) const { orders_.send(std::move(order)); }

bool Exporter::drain(std::chrono::milliseconds limit) const {
    auto channel = make_channel<std::monostate>();
    post({.name = "drain", .work = [done = std::move(channel.first)](Workbench&) { done.send({}); }});
    return channel.second.receive_for(limit).has_value();
}

void Exporter::work_off(Receiver<Order> orders) {
    auto db = open_own_connection(parts_.store);
    if (!db) return setup_log.error("[SETUP] The exporter cannot open the database: {}", db.error().text);
    Workbench bench{.parts = parts_,
                    .db = std::move(*db),
                    .published = prepared_,
                    .unsaved = unsaved_,
                    .book = ExportBook(last_export_)};
    std::deque<Order> waiting;
    const auto next = [&] {
        if (!waiting.empty()) return orders.try_receive();
        return bench.writer.has_retries() ? orders.receive_for(std::chrono::seconds(1)) : orders.receive();
    };
    while (!waiting.empty() || !orders.ended()) {
        while (auto order = next()) line_up(waiting, std::move(*order));
        contain("setup retries", [&] { bench.writer.retry_what_is_due(); });
        if (waiting.empty()) continue;
        const Order order = std::move(waiting.front());
        waiting.pop_front();
        contain(order.name, [&] { order.work(bench); });
    }
}

std::optional<PerWheel<float>> filed_cold_pressures(const Exporter& exporter,
                                                    const telemetry::TelemetryData& frame) {
    const auto prepared = exporter.prepared();
    const auto last = exporter.last_export();
    const VariantKey variant = variant_of(frame);
    if (last->number == 0 || last->wet != variant.wet || last->seat != prepared->seat
        || last->seat.car != frame.car)
        return std::nullopt;
    PerWheel<float> cold = prepared->setup.variant(variant).tyre_pressures_psi;
    if (const auto in_file = garage_or_none(last->seat.game).psi_in_file)
        for (std::size_t wheel = 0; wheel < 4; ++wheel)
            cold[wheel] = in_file(prepared->setup, wheel, cold[wheel]);
    return cold;
}

}
