#include "shell/event_box.h"

#include <algorithm>

namespace shell {
namespace {

// A page that took nothing for so long hangs, or never asks.
constexpr std::size_t most_waiting = 10'000;

}

void EventBox::unlisten(std::string_view event) {
    if (const auto found = wanted_.find(event); found != wanted_.end()) wanted_.erase(found);
}

void EventBox::put(std::shared_ptr<const Event> event) {
    if (!wanted_.contains(event->name)) return;
    if (event->newest_only)
        std::erase_if(waiting_, [&](const auto& old) { return old->name == event->name; });
    if (waiting_.size() == most_waiting) waiting_.pop_front();
    waiting_.push_back(std::move(event));
}

std::optional<std::string> EventBox::take() {
    if (waiting_.empty()) return std::nullopt;
    std::string list = "[";
    for (const auto& event : waiting_) list.append(list.size() > 1 ? "," : "").append(event->json);
    waiting_.clear();
    return list.append("]");
}

void EventBox::reset() {
    wanted_.clear();
    waiting_.clear();
}

}
