#pragma once
#include "base/row_for.h"
#include "coaching/segments/loop_action.h"

#include <array>
#include <bitset>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

namespace coaching {

// A place on the lap, and what the car was doing there.
struct TechniqueMoment {
    double time = 0;     // s, of the game's clock
    float distance = 0;  // m
    std::int32_t lap = 0, gear = 0;
    std::optional<float> tc;  // how much traction control was at work; absent: the game does not say
    std::optional<std::uint8_t> corner;
};

// A measured value that speaks for a finding: {"dead_zone", "s", 0.31}
struct CauseEvidence {
    std::string_view name, unit;  // literals
    double value = 0;
    std::optional<double> reference = {};  // of the lap that it is compared with
};

enum class Severity : std::uint8_t { mild, moderate, severe };

struct TechniqueFault {
    LoopAction cure;
    std::optional<Severity> severity;
    TechniqueMoment at;
    std::vector<CauseEvidence> evidence;
};

// What the driver did wrong with hands and feet, every time and whether told of it or not, and what the
// driver was watched for. From this the segment loop explains where a lap lost its time.
class TechniqueLog {
public:
    void begin_tick(const TechniqueMoment& now);
    [[nodiscard]] const TechniqueMoment& now() const { return now_; }

    void add_fault(LoopAction cure, std::optional<Severity> severity, const CauseEvidence& evidence) {
        add_fault(cure, severity, evidence, now_);
    }
    void add_fault(LoopAction cure, std::optional<Severity> severity, const CauseEvidence& evidence,
                   const TechniqueMoment& at);
    [[nodiscard]] std::vector<TechniqueFault> take_faults();
    // How many there were so far, taken or not
    [[nodiscard]] std::uint32_t count(LoopAction cure) const { return row_for(counts_, cure); }

    // In this tick a fault would have been seen: without one, the driver did it well.
    void watched_for(LoopAction cure);
    void watched_for(LoopAction cure, const TechniqueMoment& at);  // known only afterwards
    [[nodiscard]] bool was_watched_for(LoopAction cure, double from, double to) const;  // s

    // In this tick: a kerb of that corner may yet be found left out.
    void keep_kerb_visit_open(std::uint8_t corner) { open_kerb_visits_.set(corner); }
    [[nodiscard]] bool kerb_visit_open(std::uint8_t corner) const { return open_kerb_visits_[corner]; }

private:
    struct Stretch {
        double from, to;  // s
        std::int32_t lap;
        std::uint64_t last_tick;
    };
    std::vector<TechniqueFault> faults_;
    std::array<std::uint32_t, loop_actions> counts_{};
    std::array<std::vector<Stretch>, loop_actions> watched_;
    std::bitset<256> open_kerb_visits_;
    TechniqueMoment now_;
    std::uint64_t tick_ = 0;
};

}
