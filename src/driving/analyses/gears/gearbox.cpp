/*
 * Learns a car's gears from single samples, stored or live, and answers questions about them.
 * Samples in gear and off the brake give the ratios, the highest revs and the pull by revs;
 * flat-out samples on straights give acceleration by speed, kept apart for each circuit. The
 * queries turn these into a floor for lugging, a shift point and a likely apex gear, and give none
 * where too little was seen. At the end the limiter and the lugging floor are worked out, with
 * fallbacks for cars not yet learned.
 */
#include "driving/analyses/gears/gearbox.h"

#include "database/corners/corner_performance.h"
#include "database/driving/gear_samples.h"
#include "driving/readings/upper_median.h"
#include "names/acc_car_models.h"
#include "names/car_keys.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace driving {
namespace {

constexpr float rpm_step = 250, speed_step = 5;

// The upper limits keep out what no car does, and what is no number.
bool is_usable(const GearSample& sample) {
    // The least speed keeps the ratio's division well away from 0, and time above 0 does the same
    // for Pull::g. Every comparison is false for a NaN, so such gear, speed or revs drop the
    // sample.
    return sample.gear >= 1 && sample.gear < 32 && sample.speed >= 40 && sample.speed < 1000 && sample.rpm > 0
           && sample.rpm < 50'000 && sample.seconds > 0 && sample.seconds <= 0.25;
}

bool is_flat_out(const GearSample& sample) { return sample.throttle >= 0.95F && std::isfinite(sample.g_lon); }

template <class T>
void keep_latest(std::deque<T>& values, const T& value, std::size_t most) {
    values.push_back(value);
    if (values.size() > most) values.pop_front();
}

// There has to be at least one sample, or this divides by 0.
template <class T>
float mean(const std::deque<T>& samples, float T::*figure) {
    float sum = 0;
    for (const T& sample : samples) sum += sample.*figure;
    return sum / static_cast<float>(samples.size());
}

const names::AccCarModel* known_model(std::string_view car) {
    return names::canonical_content_lookup(names::canonical_content_key(car));
}

}

Gearbox Gearbox::from(std::span<const database::GearSampleRow> rows) {
    // A missing figure becomes NaN, which fails the comparisons in learn, rather than a 0 that
    // would look like a released pedal.
    const auto figure = [](std::optional<double> stored) {
        return stored ? static_cast<float>(*stored) : std::numeric_limits<float>::quiet_NaN();
    };
    Gearbox gearbox;
    const database::GearSampleRow* before = nullptr;
    double in_gear_s = 0;
    for (const database::GearSampleRow& row : rows) {
        const bool same_lap = before && before->lap_id == row.lap_id;
        const double seconds = same_lap ? row.timestamp - before->timestamp : 0;
        // Three rows of one lap at 10.0, 10.1 and 10.2 s in third give 0, 0.1 and 0.2 s in gear. A
        // new lap or gear starts again at 0, and fmax keeps a step back in time or a NaN out of
        // the sum.
        in_gear_s = same_lap && before->gear == row.gear ? in_gear_s + std::fmax(seconds, 0) : 0;
        before = &row;
        gearbox.learn({row.gear, figure(row.speed), figure(row.rpms), figure(row.throttle), figure(row.brake),
                       figure(row.g_lon), figure(row.g_lat), in_gear_s, seconds},
                      {row.track_name, row.track_layout.value_or("")});
    }
    return gearbox;
}

void Gearbox::learn(const GearSample& sample, const Circuit& circuit) {
    if (!is_usable(sample)) return;
    // Just after a shift the revs may not yet match the speed, which would spoil the ratio.
    if (sample.brake <= 0.05F && sample.in_gear_s >= 0.5) learn_gear(sample);
    if (circuit.track.empty() || !is_flat_out(sample) || sample.brake != 0
        || !(std::fabs(sample.g_lat) < 0.4F))
        return;
    // At 187 km/h the step is 37, which holds 185 to 190.
    keep_latest(on_straights_[circuit][sample.gear][static_cast<int>(sample.speed / speed_step)],
                {sample.g_lon, sample.rpm}, 120);
}

void Gearbox::learn_gear(const GearSample& sample) {
    top_gear_ = std::max(top_gear_, sample.gear);
    if (!(sample.throttle >= 0.2F)) return;
    Gear& gear = gears_[sample.gear];
    keep_latest(gear.ratios, sample.rpm / sample.speed, 600);
    gear.highest_rpm = std::max(gear.highest_rpm, sample.rpm);
    if (sample.gear < 2 || !is_flat_out(sample)) return;
    Pull& pull = gear.pull[static_cast<int>(sample.rpm / rpm_step)];
    // Weighted by time, so the mean does not depend on how often samples come.
    pull.g_seconds += sample.g_lon * sample.seconds;
    pull.seconds += sample.seconds;
}

std::vector<std::int32_t> Gearbox::gears() const {
    std::vector<std::int32_t> known;
    for (const auto& [number, gear] : gears_)
        if (gear.ratios.size() >= 2) known.push_back(number);
    return known;
}

