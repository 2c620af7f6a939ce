#include "telemetry/raceroom/names.h"

#include "base/assets.h"
#include "base/record/json.h"
#include "telemetry/raceroom/log_target.h"

#include <array>
#include <map>

namespace telemetry::raceroom {
namespace {

using Names = std::map<std::string, std::string>;  // by id

struct Lookup {
    Names cars, classes, teams, manufacturers;
};
constexpr auto description(Of<Lookup>) {
    using T = Lookup;
    return record("Lookup", field<&T::cars>(required), field<&T::classes>(required),
                  field<&T::teams>(required), field<&T::manufacturers>(required));
}

Result<Lookup> read_lookup() { return from_json<Lookup>(TRY(asset("raceroom/r3e_lookup.json"))); }

const Lookup& lookup() {
    static const Lookup names = [] {
        auto read = read_lookup();
        if (!read) target.error("Failed to parse embedded r3e_lookup.json: {}", read.error().text);
        return read.value_or(Lookup());
    }();
    return names;
}

std::optional<std::string> find(const Names& names, std::int32_t id) {
    const auto name = names.find(std::to_string(id));
    return name == names.end() ? std::nullopt : std::optional(name->second);
}

}

std::optional<std::string> car_name(std::int32_t id) { return find(lookup().cars, id); }
std::optional<std::string> team_name(std::int32_t id) { return find(lookup().teams, id); }
std::string class_name(std::int32_t id) {
    return find(lookup().classes, id).value_or("Class " + std::to_string(id));
}

std::string tyre_compound_name(std::int32_t subtype, std::int32_t type) {
    constexpr std::array<std::string_view, 5> subtypes{"Primary", "Alternate", "Soft", "Medium", "Hard"};
    if (subtype >= 0 && subtype < static_cast<int>(subtypes.size()))
        return std::string(subtypes[static_cast<std::size_t>(subtype)]);
    return type == 0 ? "Option" : type == 1 ? "Prime" : "";
}

}
