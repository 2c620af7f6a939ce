#pragma once
#include "base/texts.h"
#include "coaching/line.h"

#include <deque>
#include <optional>
#include <string>
#include <string_view>

namespace driving {

// Something that the pit wall wants to say when the radio is free.
struct RadioCall {
    std::string key;
    NamedValues values;
    coaching::Priority priority = coaching::Priority::medium;
    std::string kind;                  // "pitcall", "strategy"
    std::optional<double> since = {};  // filled in while it waits
};

// The urgent ones first, else in their order. When too many wait, the oldest has lost its point.
class RadioCalls {
public:
    void add(RadioCall call);
    void forget(std::string_view kind);
    // Once a tick: what has waited for a minute is no news any more.
    void step(double now);
    [[nodiscard]] const RadioCall* next() const;
    void told(const coaching::CoachingMessage& line);

private:
    std::deque<RadioCall> waiting_;  // the oldest first
};

// A finished text
[[nodiscard]] RadioCall strategy_call(std::string text);

}
