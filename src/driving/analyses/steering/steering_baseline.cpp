/*
 * Keeps the usual correction rate for one car and track. follow notices a change of either, starts
 * over and requests the stored median, which serves until enough corners have been driven; from
 * then on add computes the median itself and queues it for the database. A refused write is tried
 * again through save_again instead of after every corner.
 */
#include "driving/analyses/steering/steering_baseline.h"

#include "base/log.h"
#include "database/coaching/steering_baselines.h"
#include "driving/readings/upper_median.h"
#include "driving/tick/pending_writes.h"
#include "settings/settings.h"

#include <algorithm>
#include <numeric>

namespace driving {
namespace {

constexpr std::size_t enough = 30, most = 100;  // corners

std::optional<float> read_median(database::Database& db, const std::string& track, const std::string& car,
                                 std::uint32_t max_age_days) {
    const auto row = load_steering_baseline(db, {track}, {car}, max_age_days);
    // A failed read and a missing row both end as no median, but only the failure is logged here.
    if (!row) log_info("[STEERING] baseline read failed for {} / {}: {}", track, car, row.error().text);
    if (!row || !*row) return std::nullopt;
    const float median = (*row)->median_correction_rate;
    log_info("[STEERING] restored baseline median {:.2f}/s for {} / {}", median, track, car);
    return median;
}

}

void SteeringBaseline::follow(const Tick& tick) {
    const telemetry::TelemetryData& frame = tick.frame;
    // Empty names are no change: the baseline survives ticks without them.
    if (!frame.track.empty() && !frame.car.empty() && (frame.track != track_ || frame.car != car_))
        begin(tick);
    // The outer optional tells that the read has finished, the inner one that it found something.
    // An answer that comes after 30 corners is ignored.
    if (const auto answer = stored_.take(); answer && *answer && rates_.size() < enough) median_ = **answer;
}

void SteeringBaseline::begin(const Tick& tick) {
    if (!track_.empty())
        log_info("[STEERING] car or track changed, baseline dropped (was {} corners)", rates_.size());
    *this = {};
    // Set after the reset, which would clear them. The reset also makes a new is_refused_, so a
    // write still queued for the old car cannot mark the new one.
    track_ = tick.frame.track;
    car_ = tick.frame.car;
    tick.reads.start(stored_, [track = track_, car = car_, settings = tick.frame_tick.settings](auto& db) {
        return read_median(db, track, car, settings->database.telemetry_retention_days);
    });
}

void SteeringBaseline::add(float rate, const Tick& tick) {
    rates_.push_back(rate);
    if (rates_.size() > most) rates_.pop_front();
    if (rates_.size() < enough) return;
    median_ = upper_median({rates_.begin(), rates_.end()});
    if (!*is_refused_) save(tick);
}

void SteeringBaseline::save_again(const Tick& tick) {
    // A refusal can only follow a save, so median_ has a value here.
    if (*is_refused_) save(tick);
}

void SteeringBaseline::save(const Tick& tick) {
    if (track_.empty()) return;
    const database::SteeringBaseline row{*median_, std::ssize(rates_)};
    // Holds copies and a share of the flag, so it does not depend on this object when it runs.
    tick.writes.add([track = track_, car = car_, row, is_refused = is_refused_](database::Database& db) {
        const auto saved = save_steering_baseline(db, {track}, {car}, row);
        // exchange yields the previous state, so only the first of several failures in a row is
        // logged; a success clears the flag.
        if (!std::exchange(*is_refused, !saved) && !saved)
            log_info("[STEERING] baseline write failed for {} / {}: {}", track, car, saved.error().text);
    });
}

std::optional<float> SteeringBaseline::last() const {
    return rates_.empty() ? std::nullopt : std::optional(rates_.back());
}

std::optional<float> SteeringBaseline::lately_beside_median() const {
    const auto lately = std::min<std::ptrdiff_t>(std::ssize(rates_), 20);
    // An empty median fails the comparison too, so this rules out both a missing and a zero
    // divisor.
    if (lately == 0 || !(median_ > 0)) return std::nullopt;
    // A recent mean of 1.2 beside a median of 0.6 gives 2.
    return std::accumulate(rates_.end() - lately, rates_.end(), 0.0F) / static_cast<float>(lately) / *median_;
}

}
