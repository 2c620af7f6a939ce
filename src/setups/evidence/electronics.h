#pragma once
#include "database/database.h"
#include "setups/pipeline/live_values.h"
#include "setups/seat.h"

// The levels that the driver has dialled in are what the next setup starts with.
namespace setups::evidence {

struct DialledIn {
    AidLevels aids;
    VariantKey variant;

    bool operator==(const DialledIn&) const = default;
};
// None where they say nothing about this weather's setup.
[[nodiscard]] std::optional<DialledIn> dialled_in(const telemetry::TelemetryData& frame);

void save_dialled_in(database::Database& db, const Seat& seat, const DialledIn& levels);
// He had asked for another level, and has turned the knob himself.
void settle_requests(database::Database& db, const Seat& seat, const AidLevels& before, const DialledIn& now);

void save_chosen_bias(database::Database& db, const Seat& seat, VariantKey variant, float bias);

// The brake bias that the driver means to drive with, for the next session's setup. What he only tries for a
// lap or two is none, nor what he relieves hot brakes with until their ducts are open.
class BiasCapture {
public:
    // What is to be saved now.
    [[nodiscard]] std::optional<float> step(const telemetry::TelemetryData& frame, double now);
    void brakes_run_hot() {
        if (!before_relief_) before_relief_ = candidate_;
    }
    void new_session() {
        saved_.reset();  // a finding may have changed what is stored
        before_relief_.reset();
        driven_s_ = 0;
    }

private:
    struct Chosen {
        int permille;
        bool wet;

        bool operator==(const Chosen&) const = default;
    };
    std::optional<Chosen> saved_, candidate_, before_relief_;
    double driven_s_ = 0;  // on the candidate
    std::optional<double> last_seen_at_;
};

// A level counts once it has been held for two seconds: the others the knob only passed.
class ElectronicsCapture {
public:
    // What is to be saved now.
    [[nodiscard]] std::optional<DialledIn> step(const telemetry::TelemetryData& frame, double now);

private:
    std::optional<DialledIn> saved_, candidate_;
    double candidate_since_ = 0;
};

}
