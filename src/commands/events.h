#pragma once
#include "base/page_event.h"

#include <string_view>
#include <type_traits>
#include <vector>

namespace commands {

struct EventType {
    std::string_view name;
    const records::Type* payload = nullptr;  // none: null

    template <class Payload>
    EventType(PageEvent<Payload> event) : name(event.name) {
        if constexpr (!std::is_void_v<Payload>) payload = &records::type_of<Payload>;
    }
};

// Every event that the program tells its pages. The events themselves stand with those who tell them.
[[nodiscard]] std::vector<EventType> all_events();

}
