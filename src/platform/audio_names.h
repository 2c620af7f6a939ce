#pragma once
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace platform {

// SDL calls a second device of one name "Headset (2)", and also one that was unplugged and is back before
// anybody has asked for the list. Here whoever is back has its old name, by which the settings know it.
class AudioNames {
public:
    // What SDL lists now, as it is called here.
    std::vector<std::string> follow(const std::vector<std::string>& listed);
    // None when it isn't there.
    [[nodiscard]] std::optional<std::string> sdl_name(const std::string& name) const;

private:
    [[nodiscard]] std::string name_new(const std::string& listed) const;

    std::map<std::string, std::string> present_;  // by our name, SDL's
    std::set<std::string> known_;                 // ours, of those that are away as well
};

}
