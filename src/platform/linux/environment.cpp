#include "platform/environment.h"

#include "base/guarded.h"

#include <unistd.h>

#include <deque>
#include <string_view>
#include <vector>

namespace platform {

// The system's own setenv may free the list that another thread is reading. Here every list stays, and a new
// one takes its place in one step.
void set_environment(const std::string& name, const std::string& value) {
    struct Lists {
        std::deque<std::vector<char*>> all;
        std::deque<std::string> entries;
    };
    static auto& kept = *new Guarded<Lists>;
    const auto lists = kept.lock();
    std::vector<char*>& list = lists->all.emplace_back();
    for (char** entry = environ; entry && *entry; ++entry)
        if (!std::string_view(*entry).starts_with(name + "=")) list.push_back(*entry);
    list.push_back(lists->entries.emplace_back(name + "=" + value).data());
    list.push_back(nullptr);
    environ = list.data();
}

}
