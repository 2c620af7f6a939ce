#pragma once
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>

namespace driving {

// What his time was worth: his place once he has bettered it and his flying laps are over, and at the end.
struct QualifyingPlace {
    static bool matters(const Tick& tick);
    void judge(const Tick& tick, Lines& lines);

private:
    std::optional<std::int32_t> best_ms_;
    bool was_over_ = false;
    std::optional<double> news_since_;
    std::int32_t told_ = 0;
};

}
