#pragma once
#include "coaching/segments/causes.h"

#include <map>

namespace coaching {

// How much a driver's passes of a corner differ from each other although he means to drive them alike. His
// best one has a little luck in it: what is no farther from that than they are from each other is no advice.
class Scatter {
public:
    void add(std::span<const CauseEvidence> pass);
    [[nodiscard]] bool explains(const SegmentCause& cause) const;

private:
    struct Measure {
        double last = 0;
        std::vector<double> steps;  // from each of the last passes to the next
    };
    std::map<std::string_view, Measure> measures_;  // by the evidence's name
};

}
