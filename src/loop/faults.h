#pragma once
#include <functional>
#include <set>
#include <string>

namespace loop {

// What a step throws ends that step, not the loop. Each fault is reported once, though it may come 30 times a
// second.
class Faults {
public:
    void contain(const std::function<void()>& step);

private:
    void note(const std::string& text);
    std::set<std::string> known_;
};

}
