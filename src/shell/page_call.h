#pragma once
#include <functional>
#include <string>

namespace shell {

// What a page asks of the program, and where its answer goes. Exactly one of the two functions is called,
// once, from any thread; when the window has closed meanwhile, the answer is dropped.
struct PageCall {
    std::string window;     // label of the window that asks
    std::string command;    // "connect_to_game"
    std::string arguments;  // a JSON object, as text
    std::function<void(std::string json)> succeed;
    std::function<void(std::string json)> refuse;
};
using CallHandler = std::function<void(PageCall)>;

}
