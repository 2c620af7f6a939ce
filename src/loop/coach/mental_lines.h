#pragma once
#include "coaching/queue/modes.h"

#include <string>
#include <vector>

namespace loop {

using coaching::MentalState;

// What to say when the driver's state of mind changes, and not to say it, or its opposite, again within 90 s.
// That the coach will keep quiet is said once a session.
class MentalLines {
public:
    // The key to say, or an empty one. `now` in seconds of the queue's clock.
    std::string step(MentalState state, double now);
    void accepted(const std::string& key);                 // the queue took it
    void handed_over(const std::string& key, double now);  // the voice got it
    void reset() { *this = {}; }

private:
    struct Spoken {
        std::string key;
        double at;
    };
    MentalState last_ = MentalState::calm;
    std::vector<std::string> pending_;
    std::vector<Spoken> spoken_;
};

}
