#pragma once
#include "base/record/json.h"

#include <functional>
#include <string>
#include <string_view>

struct EventName {
    std::string_view text;
    bool newest_only = false;  // a picture of now: it replaces the one that a page has not taken yet

    operator std::string_view() const { return text; }
};

// Sends an event with its JSON to every window that listens. Only queues, from any thread.
using Emit = std::function<void(EventName event, std::string json)>;

// Something that the program tells its pages, with what it carries. It stands beside the record that it
// carries, and src/commands/events.cpp lists it, so that the pages know its type:
//
//     inline constexpr PageEvent<SessionChange> session_changed{"session-changed"};
//     inline constexpr PageEvent<Progress> download_progress{.name = "download-progress", .newest_only =
//     true}; session_changed.emit(pages, {.session_phase = 5});
template <class Payload = void>
struct PageEvent {
    std::string_view name;
    bool newest_only = false;

    void emit(const Emit& pages, const Payload& payload) const {
        pages({name, newest_only}, to_json(payload));
    }
};

template <>
struct PageEvent<void> {
    std::string_view name;

    void emit(const Emit& pages) const { pages({name}, "null"); }
};
