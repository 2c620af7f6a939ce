/*
 * Feeds the issue aggregator a made-up drive, starting from a sample in which nothing is wrong. A
 * test spoils the sample through its fields or through brakes, every and kerbs, then calls drive
 * and reads the issues with pass. One sample is reused throughout, so its counters keep growing
 * from step to step.
 */
#pragma once
#include "base/log.h"
#include "setups/issues/issue_aggregator.h"

#include <functional>

namespace setups {

// An ACC GT3 car in a dry practice with which nothing is wrong.
inline SetupMetrics sound_sample() {
    SetupMetrics sample;
    sample.compound_class = CompoundClass::dry;
    sample.tire_temps = by_axle(85.0F, 84.0F);
    sample.tire_zone_temps.fill({85, 84, 83});
    sample.tire_pressures.fill(27);
    sample.cold_pressures.fill(26);
    // The peaks equal the running temperatures, so no spike shows up.
    sample.brake_temps = sample.brake_temp_peaks = by_axle(500.0F, 450.0F);
    sample.ducts = {3, 3};
    sample.tc_level = sample.abs_level = 2;
    sample.ride_height_mm = {60, 68};
    sample.water_temp = 90;
    sample.oil_temp = 100;
    sample.max_lateral_g = 1.5F;
    sample.speed_kmh = 150;
    sample.weight_transfer_measured = sample.bottoming_limits_known = true;
    return sample;
}

// A sample every two seconds, fifty a lap.
struct DriveOfSamples {
    explicit DriveOfSamples(const Texts& texts) : aggregator(texts) { car.car_class = names::CarClass::gt3; }

    void brakes(float front, float rear = 450) {
        sample.brake_temps = sample.brake_temp_peaks = by_axle(front, rear);
    }
    void every(int nth, const std::vector<Event>& events) {
        // The counter was already raised in drive, so with nth at 5 the fifth sample is the first
        // to count. The function captures this, so the object must not be copied or moved
        // afterwards; nth must not be zero.
        changes.emplace_back([=, this] {
            for (const Event event : events) sample.events[event] += taken % nth == 0 ? 1 : 0;
        });
    }
    void kerbs(float severity) {
        sample.kerb_severity_mean = severity;
        changes.emplace_back(
            [this] { sample.kerb_severity_samples = sample.kerb_events += taken % 5 == 0 ? 1 : 0; });
    }

    void drive(int samples) {
        for (; samples > 0; --samples) {
            // Samples 1 to 50 belong to lap 1 and sample 51 opens lap 2.
            const int lap = 1 + taken++ / 50;
            for (const auto& change : changes) change();
            aggregator.add_sample(sample);
            aggregator.follow_lap(lap, {}, at_pace);
            now += std::chrono::seconds(2);
        }
    }
    // A failed analysis throws here and so ends the test.
    IssueList pass() { return aggregator.analyse(now, stint).value().issues; }
    IssueList pass_ten_seconds_later() {
        drive(5);
        return pass();
    }
    IssueList three_laps() {
        // These 150 samples end within lap 3; the call for lap 4 is what completes it.
        drive(150);
        aggregator.follow_lap(4);
        return pass();
    }

    IssueAggregator aggregator;
    // Must stay below aggregator, because members are set up in the order of declaration.
    rules::Car& car = aggregator.car;
    SetupMetrics sample = sound_sample();
    rules::Stint stint;
    std::vector<std::function<void()>> changes;
    int taken = 0;
    bool at_pace = true;
    Instant now = ManualClock().now();
};

}