// Asks for two ratios just as gears() does: callers read the result unchecked for the gears listed
// there, so both limits have to change together.
std::optional<float> Gearbox::rpm_per_kmh(std::int32_t gear) const {
    const auto found = gears_.find(gear);
    if (found == gears_.end() || found->second.ratios.size() < 2) return std::nullopt;
    return upper_median({found->second.ratios.begin(), found->second.ratios.end()});
}

// When it pulls well from the lowest step that was driven, the limit has not been seen.
std::optional<float> Gearbox::Gear::pulls_from_rpm() const {
    if (pull.size() < 4) return std::nullopt;
    const auto g = [](const auto& step) { return step.second.g(); };
    const double best = g(*std::ranges::max_element(pull, {}, g));
    // The steps run from low revs to high. With pulls of 0.20, 0.30, 0.46, 0.50 and 0.48 g in
    // steps 16 to 20, nine tenths of the best is 0.45, so step 18 is first and the answer is 4500
    // rpm.
    const auto first = std::ranges::find_if(pull, [&](const auto& step) { return g(step) >= 0.9 * best; });
    if (best <= 0 || first == pull.begin()) return std::nullopt;
    return static_cast<float>(first->first) * rpm_step;
}

std::optional<float> Gearbox::pulls_from_rpm() const {
    std::vector<float> limits;
    for (const auto& [number, gear] : gears_)
        if (const auto rpm = gear.pulls_from_rpm()) limits.push_back(*rpm);
    return upper_median(std::move(limits));
}

std::optional<float> Gearbox::optimal_upshift_rpm(std::int32_t gear, const Circuit& circuit) const {
    constexpr std::size_t fewest = 5;
    const auto here = on_straights_.find(circuit);
    if (here == on_straights_.end()) return std::nullopt;
    const auto lower = here->second.find(gear), higher = here->second.find(gear + 1);
    if (lower == here->second.end() || higher == here->second.end()) return std::nullopt;
    // Compares both gears at the same speed, from slow to fast. If third gives 0.30 g against 0.28
    // in fourth at 180 km/h, and both give 0.27 at 185, the answer is third's mean revs in the
    // step from 185.
    for (const auto& [step, in_lower] : lower->second) {
        const auto in_higher = higher->second.find(step);
        if (in_higher != higher->second.end() && std::min(in_lower.size(), in_higher->second.size()) >= fewest
            && mean(in_higher->second, &FlatOut::g_lon) >= mean(in_lower, &FlatOut::g_lon))
            return mean(in_lower, &FlatOut::rpm);
    }
    return std::nullopt;
}

std::optional<float> Gearbox::apex_rpm(std::span<const database::ApexGear> apexes) const {
    constexpr std::size_t fewest = 50;
    std::map<std::int32_t, float> ratios;
    for (const std::int32_t gear : gears()) ratios[gear] = *rpm_per_kmh(gear);
    std::vector<float> rpms;
    for (const database::ApexGear& apex : apexes) {
        const auto ratio = ratios.find(apex.gear);
        // A gear without a known ratio gives 0 and is left out below. 80 km/h at a ratio of 60
        // gives 4800 rpm.
        const float rpm = ratio != ratios.end() ? static_cast<float>(apex.apex_speed) * ratio->second : 0;
        if (rpm > 0 && std::isfinite(rpm)) rpms.push_back(rpm);
    }
    return rpms.size() >= fewest ? upper_median(std::move(rpms)) : std::nullopt;
}

std::optional<std::int32_t> Gearbox::gear_for_speed(float speed, std::optional<float> apex_rpm) const {
    float ceiling = 0;
    for (const auto& [number, gear] : gears_) ceiling = std::max(ceiling, gear.highest_rpm);
    const float target = apex_rpm.value_or(0.78F * ceiling);
    std::optional<std::int32_t> best;
    float nearest = std::numeric_limits<float>::max();
    for (const std::int32_t gear : gears()) {
        const float rpm = *rpm_per_kmh(gear) * speed;
        // Passes over gears that would turn faster than any seen so far. With a ceiling of 8000
        // and no habit the target is 6240: at 100 km/h second at 7000 is 760 off and third at 5500
        // is 740 off, so third is taken. On a tie the lower gear stays.
        if (!(rpm <= ceiling) || std::fabs(rpm - target) >= nearest) continue;
        nearest = std::fabs(rpm - target);
        best = std::max(gear, apex_rpm ? 1 : 2);
    }
    return best;
}

float car_max_rpm(std::string_view car, float reported) {
    if (reported > 0) return reported;
    const names::AccCarModel* model = known_model(car);
    return model ? static_cast<float>(model->max_rpm) : 7500;
}

std::optional<float> low_rpm_threshold(const Gearbox& gearbox, std::string_view car, float reported_max) {
    // A learned floor under half the maximum gives none, with no fallback: at 8000 rpm, 4500 is
    // used and 3900 is not.
    if (const auto learned = gearbox.pulls_from_rpm())
        return *learned >= car_max_rpm(car, reported_max) / 2 ? learned : std::nullopt;
    if (known_model(car)) return std::nullopt;
    // A reported 8000 gives 5600, while 5000 would give 3500 and is raised to 4000.
    return reported_max > 0 ? std::max(0.7F * reported_max, 4000.0F) : 6000;
}

}
