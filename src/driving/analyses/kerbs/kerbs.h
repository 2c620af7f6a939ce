#pragma once
#include "driving/analyses/kerbs/kerb_habits.h"
#include "driving/analyses/kerbs/kerb_sensor.h"
#include "driving/kerb_figures.h"

namespace driving {

struct DrivingSnapshot;

// How the driver takes the kerbs: measures each contact, and notices one that is too hard for the car.
class Kerbs {
public:
    void observe(const Tick& tick);
    void watch(const Tick& tick);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;
    void new_session();

    // In this tick; otherwise nothing is known of kerbs.
    [[nodiscard]] bool is_watching(const Tick& tick) const { return seen_ && seen_->tick == tick.number; }
    [[nodiscard]] std::optional<std::size_t> wheel_on_kerb() const {
        return contact_ ? contact_->wheel : std::nullopt;
    }

private:
    struct Contact {
        double since, last;  // s
        float resting;       // the vertical acceleration before it
        float vibration = 0;
        float jolt = 0;                     // the hardest, m/s²
        float speed = 0;                    // ... at which it came
        coaching::TechniqueMoment at = {};  // ... and where
        std::optional<std::size_t> wheel = {};
    };
    struct Seen {
        std::uint32_t tick;
        double at;
        float vertical;
    };
    void follow_contact(const Tick& tick);
    void touch(KerbSensor::Sign sign, const Tick& tick);
    void finish_contact(const Tick& tick);
    void judge_strike(const Contact& contact, const Tick& tick);

    KerbSensor sensor_;
    KerbHabits habits_;
    std::optional<Contact> contact_;
    std::optional<Seen> seen_;  // last
    KerbFigures figures_;
    bool is_on_out_lap_ = false, has_felt_vibration_ = false;
};

}
