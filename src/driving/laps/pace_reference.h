#pragma once
#include "telemetry/story/drive_events.h"

#include <deque>
#include <optional>

namespace driving {

// What a normal lap takes this driver now: many rules measure a lap by it.
class PaceReference {
public:
    PaceReference() : PaceReference(std::nullopt) {}
    explicit PaceReference(std::optional<float> track_length);

    // The new pace, when the lap was one that counts.
    // `before_line`: s that its clock had run when he came to the line
    // `is_green`: no safety car held it up
    std::optional<float> lap_done(const telemetry::DrivenLap& lap, bool is_valid, double before_line = 0,
                                  bool is_green = true);
    // The laps before it were driven on another fuel load: they only give the pace to start from.
    void race_entered();
    [[nodiscard]] float seconds() const { return seconds_; }
    // None until a lap has shown it
    [[nodiscard]] std::optional<float> driven() const {
        return from_ == From::laps ? std::optional(seconds_) : std::nullopt;
    }
    [[nodiscard]] bool is_guess() const { return from_ == From::track_length; }
    // The first lap is slow, behind a start and among many cars.
    [[nodiscard]] bool is_rough() const { return from_ != From::laps || laps_.size() == 1; }
    // Formation laps, out laps and stops take more than twice as long.
    [[nodiscard]] bool is_outlier(double lap_time) const { return lap_time > 2.0 * seconds_; }

private:
    bool note_outlier(float time);  // true: the latest ones agree on another pace

    float seconds_;
    enum class From : std::uint8_t { track_length, standing_start, laps } from_ = From::track_length;
    std::deque<float> laps_;      // the last ones
    std::deque<float> outliers_;  // since then, under green
};

}
