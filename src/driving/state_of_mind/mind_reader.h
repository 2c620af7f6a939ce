#pragma once
#include "driving/state_of_mind/handling.h"
#include "driving/state_of_mind/mistakes.h"
#include "driving/state_of_mind/state_of_mind.h"
#include "driving/tick/cooldown.h"

#include <deque>
#include <optional>

namespace driving {

class Analyses;

// Reads the driver's state of mind from how the car is handled, so that the coach can speak less to a driver
// who is preoccupied.
class MindReader {
public:
    // Every tick, and at the end of every lap
    void observe(const Tick& tick);
    void lap_done(const LapResult& lap);

    // Five times a second: what was seen since changes the state of mind.
    void judge(double now, Analyses& analyses);
    [[nodiscard]] MentalState state_of_mind() const { return mind_.now(); }

private:
    // How often something has happened lately. After a quarter of a minute a third is left of it.
    struct Lately {
        float count = 0;
        std::uint64_t seen = 0;
        void step(std::uint64_t total, double seconds);
    };
    [[nodiscard]] Signs read_signs(double now, Analyses& analyses) const;
    void log(const Signs& signs, MentalState before, double now);

    Handling handling_;
    Mistakes mistakes_;
    Lately stabs_, hesitations_, pumping_, fast_corrections_;
    StateOfMind mind_;
    float peak_ = 0;            // of the overdriving on this lap
    std::deque<double> peaks_;  // ... and on the last five
    std::uint32_t run_ = 0;
    bool is_coached_ = false, takes_it_easy_ = false, has_keys_ = false, is_held_up_ = false;
    bool was_easy_lap_ = false;   // he did on the way
    bool has_seen_more_ = false;  // since the last judgement; a game that is paused says nothing new
    std::optional<double> judged_at_;
    Cooldown status_line_{60};
};

}
