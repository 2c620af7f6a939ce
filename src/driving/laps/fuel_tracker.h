#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <algorithm>
#include <cstdint>
#include <deque>
#include <optional>
#include <string_view>

namespace driving {

// How much fuel the car uses in a lap. Litres throughout.
class FuelTracker {
public:
    // What is known from earlier sessions: of this track, or only of other tracks.
    enum class History : std::uint8_t { this_track, other_tracks, none };

    void observe(const telemetry::TelemetryData& frame);
    void begin_lap(const telemetry::TelemetryData& frame) {
        at_lap_start_ = frame.fuel;
        share_at_lap_start_ = frame.share_of_tank;
        lap_began_at_ = frame.timestamp;
    }
    void begin_amid_lap() {
        at_lap_start_ = {};
        share_at_lap_start_.reset();
    }
    // Of the lap that has ended with this frame. None when it says nothing about the car's thirst.
    // `is_usual`: he neither saved fuel nor followed a safety car.
    std::optional<float> lap_done(const telemetry::TelemetryData& frame, double lap_time,
                                  bool is_usual = true);
    void set_historical_consumption(float per_lap, History history);
    // Of the car's setup sheet for this track; 0: it has none. Shown until something better is known.
    void set_baseline(float per_lap) { baseline_per_lap_ = per_lap; }
    // Of the same car on the same track: what the last session has shown still holds.
    void new_session();

    [[nodiscard]] float per_lap() const { return per_lap_; }  // a guess, until something has shown it
    [[nodiscard]] std::optional<float> shown_per_lap() const {
        return samples_.empty() && history_ == History::none ? std::nullopt : std::optional(per_lap_);
    }
    // Against a usual lap, by the last ones
    [[nodiscard]] float saved_per_lap() const { return std::max(usual_per_lap_ - per_lap_, 0.0F); }
    // "session", "historical_track", "historical_fallback" or "none"
    [[nodiscard]] std::string_view source() const;

    // What pages, overlays and answers tell the driver, so that they agree. The analyses wait for what laps
    // have shown.
    struct Known {
        float per_lap = 0;  // 0: nothing is known
        std::string_view source = "none";
    };
    [[nodiscard]] Known best_known() const;
    // That the fuel is good for; where nothing else is known, as the game reckons
    [[nodiscard]] float laps_with(std::optional<float> litres, float by_game) const;

    // Where the game tells no litres; none before the first lap
    [[nodiscard]] std::optional<float> laps_with_share(float of_tank) const {
        return share_per_lap_ ? std::optional(of_tank / *share_per_lap_) : std::nullopt;
    }

    [[nodiscard]] const std::deque<float>& samples() const { return samples_; }

private:
    [[nodiscard]] bool is_plausible(float used) const;

    std::deque<float> samples_, usual_samples_;  // of the last laps
    float per_lap_ = 3.0F, usual_per_lap_ = 0;   // 0: not known
    float history_per_lap_ = 0, baseline_per_lap_ = 0;
    History history_ = History::none;
    telemetry::Told<float> at_lap_start_;
    std::optional<float> share_at_lap_start_, share_per_lap_;  // of the tank
    double lap_began_at_ = 0;                                  // s
    float tank_capacity_ = 120;
    float lap_length_m_ = 0;  // the farthest that a lap led
};

}
