#pragma once
#include <deque>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>

namespace shell {

// An event as every window gets it: its name and its JSON, written once.
struct Event {
    std::string name;
    std::string json;          // ["session-changed",{"phase":5}]
    bool newest_only = false;  // a picture of now: it replaces the one that nobody took yet
};

// The events of one window, from being sent until its page takes them.
class EventBox {
public:
    void listen(std::string_view event) { wanted_.emplace(event); }
    void unlisten(std::string_view event);

    void put(std::shared_ptr<const Event> event);
    // A JSON list of all that waits, or none.
    std::optional<std::string> take();
    // The page went: another one starts with nothing.
    void reset();

private:
    std::set<std::string, std::less<>> wanted_;
    std::deque<std::shared_ptr<const Event>> waiting_;
};

}
