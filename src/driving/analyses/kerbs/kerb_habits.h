#pragma once
#include "driving/tick/tick.h"

#include <bitset>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <vector>

namespace driving {

// Remembers which kerbs the driver took on the quickest laps, and notices when one of them is left out.
class KerbHabits {
public:
    void step(const Tick& tick, bool is_on_kerb);
    // Something was not seen, so the laps so far cannot be compared with those to come.
    void lose_sight();
    void new_stint();

private:
    enum Part : std::uint8_t { approach, apex, exit };  // of a corner
    using Parts = std::bitset<3>;
    struct Lap {
        std::uint64_t id = 0;
        double seconds = 0;
        std::set<std::uint8_t> passed = {};
        std::map<std::uint8_t, Parts> kerbs = {};  // by corner

        [[nodiscard]] Parts taken_in(std::uint8_t corner) const;
    };
    // From the entry of a corner until its exit kerb is surely behind
    struct Visit {
        names::CornerDefinition corner;
        std::uint64_t lap;
        coaching::TechniqueMoment at;
        Parts expected, taken;
        bool is_wet;
        std::optional<double> ends_at = {};
    };
    void follow_corners(const Tick& tick);
    void notice_jump(const Tick& tick);
    void begin_lap(const Tick& tick);
    void finish_lap(const Tick& tick);
    void open_visits(const Tick& tick, float from);
    void note_kerb(float distance);
    void close_visits(const Tick& tick);
    void close(const Visit& visit, const Tick& tick);
    void keep_quickest();
    [[nodiscard]] bool has_visit(std::uint64_t lap) const;
    [[nodiscard]] Parts left_out_in(std::uint8_t corner) const;

    std::shared_ptr<const CornerList> corners_;
    std::vector<Visit> visits_;
    Lap lap_;
    std::int32_t lap_number_ = 0;
    std::optional<double> lap_began_;  // none: its start was not seen
    bool is_clean_ = false;
    std::optional<float> distance_;    // of the last frame, on this lap
    std::optional<float> place_;       // ... and as a part of the lap
    std::optional<double> turned_at_;  // s: the place turned, and the lap is still to be counted
    std::vector<Lap> quickest_, latest_;
};

}
