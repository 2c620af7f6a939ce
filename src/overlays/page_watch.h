#pragma once
#include <map>
#include <string>

namespace overlays {

// Notices an overlay's page that hangs: it is asked every five seconds, and does not answer.
class PageWatch {
public:
    // Before each question. True: the page has left too many unanswered, and its count starts again.
    bool has_hung(const std::string& label) {
        constexpr int most_unanswered = 3;
        if (unanswered_[label]++ < most_unanswered) return false;
        unanswered_.clear();  // they all share the process that is ended now
        return true;
    }
    void answered(const std::string& label) { unanswered_.erase(label); }

private:
    std::map<std::string, int> unanswered_;
};

}
