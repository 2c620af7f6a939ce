#include "driving/tick/analyses.h"

#include "driving/tick/analysis.h"

#include <algorithm>
#include <stdexcept>

namespace driving {
namespace {

Place place_of(Cadence cadence) {
    if (cadence == Cadence::lap_end) return Place::lap_end;
    return cadence == Cadence::after_laps ? Place::after_laps : Place::on_track;
}

// The busier the computer, the rarer the costly work.
std::uint32_t spacing(const Tick& tick) {
    return tick.frame_tick.divisors.coaching * names::game(tick.game).coach.spacing
           * static_cast<std::uint32_t>(std::max(tick.throttle_level, 1));
}

bool is_technique_turn(const Tick& tick, std::uint32_t turn) {
    const std::uint32_t length = 2 * spacing(tick);
    return tick.number % length == 0 && tick.number / length % 3 == turn;
}

bool is_allowed(const Gate& gate, const Tick& tick) {
    return gate.level == 0 || tick.allows(gate.level, gate.category);
}

bool is_open(const Gate& gate, const Tick& tick) {
    return (!gate.when || gate.when(tick)) && is_allowed(gate, tick);
}

void watch(const Analysis& row, void* record, const Tick& tick, Lines& lines, Analyses& all) {
    if (row.gate.when && !row.gate.when(tick)) return;
    if (is_allowed(row.gate, tick)) {
        row.watch(record, tick, lines, all);
    } else if (!row.gate.watches_for.empty() && tick.allows(1, row.gate.watches_for)) {
        Lines unheard;
        row.watch(record, tick, unheard, all);
    }
}

}

bool is_due(Cadence cadence, const Tick& tick) {
    switch (cadence) {
        case Cadence::technique_0: return is_technique_turn(tick, 0);
        case Cadence::technique_1: return is_technique_turn(tick, 1);
        case Cadence::technique_2: return is_technique_turn(tick, 2);
        case Cadence::level_5: return tick.number % (6 * spacing(tick)) == 3;
        // Also at the line, where others have something to say: a moment later it would cut them short.
        case Cadence::strategy:
            return tick.number % (15 * spacing(tick)) == 7 || tick.frame_tick.events.crossed_line;
        case Cadence::corner_pass: return tick.corner != nullptr;
        case Cadence::sector_end: return tick.sector != nullptr;
        case Cadence::lap_end: return tick.lap != nullptr;
        case Cadence::every_tick:
        case Cadence::after_laps: return true;
    }
    return false;
}

Analyses::Analyses(std::span<const Analysis> rows) {
    for (const Analysis& row : rows) entries_.push_back({&row, row.make()});
}

void* Analyses::find_if(RecordType type) const {
    for (const auto& [row, record] : entries_)
        if (row->type == type) return record.get();
    return nullptr;
}

void* Analyses::find(RecordType type) const {
    if (void* record = find_if(type)) return record;
    throw std::logic_error("asked for an analysis that has no row");
}

template <class Work>
void Analyses::each(Work work) {
    for (const Entry& entry : entries_)
        contain(
            entry.row->name, [&] { work(*entry.row, entry.record.get()); }, &known_failures_);
}

void Analyses::run_row(Place place, const Analysis& row, void* record, const Tick& tick, Lines& lines) {
    if (place == Place::on_track && row.observe) row.observe(record, tick);
    if (place_of(row.cadence) != place) return;
    lines.come_from(&row);
    if (row.watch) watch(row, record, tick, lines, *this);
    if (row.judge && is_due(row.cadence, tick) && is_open(row.gate, tick))
        row.judge(record, tick, lines, *this);
}

void Analyses::run(Place place, const Tick& tick, Lines& lines) {
    each([&](const Analysis& row, void* record) { run_row(place, row, record, tick, lines); });
    lines.come_from(nullptr);
}

void Analyses::end_lap(const Tick& tick, Lines& lines) {
    each([&](const Analysis& row, void* record) {
        if (!row.lap_done) return;
        Lines unheard;
        lines.come_from(&row);
        row.lap_done(record, tick, is_allowed(row.gate, tick) ? lines : unheard);
    });
    lines.come_from(nullptr);
}

void Analyses::heard(const WhenHeard& then, const Heard& heard) {
    const auto entry = std::ranges::find(entries_, then.record(), [](const Entry& e) { return e.row->type; });
    if (entry == entries_.end()) return;
    contain(
        entry->row->name, [&] { then(entry->record.get(), heard); }, &known_failures_);
}

void Analyses::publish(const Tick& tick, DrivingSnapshot& snapshot) {
    each([&](const Analysis& row, void* record) {
        if (row.publish) row.publish(record, tick, snapshot);
    });
}

void Analyses::reset(BelongsTo what) {
    for (Entry& entry : entries_) {
        const Analysis& row = *entry.row;
        if (row.belongs_to < what) continue;
        const auto thrown = contain(
            row.name, [&] { row.reset(entry.record.get()); }, &known_failures_);
        if (thrown) entry.record = row.make();
    }
}

std::vector<std::string_view> Analyses::names() const {
    std::vector<std::string_view> names;
    for (const Entry& entry : entries_) names.push_back(entry.row->name);
    return names;
}

}
