#pragma once
#include "base/record/json.h"
#include "shell/page_call.h"

namespace shell {

// Something that the program tells its pages, with what it carries. It stands beside the record that it
// carries, and src/commands/events.cpp lists it, so that the pages know its type:
//
//     inline constexpr shell::PageEvent<SessionChange> session_changed{"session-changed"};
//     session_changed.tell(emit, {.session_phase = 5});
template <class Payload = void>
struct PageEvent {
    std::string_view name;

    void tell(const Emit& emit, const Payload& payload) const { emit(name, to_json(payload)); }
};

template <>
struct PageEvent<void> {
    std::string_view name;

    void tell(const Emit& emit) const { emit(name, "null"); }
};

}
