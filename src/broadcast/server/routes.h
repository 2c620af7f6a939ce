#pragma once
#include "broadcast/server/handler.h"

namespace broadcast {

enum class Caller : std::uint8_t { anyone, steward_with_pin, this_machine_or_pin };

// Where a handler runs. What may wait has threads of its own, so that it holds up nothing else.
enum class Lane : std::uint8_t {
    server,     // never waits
    room,       // for the maker's service
    room_poll,  // the same, but every open page does it: these must not stand before a steward
    camera      // for a place in the camera's queue; in order of arrival
};

struct Route {
    std::string_view method;
    std::string_view path;  // its last segment may be ":name"
    Caller caller;          // asked after the body has been read
    Handler handler;
    Lane lane = Lane::server;
};

// Or 404, or 405. HEAD goes where GET goes.
[[nodiscard]] tl::expected<const Route*, Response> find_route(const Request& request);

}
