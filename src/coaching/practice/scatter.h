#pragma once
#include "coaching/segments/causes.h"

#include <map>

namespace coaching {

// How much a driver's passes of a corner differ from each other although he means to drive them alike. His
// best one has a little luck in it: what is no farther from that than they are from each other is no advice.
class Scatter {
public:
    void add(std::span<const CauseEvidence> pass);
    // `everywhere`: of all corners. Until this one has been driven often enough, they tell how steady he is.
    [[nodiscard]] bool explains(const SegmentCause& cause, std::span<const Scatter* const> everywhere) const;

private:
    std::map<std::string_view, std::vector<double>> passes_;  // the last ones, by the evidence's name
};

}
