#include "platform/audio_names.h"

#include <fmt/format.h>

#include <algorithm>

namespace platform {

namespace {

// "Headset" of "Headset (2)".
std::string without_number(const std::string& name) {
    const std::size_t at = name.rfind(" (");
    const bool is_numbered = at != std::string::npos && at + 3 < name.size()
                             && name.find_first_not_of("0123456789", at + 2) == name.size() - 1
                             && name.back() == ')';
    return is_numbered ? name.substr(0, at) : name;
}

}

std::vector<std::string> AudioNames::follow(const std::vector<std::string>& listed) {
    std::erase_if(present_, [&](const auto& each) { return !std::ranges::count(listed, each.second); });
    std::vector<std::string> names;
    for (const std::string& sdl : listed) {
        const auto found = std::ranges::find(present_, sdl, [](const auto& each) { return each.second; });
        names.push_back(found == present_.end() ? name_new(sdl) : found->first);
        present_.emplace(names.back(), sdl);
        known_.insert(names.back());
    }
    return names;
}

std::optional<std::string> AudioNames::sdl_name(const std::string& name) const {
    const auto found = present_.find(name);
    return found == present_.end() ? std::nullopt : std::optional(found->second);
}

std::string AudioNames::name_new(const std::string& listed) const {
    const std::string plain = without_number(listed);
    std::vector<std::string> away;
    std::ranges::copy_if(known_, std::back_inserter(away), [&](const std::string& name) {
        return (name == plain || without_number(name) == plain) && !present_.contains(name);
    });
    if (away.size() == 1) return away.front();
    // Nobody can tell which of several is back. A number that none of them had keeps a shaker from playing
    // what is meant for the other.
    std::string name = listed;
    for (int number = 2; name == plain ? present_.contains(name) : known_.contains(name); ++number)
        name = fmt::format("{} ({})", plain, number);
    return name;
}

}
