#include "driving/analyses/radio/radio_calls.h"

#include <algorithm>
#include <utility>

namespace driving {

void RadioCalls::add(RadioCall call) {
    constexpr std::size_t most = 5;
    if (waiting_.size() == most) waiting_.pop_front();
    const auto is_less_urgent = [&](const RadioCall& other) { return other.priority > call.priority; };
    waiting_.insert(std::ranges::find_if(waiting_, is_less_urgent), std::move(call));
}

void RadioCalls::step(double now) {
    constexpr double longest = 60;
    std::erase_if(waiting_, [&](RadioCall& call) {
        if (!call.since) call.since = now;
        return now < *call.since || now - *call.since > longest;
    });
}

std::optional<RadioCall> RadioCalls::take() {
    if (waiting_.empty()) return std::nullopt;
    RadioCall call = std::move(waiting_.front());
    waiting_.pop_front();
    return call;
}

RadioCall strategy_call(std::string text) {
    return {.key = "radio.strategy", .values = {{"strategy", std::move(text)}}, .kind = "strategy"};
}

}
