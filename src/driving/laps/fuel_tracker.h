#pragma once
#include "driving/laps/energy_rate.h"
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
    // A lap behind a safety car takes half as much, and tells nothing of the next ones.
    enum class Lap : std::uint8_t { usual, saved_fuel, neutralized };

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
    std::optional<float> lap_done(const telemetry::TelemetryData& frame, double lap_time,
                                  Lap lap = Lap::usual);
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

    // Where the rules ration it: of a lap like the last ones, 0 to 1
    [[nodiscard]] std::optional<float> energy_per_lap(const telemetry::SessionContext& session) const;

    [[nodiscard]] const std::deque<float>& samples() const { return samples_; }
    [[nodiscard]] std::optional<float> last_lap() const { return last_lap_; }  // l, whatever lap it was
    // A game that reckons by the last laps says too much.
    [[nodiscard]] bool was_neutralized_lately() const { return laps_since_neutralized_ < most_samples; }

private:
    static constexpr std::uint32_t most_samples = 10;

    [[nodiscard]] bool is_plausible(float used) const;
    static float mean_with(std::deque<float>& samples, float used);
    void count(float used, Lap lap);

    std::deque<float> samples_, usual_samples_;  // of the last laps
    float per_lap_ = 3.0F, usual_per_lap_ = 0;   // 0: not known
    float history_per_lap_ = 0, baseline_per_lap_ = 0;
    std::optional<float> last_lap_;
    std::uint32_t laps_since_neutralized_ = most_samples;
    bool are_neutralized_ = false;  // `samples_`, as long as there are no others
    History history_ = History::none;
    telemetry::Told<float> at_lap_start_;
    std::optional<float> share_at_lap_start_, share_per_lap_;  // of the tank
    EnergyRate energy_;
    double lap_began_at_ = 0;  // s
    float tank_capacity_ = 120;
    float lap_length_m_ = 0;  // the farthest that a lap led
};

}
