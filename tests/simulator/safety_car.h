#pragma once
#include <cstdint>

namespace simulator {

struct Moment;

// A real safety car has its stretches in this order. Each game knows only some of them.
enum class Caution : std::uint8_t { none, virtual_car, pits_closed, pits_open, last_lap };

// The whole field drives slower from one moment to the other, and keeps its gaps. So what a drive has planned
// happens later.
struct SafetyCar {
    double from = 0, until = 0;  // s
    bool is_virtual = false;
    double pits_closed_for = 60;  // s

    // The moment of the plan that is seen at that time, and the other way round
    [[nodiscard]] double planned(double time) const;
    [[nodiscard]] double seen(double planned) const;
    [[nodiscard]] Caution caution_at(double time) const;
    void hold_up(Moment& planned) const;

private:
    // Beside that of the race
    [[nodiscard]] double pace() const { return is_virtual ? 0.7 : 0.6; }
};

}
