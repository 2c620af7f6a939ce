#pragma once
#include "base/slow_read.h"
#include "driving/tick/tick.h"

#include <deque>
#include <memory>
#include <optional>
#include <string>

namespace driving {

// How many corrections a second are usual for the driver in this car on this track: by the last hundred
// corners, and by the store until there are thirty.
class SteeringBaseline {
public:
    void follow(const Tick& tick);           // every tick: another car or track begins anew
    void add(float rate, const Tick& tick);  // of a corner
    void save_again(const Tick& tick);       // when the store has refused it

    [[nodiscard]] std::optional<float> median() const { return median_; }
    [[nodiscard]] std::optional<float> last() const;
    // Of the last twenty corners: 1 is as always, 2 twice as often.
    [[nodiscard]] std::optional<float> lately_beside_median() const;

private:
    void begin(const Tick& tick);
    void save(const Tick& tick);

    std::string track_, car_;
    std::deque<float> rates_;  // oldest first
    std::optional<float> median_;
    SlowRead<std::optional<float>> stored_{"steering baseline"};
    std::shared_ptr<bool> is_refused_ = std::make_shared<bool>();  // the last write; shared with it
};

}
