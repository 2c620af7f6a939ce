#pragma once
#include "base/clock.h"
#include "telemetry/frame/telemetry_data.h"

#include <cstdint>
#include <deque>
#include <optional>

namespace loop {

// Sees the player finish a race, and says the result two seconds later, when the standings have settled.
class RaceFinish {
public:
    struct Result {
        std::int32_t position, field;
        std::optional<std::int32_t> best_lap_ms;
        bool in_class = false;  // where several classes race
        // s that are yet to be added to his time, and may cost him the place. 0: nobody knows how many
        std::optional<std::int32_t> added_s = {};
    };
    enum class Coaching : std::uint8_t { open, closed };
    struct Decision {
        Coaching coaching = Coaching::open;  // closed: nothing but the result may be said from now on
        std::optional<Result> announce = {};
    };

    Decision step(const telemetry::TelemetryData& frame, bool spectator, Instant now);
    void announced();
    // Whoever is disqualified has no result, and nothing to be advised of. True when it has changed: a game
    // may take its black flag back.
    bool follow_disqualification(const telemetry::TelemetryData& frame, bool is_disqualified);

    [[nodiscard]] bool was_in_race() const { return race_started_at_.has_value(); }
    [[nodiscard]] bool is_announced() const { return announced_; }

    // A new session. A finish that was still waiting is dropped with a line in the log.
    void reset();

private:
    struct Sample {
        Instant at;
        std::int32_t position;
    };
    void follow_position(const telemetry::TelemetryData& frame, Instant now);
    [[nodiscard]] std::int32_t stable_position() const;
    [[nodiscard]] std::int32_t field_size() const;
    bool follow_flag(const telemetry::TelemetryData& frame, Instant now);
    void follow_best_lap(const telemetry::TelemetryData& frame);

    std::deque<Sample> samples_;  // of the last five seconds, and behind the flag of the last one
    std::int32_t told_field_ = 0;
    bool in_class_ = false;
    std::optional<Instant> race_started_at_, pending_since_;
    std::optional<std::int32_t> best_lap_ms_;  // of his car
    bool is_best_lap_his_ = false;
    bool was_home_ = false, announced_ = false, is_disqualified_ = false;
};

}
