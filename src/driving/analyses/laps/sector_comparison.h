#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <array>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace driving {

struct DrivingSnapshot;

// Says after each sector how it compares with the driver's best one.
struct SectorComparison {
    void observe(const Tick& tick);
    void judge(const Tick& tick, Lines& lines);
    void lap_done(const Tick& tick, Lines& lines);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;
    // When it was last driven
    [[nodiscard]] bool was_in_traffic(std::size_t sector) const { return in_traffic_[sector]; }
    // ... and the driver has heard that it was slow. Of the last one nobody knows yet at the end of the lap.
    [[nodiscard]] bool was_told_slow(std::size_t sector) const { return told_slow_[sector]; }

private:
    static constexpr std::size_t sectors = 3;
    [[nodiscard]] bool is_held_up(const Tick& tick) const;
    using Line = std::optional<Remark>;
    struct Sector;
    Line judge_sector(const Tick& tick);
    [[nodiscard]] std::optional<double> reference(const Tick& tick, const Sector& sector) const;
    static Line compare(const Tick& tick, const Sector& sector, double best);
    static Remark told_slow(coaching::CoachingMessage line, const Sector& sector);
    [[nodiscard]] bool is_worn_out(const coaching::CoachingMessage& line) const;
    void take_stored_time(const Tick& tick);
    bool repeats_loss(std::size_t sector, double loss, double threshold);

    using Times = std::array<std::optional<double>, sectors>;  // s
    std::array<Times, 2> bests_{};                             // of this session, in the dry and in the wet
    Times last_{}, to_beat_{};                                 // ... when that one ended
    std::optional<double> best_before_;                        // ... of the sector that has just ended
    std::array<std::vector<double>, sectors> losses_{};        // s, on laps that followed each other
    std::array<bool, sectors> in_traffic_{}, told_slow_{};
    std::map<std::pair<std::string, std::string>, int> times_told_slow_;  // by sector and size of the loss
    std::optional<Instant> held_up_since_;
    bool is_neutralized_ = false;  // the sector, for a while
    bool is_hindered_ = false;     // ... too
    bool was_hindered_ = false;    // the one that has just ended
    std::optional<bool> lap_began_wet_;
    bool is_lap_lost_ = false;         // by a cut, say; seen since a sector has ended
    bool counts_ = true;               // the one that has just ended
    bool comes_from_out_lap_ = false;  // and no sector has ended since
    bool is_of_out_lap_ = false;       // the one that has just ended
    Cooldown traffic_line_{60};
    // The time of the lap says more than that of its last sector, and some games tell it later.
    Line until_lap_is_done_;
    std::optional<Instant> lap_done_at_;
};

}
