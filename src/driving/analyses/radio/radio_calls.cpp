/*
 * Holds the messages of the pit wall until they are told, forgotten, too old or crowded out. step
 * has to run before next, so that stale ones are gone.
 */
#include "driving/analyses/radio/radio_calls.h"

#include <algorithm>
#include <utility>

namespace driving {

void RadioCalls::add(RadioCall call) {
    constexpr std::size_t most = 5;
    if (waiting_.size() == most) waiting_.pop_front();
    waiting_.push_back(std::move(call));
}

void RadioCalls::forget(std::string_view kind) {
    std::erase_if(waiting_, [&](const RadioCall& call) { return call.kind == kind; });
}

void RadioCalls::step(double now) {
    constexpr double longest = 60;
    std::erase_if(waiting_, [&](RadioCall& call) {
        if (!call.since) call.since = now;
        // A clock that runs backwards, with now before since, drops the message too.
        return now < *call.since || now - *call.since > longest;
    });
}

const RadioCall* RadioCalls::next() const {
    // Among equals min_element returns the first, which is the oldest. The pointer holds only
    // until the queue changes.
    const auto most_urgent = std::ranges::min_element(waiting_, {}, &RadioCall::priority);
    return most_urgent == waiting_.end() ? nullptr : &*most_urgent;
}

void RadioCalls::told(const coaching::CoachingMessage& line) {
    const auto call = std::ranges::find_if(waiting_, [&](const RadioCall& each) {
        return each.key == line.key && each.values == line.values && each.priority == line.priority;
    });
    if (call != waiting_.end()) waiting_.erase(call);
}

RadioCall strategy_call(std::string text) {
    return {.key = "radio.strategy", .values = {{"strategy", std::move(text)}}, .kind = "strategy"};
}

}
