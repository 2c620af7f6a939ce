#pragma once
#include "coaching/line.h"
#include "coaching/queue/says.h"

#include <array>
#include <cstddef>
#include <optional>
#include <vector>

namespace coaching {

// A line, as far as the facts go
struct Told {
    Told(const CoachingMessage& line, double now);

    std::size_t key;   // of its text, as a hash
    const Says* says;  // null: nothing that another line tells, too
    Fact tells{};      // ... as far as it still holds
    std::array<std::optional<float>, facts_with_figure> figures;  // that it names
    double at;
};

// What the driver knows, whoever has told him.
class KnownFacts {
public:
    void tell(const CoachingMessage& line, double now);
    // What he had to stop for is done.
    void forget_stop();
    // It was told of another car than the one that is there now.
    void forget(Fact fact);
    // All that this line would tell him ...
    [[nodiscard]] bool has_been_told(const CoachingMessage& line, double now) const;
    // ... or another one asks for something else.
    [[nodiscard]] bool is_told_or_ruled_out(const CoachingMessage& line, double now) const;

private:
    std::vector<Told> told_;  // one of each text, the newest last
};

// As if he had just heard `told`
[[nodiscard]] bool covers(const CoachingMessage& told, const CoachingMessage& line, double now);

}
