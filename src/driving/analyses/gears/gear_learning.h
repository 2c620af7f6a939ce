#pragma once
#include "base/slow_read.h"
#include "driving/analyses/gears/gearbox.h"
#include "driving/reference/lap_gears.h"
#include "driving/tick/tick.h"

#include <map>
#include <memory>
#include <optional>
#include <string>

namespace driving {

// The gearboxes of all cars driven in this run, each begun from its stored laps, and from them and the
// driver's last passes and his best lap the gear and the speed for each corner: the list may show those of
// another car. The store is asked with each new list, after each lap and with each new best lap.
class GearLearning {
public:
    void observe(const Tick& tick);
    void lap_done(const Tick&) { asked_for_.reset(); }
    void new_session() { asked_for_.reset(); }

    [[nodiscard]] Gearbox& gearbox(const Tick& tick) { return car(tick).gearbox; }
    // Once, when gears or speeds have changed: tick.corners with them
    [[nodiscard]] std::optional<CornerList> take_corners(const Tick& tick);

    struct Stored;  // what the store has answered

private:
    struct Car {
        Gearbox gearbox;
        bool is_seeded = false;
    };
    [[nodiscard]] Car& car(const Tick& tick);

    std::map<std::pair<names::GameKind, std::string>, Car> cars_;
    std::shared_ptr<const CornerList> asked_for_;
    std::shared_ptr<const LapGears> best_lap_;
    SlowRead<std::shared_ptr<Stored>> stored_{"gear seeding"};
};

}
