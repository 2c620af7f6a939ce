#pragma once
#include "coaching/line.h"
#include "driving/tick/analyses.h"

#include <concepts>
#include <cstdint>
#include <functional>
#include <utility>
#include <vector>

namespace coaching {
struct MessageQueue;
}

namespace driving {

struct Analysis;
struct Tick;

// Where the lines of an analysis go. A slow computer may cost a throttled one its place.
enum class Sink : std::uint8_t { throttled, direct };

// How the driver has come to know what a line says.
struct Heard {
    double at = 0;
    bool in_other_words = false;  // another line had told it, and the queue did not need this one
};

// What an analysis remembers of a line once the driver knows it. Until then others may have been found, and
// the record may be a fresh one: so it is looked up only then, and the function captures what the line says,
// never `this`.
//
//     lines.add(warning, [excess](EngineTemperature& self) { self.told_excess_ = excess; });
//     lines.add(line, [](Suspension& self, const Heard& heard) { self.line_.start(heard.at); });
class WhenHeard {
public:
    WhenHeard() = default;
    template <class Function>
    requires(!std::same_as<Function, WhenHeard>) WhenHeard(Function function)
        : WhenHeard(std::function(std::move(function)), nullptr) {}

    explicit operator bool() const { return function_ != nullptr; }
    [[nodiscard]] RecordType record() const { return record_; }
    void operator()(void* record, const Heard& heard) const { function_(record, heard); }

private:
    template <class Record, class... How>
    WhenHeard(std::function<void(Record&, How...)> function, std::nullptr_t)
        : record_(record_type<Record>()),
          function_([function = std::move(function)](void* record, const Heard& heard) {
              if constexpr (sizeof...(How) == 0)
                  function(*static_cast<Record*>(record));
              else
                  function(*static_cast<Record*>(record), heard);
          }) {}

    RecordType record_ = nullptr;
    std::function<void(void*, const Heard&)> function_;
};

struct Remark {
    Remark(coaching::CoachingMessage line, WhenHeard then = {})
        : line(std::move(line)), then(std::move(then)) {}

    coaching::CoachingMessage line;
    WhenHeard then;
};

// What the step has to say, in the order in which it was found. The queue hears it at the end of the work on
// a lap and at the end of the tick. Somebody else may hold the queue then: the lines stay, and go first next
// time.
class Lines {
public:
    // A line without a category has that of its analysis; ":launch" is a part of it.
    void add(coaching::CoachingMessage line, WhenHeard then = {});
    void add(Remark remark) { add(std::move(remark.line), std::move(remark.then)); }
    // Whose lines come next; null for those of no analysis.
    void come_from(const Analysis* source) { source_ = source; }

    // Those of an analysis that watches stay until its turn.
    void offer(coaching::MessageQueue& queue, Analyses& analyses, const Tick& tick);

    struct Found {
        coaching::CoachingMessage line;
        WhenHeard then;
        const Analysis* source;
    };
    [[nodiscard]] const std::vector<Found>& waiting() const { return waiting_; }

private:
    std::vector<Found> waiting_;
    const Analysis* source_ = nullptr;
};

// Level 1 lets all pass, 2 all but the low ones, 4 the high and critical ones.
[[nodiscard]] bool passes_throttle(coaching::Priority priority, int throttle_level);

}
