#pragma once
#include "setups/issues/findings.h"
#include "setups/rules/brake_rules.h"
#include "setups/rules/pressure_rule.h"
#include "setups/rules/rules.h"

namespace setups {

// The memory of the setup rules for one car on one track. One thread owns it.
class IssueAggregator {
public:
    explicit IssueAggregator(const Texts& texts) : texts_(&texts) {}

    void add_sample(const SetupMetrics& sample);
    // After each sample, and also where none is taken. True: a lap has begun. `at_pace`: not on the way out
    // of the pits or into them.
    bool follow_lap(std::int32_t lap, std::optional<float> wetness = {}, bool at_pace = true);
    void new_session();
    void new_run();          // the car has left its box
    void lap_begins_anew();  // at the line, where the way out of the pits shares its number

    // None without a sample.
    [[nodiscard]] std::optional<Findings> analyse(Instant now, const rules::Stint& stint = {});
    // Figures of earlier sessions in place of the window.
    [[nodiscard]] Findings analyse_history(const SetupMetrics& metrics, std::optional<float> samples_per_lap);

    rules::Car car;
    rules::PressureRule pressures;

private:
    [[nodiscard]] rules::Window window_on(const SetupMetrics& metrics);
    [[nodiscard]] IssueList run_rules(const rules::Window& window, bool has_new_samples, Instant now);
    void remember_lap();
    void remember_for_run(const IssueList& issues, const IssueList& without_lever);

    const Texts* texts_;
    SampleWindow samples_;
    bool has_new_samples_ = false;
    std::uint32_t samples_of_lap_ = 0;
    bool was_at_pace_ = true;  // all along the lap
    rules::Laps laps_;
    Findings::OfRun of_run_;
    rules::LockupRule lockups_;
    rules::BrakeHeatRule brake_heat_;
    rules::LogPaces log_;
};

}
